#include "commands/Answer.h"

#include <algorithm>
#include <unordered_map>

#include "commands/AnswerLayouts.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"

namespace talvex {

void CheckMinLength(ByteView payload, std::size_t least) {
    if (payload.size() < least) RaiseError(result::AnswerLength, GetRes(text::AnswerLength));
}

std::uint64_t numberOf(ByteView bytes) {
    std::uint64_t value = 0;
    for (std::size_t i = bytes.size(); i > 0; --i) value = value << 8 | bytes[i - 1];
    return value;
}

const AnswerLayout* findAnswerLayout(std::uint16_t code) {
    static const auto& layouts = *new std::unordered_map<std::uint16_t, const AnswerLayout*>([] {
        std::unordered_map<std::uint16_t, const AnswerLayout*> byCode;
        for (const auto family : {
                 statusAnswers(),
                 operatorAnswers(),
                 tableAnswers(),
             })
            for (const AnswerLayout& layout : family)
                for (int c = layout.first; c <= std::max(layout.first, layout.last); ++c)
                    byCode.emplace(static_cast<std::uint16_t>(c), &layout);
        return byCode;
    }());
    const auto found = layouts.find(code);
    return found == layouts.end() ? nullptr : found->second;
}

void decodeAnswer(TFiscalPrinter& printer, std::uint16_t code, const Answer& answer) {
    const AnswerLayout* layout = findAnswerLayout(code);
    if (!layout) return;
    CheckMinLength(answer.payload, layout->lengthOf ? layout->lengthOf(printer) : layout->least);
    for (const AnswerField& field : layout->fields)
        if (field.offset + field.width <= static_cast<int>(answer.payload.size()))
            field.store(printer, answer.payload.subspan(field.offset, field.width));
    if (layout->special) layout->special(printer, answer);
}

}  // namespace talvex
