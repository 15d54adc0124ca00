#include "plugins/Questions.h"

#include <utility>

#include "commands/Kept.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/FormatChange.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"

namespace talvex {

Questions::Questions(TFiscalPrinter& driver) : driver_(driver), hostPassword_(driver.FPassw) {
    driver_.Set_Password(driver_.SysAdminPassword);
    driver_.RequestErrorDescription = false;  // nobody reads it
    driver_.PluginsEnabled = false;           // to the others it would look like the host's command
}

bool Questions::put(FunctionRef<int()> question) {
    if (isLinkLost_) return false;
    int code = question();
    // A line that has failed once is mostly back at once. Without frames around the answer, a lost
    // one is only too short.
    const bool isLost = !driver_.FConnected || code == result::AnswerLength;
    if (isLost && std::exchange(mayRepeat_, false)) code = question();
    if (code == refusal::StillPrinting && mayWait_) {
        letPrinterFinish();
        if (!isLinkLost_) code = question();
    }
    isLinkLost_ = !driver_.FConnected;
    return code == result::Success;
}

void Questions::letPrinterFinish() {
    if (isLinkLost_ || !mayWait_) return;
    mayWait_ = driver_.letPrinterFinish() == result::Success;
    isLinkLost_ = !driver_.FConnected;
}

bool Questions::ask(FunctionRef<int(TFiscalPrinter&)> question) {
    return put([&] { return question(driver_); });
}

bool Questions::askAsHost(FunctionRef<int(TFiscalPrinter&)> question) {
    const Kept password(driver_.FPassword, driver_.FPassw);
    driver_.Set_Password(hostPassword_);
    return ask(question);
}

std::string Questions::setting(int table, int row, int field) {
    std::string value;
    put([&] { return driver_.guarded([&] { value = driver_.ReadTableStr(table, row, field); }); });
    return value;
}

std::optional<int> Questions::formatVersion() {
    int version = 0;
    const bool isTold = put([&] {
        return driver_.guarded(
            [&] { version = static_cast<int>(FormatChange(driver_).ReadFFDVersion()); });
    });
    return isTold ? std::optional(version) : std::nullopt;
}

// The register tells the last closed one.
int Questions::shift() const {
    return driver_.SessionNumber + (driver_.FECRMode != mode::ShiftClosed);
}

std::optional<int> Questions::operationRegister(int number) {
    driver_.RegisterNumber = number;
    if (!ask(&shifts::GetOperationReg)) return std::nullopt;
    return driver_.FContentsOfOperationRegister;
}

std::optional<Currency> Questions::toldMoneyRegister(int number) {
    constexpr int lastOfOneByte = 0xFF;
    driver_.RegisterNumber = number;
    const bool isTold = ask(number > lastOfOneByte ? &shifts::GetCashRegEx : &shifts::GetCashReg);
    return isTold ? std::optional(driver_.ContentsOfCashRegister) : std::nullopt;
}

}  // namespace talvex
