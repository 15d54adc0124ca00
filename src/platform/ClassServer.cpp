#include "platform/ClassServer.h"

#include <fmt/format.h>
#include <unistd.h>

#include <exception>
#include <system_error>

#include <talvex/client.h>

#include "platform/ClassStore.h"
#include "platform/Guid.h"
#include "platform/SettingsStore.h"

namespace talvex {

namespace {

class ClassFactory final : public IClassFactory {
  public:
    explicit ClassFactory(const ServedClass& served) : served_(served) {}

    HRESULT QueryInterface(const IID& iid, void** object) override {
        if (!object) return E_POINTER;
        const bool known = iid == IID_IUnknown || iid == IID_IClassFactory;
        *object = known ? this : nullptr;
        if (known) AddRef();
        return known ? S_OK : E_NOINTERFACE;
    }
    ULONG AddRef() override { return ++references_; }
    ULONG Release() override {
        const ULONG left = --references_;
        if (left == 0) delete this;
        return left;
    }
    HRESULT CreateInstance(IUnknown* outer, const IID& iid, void** object) override {
        if (!object) return E_POINTER;
        *object = nullptr;
        return outer ? CLASS_E_NOAGGREGATION : served_.create(iid, object);
    }
    HRESULT LockServer(LONG lock) override {
        ClassServer::uses() += lock ? 1 : -1;
        return S_OK;
    }

  private:
    const ServedClass& served_;
    std::atomic<ULONG> references_ = 0;
    ServerUse use_;
};

bool isRoot() { return geteuid() == 0; }

HRESULT failure(HRESULT code, const std::exception& error) {
    SetErrorInfo(u"Talvex", toUtf16(error.what()).c_str());
    return code;
}

}  // namespace

ClassServer::ClassServer(std::string_view name, Path file, std::span<const ServedClass> classes)
    : name_(name), file_(std::move(file)), classes_(classes) {}

std::atomic<LONG>& ClassServer::uses() {
    static auto& count = *new std::atomic<LONG>(0);
    return count;
}

HRESULT ClassServer::getClassObject(const CLSID& id, const IID& iid, void** factory) const {
    if (!factory) return E_POINTER;
    *factory = nullptr;
    for (const ServedClass& served : classes_)
        if (served.id == id)
            return Ptr<IClassFactory>(new ClassFactory(served))->QueryInterface(iid, factory);
    return CLASS_E_CLASSNOTAVAILABLE;
}

HRESULT ClassServer::registerClasses() const try {
    const auto enter = [this](SettingsKey& tree) {
        for (const ServedClass& served : classes_) {
            const std::string progID = fmt::format("{}.{}", name_, served.name);
            SettingsKey& byName = tree.make(progID);
            byName.values[""] = std::string(served.description);
            byName.make("CLSID").values[""] = guidToText(served.id);

            SettingsKey& byID = tree.make(classKey(served.id));
            byID.values[""] = std::string(served.description);
            byID.make("ProgID").values[""] = progID;
            SettingsKey& library = byID.make("InprocServer32");
            library.values[""] = file_.string();
            library.values["ThreadingModel"] = std::string(served.threading);
        }
    };
    try {
        changeSettings(SettingsRoot::MachineClasses, enter);
    } catch (const std::system_error&) {
        if (isRoot()) throw;  // who registers for all
        changeSettings(SettingsRoot::UserClasses, enter);
    }
    return S_OK;
} catch (const std::exception& error) {
    return failure(SELFREG_E_CLASS, error);
}

HRESULT ClassServer::unregisterClasses() const try {
    bool isRemoved = false;
    for (const SettingsRoot root : {SettingsRoot::UserClasses, SettingsRoot::MachineClasses}) try {
            const SettingsKey known = readSettings(root);
            const auto isOurs = [&](const ServedClass& served) {
                return known.find(classKey(served.id));
            };
            if (std::none_of(classes_.begin(), classes_.end(), isOurs)) continue;
            changeSettings(root, [this](SettingsKey& tree) {
                for (const ServedClass& served : classes_) {
                    tree.remove(classKey(served.id));
                    tree.remove(fmt::format("{}.{}", name_, served.name));
                }
            });
            isRemoved = true;
        } catch (const std::system_error&) {
            if (isRoot() || !isRemoved) throw;  // a user's own is all that he can remove
        }
    return S_OK;
} catch (const std::exception& error) {
    return failure(SELFREG_E_CLASS, error);
}

}  // namespace talvex
