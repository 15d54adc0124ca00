/*
 * Writes a record of fields as one frame of texts and reads it back. Both directions go through
 * eachField(), which walks the event's table, so Writer and Reader meet the same fields in the
 * same order; the variant's alternative picks the overload that formats or parses. The frame's
 * outer form is left to TCashControlFrame.
 */
#include "plugins/receipt_export/CashFrames.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "platform/Date.h"
#include "platform/Numbers.h"
#include "plugins/receipt_export/CashControlFrame.h"

namespace talvex {

namespace {

constexpr FrameField resultCode = &TCashFieldsRec::ErrorCode;

const CashEvent& eventOf(const CashFrames& frames, int id) {
    const auto event = std::ranges::find(frames.events, id, &CashEvent::id);
    if (event == frames.events.end()) throw std::runtime_error(GetRes("Неизвестный тип кадра"));
    return *event;
}

// All fields of a frame in their order.
template <class Use>
void eachField(const CashFrames& frames, const CashEvent& event, Use use) {
    const auto each = [&](const auto& fields) {
        for (const FrameField& field : fields) {
            if (std::holds_alternative<std::monostate>(field)) break;
            std::visit(use, field);
        }
    };
    if (event.hasHeader) each(frames.header);
    each(event.fields);
    std::visit(use, resultCode);
}

std::string momentText(TMoment moment) {
    const DateTime t = fromDate(moment.date).value_or(DateTime{});
    return fmt::format("{:02}{:02}{:04}{:02}{:02}{:02}", t.day, t.month, t.year, t.hour, t.minute,
                       t.second);
}

TMoment momentIn(std::string_view text) {
    const auto part = [&](std::size_t first, std::size_t count) {
        // A part that is missing or no number becomes -1, which leaves the refusal to toDate().
        return static_cast<int>(textToInteger(middle(text, first, count)).value_or(-1));
    };
    // The text has the day first, toDate() takes the year first: in 07032024090502 the year stands
    // at 4, the month 03 at 2 and the day 07 at 0.
    const auto date =
        toDate({part(4, 4), part(2, 2), part(0, 2), part(8, 2), part(10, 2), part(12, 2)});
    if (!date) throw std::runtime_error("'" + std::string(text) + "' is not a valid date and time");
    return {*date};
}

struct Writer {
    const TCashFieldsRec& params;
    int eventID;
    std::vector<std::string>& texts;

    void operator()(std::monostate) const {}
    void operator()(Always always) const { texts.emplace_back(always.text); }
    void operator()(EventID) const { texts.push_back(fmt::to_string(eventID)); }
    void operator()(std::string TCashFieldsRec::*text) const { texts.push_back(params.*text); }
    void operator()(Quoted text) const { texts.push_back('"' + params.*text.field + '"'); }
    void operator()(int TCashFieldsRec::*number) const {
        texts.push_back(fmt::to_string(params.*number));
    }
    void operator()(Currency TCashFieldsRec::*amount) const {
        texts.push_back(CurrencyToStr(params.*amount));
    }
    void operator()(TQuantity TCashFieldsRec::*quantity) const {
        texts.push_back(QuantityToStr(params.*quantity));
    }
    void operator()(AsAmount quantity) const {
        // Currency counts ten-thousandths, hence the factor: 1.234 is 1234 thousandths and 12340
        // units, which two decimals show as 1.23.
        texts.push_back(CurrencyToStr({(params.*quantity.field).thousandths * 10}));
    }
    void operator()(TMoment TCashFieldsRec::*moment) const {
        texts.push_back(momentText(params.*moment));
    }
};

struct Reader {
    TCashFieldsRec& params;
    const std::vector<std::string>& texts;
    std::size_t next = 0;

    // at() throws when the frame has fewer texts than its event needs.
    const std::string& text() { return texts.at(next++); }
    template <class Number>
    Number known(std::optional<Number> number) {
        // text() has already moved next on, so the text that failed is the one before it.
        if (!number) throw std::runtime_error("'" + texts[next - 1] + "' is not a valid number");
        return *number;
    }

    void operator()(std::monostate) {}
    // Nothing is stored, but the text must be counted, or the fields behind it would take their
    // neighbours' texts.
    void operator()(Always) { ++next; }
    void operator()(EventID) { ++next; }
    void operator()(std::string TCashFieldsRec::*field) { params.*field = text(); }
    void operator()(Quoted quoted) { params.*quoted.field = text(); }
    void operator()(int TCashFieldsRec::*field) {
        params.*field = static_cast<int>(known(textToInteger(text())));
    }
    void operator()(Currency TCashFieldsRec::*field) { params.*field = StrToCurrency(text()); }
    void operator()(TQuantity TCashFieldsRec::*field) {
        // Rounded, since a decimal such as 2.345 has no exact binary form and its product could be
        // cut to 2344.
        params.*field = {std::llround(known(textToNumber(text())) * 1000)};
    }
    void operator()(AsAmount quantity) { (*this)(quantity.field); }
    void operator()(TMoment TCashFieldsRec::*field) { params.*field = momentIn(text()); }
};

}  // namespace

std::string ParamsToFrame(const CashFrames& frames, int eventID, const TCashFieldsRec& params) {
    TCashControlFrame frame;
    eachField(frames, eventOf(frames, eventID), Writer{params, eventID, frame.Params});
    return frame.Encode();
}

int FrameToParams(const CashFrames& frames, std::string_view frame, TCashFieldsRec& params) {
    const std::vector<std::string> texts = TCashControlFrame::Decode(frame).Params;
    // The event's number decides which fields there are, so it is taken from its fixed place
    // before the walk begins.
    const auto id = static_cast<int>(textToInteger(texts.at(frames.idAt)).value_or(0));
    Reader reader{params, texts};
    // params is filled as the walk goes on: fields the event lacks keep their values, and an
    // exception leaves those read so far changed.
    eachField(frames, eventOf(frames, id), [&](auto field) { reader(field); });
    return id;
}

}  // namespace talvex
