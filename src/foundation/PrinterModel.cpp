#include "foundation/PrinterModel.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>
#include <stdexcept>

#include "foundation/DriverError.h"
#include "foundation/Log.h"
#include "foundation/Secrets.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "foundation/Vocabulary.h"

namespace talvex {

namespace {

constexpr std::int32_t capFN = 71;

[[noreturn]] void unknownID(std::int64_t id) {
    RaiseError(result::InvalidProperty, fmt::format("Invalid parameter ID, {}", id));
}

struct Param {
    std::int32_t id;
    std::string_view name;
    std::int32_t value;
    std::string_view text;
};

#define FLAG(id, name, value, text) {id, #name, value, text},
#define NUMBER FLAG
constexpr Param params[] = {
#include "foundation/ModelParams.inc"
};
#undef FLAG
#undef NUMBER

// The names of registers are parameters too.
struct Registers {
    std::int32_t first, last;
    std::int32_t offset;  // from a register's number to its parameter's
    std::string_view name;
    std::string_view text;
    std::string (*vocabulary)(int number, bool capFN);

    std::int32_t paramID(std::int64_t number) const {
        if (number < first || number > last) unknownID(number + offset);
        return static_cast<std::int32_t>(number) + offset;
    }
};

constexpr Registers operRegisters = {
    0, 255, 1000, "OperRegNumber", "Операционный регистр", GetOperRegisterName};
constexpr Registers cashRegisters = {
    0, 255, 2000, "CashRegNumber", "Денежный регистр", GetCashRegisterName};
constexpr Registers cashRegistersEx = {
    4096, 4522, 3000, "CashRegNumberEx", "Денежный регистр", GetCashRegisterName};
constexpr Registers allRegisters[] = {operRegisters, cashRegisters, cashRegistersEx};

constexpr std::int32_t firstExtendedName = cashRegistersEx.first + cashRegistersEx.offset;

const Param* findParam(std::int32_t id) {
    const auto found = std::find_if(std::begin(params), std::end(params),
                                    [id](const Param& row) { return row.id == id; });
    return found == std::end(params) ? nullptr : found;
}

const Registers* findRegisters(std::int32_t id) {
    for (const Registers& row : allRegisters)
        if (id >= row.first + row.offset && id <= row.last + row.offset) return &row;
    return nullptr;
}

std::int32_t toNumber(std::string_view text) {
    const auto number = textToInteger(text);
    if (!number || *number != static_cast<std::int32_t>(*number))
        throw std::runtime_error(fmt::format("'{}' is not a valid integer value", text));
    return static_cast<std::int32_t>(*number);
}

}  // namespace

TPrinterModel::TPrinterModel() {
    static_assert(std::end(params)[-1].id == lastParam);
    for (const Param& row : params) values_[row.id] = row.value;
}

TPrinterModel::ParamValue TPrinterModel::GetParamValue(std::int32_t id) const {
    if (id == UnusedID) return 0;
    if (id == ModelIDParam) return ModelID;
    if (id == NameParam) return Name;
    if (const auto param = ParamByID(id)) return param->Value;
    unknownID(id);
}

void TPrinterModel::SetParamValue(std::int32_t id, std::int32_t value) {
    SetParamValue(id, fmt::to_string(value));
}

void TPrinterModel::SetParamValue(std::int32_t id, std::string_view value) {
    LoadParamValue(id, value);
    if (id != capFN) return;
    namesForFN_ = GetCapFN();
    changedNames_.erase(changedNames_.begin(), changedNames_.lower_bound(firstExtendedName));
}

void TPrinterModel::LoadParamValue(std::int32_t id, std::string_view value) {
    if (id == UnusedID) return;
    if (id == NameParam) {
        Name = value;
    } else if (id == ModelIDParam) {
        ModelID = toNumber(value);
    } else if (findParam(id)) {
        values_[id] = toNumber(value);
    } else if (findRegisters(id)) {
        changedNames_.insert_or_assign(id, std::string(value));
    } else {
        unknownID(id);
    }
}

std::string TPrinterModel::GetOperRegName(std::int32_t number) const {
    return registerName(operRegisters.paramID(number));
}
std::string TPrinterModel::GetCashRegName(std::int32_t number) const {
    return registerName(cashRegisters.paramID(number));
}
std::string TPrinterModel::GetCashRegNameEx(std::int32_t number) const {
    return registerName(cashRegistersEx.paramID(number));
}

std::string TPrinterModel::registerName(std::int32_t id) const {
    const auto changed = changedNames_.find(id);
    if (changed != changedNames_.end()) return changed->second;
    const Registers& registers = *findRegisters(id);
    return registers.vocabulary(id - registers.offset, namesForFN_ || id >= firstExtendedName);
}

int TPrinterModel::ParamCount() {
    int count = std::size(params);
    for (const Registers& row : allRegisters) count += row.last - row.first + 1;
    return count;
}

std::optional<TModelParamRec> TPrinterModel::ParamByIndex(int index) const {
    if (index < 0) return std::nullopt;
    if (index < std::ssize(params)) return ParamByID(params[index].id);
    index -= std::size(params);
    for (const Registers& row : allRegisters) {
        const int count = row.last - row.first + 1;
        if (index < count) return ParamByID(row.first + index + row.offset);
        index -= count;
    }
    return std::nullopt;
}

std::optional<TModelParamRec> TPrinterModel::ParamByID(std::int32_t id) const {
    if (const Param* param = findParam(id))
        return TModelParamRec{id, std::string(param->name), GetRes(param->text),
                              fmt::to_string(values_[id]), fmt::to_string(param->value)};
    const Registers* registers = findRegisters(id);
    if (!registers) return std::nullopt;
    const std::int32_t number = id - registers->offset;
    return TModelParamRec{id, fmt::format("{}{}", registers->name, number),
                          fmt::format("{} {}", GetRes(registers->text), number), registerName(id),
                          registers->vocabulary(number, true)};
}

std::optional<std::int32_t> TPrinterModel::ParamIDByName(std::string_view name) {
    for (const Param& param : params)
        if (param.name == name) return param.id;
    for (const Registers& row : allRegisters) {
        if (!name.starts_with(row.name)) continue;
        const auto number = textToInteger(name.substr(row.name.size()));
        if (number && *number >= row.first && *number <= row.last) return row.paramID(*number);
    }
    return std::nullopt;
}

bool IsModelType2(std::int32_t modelID) {
    constexpr std::int32_t family[] = {16, 19, 20, 21, 27, 28, 29, 30, 32, 33,
                                       34, 35, 36, 38, 39, 40, 41, 42, 45, 46};
    const bool result = std::binary_search(std::begin(family), std::end(family), modelID);
    if (Logger().Enabled())
        Logger().Write(LogLevel::Debug,
                       fmt::format("IsModelType2 {} {}", modelID, BoolToStr(result)));
    return result;
}

}  // namespace talvex
