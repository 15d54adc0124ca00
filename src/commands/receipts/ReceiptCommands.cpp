// Receipts: opening, items, discounts and surcharges, closing and cancelling; and the drawer.

#include <algorithm>
#include <mutex>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/marking/MarkingState.h"
#include "commands/shifts/Shifts.h"
#include "foundation/CodePage.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Vocabulary.h"

namespace talvex {

void TFiscalPrinter::UpdateStringForPrinting() {
    if (ItemNameLength > 0)
        StringForPrinting = std::string(left(StringForPrinting, ItemNameLength));
}

int TFiscalPrinter::OpenCheck() {
    if (const int code = shifts::SafeOpenSession(*this)) return code;
    return opened(whenPrinted(Cmd(0x8D).Password().Byte(CheckType)));
}

int TFiscalPrinter::Sale() {
    // The driver cannot take mobile payments, and such a sale must not pass for an ordinary one.
    if (MobilePayEnabled && Department == PayDepartment) return NotSupported();
    if (const int code = shifts::SafeOpenSession(*this)) return code;
    return Sale2();
}

int TFiscalPrinter::Sale2() { return opened(registerItem(0x80)); }
int TFiscalPrinter::Buy() { return openShiftAndRegister(0x81); }
int TFiscalPrinter::ReturnSale() { return openShiftAndRegister(0x82); }
int TFiscalPrinter::ReturnBuy() { return openShiftAndRegister(0x83); }
int TFiscalPrinter::Storno() { return registerItem(0x84); }

int TFiscalPrinter::openShiftAndRegister(std::uint16_t operation) {
    if (const int code = shifts::SafeOpenSession(*this)) return code;
    return opened(registerItem(operation));
}

int TFiscalPrinter::registerItem(std::uint16_t operation) try {
    if (UseWareCode && GetPrinterModel().GetCapVarnok()) {
        // The ware's code stands in place of the text, and says what department it belongs to.
        constexpr int departmentOfWare = 0xFF, textSize = 40, mostWare = 9999;
        Command command = Cmd(operation).Password().Quantity().Price();
        command.Number(departmentOfWare, 1).Taxes().Text(Format("%.4d", WareCode), textSize);
        if (WareCode < 1 || WareCode > mostWare) command.Fail(InvalidProperty("WareCode"));
        return whenPrinted(command);
    }
    UpdateStringForPrinting();
    return whenPrinted(
        Cmd(operation).Password().Quantity().Price().Byte(Department).Taxes().PrintText());
} catch (const std::exception& error) {
    return HandleException(error);
}

int TFiscalPrinter::UpdateWare() {
    const Bytes name = StrToDevice(StringForPrinting);
    return Send(ware(0x4A).Price().Byte(Department).Taxes().Data(name));
}
int TFiscalPrinter::ReadWare() { return Send(ware(0x4B)); }
int TFiscalPrinter::RemoveWare() { return Send(ware(0x4C)); }

Command TFiscalPrinter::ware(std::uint16_t operation) {
    return Cmd(operation).Password().Word(WareCode, 1, 9999);
}

int TFiscalPrinter::ExcisableOperation() {
    constexpr int operations[] = {0, 1, 2, 3, 16, 17, 18, 19};
    if (std::ranges::find(operations, OperationType) == std::end(operations))
        return InvalidParam("OperationType");
    constexpr std::size_t longestBarCode = 73, longestText = 213;
    const Bytes barCode = encode(left(BarCode, longestBarCode), AnsiPage);
    UpdateStringForPrinting();
    Command command = Cmd(0x8F).Password().Byte(OperationType).Byte(ExciseCode);
    command.Byte(Department).Price().Taxes();
    const std::size_t room = Command::Longest - command.bytes().size() - barCode.size();
    return opened(whenPrinted(command.PrintText(40, std::min(longestText, room)).Data(barCode)));
}

int TFiscalPrinter::Discount() { return adjust(0x86); }
int TFiscalPrinter::Charge() { return adjust(0x87); }
int TFiscalPrinter::StornoDiscount() { return adjust(0x8A); }
int TFiscalPrinter::StornoCharge() { return adjust(0x8B); }

int TFiscalPrinter::adjust(std::uint16_t operation) {
    return whenPrinted(Cmd(operation).Password().Money(Summ1).Taxes().PrintText());
}

int TFiscalPrinter::CheckSubTotal() { return whenPrinted(Cmd(0x89).Password()); }

int TFiscalPrinter::CloseCheck() {
    return endReceipt(ReceiptEnd::Closed, SendAuth(addClosing(Cmd(0x85).Password().Summs(4))));
}
int TFiscalPrinter::CloseCheckEx() {
    return endReceipt(ReceiptEnd::Closed, SendAuth(addClosing(Cmd(0x8E).Password().Summs(16))));
}
int TFiscalPrinter::CloseCheckWithKPK() {
    return endReceipt(ReceiptEnd::Closed, whenPrinted(addClosing(Cmd(0xCC).Password().Summs(4))));
}

Command TFiscalPrinter::addClosing(Command command) {
    return command.Percent(DiscountOnCheck).Taxes().PrintText();
}

int TFiscalPrinter::CancelCheck() {
    return endReceipt(ReceiptEnd::Cancelled, whenPrinted(Cmd(0x88).Password()));
}

// Only who has opened a receipt may cancel it, so this tries the operators' passwords in turn.
int TFiscalPrinter::SysAdminCancelCheck() {
    constexpr int operators = 29;
    int code = CancelCheck();
    if (code != refusal::OpenedByAnother) return code;
    const Kept kept(FPassword, FPassw);
    const std::int32_t ownPassword = FPassw;
    TableNumber = table::Passwords, FieldNumber = 1;
    for (int row = 1; row <= operators && code == refusal::OpenedByAnother; ++row) {
        RowNumber = row;
        Set_Password(ownPassword);
        if (const int failure = ReadTable()) return failure;
        Set_Password(Get_ValueOfFieldInteger());
        code = CancelCheck();
    }
    return code;
}

int TFiscalPrinter::CashIncome() { return whenPrinted(Cmd(0x50).Password().Money(Summ1)); }
int TFiscalPrinter::CashOutcome() { return whenPrinted(Cmd(0x51).Password().Money(Summ1)); }
int TFiscalPrinter::OpenDrawer() { return Send(Cmd(0x28).Password().Byte(DrawerNumber)); }
int TFiscalPrinter::RepeatDocument() { return whenPrinted(Cmd(0x8C).Password()); }

int TFiscalPrinter::opened(int code) {
    DrvOpenCheck();
    return code;
}

int TFiscalPrinter::endReceipt(ReceiptEnd how, int code) {
    if (how == ReceiptEnd::Closed) DrvCloseCheck();
    if (code != result::Success) return code;
    dropBegunTag();
    marking_->codes.clear();
    return code;
}

void TFiscalPrinter::DrvOpenCheck() {
    logger_.Debug("DrvOpenCheck");
    noteReceipt(
        [this](IPrinterDriver& driver) { driver.OpenCheck(connectionParams_.ComNumber, FPassw); });
}

void TFiscalPrinter::DrvCloseCheck() {
    logger_.Debug("DrvCloseCheck");
    noteReceipt([this](IPrinterDriver& driver) { driver.CloseCheck(connectionParams_.ComNumber); });
}

// The register has done its work, and the result says so whatever becomes of the note.
void TFiscalPrinter::noteReceipt(FunctionRef<void(IPrinterDriver&)> note) {
    if (ResultCode != result::Success) return;
    const std::lock_guard guard(sendLock_);
    try {
        note(GetDriver());
    } catch (const std::exception& error) {
        logger_.Error("{}", error.what());
        const auto* known = dynamic_cast<const EDriverError*>(&error);
        if (known && known->ErrorCode() == result::RemoteFailure) dropConnection();
    }
}

}  // namespace talvex
