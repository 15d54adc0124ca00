/*
 * Answers questions about register models from what the driver already holds, without sending a
 * command itself. A parameter is found in two steps: its index gives ModelParamNumber, and that
 * number then leads to its value or its description. The lookups run inside guarded, so what they
 * throw becomes the method's result code.
 */
#include "commands/models/Models.h"

#include <fmt/format.h>

#include "commands/FiscalPrinter.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex::models {

namespace {

std::int32_t numberOrZero(const std::string& property) {
    // Comparing with the narrowed value catches numbers beyond 32 bits: 4294967297 would otherwise
    // come out as 1, and gives 0 here.
    const std::int64_t number = textToInteger(property).value_or(0);
    return number == static_cast<std::int32_t>(number) ? static_cast<std::int32_t>(number) : 0;
}

}  // namespace

std::string ModelNames(TFiscalPrinter& p) {
    return GetRes("Автоопределение") + "\r\n" + p.Models().Names();
}

std::int32_t ModelsCount(TFiscalPrinter& p) {
    return static_cast<std::int32_t>(p.Models().Items.size());
}

std::int32_t ModelParamCount(TFiscalPrinter&) { return TPrinterModel::ParamCount(); }

int ReadModelParam(TFiscalPrinter& p) {
    return p.guarded([&] {
        const auto parameter = p.GetPrinterModel().ParamByIndex(p.ModelParamIndex);
        if (!parameter) throw InvalidProperty("ModelParamIndex");
        // The number must be set before the call below, because ReadModelParamValue finds its
        // parameter by ModelParamNumber and not by the index.
        p.ModelParamNumber = parameter->ID;
        p.ModelParamDescription = parameter->Text;
        p.Check(ReadModelParamValue(p));
    });
}

int ReadModelParamValue(TFiscalPrinter& p) {
    return p.guarded([&] {
        p.ModelParamValue = std::visit([](const auto& value) { return Variant(value); },
                                       p.GetPrinterModel().GetParamValue(p.ModelParamNumber));
    });
}

int ReadModelParamDescription(TFiscalPrinter& p) {
    return p.guarded([&] {
        const auto parameter = p.GetPrinterModel().ParamByID(p.ModelParamNumber);
        if (!parameter)
            throw InvalidProperty(fmt::format("ModelParamNumber, {}", p.ModelParamNumber));
        p.ModelParamDescription = parameter->Text;
    });
}

std::int32_t SerialNumberAsInteger(TFiscalPrinter& p) { return numberOrZero(p.SerialNumber); }
std::int32_t INNAsInteger(TFiscalPrinter& p) { return numberOrZero(p.INN); }

}  // namespace talvex::models
