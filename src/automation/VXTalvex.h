// The main automation object, which host programs create. Each member of the type library is one
// line over the templates of Member.h; the object itself owns the driver.
//
// Any thread may call it: the driver's call lock surrounds each member, first come first served.
#pragma once

#include <exception>
#include <memory>
#include <optional>
#include <string>

#include <talvex/client.h>
#include <talvex/talvex.h>

#include "automation/ActiveXControl1C.h"
#include "automation/DriverWindows.h"
#include "commands/FiscalPrinter.h"
#include "commands/bridge/BridgeServer.h"
#include "commands/tables/TableWriter.h"
#include "platform/FunctionRef.h"

namespace talvex {

// How the log shows a member's value.
enum class Shown { Plainly, Unsigned, Date, Secret, NameOnly, Nothing };

class TCashControl;
struct TCashParam;
class TSbp;

class TVXTalvex final : public TActiveXControl1C<ITalvex49, ITableWriter> {
  public:
    static HRESULT create(const IID& iid, void** object);

#include "Declarations.inc"

  protected:
    TypeInfo& typeInfo() const override;
    const TDispMembers& members() const override;
    void* interfaceFor(const IID& iid) override;

  private:
    TVXTalvex();
    ~TVXTalvex() override;

    bool IsMethodSupported();
    bool IsPropertySupported();

    // Members that open a window. Each gives a result code.
    int DoShowProperties();
    int DoShowTablesDlg();
    int DoShowAdditionalParams() { return show(DriverWindow::AdditionalParams); }
    int DoAboutBox() { return show(DriverWindow::About); }
    int show(DriverWindow window);

    // The templates behind the members; see Member.h.
    template <class Method, class Out>
    HRESULT call(const char* name, Method method, Out* result, Shown shown = Shown::Plainly);
    template <class Member, class Out>
    HRESULT get(const char* name, Member member, Out* value, Shown shown = Shown::Plainly);
    template <class Member, class In>
    HRESULT set(const char* name, Member member, In value, Shown shown = Shown::Plainly);
    template <class Owner, class Type>
    Owner& ownerOf(Type Owner::*member);
    template <class Result, class... Arguments>
    TFiscalPrinter& ownerOf(Result (*function)(TFiscalPrinter&, Arguments...));
    HRESULT callWindow(const char* name, int (TVXTalvex::*method)(), LONG* result);
    HRESULT pending(const char* name);

    // What every member has in common: logs its name, takes the call lock, does the work, logs the
    // value that `work` has put into the variant, and turns whatever is thrown into a failure.
    HRESULT run(const char* name, Shown shown, const void* out, FunctionRef<void(Variant*)> work);
    HRESULT failure(const char* name, const std::exception& error);

    TFiscalPrinter driver_;
    TCashControl& cashControl_;
    const std::unique_ptr<TSbp> sbp_;
    std::optional<BridgeMembership> bridge_;
};

}  // namespace talvex
