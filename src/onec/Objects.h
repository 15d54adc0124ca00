// The objects that 1C:Enterprise creates, one class for each of its equipment standards. Their
// members come from the type-library source; each passes its call to the standard's driver, which
// is created by the first one that needs it.
//
// Any thread may call them; calls of one object come one after another.
#pragma once

#include <mutex>
#include <optional>

#include <talvex/talvex1c.h>

#include "automation/ActiveXControl1C.h"
#include "onec/standards/Driver1Cst.h"
#include "onec/standards/Driver1Cst11.h"
#include "onec/standards/Driver1Cst17.h"
#include "onec/standards/Driver1Cst30.h"
#include "platform/FairLock.h"

namespace talvex {

// What the log shows of a call and of how it went: patterns for Format. The first gets the member's
// name and what comes in, the second the name, what goes out, the result and what came in.
struct LogPatterns {
    const char* called = "%s(DeviceID: %s)";
    const char* done = "%s: %s";
};

template <class Interface, class Driver>
class TObject1C : public TActiveXControl1C<Interface> {
  protected:
    using TActiveXControl1C<Interface>::TActiveXControl1C;

    void alone(FunctionRef<void()> work) override {
        const std::lock_guard guard(lock_);
        work();
    }

    // The templates behind the members; see Member1C.h.
    template <class Target, class... Arguments>
    HRESULT call(const char* name, Target target, const LogPatterns& log, Arguments... arguments);
    template <class Target, class... Arguments>
    HRESULT call(const char* name, Target target, BSTR deviceID, Arguments... arguments) {
        return call(name, target, LogPatterns{}, deviceID, arguments...);
    }
    template <class Owner, class Value>
    HRESULT get(const char* name, Value Owner::*field, const LogPatterns& log, Value* value);
    template <class Owner, class Value>
    HRESULT set(const char* name, Value Owner::*field, const LogPatterns& log, Value value);
    // A setting of the whole process, which needs no driver.
    HRESULT set(const char* name, void (*change)(int), LONG value) {
        return this->run(name, Shown::Nothing, this, [&](Variant*) {
            this->logger_.Debug("{} {}", name, value);
            change(static_cast<int>(value));
        });
    }

  private:
    template <class Method, class... Values>
    auto forward(Method method, Values&... values);
    template <class... Params, class... Values>
    bool forward(void (*operation)(TDevice1C&, Params...), std::string& deviceID,
                 Values&... values);
    template <class... Params, class... Values>
    bool forward(bool (*answer)(Params...), Values&... values) {
        return answer(values...);
    }

    Driver& driver() { return driver_ ? *driver_ : driver_.emplace(); }

    FairLock lock_;
    std::optional<Driver> driver_;
};

class TVXTalvex1C final : public TObject1C<ITalvex1C, TDriver1Cst> {
  public:
    static const ObjectClass Class;
    TVXTalvex1C() : TObject1C(Class) {}

#include "VXTalvex1CMembers.inc"
};

class TVXTalvex1C11 final : public TObject1C<ITalvex1C11, TDriver1Cst11> {
  public:
    static const ObjectClass Class;
    TVXTalvex1C11() : TObject1C(Class) {}

#include "VXTalvex1C11Members.inc"
};

class TVXTalvex1C17 final : public TObject1C<ITalvex1C17, TDriver1Cst17> {
  public:
    static const ObjectClass Class;
    TVXTalvex1C17() : TObject1C(Class) {}

#include "VXTalvex1C17Members.inc"
};

class TVXTalvex1C22 final : public TObject1C<ITalvex1C22, TDriver1Cst22> {
  public:
    static const ObjectClass Class;
    TVXTalvex1C22() : TObject1C(Class) {}

#include "VXTalvex1C22Members.inc"
};

class TVXTalvex1C30 final : public TObject1C<ITalvex1C30, TDriver1Cst30> {
  public:
    static const ObjectClass Class;
    TVXTalvex1C30() : TObject1C(Class) {}

#include "VXTalvex1C30Members.inc"
};

}  // namespace talvex
