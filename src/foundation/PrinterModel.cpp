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

struct Param {
    std::int32_t id;
    std::string_view name;
    std::int32_t value;
    std::string_view text;
};

constexpr Param params[] = {
#define FLAG(id, name, value, text) {id, #name, value, text},
#define NUMBER(id, name, value, text) {id, #name, value, text},
#include "foundation/ModelParams.inc"
#undef FLAG
#undef NUMBER
};

// The names of registers are parameters too.
}  // namespace

// The names of registers are parameters too.
struct RegisterNames {
    std::int32_t first, last;
    std::int32_t offset;  // from a register's number to its parameter's
    std::string_view name;
    std::string_view text;
    std::string (*vocabulary)(int number, bool capFN);
};

namespace {

constexpr RegisterNames operRegisters = {
    1000, 1255, 1000, "OperRegNumber", "Операционный регистр", GetOperRegisterName};
constexpr RegisterNames cashRegisters = {
    2000, 2255, 2000, "CashRegNumber", "Денежный регистр", GetCashRegisterName};
constexpr RegisterNames cashRegistersEx = {
    7096, 7522, 3000, "CashRegNumberEx", "Денежный регистр", GetCashRegisterName};
constexpr const RegisterNames* registers[] = {&operRegisters, &cashRegisters, &cashRegistersEx};

const Param* findParam(std::int32_t id) {
    const auto found = std::find_if(std::begin(params), std::end(params),
                                    [id](const Param& row) { return row.id == id; });
    return found == std::end(params) ? nullptr : found;
}

const RegisterNames* findRegisters(std::int32_t id) {
    for (const RegisterNames* row : registers)
        if (id >= row->first && id <= row->last) return row;
    return nullptr;
}

[[noreturn]] void unknownID(std::int64_t id) {
    RaiseError(result::InvalidProperty, fmt::format("Invalid parameter ID, {}", id));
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
    changedNames_.erase(changedNames_.begin(), changedNames_.lower_bound(cashRegistersEx.first));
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
    return registerName(operRegisters, number);
}
std::string TPrinterModel::GetCashRegName(std::int32_t number) const {
    return registerName(cashRegisters, number);
}
std::string TPrinterModel::GetCashRegNameEx(std::int32_t number) const {
    return registerName(cashRegistersEx, number);
}

std::string TPrinterModel::registerName(const RegisterNames& names, std::int32_t number) const {
    const std::int64_t id = std::int64_t{names.offset} + number;
    if (id < names.first || id > names.last) unknownID(id);
    const auto changed = changedNames_.find(static_cast<std::int32_t>(id));
    if (changed != changedNames_.end()) return changed->second;
    return names.vocabulary(number, namesForFN_ || &names == &cashRegistersEx);
}

int TPrinterModel::ParamCount() {
    int count = std::size(params);
    for (const RegisterNames* names : registers) count += names->last - names->first + 1;
    return count;
}

std::optional<TModelParam> TPrinterModel::ParamByIndex(int index) const {
    if (index < 0) return std::nullopt;
    if (index < std::ssize(params)) return ParamByID(params[index].id);
    index -= std::size(params);
    for (const RegisterNames* names : registers) {
        const int count = names->last - names->first + 1;
        if (index < count) return ParamByID(names->first + index);
        index -= count;
    }
    return std::nullopt;
}

std::optional<TModelParam> TPrinterModel::ParamByID(std::int32_t id) const {
    if (const Param* param = findParam(id))
        return TModelParam{id, std::string(param->name), GetRes(param->text),
                           fmt::to_string(values_[id]), fmt::to_string(param->value)};
    const RegisterNames* names = findRegisters(id);
    if (!names) return std::nullopt;
    const std::int32_t number = id - names->offset;
    return TModelParam{id, fmt::format("{}{}", names->name, number),
                       fmt::format("{} {}", GetRes(names->text), number),
                       registerName(*names, number), names->vocabulary(number, true)};
}

std::optional<std::int32_t> TPrinterModel::ParamIDByName(std::string_view name) {
    for (const Param& param : params)
        if (param.name == name) return param.id;
    for (const RegisterNames* names : registers) {
        if (!name.starts_with(names->name)) continue;
        const auto number = textToInteger(name.substr(names->name.size()));
        const std::int64_t id = number.value_or(-1) + names->offset;
        if (id >= names->first && id <= names->last) return static_cast<std::int32_t>(id);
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
