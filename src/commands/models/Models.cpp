// The numbers of a register and its owner as commands carry them, and what its model can do.

#include <fmt/format.h>

#include "commands/FiscalPrinter.h"
#include "foundation/BinUtils.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr std::int64_t fourteenDigits = 99'999'999'999'999;
constexpr std::size_t numberSize = 6;  // bytes

std::int64_t numberIn(const std::string& property, std::string_view name) {
    const auto number = textToInteger(property);
    if (!number || *number < 0 || *number > fourteenDigits) throw InvalidProperty(name);
    return *number;
}

std::int32_t numberOrZero(const std::string& property) {
    const std::int64_t number = textToInteger(property).value_or(0);
    return number == static_cast<std::int32_t>(number) ? static_cast<std::int32_t>(number) : 0;
}

}  // namespace

std::int32_t TFiscalPrinter::GetSerialNumberAsInteger() const { return numberOrZero(SerialNumber); }

Bytes TFiscalPrinter::GetINN() const { return IntToBin(GetINNAsInt64(), numberSize); }
std::int64_t TFiscalPrinter::GetINNAsInt64() const { return numberIn(INN, "INN"); }
std::int32_t TFiscalPrinter::GetINNAsInteger() const { return numberOrZero(INN); }

Bytes TFiscalPrinter::GetRNMBin() const { return IntToBin(numberIn(RNM, "RNM"), numberSize); }

// Registers with a fiscal storage keep their whole number in its table.
int TFiscalPrinter::ReadSerialNumber() {
    return guarded([&] {
        if (GetPrinterModel().GetCapFN()) {
            SerialNumber = ReadTableStr(table::Storage, 1, 1);
        } else {
            Check(GetECRStatus());
        }
    });
}

std::string TFiscalPrinter::GetModelNames() const {
    return GetRes("Автоопределение") + "\r\n" + models_.Names();
}

int TFiscalPrinter::ReadModelParam() {
    return guarded([&] {
        const auto parameter = GetPrinterModel().ParamByIndex(ModelParamIndex);
        if (!parameter) throw InvalidProperty("ModelParamIndex");
        ModelParamNumber = parameter->ID;
        ModelParamDescription = parameter->Text;
        Check(ReadModelParamValue());
    });
}

int TFiscalPrinter::ReadModelParamValue() {
    return guarded([&] {
        ModelParamValue = std::visit([](const auto& value) { return Variant(value); },
                                     GetPrinterModel().GetParamValue(ModelParamNumber));
    });
}

int TFiscalPrinter::ReadModelParamDescription() {
    return guarded([&] {
        const auto parameter = GetPrinterModel().ParamByID(ModelParamNumber);
        if (!parameter)
            throw InvalidProperty(fmt::format("ModelParamNumber, {}", ModelParamNumber));
        ModelParamDescription = parameter->Text;
    });
}

}  // namespace talvex
