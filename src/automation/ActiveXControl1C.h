// The base of every automation object of the driver, all of which 1C:Enterprise can load as
// external components. It turns each request of the add-in protocol into a call of the object's own
// IDispatch, so a member of the type library is reachable both ways with no code of its own; and it
// surrounds the work of each member with what they have in common.
//
// It has no state but its class, so any thread may call it.
#pragma once

#include <atomic>
#include <exception>
#include <string>
#include <utility>

#include <talvex/addin.h>
#include <talvex/client.h>

#include "automation/ObjectClass.h"
#include "foundation/Log.h"
#include "platform/ClassServer.h"
#include "platform/FunctionRef.h"
#include "platform/Machine.h"

namespace talvex {

// How the log shows a member's value.
enum class Shown { Plainly, Unsigned, Date, Secret, NameOnly, Nothing };

// What does not depend on the object's interface.
class AddinProtocol : public ILanguageExtender, public IInitDone {
  public:
    HRESULT Init(IDispatch* connection) override;
    HRESULT Done() override;
    HRESULT GetInfo(SAFEARRAY** info) override;

    HRESULT RegisterExtensionAs(BSTR* extensionName) override;
    HRESULT GetNProps(LONG* count) override;
    HRESULT FindProp(BSTR name, LONG* index) override;
    HRESULT GetPropName(LONG index, LONG alias, BSTR* name) override;
    HRESULT GetPropVal(LONG index, VARIANT* value) override;
    HRESULT SetPropVal(LONG index, VARIANT* value) override;
    HRESULT IsPropReadable(LONG index, LONG* flag) override;
    HRESULT IsPropWritable(LONG index, LONG* flag) override;
    HRESULT GetNMethods(LONG* count) override;
    HRESULT FindMethod(BSTR name, LONG* index) override;
    HRESULT GetMethodName(LONG index, LONG alias, BSTR* name) override;
    HRESULT GetNParams(LONG index, LONG* count) override;
    HRESULT GetParamDefValue(LONG index, LONG paramIndex, VARIANT* value) override;
    HRESULT HasRetVal(LONG index, LONG* flag) override;
    HRESULT CallAsProc(LONG index, SAFEARRAY** params) override;
    HRESULT CallAsFunc(LONG index, VARIANT* result, SAFEARRAY** params) override;
    HRESULT SetLocale(BSTR locale) override;

  protected:
    explicit AddinProtocol(const ObjectClass& objectClass)
        : class_(objectClass), logger_(objectClass.typeName()) {}
    virtual ~AddinProtocol() = default;

    virtual IDispatch& dispatch() = 0;
    const TDispMembers& members() const { return class_.members(); }

    // What every member has in common: logs its name, does the work while no other thread's call
    // runs, logs the value that `work` has put into the variant, and turns whatever is thrown into
    // a failure. `out` is where the host wants the answer.
    HRESULT run(const char* name, Shown shown, const void* out, FunctionRef<void(Variant*)> work);
    virtual void alone(FunctionRef<void()> work) = 0;  // with the lock that the object's calls take

    const ObjectClass& class_;
    TLogger logger_;

  private:
    HRESULT find(const char* operation, const TDispItems& items, BSTR name, LONG* index);
    HRESULT invoke(const TDispItem& method, VARIANT* result, std::span<VARIANT> params);
    HRESULT failure(const char* name, const std::exception& error);
};

// `Interface` is the object's own dual interface, `Others` are further ones.
template <class Interface, class... Others>
class TActiveXControl1C : public Dispatch<Interface>, public Others..., public AddinProtocol {
  public:
    HRESULT QueryInterface(const IID& iid, void** object) override {
        if (!object) return E_POINTER;
        *object = interfaceFor(iid);
        if (*object) AddRef();
        return *object ? S_OK : E_NOINTERFACE;
    }
    ULONG AddRef() override { return ++references_; }
    ULONG Release() override {
        const ULONG left = --references_;
        // A forked process has none of the threads that the object would wait for.
        if (left == 0 && process_ == currentProcessId()) delete this;
        return left;
    }

  protected:
    using AddinProtocol::AddinProtocol;

    // The pointer that serves an interface, or null.
    virtual void* interfaceFor(const IID& iid) {
        if (iid == IID_IUnknown || iid == IID_IDispatch || class_.serves(iid))
            return static_cast<Interface*>(this);
        if (iid == IID_ILanguageExtender) return static_cast<ILanguageExtender*>(this);
        if (iid == IID_IInitDone) return static_cast<IInitDone*>(this);
        return nullptr;
    }
    IDispatch& dispatch() override { return *this; }
    TypeInfo& typeInfo() const override { return class_.typeInfo(); }

  private:
    std::atomic<ULONG> references_ = 0;
    const int process_ = currentProcessId();
    ServerUse use_;
};

// Creates an object for the class store.
template <class Object>
HRESULT createObject(const IID& iid, void** object) try {
    return Ptr<Object>(new Object)->QueryInterface(iid, object);
} catch (const std::exception& error) {
    SetErrorInfo(toUtf16(Object::Class.typeName()).c_str(), toUtf16(error.what()).c_str());
    return E_FAIL;
}

// How the log calls a variant's type: "VT_BYREF+VT_BSTR".
std::string vtToStr(VARTYPE type);

}  // namespace talvex
