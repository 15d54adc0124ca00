// The value array in which a host of standard 1.0 hands over its settings: an object with the
// methods Get(index) and Set(index, value). What cannot be read, for whatever reason, is missing.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include <talvex/client.h>

#include "onec/device/DeviceParams.h"

namespace talvex {

// Which elements it has: the settings of a register, or those with which a logo is loaded.
enum class ArrayLayout { Settings, Logo };

class TValuesArray {
  public:
    TValuesArray() = default;
    explicit TValuesArray(IDispatch* array) : array_(array) {}

    // Raises when a required element is missing.
    T1CDriverParams Read(ArrayLayout layout = ArrayLayout::Settings) const;
    void WriteSerialNumber(const std::string& number) const;  // raises
    // For the log.
    std::string ToStr(bool withSerial, ArrayLayout layout = ArrayLayout::Settings) const;

  private:
    // An element in the type that the pointer has.
    std::optional<int> read(int index, int*) const;
    std::optional<bool> read(int index, bool*) const;
    std::optional<float> read(int index, float*) const;
    std::optional<std::string> read(int index, std::string*) const;

    Variant element(int index, VARTYPE type) const;  // empty when it is missing
    HRESULT call(const char16_t* method, std::vector<Variant> reversed, VARIANT* result) const;

    Ptr<IDispatch> array_;
};

}  // namespace talvex
