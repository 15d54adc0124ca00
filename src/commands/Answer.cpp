/*
 * Turns a register's answer into driver state by looking up a layout and applying it. The command
 * bytes give a code, the code finds the layout in a map built once from the tables of all
 * families, and the layout's fields are stored one after another from the payload. A layout may
 * bring in a further one, which is applied to the same answer before its own fields.
 */
#include "commands/Answer.h"

#include <fmt/format.h>

#include <algorithm>
#include <stdexcept>
#include <unordered_map>

#include "commands/AnswerFields.h"
#include "commands/AnswerLayouts.h"
#include "foundation/BinUtils.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"

namespace talvex {

void CheckMinLength(ByteView payload, std::size_t least) {
    if (payload.size() < least) RaiseError(result::AnswerLength, GetRes(text::AnswerLength));
}

std::uint64_t numberOf(ByteView bytes) {
    return static_cast<std::uint64_t>(BinToInt(bytes, 0, std::min<std::size_t>(bytes.size(), 8)));
}

std::string numberText(ByteView bytes, int digits) {
    // The bytes 07 00 with four digits give "0007", while FF FF gives an empty text. No bytes at
    // all count as unset too.
    const bool unset =
        std::all_of(bytes.begin(), bytes.end(), [](auto byte) { return byte == 0xFF; });
    return unset ? std::string() : fmt::format("{:0{}}", numberOf(bytes), digits);
}

std::string innText(const TFiscalPrinter& printer, ByteView bytes) {
    const TPrinterModel& model = printer.KnownModel();
    return numberText(bytes, model.GetCapInnLeadingZeros() ? model.GetInnDigitCount() : 0);
}

std::uint16_t layoutCode(ByteView command) {
    if (command.empty()) return 0;
    // The command FF 65 gives 0xFF65, and one that starts with 10 gives 0x10 whatever follows. A
    // series byte standing alone is its own code.
    const bool series = command[0] == 0xFF || command[0] == 0xFE || command[0] == 0xF7;
    return series && command.size() > 1 ? command[0] << 8 | command[1] : command[0];
}

namespace {

void apply(TFiscalPrinter& printer, const AnswerLayout& layout, const Answer& whole) {
    // Must come before subspan, which may not start behind the end of the payload. Starts add up
    // through nested layouts: 2 inside 3 begins at byte 5 of the whole payload.
    CheckMinLength(whole.payload, layout.start + layout.least);
    const Answer answer = {whole.command, whole.payload.subspan(layout.start)};
    const ByteView payload = answer.payload;
    if (layout.lengthOf) CheckMinLength(payload, layout.lengthOf(printer, payload));
    // First, so that every length is checked before anything changes.
    if (const AnswerLayout* more = layout.more ? layout.more(printer, answer) : nullptr)
        apply(printer, *more, answer);
    // A field is stored only when all of it is there: offset 4 and width 2 are passed over in a
    // payload of five bytes. The width rest is 0, so such a field at offset 4 is stored even from
    // four bytes, with an empty view. Where the further layout filled the same member, the value
    // stored here stands.
    for (const auto& [offset, width, store] : layout.fields)
        if (offset + width <= static_cast<int>(payload.size()))
            store(printer, payload.subspan(offset, width == rest ? std::dynamic_extent : width));
    if (layout.special) layout.special(printer, answer);
}

}  // namespace

const AnswerLayout* findAnswerLayout(ByteView command) {
    // A code claimed twice throws on the first lookup, whichever command that is for. A last of 0
    // is below first, so max makes the loop run for first alone.
    static const auto& layouts = *new std::unordered_map<std::uint16_t, const AnswerLayout*>([] {
        std::unordered_map<std::uint16_t, const AnswerLayout*> byCode;
        for (AnswerTable* const table : {TALVEX_ANSWER_TABLES})
            for (const AnswerLayout& layout : table())
                for (int code = layout.first; code <= std::max(layout.first, layout.last); ++code)
                    if (!byCode.emplace(static_cast<std::uint16_t>(code), &layout).second)
                        throw std::logic_error(
                            fmt::format("command {:X} has two answer layouts", code));
        return byCode;
    }());
    const auto found = layouts.find(layoutCode(command));
    return found == layouts.end() ? nullptr : found->second;
}

void decodeAnswer(TFiscalPrinter& printer, const Answer& answer) {
    if (const AnswerLayout* layout = findAnswerLayout(answer.command))
        apply(printer, *layout, answer);
}

}  // namespace talvex
