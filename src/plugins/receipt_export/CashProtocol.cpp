/*
 * Runs the part of a hook that is the same for every receiver: it notes the command, hands over to
 * the derived protocol and puts that protocol's questions to the register. Operator names are read
 * from the register's table and cached. The cache follows successful writes to the table and is
 * emptied when the register's serial number changes.
 */
#include "plugins/receipt_export/CashProtocol.h"

#include <talvex/talvex.h>

#include "commands/Kept.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "plugins/receipt_export/CashFrameProtocol.h"
#include "plugins/receipt_export/PosControlProtocol.h"

namespace talvex {

namespace {

constexpr int nameField = 2;  // of the table of operators

}  // namespace

void TCashProtocol::begin(std::uint16_t command) {
    // Each hook tries the link afresh; otherwise one loss would silence the questions of all later
    // hooks.
    isLinkLost_ = false;
    command_ = {driver_, command};
}

void TCashProtocol::BeforeCommand(std::uint16_t command) {
    begin(command);
    before();
}

void TCashProtocol::AfterCommand(std::uint16_t command) {
    begin(command);
    const bool renames = command_.act == Act::WriteTable && command_.result == result::Success &&
                         driver_.TableNumber == table::Passwords &&
                         driver_.FieldNumber == nameField;
    // Without this a header would go on showing the old name from the cache.
    if (renames) operatorNames_[driver_.RowNumber] = driver_.ValueOfFieldString;
    after();
}

bool TCashProtocol::ask(FunctionRef<int(TFiscalPrinter&)> question) {
    if (isLinkLost_) return false;
    const int code = question(driver_);
    // A negative code is a lost link. A positive one is a refusal, after which the next question
    // is still asked.
    isLinkLost_ = code < 0;
    return code == result::Success;
}

std::string TCashProtocol::GetOperatorName(int number) {
    constexpr int operators = 30;
    if (number < 1 || number > operators) return {};
    if (serialNumber_ != driver_.KnownSerialNumber()) operatorNames_.clear();
    serialNumber_ = driver_.KnownSerialNumber();
    if (const auto known = operatorNames_.find(number); known != operatorNames_.end())
        return known->second;
    const Kept password(driver_.FPassword, driver_.FPassw);
    driver_.Set_Password(Params.Password);
    driver_.TableNumber = table::Passwords;
    driver_.RowNumber = number;
    driver_.FieldNumber = nameField;
    const bool isTold = ask(&TFiscalPrinter::ReadTable);
    // A failure is cached as an empty name, so it is not asked about again until
    // forgetRefusedNames drops it.
    return operatorNames_[number] = isTold ? driver_.ValueOfFieldString : std::string();
}

void TCashProtocol::forgetRefusedNames() {
    std::erase_if(operatorNames_, [](const auto& entry) { return entry.second.empty(); });
}

DATE TCashProtocol::registerTime(DATE now) const {
    // A DATE counts days, with the time as a fraction: 45000 + 0.5 is noon of that day.
    return driver_.FECRDate > 0 ? driver_.FECRDate + driver_.FECRTime : now;
}

std::unique_ptr<TCashProtocol> createCashProtocol(std::uint32_t number, TFiscalPrinter& driver,
                                                  const LocalClock& now) {
    if (number == cpCashControl)
        return std::make_unique<TCashFrameProtocol>(driver, now, CashControlVersion::v1_31);
    if (number == cpCashControl_2_11)
        return std::make_unique<TCashFrameProtocol>(driver, now, CashControlVersion::v2_11);
    return std::make_unique<TPosControlProtocol>(driver, now);
}

}  // namespace talvex
