// Whatever a register answers, it fills the host's properties or fails with -7 and changes nothing.
// The input is a byte that chooses the model, the length of the command, the command, the payload.

#include <algorithm>
#include <cstdlib>
#include <type_traits>

#include "commands/AnswerLayouts.h"
#include "commands/FiscalPrinter.h"
#include "foundation/DriverError.h"

using namespace talvex;

namespace {

void show(std::string& text, const std::string& value) { text += value + '|'; }
void show(std::string& text, const Bytes& value) { text.append(value.begin(), value.end()) += '|'; }
void show(std::string& text, Currency value) { text += std::to_string(value.units) + '|'; }
void show(std::string&, const Variant&) {}
template <class Value>
requires std::is_convertible_v<Value, double>
void show(std::string& text, const Value& value) { text += std::to_string(+value) + '|'; }

// Every property that the host reads from a field.
std::string stateOf(const TFiscalPrinter& printer) {
    std::string text;
    const auto add = [&](const char*, auto member) {
        if constexpr (std::is_member_object_pointer_v<decltype(member)>)
            if constexpr (requires { printer.*member; }) show(text, printer.*member);
    };
#include "PropertyNames.inc"
    return text;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static auto& printer = *new TFiscalPrinter;
    if (size < 2) return 0;
    TPrinterModel& model = printer.KnownModel() = TPrinterModel();
    model.SetCapSKNO(data[0] & 1);
    model.SetCapVarnok(data[0] & 2);
    model.SetCapLastPrintResult(data[0] & 4);
    model.SetCapFN(data[0] & 8);
    const std::size_t length = std::min<std::size_t>(data[1], size - 2);
    const ByteView input(data + 2, size - 2);

    const std::string before = stateOf(printer);
    try {
        decodeAnswer(printer, {input.first(length), input.subspan(length)});
    } catch (const EDriverError& error) {
        if (error.ErrorCode() != result::AnswerLength || stateOf(printer) != before) std::abort();
    }
    return 0;
}
