#include "commands/sales/Sales.h"

#include <algorithm>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/shifts/Shifts.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"

namespace talvex::sales {

namespace {

int registerItem(TFiscalPrinter& p, std::uint16_t operation) try {
    if (p.UseWareCode && p.GetPrinterModel().GetCapVarnok()) {
        // The ware's code stands in place of the text, and says what department it belongs to.
        constexpr int departmentOfWare = 0xFF, textSize = 40, mostWare = 9999;
        Command command = p.Cmd(operation).Password().Quantity().Price();
        command.Number(departmentOfWare, 1).Taxes().Text(Format("%.4d", p.WareCode), textSize);
        if (p.WareCode < 1 || p.WareCode > mostWare) command.Fail(InvalidProperty("WareCode"));
        return p.whenPrinted(command);
    }
    p.UpdateStringForPrinting();
    return p.whenPrinted(
        p.Cmd(operation).Password().Quantity().Price().Byte(p.Department).Taxes().PrintText());
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int openShiftAndRegister(TFiscalPrinter& p, std::uint16_t operation) {
    if (const int code = shifts::SafeOpenSession(p)) return code;
    return p.beginReceipt(registerItem(p, operation));
}

Command ware(TFiscalPrinter& p, std::uint16_t operation) {
    return p.Cmd(operation).Password().Word(p.WareCode, 1, 9999);
}

int adjust(TFiscalPrinter& p, std::uint16_t operation) {
    return p.whenPrinted(p.Cmd(operation).Password().Money(p.Summ1).Taxes().PrintText());
}

Command addClosing(TFiscalPrinter& p, Command command) {
    return command.Percent(p.DiscountOnCheck).Taxes().PrintText();
}

}  // namespace

int OpenCheck(TFiscalPrinter& p) {
    if (const int code = shifts::SafeOpenSession(p)) return code;
    return p.beginReceipt(p.whenPrinted(p.Cmd(0x8D).Password().Byte(p.CheckType)));
}

int Sale(TFiscalPrinter& p) {
    // The driver cannot take mobile payments, and such a sale must not pass for an ordinary one.
    if (p.MobilePayEnabled && p.Department == p.PayDepartment) return p.NotSupported();
    if (const int code = shifts::SafeOpenSession(p)) return code;
    return Sale2(p);
}

int Sale2(TFiscalPrinter& p) { return p.beginReceipt(registerItem(p, 0x80)); }
int Buy(TFiscalPrinter& p) { return openShiftAndRegister(p, 0x81); }
int ReturnSale(TFiscalPrinter& p) { return openShiftAndRegister(p, 0x82); }
int ReturnBuy(TFiscalPrinter& p) { return openShiftAndRegister(p, 0x83); }
int Storno(TFiscalPrinter& p) { return registerItem(p, 0x84); }

Currency sumAsSent(TFiscalPrinter& p, std::int64_t millionths, bool hasOwnSum) {
    const std::int64_t perUnit = 10'000 / p.GetSummFactor();
    if (hasOwnSum) return {p.ToMoneyUnits(p.Summ1) * perUnit};
    const auto price = static_cast<double>(p.ToMoneyUnits(p.Price));
    return {Round2(price * static_cast<double>(millionths) / 1'000'000) * perUnit};
}

int UpdateWare(TFiscalPrinter& p) {
    const Bytes name = p.StrToDevice(p.StringForPrinting);
    return p.Send(ware(p, 0x4A).Price().Byte(p.Department).Taxes().Data(name));
}
int ReadWare(TFiscalPrinter& p) { return p.Send(ware(p, 0x4B)); }
int RemoveWare(TFiscalPrinter& p) { return p.Send(ware(p, 0x4C)); }

int ExcisableOperation(TFiscalPrinter& p) {
    constexpr int operations[] = {0, 1, 2, 3, 16, 17, 18, 19};
    if (std::ranges::find(operations, p.OperationType) == std::end(operations))
        return p.InvalidParam("OperationType");
    constexpr std::size_t longestBarCode = 73, longestText = 213;
    const Bytes barCode = encode(left(p.BarCode, longestBarCode), AnsiPage);
    p.UpdateStringForPrinting();
    Command command = p.Cmd(0x8F).Password().Byte(p.OperationType).Byte(p.ExciseCode);
    command.Byte(p.Department).Price().Taxes();
    const std::size_t room = Command::Longest - command.bytes().size() - barCode.size();
    return p.beginReceipt(
        p.whenPrinted(command.PrintText(40, std::min(longestText, room)).Data(barCode)));
}

int Discount(TFiscalPrinter& p) { return adjust(p, 0x86); }
int Charge(TFiscalPrinter& p) { return adjust(p, 0x87); }
int StornoDiscount(TFiscalPrinter& p) { return adjust(p, 0x8A); }
int StornoCharge(TFiscalPrinter& p) { return adjust(p, 0x8B); }

int CheckSubTotal(TFiscalPrinter& p) { return p.PrintWithPassword<0x89>(); }

int CloseCheck(TFiscalPrinter& p) {
    return p.endReceipt(ReceiptEnd::Closed,
                        p.SendAuth(addClosing(p, p.Cmd(0x85).Password().Summs(4))));
}
int CloseCheckEx(TFiscalPrinter& p) {
    return p.endReceipt(ReceiptEnd::Closed,
                        p.SendAuth(addClosing(p, p.Cmd(0x8E).Password().Summs(16))));
}
int CloseCheckWithKPK(TFiscalPrinter& p) {
    return p.endReceipt(ReceiptEnd::Closed,
                        p.whenPrinted(addClosing(p, p.Cmd(0xCC).Password().Summs(4))));
}

int CancelCheck(TFiscalPrinter& p) {
    return p.endReceipt(ReceiptEnd::Cancelled, p.PrintWithPassword<0x88>());
}

// Only who has opened a receipt may cancel it, so this tries the operators' passwords in turn.
int SysAdminCancelCheck(TFiscalPrinter& p) {
    constexpr int operators = 29;
    int code = CancelCheck(p);
    if (code != refusal::OpenedByAnother) return code;
    const Kept kept(p.FPassword, p.FPassw);
    const std::int32_t ownPassword = p.FPassw;
    p.TableNumber = table::Passwords, p.FieldNumber = 1;
    for (int row = 1; row <= operators && code == refusal::OpenedByAnother; ++row) {
        p.RowNumber = row;
        p.Set_Password(ownPassword);
        if (const int failure = p.ReadTable()) return failure;
        p.Set_Password(p.Get_ValueOfFieldInteger());
        code = CancelCheck(p);
    }
    return code;
}

int CashIncome(TFiscalPrinter& p) { return p.whenPrinted(p.Cmd(0x50).Password().Money(p.Summ1)); }
int CashOutcome(TFiscalPrinter& p) { return p.whenPrinted(p.Cmd(0x51).Password().Money(p.Summ1)); }
int OpenDrawer(TFiscalPrinter& p) {
    return p.whenPrinted(p.Cmd(0x28).Password().Byte(p.DrawerNumber));
}

}  // namespace talvex::sales
