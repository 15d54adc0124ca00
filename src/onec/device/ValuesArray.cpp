/*
 * Reads the host's settings from an automation object and writes the serial number back.
 * elementsOf ties the indexes of a layout to fields of a T1CDriverParams; Read fills those fields
 * and ToStr prints the same elements, so both follow one table. The type of a field's pointer
 * picks the overload of read, which goes through element and call to the host's Get. A failure on
 * that way ends as an empty Variant, and Read decides whether the element was required.
 */
#include "onec/device/ValuesArray.h"

#include <fmt/format.h>

#include <variant>
#include <vector>

#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "onec/Texts1C.h"

namespace talvex {

namespace {

// Holds for the Settings layout, whose table leaves this index out. In the Logo layout index 5 is
// the computer's name.
constexpr int serialNumberIndex = 5;
constexpr int defaultTCPPort = 211;

using Place = std::variant<int*, bool*, float*, std::string*>;

// The place points into the record given to elementsOf, so the record has to outlive the table. An
// element is required exactly when it has a nameInErrors.
struct Element {
    int index;
    const char* name;
    Place place;
    const char* nameInErrors = nullptr;  // of one that must be there
    bool secret = false;
    bool logged = true;
};

// The same setting may have another index in each layout: Timeout is 3 for a logo and 4 among the
// settings.
std::vector<Element> elementsOf(T1CDriverParams& p, ArrayLayout layout) {
    if (layout == ArrayLayout::Logo)
        return {
            {0, "Port", &p.Port, "Port"},
            {1, "Speed", &p.Speed, "Speed"},
            {2, "Userpassword", &p.UserPassword, "UserPassword", true},
            {3, "Timeout", &p.Timeout, "Timeout"},
            {4, "ConnectionType", &p.ConnectionType},
            {5, "ComputerName", &p.ComputerName},
            {6, "IPAddress", &p.IPAddress},
            {7, "TCPPort", &p.TCPPort},
            {8, "ProtocolType", &p.ProtocolType, nullptr, false, false},
        };
    return {
        {0, "Port", &p.Port, "Port"},
        {1, "Speed", &p.Speed, "Speed"},
        {2, "Userpassword", &p.UserPassword, "UserPassword", true},
        {3, "AdminPassword", &p.AdminPassword, "AdminPassword)", true},
        {4, "Timeout", &p.Timeout, "Timeout"},
        {6, "Tax1", &p.Tax[0], "Tax1"},
        {7, "Tax2", &p.Tax[1], "Tax2"},
        {8, "Tax3", &p.Tax[2], "Tax3"},
        {9, "Tax4", &p.Tax[3], "Tax4"},
        {10, "CloseSession", &p.CloseSession, "CloseSession"},
        {11, "EnableLog", &p.EnableLog, "EnableLog"},
        {12, "PayName1", &p.PayNames[0], "PayName1"},
        {13, "PayName2", &p.PayNames[1], "PayName2"},
        {14, "PrintLogo", &p.PrintLogo},
        {15, "LogoSize", &p.LogoSize},
        {16, "ConnectionType", &p.ConnectionType},
        {17, "ComputerName", &p.ComputerName},
        {18, "IPAddress", &p.IPAddress},
        {19, "TCPPort", &p.TCPPort},
        {20, "ProtocolType", &p.ProtocolType, nullptr, false, false},
        {21, "BufferStrings", &p.BufferStrings, nullptr, false, false},
    };
}

// One overload for each type in Place, so that ToStr can print whichever an element has.
std::string shown(int value) { return fmt::format("{}", value); }
std::string shown(bool value) { return std::string(BoolToStr(value)); }
std::string shown(float value) { return Format("%.2f", double{value}); }
std::string shown(const std::string& value) { return value; }

}  // namespace

// In these overloads the pointer only selects the type and is not followed. element returns an
// empty Variant on failure, so checking vt is enough to tell a value from a missing one.
std::optional<int> TValuesArray::read(int index, int*) const {
    const Variant value = element(index, VT_I4);
    return value.vt == VT_I4 ? std::optional<int>(value.lVal) : std::nullopt;
}

// COM's true is -1, hence the comparison with zero.
std::optional<bool> TValuesArray::read(int index, bool*) const {
    const Variant value = element(index, VT_BOOL);
    return value.vt == VT_BOOL ? std::optional(value.boolVal != 0) : std::nullopt;
}

std::optional<float> TValuesArray::read(int index, float*) const {
    const Variant value = element(index, VT_R4);
    return value.vt == VT_R4 ? std::optional(value.fltVal) : std::nullopt;
}

std::optional<std::string> TValuesArray::read(int index, std::string*) const {
    const Variant value = element(index, VT_BSTR);
    return value.vt == VT_BSTR ? std::optional(value.utf8()) : std::nullopt;
}

T1CDriverParams TValuesArray::Read(ArrayLayout layout) const {
    T1CDriverParams params;
    // Set before the loop, which overwrites it only when the element can be read: without element
    // 19 the port stays 211. Other optional fields likewise keep what the record starts with.
    params.TCPPort = defaultTCPPort;
    for (const Element& e : elementsOf(params, layout))
        std::visit(
            [&](auto* place) {
                if (auto value = read(e.index, place)) {
                    *place = std::move(*value);
                } else if (e.nameInErrors) {
                    RaiseError(result::InvalidProperty,
                               Format("%s, \"%s\"", GetRes(text::MissingElement), e.nameInErrors));
                }
            },
            e.place);
    return params;
}

void TValuesArray::WriteSerialNumber(const std::string& number) const {
    Variant ignored;
    // IDispatch takes arguments last one first, so the value of Set(index, value) stands ahead of
    // the index.
    if (FAILED(call(u"Set", {Variant(number), Variant(LONG{serialNumberIndex})}, &ignored)))
        RaiseError(result::OtherFailure,
                   Format("%s \"SerialNumber\"", GetRes(text::ElementNotWritten)));
}

std::string TValuesArray::ToStr(bool withSerial, ArrayLayout layout) const {
    // Never filled: the record only lends its pointers, whose types tell how to read each element.
    T1CDriverParams types;
    std::string line;
    const auto add = [&](const char* name, const std::string& value) {
        line += fmt::format("{}{}: {}", line.empty() ? "" : "; ", name, value);
    };
    const auto textOf = [&](int index, auto* place) {
        const auto value = read(index, place);
        // The backslash keeps the last three characters from forming a trigraph where those are
        // enabled.
        return value ? shown(*value) : std::string("<?\?>");
    };
    for (const Element& e : elementsOf(types, layout))
        if (e.logged)
            add(e.name, e.secret
                            ? "***"
                            : std::visit([&](auto* p) { return textOf(e.index, p); }, e.place));
    if (withSerial) add("SerialNumber", textOf(serialNumberIndex, &types.SerialNumber));
    return line;
}

Variant TValuesArray::element(int index, VARTYPE type) const {
    Variant value, converted;
    // Empty values are sorted out before the conversion, which would turn them into 0 or an empty
    // text and make a missing element look like a set one.
    if (SUCCEEDED(call(u"Get", {Variant(LONG{index})}, &value)) && value.vt != VT_EMPTY &&
        value.vt != VT_NULL)
        VariantChangeType(&converted, &value, type);
    return converted;
}

// The arguments come in reversed order. The method's name is looked up anew on each call, and
// without an object the result is a failure code that callers treat like any other.
HRESULT TValuesArray::call(const char16_t* method, std::vector<Variant> reversed,
                           VARIANT* result) const {
    if (!array_) return E_POINTER;
    DISPID id = DISPID_UNKNOWN;
    const HRESULT found = array_->GetIDsOfNames(IID_NULL, &method, 1, 0, &id);
    if (FAILED(found)) return found;
    // Bare copies that own nothing; reversed keeps the strings alive until Invoke returns.
    std::vector<VARIANT> arguments(reversed.begin(), reversed.end());
    DISPPARAMS params = {arguments.data(), nullptr, static_cast<ULONG>(arguments.size()), 0};
    return array_->Invoke(id, IID_NULL, 0, DISPATCH_METHOD, &params, result, nullptr, nullptr);
}

}  // namespace talvex
