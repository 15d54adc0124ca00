/*
 * Makes one fiscal receipt out of a package from 1C. doProcessCheck reads the package, splits its
 * lines, asks a FiscalDocument whether an earlier call made this receipt already, and if not
 * opens, fills and closes it; the numbers for 1C are then read from the driver. A failure before
 * the closing cancels the receipt, while Close decides for itself. A receipt that could not be
 * cancelled is noted in RegisterMemory under the serial number, where CancelLeftOpen finds it
 * later.
 */
#include "onec/receipts/ProcessCheck.h"

#include <stdexcept>

#include "commands/documents/RegisterMemory.h"
#include "foundation/PrinterModel.h"
#include "onec/device/FieldChanges.h"
#include "onec/device/FiscalDocument.h"
#include "onec/device/Printing1C.h"
#include "onec/device/Tags1C.h"
#include "onec/receipts/FiscalLine.h"
#include "onec/receipts/Receipts1C.h"

namespace talvex::receipts {

namespace {

constexpr int standard22 = 22;

// The destructor runs on success and on an exception alike, so a receipt opened by a session
// serves one sale at most.
struct EndOfSession {
    TDevice1C& device;
    ~EndOfSession() { device.FSessionRegOpened = false; }
};

// All sales as the register takes them: in whole kopecks, and a position of the older standard may
// be two lines.
void SplitLines(TPositions1C& receipt) {
    // A second list is needed because one position may become two. The positions are moved out on
    // the way, so receipt.Items is not usable until the last line puts the new list in.
    std::vector<TPosition1C> items;
    for (TPosition1C& position : receipt.Items) {
        if (const auto* older = std::get_if<TFiscalString>(&position)) {
            for (TFiscalString22& line : RegisterLines(*older)) items.emplace_back(std::move(line));
            continue;
        }
        if (auto* line = std::get_if<TFiscalString22>(&position))
            line->SumWithDiscount = WholeKopecks(line->SumWithDiscount);
        items.push_back(std::move(position));
    }
    receipt.Items = std::move(items);
}

// The additional attribute is used twice: printed when there is one, and sent as tag 1192 ahead of
// the agent's tags. The remaining tags follow, and a single SendTags call takes them together.
void SendReceiptTags(TDevice1C& device, const TPositions1C& receipt) {
    if (!receipt.AdditionalAttribute.empty())
        PrintPair(device, "ДОП.РЕКВ.", receipt.AdditionalAttribute);
    Tag1C::Members tags = AgentTags(receipt.AgentData);
    tags.insert(tags.begin(), {1192, receipt.AdditionalAttribute});
    tags.insert(tags.end(), {{1171, receipt.PurveyorData.PurveyorPhone},
                             AgentTag(1057, receipt.AgentSign),
                             UserAttributeTag(receipt.UserAttribute),
                             {1227, receipt.CustomerInfo},
                             {1228, receipt.CustomerINN}});
    SendTags(device, TagOf::Document, tags);
}

// A position holds one kind, so at most one branch acts. TFiscalString has no branch because
// SplitLines has replaced it; that step must come first, or such a position would be passed over
// in silence.
void PrintPosition(TDevice1C& device, const TPosition1C& position) {
    if (const auto* line = std::get_if<TFiscalString22>(&position))
        PrintFiscalLineFN(device, *line);
    if (const auto* text = std::get_if<TNonFiscalString>(&position))
        printing::PrintNonFiscalString(device, text->Text);
    if (const auto* barcode = std::get_if<TBarcode>(&position))
        printing::PrintBarCode(device, barcode->BarcodeType, barcode->Barcode);
}

// Returns the number of the shift. A session's receipt is taken over if its type agrees with the
// package, since the type was fixed at opening. If they differ this raises, and doProcessCheck
// cancels the session's receipt.
int Open(TDevice1C& device, std::string_view CashierName, const TPositions1C& receipt) {
    if (device.FSessionRegOpened) {
        if (receipt.PaymentType != device.fRecType)
            throw std::runtime_error("The receipt is open with another PaymentType");
        return device.FSessionRegNumber;
    }
    int CheckNumber = 0, SessionNumber = 0;
    // Standard 2.2 carries the cashier in the package, and its entry point passes an empty
    // CashierName.
    OpenCheckFN(device, receipt.BPOVersion == standard22 ? receipt.CashierName : CashierName,
                receipt.PaymentType, true, CheckNumber, SessionNumber, false);
    return SessionNumber;
}

// What belongs to the whole receipt goes to the register ahead of the positions.
void Fill(TDevice1C& device, const TPositions1C& receipt) {
    SendCustomer(device, receipt);
    SendReceiptTags(device, receipt);
    if (receipt.BPOVersion >= standard22) device.SetCashierVATIN(receipt.CashierVATIN);
    PrintPositions(device, receipt.Items,
                   [&](const TPosition1C& position) { PrintPosition(device, position); });
}

// The open receipt stays in the register after this call has ended, so the note is kept by serial
// number rather than in the device object.
void CancelLater(const TDevice1C& device) {
    remember(device.FSerialNumber, [](RegisterMemory& memory) { memory.hasReceiptOpen = true; });
}

// Nothing is swallowed here: the error that refused the closing reaches 1C after the receipt has
// been cancelled or noted for later.
void Close(TDevice1C& device, const TPositions1C& receipt, FiscalDocument& document) {
    const bool isOlder = receipt.BPOVersion < standard22;
    try {
        (isOlder ? CloseCheckFN : CloseCheckFN22)(device, receipt, document);
    } catch (...) {
        // 1C has no call that cancels it.
        isOlder ? CancelLater(device) : CancelFailed(device);
        throw;
    }
}

// Of a receipt that was made by an earlier call, perhaps in a shift that is closed by now. The
// receipt stands, so nothing here may fail.
int ShiftOfLastReceipt(TDevice1C& device) {
    // Without an answer the shift is reported as 0 and the sale still succeeds.
    if (!LearnAfterwards(device, &ITalvex49::GetECRStatus)) return 0;
    const bool isClosed = device.Driver().get(&ITalvex49::Get_ECRMode) == mode::ShiftClosed;
    // While a shift is open the register gives the number of the last closed one: 41 then means
    // shift 42. Once that shift is closed it gives 42 itself, and nothing is added.
    return device.Driver().get(&ITalvex49::Get_SessionNumber) + (isClosed ? 0 : 1);
}

}  // namespace

// A cancellation that fails is logged and noted instead of raised, so a catch block can call this
// and still rethrow the error it began with.
void CancelFailed(TDevice1C& device) {
    device.Logger().Debug("Cancelling check");
    try {
        device.CancelReceipt();
    } catch (const std::exception& error) {
        device.Logger().Error("Error cancelling check: {}", error.what());
        CancelLater(device);
    }
    device.FIsOpenedCheck = false;
}

// Does nothing unless CancelLater has left a note for this serial number.
void CancelLeftOpen(TDevice1C& device) {
    if (!recall(device.FSerialNumber).hasReceiptOpen) return;
    device.SetAdminPassword();
    CancelFailed(device);
}

// The versions and the name length go in before the reading, as ReadFromXML gets them through the
// record.
TPositions1C ReadReceipt(const TDevice1C& device, std::string_view package) {
    TPositions1C receipt;
    receipt.FFDversion = device.FFFDVersion;
    receipt.BPOVersion = device.BPOVersion;
    receipt.ItemNameLength = device.Params.ItemNameLength;
    ReadFromXML(receipt, package);
    return receipt;
}

void doProcessCheck(TDevice1C& device, std::string_view CashierName, bool Electronically,
                    std::string_view CheckPackage, int& CheckNumber, int& SessionNumber,
                    std::string& FiscalSign, std::string& AddressSiteInspections) {
    constexpr int noPaper = 1;
    device.Logger().Debug("ProcessCheck( Cashier {})", CashierName);
    device.Logger().Debug("CheckPackage: {}", CheckPackage);
    // Stands ahead of whatever can raise, so that even an unreadable package ends the session.
    const EndOfSession endOfSession{device};
    const TDevice1C::PortLock lock(device);
    device.SetAdminPassword();
    FieldChanges changes(device);
    TPositions1C receipt;
    // Optional because it needs the payment type from the package, so it is built inside the try
    // block, yet it is used after it.
    std::optional<FiscalDocument> document;
    int shift = 0;
    try {
        receipt = ReadReceipt(device, CheckPackage);
        SplitLines(receipt);
        const std::vector<int> types = {fiscal::Receipt, fiscal::StrictForm};
        document.emplace(device, FiscalDocument::Expected{types, receipt.PaymentType},
                         "ProcessCheck", CheckPackage);
        if (!document->Exists()) {
            // Written ahead of Open, and just for a receipt that is still to be made. Models for
            // which IsModelType2 holds go without it.
            if (Electronically && !IsModelType2(device.GetModelID()))
                changes.Write(table::Regional, 1, 7, noPaper);
            shift = Open(device, CashierName, receipt);
            Fill(device, receipt);
        }
    } catch (...) {
        // The flag is down when the failure came before any opening, for instance in parsing
        // without a session. With a session it is up from the start, and that receipt is cancelled
        // too.
        if (device.FIsOpenedCheck) CancelFailed(device);
        throw;
    }
    const bool isOfEarlierCall = document->Exists();
    // Outside the try block above, so that a refused closing is handled by Close alone and not
    // cancelled twice over.
    if (!isOfEarlierCall) Close(device, receipt, *document);

    const TMainObject& driver = device.Driver();
    CheckNumber = driver.get(&ITalvex49::Get_DocumentNumber);
    // The driver's number is signed while the fiscal sign is not: -1 has to read 4294967295.
    FiscalSign = std::to_string(static_cast<std::uint32_t>(driver.get(&ITalvex49::Get_FiscalSign)));
    AddressSiteInspections = device.FAddressSiteInspections;
    device.Logger().Debug("Fd FS {} {}", CheckNumber, FiscalSign);
    if (isOfEarlierCall) {
        // Asked after the number and the sign have been read, because the status request may
        // change the driver's properties.
        shift = ShiftOfLastReceipt(device);
        // The session had opened a receipt for this sale, but the sale has its receipt already, so
        // the new one must go.
        if (device.FIsOpenedCheck) CancelFailed(device);
    }
    SessionNumber = shift;
}

}  // namespace talvex::receipts
