/*
 * Carries batches of calls on an automation object between two processes as JSON text. The calling
 * end packs each call as [kind, member, value], sends the batch as one message and blocks until
 * [code, text, refusal, values] comes back. The serving end unpacks the message, runs the batch
 * through perform under the call lock and sends the outcome. A member that cannot be called is
 * raised as Refused inside perform and leaves it as text in the answer, so it crosses the line
 * like other results.
 */
#include "automation/ObjectCalls.h"

#include <mutex>
#include <nlohmann/json.hpp>
#include <stdexcept>

namespace talvex {

namespace {

using Json = nlohmann::json;

Json toJson(const Variant& value) {
    switch (value.vt) {
        case VT_EMPTY:
        case VT_NULL:
            return nullptr;
        case VT_BOOL:
            return value.boolVal != 0;
        case VT_R4:
        case VT_R8:
        case VT_DATE: {
            Variant number;
            VariantChangeType(&number, &value, VT_R8);
            return number.dblVal;
        }
        case VT_BSTR:
        case VT_CY:
            return value.utf8();
        default: {
            Variant number;
            if (FAILED(VariantChangeType(&number, &value, VT_I8))) return nullptr;
            return number.llVal;
        }
    }
}

Variant toVariant(const Json& json) {
    if (json.is_boolean()) return Variant(json.get<bool>());
    if (json.is_number_float()) return Variant(json.get<double>());
    if (json.is_string()) return Variant(json.get_ref<const std::string&>());
    if (!json.is_number()) return {};
    const auto number = json.get<std::int64_t>();
    // The narrow type is taken when the number survives the round trip: 100 becomes a LONG, while
    // 3000000000 does not fit its 32 bits and goes as VT_I8.
    if (number == static_cast<LONG>(number)) return Variant(static_cast<LONG>(number));
    Variant large;
    large.vt = VT_I8, large.llVal = number;
    return large;
}

struct Refused : std::runtime_error {
    using std::runtime_error::runtime_error;
};

Variant invoke(IDispatch& object, const std::string& member, WORD kind,
               const Variant* value = nullptr) {
    const std::u16string name = toUtf16(member);
    const char16_t* names[] = {name.c_str()};
    DISPID id = DISPID_UNKNOWN;
    if (FAILED(object.GetIDsOfNames(IID_NULL, names, 1, 0, &id)))
        throw Refused("no member " + member);
    // A plain VARIANT only borrows the contents of the value: it has no destructor, so a string in
    // it is freed once, by its owner.
    VARIANT argument = {};
    if (value) argument = *value;
    DISPPARAMS params = {&argument, nullptr, value ? 1u : 0u, 0};
    Variant result;
    EXCEPINFO exception = {};
    const HRESULT code = object.Invoke(id, IID_NULL, 0, kind, &params, value ? nullptr : &result,
                                       &exception, nullptr);
    // The strings of an EXCEPINFO are the caller's to free, so both are taken over before the
    // throw below can leave.
    String source, description;
    *source.receive() = exception.bstrSource;
    *description.receive() = exception.bstrDescription;
    if (FAILED(code)) throw Refused(member + ": " + description.utf8());
    return result;
}

void performOne(const ObjectCall& call, IDispatch& object, ObjectAnswer& answer,
                ObjectCalls& kept) {
    switch (call.kind) {
        case ObjectCall::Kind::Get:
            answer.values.push_back(invoke(object, call.member, DISPATCH_PROPERTYGET));
            break;
        case ObjectCall::Kind::Set:
            invoke(object, call.member, DISPATCH_PROPERTYPUT, &call.value);
            break;
        case ObjectCall::Kind::Call:
            answer.code = valueAs<int>(invoke(object, call.member, DISPATCH_METHOD));
            // Asked for at once, before the restoring of kept properties can change what the
            // object says.
            if (answer.code != 0)
                answer.text = invoke(object, "ResultCodeDescription", DISPATCH_PROPERTYGET).utf8();
            break;
        case ObjectCall::Kind::Keep:
            // Saved as a Set of the value read now. If the reading is refused nothing is saved, so
            // nothing is put back.
            kept.push_back({ObjectCall::Kind::Set, call.member,
                            invoke(object, call.member, DISPATCH_PROPERTYGET)});
            break;
    }
}

Variant converted(const Variant& value, VARTYPE type) {
    Variant result;
    VariantChangeType(&result, &value, type);
    return result;
}

}  // namespace

template <>
int valueAs(const Variant& value) {
    return converted(value, VT_I4).lVal;
}
template <>
bool valueAs(const Variant& value) {
    return converted(value, VT_BOOL).boolVal != 0;
}
template <>
double valueAs(const Variant& value) {
    return converted(value, VT_R8).dblVal;
}
template <>
std::string valueAs(const Variant& value) {
    return value.utf8();
}

ObjectAnswer perform(const ObjectCalls& calls, IDispatch& object) {
    ObjectAnswer answer;
    ObjectCalls kept;
    try {
        for (const ObjectCall& call : calls) {
            performOne(call, object, answer, kept);
            if (answer.code != 0) break;
        }
    } catch (const Refused& refused) {
        answer.refusal = refused.what();
    }
    // Last saved, first restored: if a property was 100 when kept, then set to 200 and kept again,
    // it gets 200 and then 100. Each entry has its own try, so one refusal does not stop the rest.
    // The entries are of kind Set, so performOne adds nothing to kept and the iterators stay
    // valid.
    for (auto call = kept.rbegin(); call != kept.rend(); ++call) try {
            performOne(*call, object, answer, kept);
        } catch (const Refused& refused) {
            answer.refusal = refused.what();
        }
    return answer;
}

ObjectAnswer callObject(MessageSocket& line, const ObjectCalls& calls) {
    Json message = Json::array();
    for (const ObjectCall& call : calls)
        message.push_back({static_cast<int>(call.kind), call.member, toJson(call.value)});
    line.send(message.dump());
    const auto received = line.receive();
    if (!received) throw std::runtime_error("the driver's program has ended");
    const Json json = Json::parse(*received);
    ObjectAnswer answer = {json[0], json[1], json[2]};
    for (const Json& value : json[3]) answer.values.push_back(toVariant(value));
    return answer;
}

// An empty message cannot be taken for a batch: even one without calls is sent as the two
// characters [].
void sayGoodbye(MessageSocket& line) { line.send(""); }

bool serveObject(MessageSocket& line, IDispatch& object, FairLock& callLock, bool& begun) {
    while (const auto message = line.receive()) {
        if (message->empty()) return true;
        begun = true;
        ObjectCalls calls;
        for (const Json& call : Json::parse(*message))
            calls.push_back({call[0].get<ObjectCall::Kind>(), call[1], toVariant(call[2])});
        ObjectAnswer answer;
        {
            // Held for the batch only, not while waiting for a message or sending the answer, so
            // other threads get their turn between batches.
            const std::lock_guard guard(callLock);
            answer = perform(calls, object);
        }
        Json values = Json::array();
        for (const Variant& value : answer.values) values.push_back(toJson(value));
        // A caller that is gone before its answer counts as a line that ended without a goodbye.
        try {
            line.send(Json{answer.code, answer.text, answer.refusal, values}.dump());
        } catch (const std::system_error&) {
            return false;
        }
    }
    return false;
}

}  // namespace talvex
