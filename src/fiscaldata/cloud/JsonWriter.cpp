/*
 * Builds a JSON text by appending to one string, with no tree behind it. A member or element
 * starts in startMember, which sets the comma and the name, and its value is appended after that.
 * A second string holds the closing brackets still owed, innermost last. So the document has the
 * order of the calls, and Finish closes what is open and hands the text over.
 */
#include "fiscaldata/cloud/JsonWriter.h"

#include <fmt/format.h>

#include <utility>

#include <talvex/client.h>

#include "foundation/CodePage.h"
#include "foundation/Format.h"

namespace talvex {

void JsonWriter::begin(std::string_view name, char open, char close) {
    startMember(name);
    text_ += open;
    open_ += close;
}

// Something must be open: back() and pop_back() on an empty string are undefined.
void JsonWriter::End() {
    text_ += open_.back();
    open_.pop_back();
}

void JsonWriter::Add(std::string_view name, std::string_view value) {
    startMember(name);
    quote(value);
}

void JsonWriter::Add(std::string_view name, std::int32_t value) {
    AddNumber(name, std::to_string(value));
}

// 1.5 becomes 1.50 in the spaced form and 1.5 in the other. Fifteen significant digits hide the
// binary rounding of a double, so 0.1 + 0.2 is written as 0.3.
void JsonWriter::Add(std::string_view name, double sum) {
    AddNumber(name, form_ == Form::Spaced ? Format("%.2f", sum) : fmt::format("{:.15g}", sum));
}

// The units are ten-thousandths: 123400 stands for 12.34. Only the ASCII form goes through double.
void JsonWriter::Add(std::string_view name, Currency sum) {
    if (form_ == Form::Spaced) return AddNumber(name, CurrencyToStr(sum));
    Add(name, static_cast<double>(sum.units) / 10'000);
}

void JsonWriter::AddNumber(std::string_view name, std::string_view digits) {
    startMember(name);
    text_ += digits;
}

void JsonWriter::AddStr(std::string_view name, std::string_view value) {
    if (!value.empty()) Add(name, value);
}

void JsonWriter::AddStr(std::string_view name, const Bytes& code) {
    AddStr(name, decode(code, AnsiPage));
}

void JsonWriter::AddStrAsList(std::string_view name, std::string_view value) {
    if (value.empty()) return;
    BeginArray(name);
    quote(value);
    End();
}

std::string JsonWriter::Finish() {
    while (!open_.empty()) End();
    // The text is moved out, so the writer is not meant for further use.
    return std::move(text_);
}

void JsonWriter::startMember(std::string_view name) {
    // The last character tells whether a comma is due: none at the start of the text or right
    // behind an opening bracket.
    if (!text_.empty() && text_.back() != '{' && text_.back() != '[') text_ += ',';
    if (name.empty()) return;
    quote(name);
    text_ += form_ == Form::Spaced ? ": " : ":";
}

void JsonWriter::quote(std::string_view value) {
    // The two strings run in parallel: the character at a place in the first is written as a
    // backslash and the letter at the same place in the second.
    constexpr std::u16string_view escaped = u"\"\\\b\t\n\f\r/";
    constexpr std::u16string_view letters = u"\"\\btnfr/";
    const bool ascii = form_ == Form::Ascii;
    std::u16string result = u"\"";
    for (const char16_t c : toUtf16(value)) {
        const std::size_t place = escaped.find(c);
        if (place != escaped.npos && (c != u'/' || ascii)) {
            result += {u'\\', letters[place]};
        } else if (c < 0x20 || (c > 0x7F && ascii)) {
            result += toUtf16(fmt::format("\\u{:04X}", static_cast<unsigned>(c)));
        } else {
            result += c;
        }
    }
    text_ += toUtf8(result) + '"';
}

}  // namespace talvex
