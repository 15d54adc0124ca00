// The main automation object, which host programs create. Each member of the type library is one
// line over the templates of Member.h; the object itself owns the driver and its call lock.
//
// Any thread may call it: the call lock surrounds each member, first come first served.
#pragma once

#include <atomic>
#include <exception>
#include <memory>
#include <string>

#include <talvex/client.h>
#include <talvex/talvex.h>

#include "commands/FiscalPrinter.h"
#include "foundation/Log.h"
#include "platform/ClassServer.h"
#include "platform/FairLock.h"
#include "platform/FunctionRef.h"
#include "platform/TypeInfo.h"

namespace talvex {

TypeInfo& talvexTypeInfo();

// How the log shows a member's value.
enum class Shown { Plainly, Unsigned, Date, Secret, NameOnly, Nothing };

class TVXTalvex final : public Dispatch<ITalvex49> {
  public:
    static HRESULT create(const IID& iid, void** object);

    HRESULT QueryInterface(const IID& iid, void** object) override;
    ULONG AddRef() override { return ++references_; }
    ULONG Release() override;

#include "Declarations.inc"

  protected:
    TypeInfo& typeInfo() const override { return talvexTypeInfo(); }

  private:
    TVXTalvex();
    ~TVXTalvex() = default;

    // The templates behind the members; see Member.h.
    template <class Method, class Out>
    HRESULT call(const char* name, Method method, Out* result, Shown shown = Shown::Plainly);
    template <class Member, class Out>
    HRESULT get(const char* name, Member member, Out* value, Shown shown = Shown::Plainly);
    template <class Member, class In>
    HRESULT set(const char* name, Member member, In value, Shown shown = Shown::Plainly);
    HRESULT pending(const char* name);

    // What every member has in common: logs its name, takes the call lock, does the work, logs the
    // value that `work` has put into the variant, and turns whatever is thrown into a failure.
    HRESULT run(const char* name, Shown shown, const void* out, FunctionRef<void(Variant*)> work);
    HRESULT failure(const char* name, const std::exception& error);

    std::atomic<ULONG> references_ = 0;
    ServerUse use_;
    TLogger logger_{"TVXTalvex"};
    FairLock callLock_;
    std::unique_ptr<TFiscalPrinter> driver_;
};

}  // namespace talvex
