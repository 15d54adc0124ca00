// What one model of registers has and how wide its fields are. The command layer asks all the time,
// so a parameter is a number in an array. A model also names the cash and operating registers;
// those names are made when someone asks. A plain value: copy it, and use one copy in one thread at
// a time.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

namespace talvex {

struct TModelParamRec {
    std::int32_t ID = 0;
    std::string Name;  // in Models.xml
    std::string Text;  // for people
    std::string Value;
    std::string DefValue;
};

class TPrinterModel {
  public:
    TPrinterModel();  // with the defaults, for a register that no list knows

    std::string Name;
    std::int32_t ModelID = 0;  // as the register reports it

// GetCapFN() and SetCapFN(), GetMaxCmdLength() and so on.
#define FLAG(id, name, value, text)                     \
    bool Get##name() const { return values_[id] != 0; } \
    void Set##name(bool value_) { SetParamValue(id, value_); }
#define NUMBER(id, name, value, text)                      \
    std::int32_t Get##name() const { return values_[id]; } \
    void Set##name(std::int32_t value_) { SetParamValue(id, value_); }
#include "foundation/ModelParams.inc"
#undef FLAG
#undef NUMBER

    // By number, as hosts know them: the parameters above, 31 (unused), the model's own ID and
    // name, and the names of registers. A number that no parameter has raises EDriverError.
    static constexpr std::int32_t UnusedID = 31, ModelIDParam = 32, NameParam = 33;
    static constexpr std::int32_t FirstRegisterName = 1000;
    using ParamValue = std::variant<std::int32_t, std::string>;
    ParamValue GetParamValue(std::int32_t id) const;
    void SetParamValue(std::int32_t id, std::int32_t value);
    void SetParamValue(std::int32_t id, std::string_view value);

    // The names of registers, which follow the fiscal storage when CapFN is set.
    std::string GetOperRegName(std::int32_t number) const;
    std::string GetCashRegName(std::int32_t number) const;
    std::string GetCashRegNameEx(std::int32_t number) const;

    // All parameters but 31 to 33, in ascending order.
    static int ParamCount();
    std::optional<TModelParamRec> ParamByIndex(int index) const;
    std::optional<TModelParamRec> ParamByID(std::int32_t id) const;

    // For Models.xml: the parameter of this name, and its value, which renames nothing.
    static std::optional<std::int32_t> ParamIDByName(std::string_view name);
    void LoadParamValue(std::int32_t id, std::string_view value);

  private:
    static constexpr int lastParam = 84;

    std::string registerName(std::int32_t id) const;

    std::array<std::int32_t, lastParam + 1> values_{};  // by number
    bool namesForFN_ = true;
    std::map<std::int32_t, std::string> changedNames_;  // where they are not the vocabulary's
};

// The second family of models, which keeps some settings in other tables.
bool IsModelType2(std::int32_t modelID);

}  // namespace talvex
