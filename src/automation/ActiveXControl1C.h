// The base of every automation object that 1C:Enterprise can load as an external component. It
// turns each request of the add-in protocol into a call of the object's own IDispatch, so a member
// of the type library is reachable both ways with no code of its own.
//
// It has no state but the lists of members, so any thread may call it.
#pragma once

#include <atomic>
#include <string>
#include <utility>

#include <talvex/addin.h>

#include "automation/DispItem.h"
#include "foundation/Log.h"
#include "platform/ClassServer.h"
#include "platform/TypeInfo.h"

namespace talvex {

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
    // `coclass` is the second half of the object's ProgID; its class is called T and that.
    explicit AddinProtocol(std::string coclass)
        : logger_("T" + coclass), coclass_(std::move(coclass)) {}
    virtual ~AddinProtocol() = default;

    virtual IDispatch& dispatch() = 0;
    virtual const TDispMembers& members() const = 0;

    TLogger logger_;

  private:
    HRESULT find(const char* operation, const TDispItems& items, BSTR name, LONG* index);
    HRESULT invoke(const TDispItem& method, VARIANT* result, std::span<VARIANT> params);

    std::string coclass_;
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
        if (left == 0) delete this;
        return left;
    }

  protected:
    using AddinProtocol::AddinProtocol;

    // The pointer that serves an interface, or null.
    virtual void* interfaceFor(const IID& iid) {
        if (iid == IID_IUnknown || iid == IID_IDispatch) return static_cast<Interface*>(this);
        if (iid == IID_ILanguageExtender) return static_cast<ILanguageExtender*>(this);
        if (iid == IID_IInitDone) return static_cast<IInitDone*>(this);
        return nullptr;
    }
    IDispatch& dispatch() override { return *this; }

  private:
    std::atomic<ULONG> references_ = 0;
    ServerUse use_;
};

// How the log calls a variant's type: "VT_BYREF+VT_BSTR".
std::string vtToStr(VARTYPE type);

}  // namespace talvex
