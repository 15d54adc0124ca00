// The templates behind the members of the automation object. They only convert values; what takes
// time or code stands in AddinProtocol::run, once. Members are passed as function arguments, since
// one instance then serves all that have the same types.
#pragma once

#include <functional>
#include <type_traits>

#include "automation/Convert.h"
#include "automation/VXTalvex.h"

namespace talvex {

// A value as the log shows it.
template <class Value>
void describe(Value value, Shown shown, Variant& text) {
    if constexpr (std::is_same_v<Value, VARIANT>) {
        VariantCopy(&text, &value);
    } else if constexpr (std::is_same_v<Value, BSTR>) {
        text = Variant(textOf(value));
    } else if constexpr (std::is_same_v<Value, CURRENCY>) {
        text = Variant(value);
    } else if constexpr (std::is_same_v<Value, VARIANT_BOOL>) {
        text = Variant(value != 0);
    } else if constexpr (std::is_same_v<Value, ULONG>) {
        text.vt = VT_UI4, text.ulVal = value;
    } else if constexpr (std::is_same_v<Value, double>) {
        text = Variant(value);
        if (shown == Shown::Date) text.vt = VT_DATE;
    } else {
        text = Variant(static_cast<LONG>(value));
        if (shown == Shown::Unsigned) text.vt = VT_UI4;
    }
}

// The object that a member pointer belongs to.
template <class Owner, class Type>
Owner& TVXTalvex::ownerOf(Type Owner::*) {
    if constexpr (std::is_same_v<Owner, TVXTalvex>) {
        return *this;
    } else if constexpr (std::is_base_of_v<Owner, TFiscalPrinter>) {
        return driver_;
    } else if constexpr (std::is_base_of_v<Owner, TLogicDevices>) {
        return driver_.Devices();
    } else if constexpr (std::is_same_v<Owner, TPrinterCommands>) {
        return driver_.Catalogue();
    } else if constexpr (std::is_same_v<Owner, TLogFile>) {
        return Logger();
    } else if constexpr (std::is_same_v<Owner, TCashControl>) {
        return cashControl_;
    } else if constexpr (std::is_same_v<Owner, TCashParam>) {
        return cashControl_.Params.Items[0];
    } else if constexpr (std::is_same_v<Owner, TSbp>) {
        return *sbp_;
    } else if constexpr (std::is_same_v<Owner, TReceiptCopies>) {
        return *copies_;
    } else {
        return driver_.ConnectionParams();
    }
}

// A family's function takes the driver object itself.
template <class Result, class... Arguments>
TFiscalPrinter& TVXTalvex::ownerOf(Result (*)(TFiscalPrinter&, Arguments...)) {
    return driver_;
}

template <class Owner, class Setter, class Argument, class In>
void setThrough(Owner& owner, Setter setter, In value) {
    std::remove_cvref_t<Argument> argument{};
    fromHost(value, argument);
    std::invoke(setter, owner, argument);
}
template <class Owner, class Result, class Argument, class In>
void setThrough(Owner& owner, Result (Owner::*setter)(Argument), In value) {
    setThrough<Owner, decltype(setter), Argument>(owner, setter, value);
}
template <class Result, class Argument, class In>
void setThrough(TFiscalPrinter& printer, Result (*setter)(TFiscalPrinter&, Argument), In value) {
    setThrough<TFiscalPrinter, decltype(setter), Argument>(printer, setter, value);
}

template <class Method, class Out>
HRESULT TVXTalvex::call(const char* name, Method method, Out* result, Shown shown) {
    return get(name, method, result, shown);
}

template <class Member, class Out>
HRESULT TVXTalvex::get(const char* name, Member member, Out* value, Shown shown) {
    return run(name, shown, value, [&](Variant* logged) {
        toHost(std::invoke(member, ownerOf(member)), value);
        if (logged) describe(*value, shown, *logged);
    });
}

template <class Member, class In>
HRESULT TVXTalvex::set(const char* name, Member member, In value, Shown shown) {
    return run(name, shown, this, [&](Variant* logged) {
        auto& owner = ownerOf(member);
        if constexpr (std::is_member_object_pointer_v<Member>) {
            fromHost(value, owner.*member);
        } else {
            setThrough(owner, member, value);
        }
        if (logged) describe(value, shown, *logged);
    });
}

}  // namespace talvex
