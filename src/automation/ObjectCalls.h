// Calls of an automation object that come from another process. Those that belong together travel
// as one message and run under one hold of the object's call lock, so no other thread of the host
// comes between them, and a window that dies never leaves the lock taken.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include <talvex/client.h>

#include "platform/FairLock.h"
#include "platform/MessageSocket.h"

namespace talvex {

struct ObjectCall {
    enum class Kind {
        Get,
        Set,
        Call,
        Keep,  // the property gets its value back after the last call, however that went
    };
    Kind kind;
    std::string member;
    Variant value = {};  // to set
};

using ObjectCalls = std::vector<ObjectCall>;

// Get("Timeout"), Set("Timeout", 100), Call("Connect"), Keep("Password")
inline ObjectCall Get(std::string_view property) {
    return {ObjectCall::Kind::Get, std::string(property)};
}
template <class Value>
ObjectCall Set(std::string_view property, const Value& value) {
    return {ObjectCall::Kind::Set, std::string(property), Variant(value)};
}
inline ObjectCall Call(std::string_view method) {
    return {ObjectCall::Kind::Call, std::string(method)};
}
inline ObjectCall Keep(std::string_view property) {
    return {ObjectCall::Kind::Keep, std::string(property)};
}

// A value as int, bool, double or std::string; 0 or "" when it has no such form.
template <class Value>
Value valueAs(const Variant& value);
template <>
int valueAs(const Variant& value);
template <>
bool valueAs(const Variant& value);
template <>
double valueAs(const Variant& value);
template <>
std::string valueAs(const Variant& value);

// The first method that fails ends the calls.
struct ObjectAnswer {
    int code = 0;                 // of the last method
    std::string text;             // what the object says of a code that is not 0
    std::string refusal;          // why a member could not be called at all
    std::vector<Variant> values;  // one for each property read

    template <class Value>
    Value value(std::size_t index) const {
        return valueAs<Value>(values.at(index));
    }
};

ObjectAnswer perform(const ObjectCalls& calls, IDispatch& object);

// The calling end.
ObjectAnswer callObject(MessageSocket& line, const ObjectCalls& calls);
void sayGoodbye(MessageSocket& line);

// The object's end: serves until the other says goodbye. `begun` becomes true with the first call;
// the answer is false when the line ends without a goodbye.
bool serveObject(MessageSocket& line, IDispatch& object, FairLock& callLock, bool& begun);

}  // namespace talvex
