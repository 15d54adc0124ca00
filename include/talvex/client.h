// The object model for C++: an object's members as C++ values, and owners for interface pointers,
// texts and variants, which free themselves. For C++ only; C programs find nothing here. Header
// only; like any C++ value, one object belongs to one thread at a time.
#pragma once

#ifdef __cplusplus
#include <cstddef>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include <talvex/automation.h>

namespace talvex {

// UTF-8 to the text of the object model and back. Damaged input gives U+FFFD, never an error.
std::u16string toUtf16(std::string_view utf8);
std::string toUtf8(std::u16string_view utf16);

// Owns a BSTR.
class String {
  public:
    String() = default;
    explicit String(std::u16string_view text)
        : text_(SysAllocStringLen(text.data(), static_cast<ULONG>(text.size()))) {}
    explicit String(std::string_view utf8) : String(std::u16string_view(toUtf16(utf8))) {}
    String(const String& other) : String(other.view()) {}
    String(String&& other) noexcept : text_(std::exchange(other.text_, nullptr)) {}
    ~String() { SysFreeString(text_); }
    String& operator=(String other) noexcept {
        std::swap(text_, other.text_);
        return *this;
    }

    BSTR get() const { return text_; }
    std::u16string_view view() const { return {text_ ? text_ : u"", SysStringLen(text_)}; }
    std::string utf8() const { return toUtf8(view()); }
    BSTR* receive() {
        *this = String();
        return &text_;
    }
    BSTR release() { return std::exchange(text_, nullptr); }

  private:
    BSTR text_ = nullptr;
};

// Owns a VARIANT.
class Variant : public VARIANT {
  public:
    Variant() { VariantInit(this); }
    explicit Variant(LONG value) : Variant() { vt = VT_I4, lVal = value; }
    explicit Variant(double value) : Variant() { vt = VT_R8, dblVal = value; }
    explicit Variant(bool value) : Variant() {
        vt = VT_BOOL, boolVal = value ? VARIANT_TRUE : VARIANT_FALSE;
    }
    explicit Variant(CURRENCY value) : Variant() { vt = VT_CY, cyVal = value; }
    explicit Variant(std::string_view utf8) : Variant() {
        vt = VT_BSTR, bstrVal = String(utf8).release();
    }
    explicit Variant(const char* utf8) : Variant(std::string_view(utf8)) {}
    Variant(const Variant& other) : Variant() { VariantCopy(this, &other); }
    Variant(Variant&& other) noexcept : Variant() { swap(other); }
    ~Variant() { VariantClear(this); }
    Variant& operator=(Variant other) noexcept {
        swap(other);
        return *this;
    }

    // The value as text, "" for a value that has none.
    std::string utf8() const {
        Variant text;
        if (FAILED(VariantChangeType(&text, this, VT_BSTR))) return {};
        return toUtf8({text.bstrVal ? text.bstrVal : u"", SysStringLen(text.bstrVal)});
    }

  private:
    void swap(Variant& other) noexcept { std::swap<VARIANT>(*this, other); }
};

// Why the last call on this thread has failed. Reading it takes it away.
inline std::string lastErrorText() {
    String description;
    GetErrorInfo(nullptr, description.receive());
    return description.utf8();
}

// Holds one reference to an interface. An object's members are read, written and called through it
// as C++ values: texts are UTF-8, flags are bool, and how a method ended is what `run` returns.
//
//     till.set(&ITalvex49::Set_Password, 30);
//     if (till.run(&ITalvex49::Beep) != 0)
//         std::cerr << till.get(&ITalvex49::Get_ResultCodeDescription);
//
// Amounts are CURRENCY{1'200'000} for 120 roubles. Methods with parameters are called through `->`.
// What fails without a result code, such as a property that cannot be read, throws
// std::runtime_error with the reason.
template <class Interface>
class Ptr {
  public:
    Ptr() = default;
    explicit Ptr(Interface* pointer) : pointer_(pointer) {
        if (pointer_) pointer_->AddRef();
    }
    Ptr(const Ptr& other) : Ptr(other.pointer_) {}
    Ptr(Ptr&& other) noexcept : pointer_(std::exchange(other.pointer_, nullptr)) {}
    ~Ptr() {
        if (pointer_) pointer_->Release();
    }
    Ptr& operator=(Ptr other) noexcept {
        std::swap(pointer_, other.pointer_);
        return *this;
    }

    template <class Owner, class Value>
    auto get(HRESULT (Owner::*property)(Value*)) const {
        if constexpr (std::is_same_v<Value, BSTR>) {
            String text;
            expect((pointer_->*property)(text.receive()));
            return text.utf8();
        } else {
            std::conditional_t<std::is_same_v<Value, VARIANT>, Variant, Value> value{};
            expect((pointer_->*property)(&value));
            if constexpr (std::is_same_v<Value, VARIANT_BOOL>) {
                return value != VARIANT_FALSE;
            } else {
                return value;
            }
        }
    }
    template <class Owner, class Host, class Value>
    void set(HRESULT (Owner::*property)(Host), const Value& value) const {
        if constexpr (std::is_same_v<Host, BSTR>) {
            expect((pointer_->*property)(String(std::string_view(value)).get()));
        } else if constexpr (std::is_same_v<Host, VARIANT_BOOL>) {
            expect((pointer_->*property)(value ? VARIANT_TRUE : VARIANT_FALSE));
        } else {
            expect((pointer_->*property)(value));  // no cast: a plain number is no amount
        }
    }
    template <class Owner>
    [[nodiscard]] LONG run(HRESULT (Owner::*method)(LONG*)) const {
        return get(method);
    }

    Interface* get() const { return pointer_; }
    Interface* operator->() const { return pointer_; }
    explicit operator bool() const { return pointer_ != nullptr; }

    // For functions that hand out a reference through a pointer argument.
    Interface** receive() {
        *this = Ptr();
        return &pointer_;
    }
    void** receiveVoid() { return reinterpret_cast<void**>(receive()); }
    Interface* release() { return std::exchange(pointer_, nullptr); }

  private:
    static void expect(HRESULT result) {
        if (SUCCEEDED(result)) return;
        const std::string text = lastErrorText();
        throw std::runtime_error(text.empty() ? "the call failed" : text);
    }

    Interface* pointer_ = nullptr;
};

// Creates the object that a ProgID such as "Addin.VXTalvex" names. Throws std::runtime_error with
// the reason when that fails.
template <class Interface>
Ptr<Interface> create(std::string_view progID, const IID& iid) {
    CLSID classID;
    Ptr<Interface> object;
    HRESULT result = CLSIDFromProgID(toUtf16(progID).c_str(), &classID);
    if (SUCCEEDED(result)) result = CoCreateInstance(classID, nullptr, iid, object.receiveVoid());
    if (SUCCEEDED(result)) return object;
    throw std::runtime_error("cannot create " + std::string(progID) + ": " + lastErrorText());
}

}  // namespace talvex
#endif
