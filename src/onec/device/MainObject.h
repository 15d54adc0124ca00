// The automation object through which all devices of a standard's driver reach their registers. It
// is used as a host would use it; this only turns its members into C++: texts are UTF-8, flags are
// bool, money is Currency, and a member that fails as such raises.
//
//     driver.set(&ITalvex49::Set_Password, 30);
//     const int code = driver.run(&ITalvex49::Beep);
//
// Belongs to one object of 1C, whose calls come one after another.
#pragma once

#include <string>
#include <type_traits>

#include <talvex/client.h>
#include <talvex/talvex.h>

#include "automation/Convert.h"
#include "foundation/DriverError.h"

namespace talvex {

class TMainObject {
  public:
    TMainObject();

    template <class Interface, class Value>
    auto get(HRESULT (Interface::*property)(Value*)) const {
        if constexpr (std::is_same_v<Value, BSTR>) {
            String text;
            expect((object_.get()->*property)(text.receive()));
            return text.utf8();
        } else if constexpr (std::is_same_v<Value, VARIANT>) {
            Variant value;
            expect((object_.get()->*property)(&value));
            return value;
        } else {
            Value value{};
            expect((object_.get()->*property)(&value));
            if constexpr (std::is_same_v<Value, VARIANT_BOOL>) {
                return value != 0;
            } else if constexpr (std::is_same_v<Value, CURRENCY>) {
                return Currency{value.int64};
            } else {
                return value;
            }
        }
    }

    template <class Interface, class Host, class Value>
    void set(HRESULT (Interface::*property)(Host), const Value& value) const {
        if constexpr (std::is_same_v<Host, BSTR>) {
            expect((object_.get()->*property)(String(std::string_view(value)).get()));
        } else if constexpr (std::is_same_v<Host, VARIANT_BOOL>) {
            expect((object_.get()->*property)(value ? VARIANT_TRUE : VARIANT_FALSE));
        } else if constexpr (std::is_same_v<Host, CURRENCY>) {
            expect((object_.get()->*property)(CURRENCY{Currency(value).units}));
        } else {
            expect((object_.get()->*property)(static_cast<Host>(value)));
        }
    }

    // Gives the result code. A register that has left two commands in a row without an answer gets
    // no more of them until somebody hopes again: the cashier would wait for each.
    template <class Interface>
    int run(HRESULT (Interface::*method)(LONG*)) const {
        if (unanswered_ >= mostUnanswered) return result::NoConnection;
        const int code = always(method);
        unanswered_ = isLost(code) ? unanswered_ + 1 : 0;
        return code;
    }
    void hope() const { unanswered_ = 0; }
    void giveUp() const { unanswered_ = mostUnanswered; }

    // The same for what needs no answer of the register.
    template <class Interface>
    int always(HRESULT (Interface::*method)(LONG*)) const {
        return static_cast<int>(get(method));
    }

  private:
    static constexpr int mostUnanswered = 2;

    static void expect(HRESULT result);
    static bool isLost(int code);

    Ptr<ITalvex49> object_;
    mutable int unanswered_ = 0;  // commands in a row
};

}  // namespace talvex
