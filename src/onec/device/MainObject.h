// The automation object through which all devices of a standard's driver reach their registers. It
// is used as a host would use it, but for a register that has fallen silent.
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

    // Money is Currency here.
    template <class Interface, class Value>
    auto get(HRESULT (Interface::*property)(Value*)) const {
        if constexpr (std::is_same_v<Value, CURRENCY>) {
            return Currency{object_.get(property).int64};
        } else {
            return object_.get(property);
        }
    }
    template <class Interface, class Host, class Value>
    void set(HRESULT (Interface::*property)(Host), const Value& value) const {
        if constexpr (std::is_same_v<Host, CURRENCY>) {
            object_.set(property, CURRENCY{value.units});
        } else {
            object_.set(property, value);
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
        return object_.run(method);
    }

  private:
    static constexpr int mostUnanswered = 2;

    static bool isLost(int code);

    Ptr<ITalvex49> object_;
    mutable int unanswered_ = 0;  // commands in a row
};

}  // namespace talvex
