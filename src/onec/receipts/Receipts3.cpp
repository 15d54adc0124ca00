/*
 * Turns a package of XML from 1C into a fiscal receipt or a correction and answers with the XML of
 * the document's output parameters. Both kinds take one path, which parses the package and then
 * either drives the register or sends to the cloud. At the register a document is noted before
 * anything is opened, so that a repeated call finds the earlier one and answers from it instead of
 * making a second. The receipt is then opened, filled and closed, and a failure on the way cancels
 * it. Copies are printed apart from this, by document number.
 */
#include "onec/receipts/Receipts3.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <stdexcept>

#include "fiscaldata/cloud/ODClient2.h"
#include "foundation/PrinterModel.h"
#include "foundation/Text.h"
#include "foundation/TimeZones.h"
#include "onec/device/FieldChanges.h"
#include "onec/device/FiscalDocument.h"
#include "onec/device/Tags1C.h"
#include "onec/documents/Documents3.h"
#include "onec/documents/ReceiptXml.h"
#include "onec/documents/ReceiptXml3.h"
#include "onec/receipts/Cloud1C.h"
#include "onec/receipts/FiscalLine.h"
#include "onec/receipts/ProcessCheck.h"
#include "onec/receipts/Receipts1C.h"
#include "onec/receipts/Tags3.h"
#include "onec/shifts/Shifts3.h"

namespace talvex::standard3 {

namespace {

// Compared with both the register's format and the one set for the cloud. From this value on,
// lines carry measures and fractions, and the cloud gets a correction as a whole receipt.
constexpr int format12 = 4;

// One request of 1C as it travels through the methods below. CheckPackage is only a view, so the
// caller's string has to outlive the whole call.
struct Call {
    // Process is handed these by position: swapping the two flags would still compile and turn
    // receipts into corrections.
    bool Electronically, IsCorrection;
    std::string_view CheckPackage;

    std::string_view Name() const {
        return IsCorrection ? "ProcessCorrectionCheck" : "ProcessCheck";
    }
};

TPositions1C3 ReadReceipt(const TDevice1C& device, std::string_view package, int format) {
    TPositions1C3 receipt;
    // The format and the settings are filled in ahead of ReadFromXML, which gets them only through
    // the receipt itself.
    receipt.FFDversion = format;
    receipt.BPOVersion = device.BPOVersion;
    receipt.ItemNameLength = device.Params.ItemNameLength;
    receipt.DeliveryRetail = device.Params.ODKKTRetailDelivery;
    ReadFromXML(receipt, package);
    return receipt;
}

// By the register's tax groups. Where nothing is due it is the turnover.
using TaxSums = std::array<Currency, 12>;

// Tax counts from 1 and the array from 0: two lines of Tax 1 with tax sums of 20.00 and 10.00 give
// 30.00 at index 0, while a line of Tax 4 over 100.00 adds the full 100.00 at index 3. A Tax of 0
// or above 12 makes at() throw, since 0 - 1 becomes a huge index.
TaxSums TaxSumsOf(const TPositions1C3& receipt) {
    constexpr int zeroRate = 3, noTax = 4;
    TaxSums sums;
    for (const TPosition1C3& position : receipt.Items)
        if (const auto* line = std::get_if<TFiscalString32>(&position)) {
            const bool isTaxed = line->Tax != zeroRate && line->Tax != noTax;
            sums.at(static_cast<std::size_t>(line->Tax - 1)).units +=
                DoubleToCurrency(isTaxed ? line->TaxSumm : line->SumWithDiscount).units;
        }
    return sums;
}

// Where 1C names one, the settings say which counts.
void SetTimeZone(TDevice1C& device, int named) {
    constexpr int none = -255, from1C = -1, ofComputer = 0, modelWithOwnField = 152;
    const int setting = device.Params.TimeZone;
    if (named == none) return;
    std::optional<int> zone;
    if (setting == from1C) zone = named;
    if (setting == ofComputer) zone = GetSystemTimeZone();
    if (setting >= westernmostZone && setting <= easternmostZone) zone = setting;
    if (!zone) return;
    const bool hasOwnField = device.GetModelID() == modelWithOwnField;
    const int table = hasOwnField ? table::Storage : table::Regional, field = hasOwnField ? 25 : 63;
    // Read first, so that the table is written only when the zone really differs.
    if (device.ReadTableInt(table, 1, field) != *zone) device.WriteTableInt(table, 1, field, *zone);
}

// The order depends on the model: model type 2 gets the line's tags before the operation, the
// others after it. The discount comes last in both cases.
void PrintFiscalLine(TDevice1C& device, const TFiscalString32& line, bool usesTaxSums) {
    using I = ITalvex49;
    const TMainObject& driver = device.Driver();
    const bool isModelType2 = IsModelType2(device.GetModelID());
    const bool knowsMeasures = device.FFFDVersion >= format12;
    receipts::CheckFiscal(device);
    device.SetAdminPassword();
    if (isModelType2) BindTags(device, line);
    // Set for each line, with 0 and false for older formats, so that no line depends on what an
    // earlier one left in the driver.
    driver.set(&I::Set_MeasureUnit, knowsMeasures ? line.MeasureOfQuantity : 0);
    driver.set(&I::Set_DivisionalQuantity, knowsMeasures && line.FractionalQuantity.Enabled);
    driver.set(&I::Set_Numerator, std::to_string(line.FractionalQuantity.Numerator));
    driver.set(&I::Set_Denominator, std::to_string(line.FractionalQuantity.Denominator));
    receipts::DoOperation(
        device, line, line.Name,
        usesTaxSums ? std::optional(DoubleToCurrency(line.TaxSumm)) : std::nullopt);
    if (!isModelType2) BindTags(device, line);
    receipts::PrintDiscount(device, line.DiscountSum);
}

// Runs between opening and closing. The customer, the tags and the cashier's VATIN go out before
// the first position, and the online mark after the last one.
void Fill(TDevice1C& device, const TPositions1C3& receipt, bool isCorrection, bool usesTaxSums) {
    receipts::SendCustomer(device, receipt, "Ошибка передачи ");
    SendTags32(device, receipt, isCorrection);
    device.SetCashierVATIN(receipt.CashierVATIN);
    receipts::PrintPositions(device, receipt.Items, [&](const TPosition1C3& position) {
        if (const auto* line = std::get_if<TFiscalString32>(&position))
            PrintFiscalLine(device, *line, usesTaxSums);
        // Gets each position, fiscal lines included, right after the line itself was registered.
        PrintTextOrBarcode(device, position);
    });
    if (receipt.OnlineOperation) device.SetOperationOnline();
}

// What 1C reads of the document. It is asked for while the call is still noted: a program that ends
// before 1C has the answer gets the same document again. Nobody saw one of an earlier call printed.
using Answer = TDocumentOutputParametersRec;

Answer MakeReceipt(TDevice1C& device, const Call& call, const TPositions1C3& receipt) {
    constexpr int tillSettings = 1, noPaper = 1;
    const std::vector<int> types = call.IsCorrection
                                       ? std::vector{fiscal::Correction}
                                       : std::vector{fiscal::Receipt, fiscal::StrictForm};
    // Has to come before the receipt is opened. An ordinary receipt may turn up as either of two
    // document types, so both are given.
    FiscalDocument document(device, {types, receipt.OperationType}, call.Name(), call.CheckPackage);
    // An earlier call already made this document: its parameters are returned and nothing is
    // opened or printed.
    if (document.Exists()) return ReadDocumentOutputParameters(device, false);
    CancelCheckIfOpened(device);
    SetTimeZone(device, receipt.TimeZone);

    const bool isModelType2 = IsModelType2(device.GetModelID());
    // This one flag steers three things that must agree: the register's tax mode, the tax sum
    // given with each line, and the sums given at closing.
    const bool usesTaxSums = HasTaxSums(receipt);
    // Two objects, because Keep further down is meant for the tax mode alone and not for the paper
    // setting.
    FieldChanges taxMode(device), printing(device);
    taxMode.Write(tillSettings, 1, isModelType2 ? 6 : 14, usesTaxSums ? 1 : 0);
    if (device.Params.UseRepeatDocument) taxMode.Keep();
    // On model type 2 the wish for an electronic receipt changes nothing here.
    if (call.Electronically && !isModelType2) printing.Write(table::Regional, 1, 7, noPaper);
    // Opening is inside the block too, so a receipt that fails halfway through it is cancelled
    // like one that fails at a line. The error then goes on to the caller.
    try {
        int CheckNumber = 0, SessionNumber = 0;
        receipts::OpenCheckFN(device, receipt.CashierName, receipt.OperationType, true, CheckNumber,
                              SessionNumber, call.IsCorrection);
        Fill(device, receipt, call.IsCorrection, usesTaxSums);
        receipts::CloseCheckFN32(device, receipt, usesTaxSums ? TaxSumsOf(receipt) : TaxSums(),
                                 document);
    } catch (...) {
        receipts::CancelFailed(device);
        throw;
    }
    return ReadDocumentOutputParameters(device, true);
}

// The fiscal storage of format 1.05 has a command for corrections, which knows no lines.
Answer MakeOldCorrection(TDevice1C& device, const Call& call, const TPositions1C3& receipt) {
    using I = ITalvex49;
    constexpr std::size_t knownTaxes = 6;
    const TPayments& p = receipt.Payments;
    const TaxSums taxes = TaxSumsOf(receipt);
    // The command takes six tax sums out of twelve. A line with Tax 7 or more is refused here,
    // before the document is noted, as its tax would otherwise be dropped from the copy below.
    for (const TPosition1C3& position : receipt.Items) {
        const auto* line = std::get_if<TFiscalString32>(&position);
        if (line && line->Tax > static_cast<int>(knownTaxes))
            throw std::runtime_error("Invalid Tax type");
    }
    // Index 0 is the total, 1 to 5 are the payments, 6 to 11 the taxes. Cash of 100.00 and an
    // electronic payment of 50.00 make index 0 equal to 150.00. SetSums assigns by position, so
    // the order must not change.
    std::array<Currency, 6 + knownTaxes> sums;
    std::ranges::copy(
        std::array{p.Cash, p.ElectronicPayment, p.PrePayment, p.PostPayment, p.Barter},
        sums.begin() + 1);
    for (std::size_t i = 1; i < 6; ++i) sums[0].units += sums[i].units;
    std::copy_n(taxes.begin(), knownTaxes, sums.begin() + 6);

    FiscalDocument document(device, {{fiscal::Correction}, receipt.OperationType, sums[0]},
                            call.Name(), call.CheckPackage);
    if (document.Exists()) return ReadDocumentOutputParameters(device, false);
    CancelCheckIfOpened(device);
    document.MakeOrCancel([&] {
        const TMainObject& driver = device.Driver();
        const TCorrectionData& correction = receipt.CorrectionData;
        device.SetCashierPassword(receipt.CashierName);
        device.Do(&I::FNBeginCorrectionReceipt);
        device.SetCashierVATIN(receipt.CashierVATIN);
        SendTags(device, TagOf::Document,
                 {{1177, correction.Description},
                  {1179, correction.Number},
                  {1178, Tag1C::Date{std::trunc(correction.Date)}}});
        driver.set(&I::Set_CorrectionType, correction.AType);
        driver.set(&I::Set_CalculationSign, receipt.OperationType);
        receipts::SetSums(driver, sums);
        driver.set(&I::Set_TaxType, TaxToBin(receipt.TaxVariant));
        document.Make(&I::FNBuildCorrectionReceipt2);
    });
    device.WaitForPrinting();
    return ReadDocumentOutputParameters(device, true);
}

std::string MakeAtRegister(TDevice1C& device, const Call& call) {
    // Parsed and rounded once, ahead of the restart wrapper, so that each run of the lambda works
    // on the same receipt.
    TPositions1C3 receipt = ReadReceipt(device, call.CheckPackage, device.FFFDVersion);
    for (TPosition1C3& position : receipt.Items)
        if (auto* line = std::get_if<TFiscalString32>(&position))
            line->SumWithDiscount = receipts::WholeKopecks(line->SumWithDiscount);
    Answer answer;
    MakeWithRestart(device, [&] {
        // Taken inside the lambda, so the lock lasts for one run and is released before the answer
        // is turned into XML.
        const TDevice1C::PortLock lock(device);
        device.SetAdminPassword();
        // The register itself is asked. Only a correction at format 1.0.5 takes the separate
        // command; plain receipts of that format go the usual way.
        const bool isFormat105 = device.GetFFDVersion() == "1.0.5";
        answer = call.IsCorrection && isFormat105 ? MakeOldCorrection(device, call, receipt)
                                                  : MakeReceipt(device, call, receipt);
    });
    return DocumentOutputParametersToXML(answer);
}

std::string MakeInCloud(TDevice1C& device, const Call& call) {
    const TDeviceParams17& params = device.Params;
    TODClient2 client(receipts::cloudHttps);
    client.Settings = receipts::ODSetParams(params);
    // The id is passed by reference, and each send lambda captures the object that holds it. An id
    // that SendOnce puts there is therefore the one that is sent.
    const auto sendOnce = [&](std::string_view kind, std::string& id, auto send) {
        return DocStatusToDocumentOutputParameters(
            receipts::SendOnce(device, client, kind, call.CheckPackage, id, send), device.Logger());
    };
    // The format is that of the cloud settings, not the register's. Older corrections have a
    // package layout of their own and so need another parser.
    if (call.IsCorrection && params.ODFFDVersion < format12) {
        TCheckCorrectionParamsRec3 correction{ParseCheckCorrection22(call.CheckPackage)};
        return sendOnce(odkind::Correction, correction.Id,
                        [&] { return client.SendCorrection1C(correction); });
    }
    TPositions1C3 receipt = ReadReceipt(device, call.CheckPackage, params.ODFFDVersion);
    if (call.IsCorrection)
        return sendOnce(odkind::Correction12, receipt.Id, [&] {
            return client.SendCorrection1C_ffd12(receipt, params.ODIsAutomatic);
        });
    return sendOnce(odkind::Receipt, receipt.Id,
                    [&] { return client.SendDocument1C(receipt, params.ODIsAutomatic); });
}

void Process(TDevice1C& device, const Call& call, std::string& DocumentOutputParameters) {
    const bool isElsewhere = device.IsElsewhere("ProcessCheck32");
    // Nothing is made then, and DocumentOutputParameters stays as the caller passed it. The same
    // holds when an error is raised further down.
    if (device.Params.KgKKTEnabled) return;
    device.Logger().Debug("{} Electronically = {} CheckPackage: {}", call.Name(),
                          call.Electronically, call.CheckPackage);
    DocumentOutputParameters =
        isElsewhere ? MakeInCloud(device, call) : MakeAtRegister(device, call);
    device.Logger().Debug("DocumentOutputParameters: {}", DocumentOutputParameters);
}

}  // namespace

void ProcessCheck(TDevice1C& device, bool Electronically, std::string_view CheckPackage,
                  std::string& DocumentOutputParameters) {
    Process(device, {Electronically, false, CheckPackage}, DocumentOutputParameters);
}

void ProcessCorrectionCheck(TDevice1C& device, bool Electronically, std::string_view CheckPackage,
                            std::string& DocumentOutputParameters) {
    Process(device, {Electronically, true, CheckPackage}, DocumentOutputParameters);
}

// The register can repeat only the last document, the driver's own copies are found by number.
void PrintCheckCopy(TDevice1C& device, std::string_view DocumentNumber) {
    const TMainObject& driver = device.Driver();
    device.Logger().Debug("PrintCheckCopy ({})", DocumentNumber);
    const auto number = textToInteger(DocumentNumber);
    // Accepts 0 to 4294967295; text that is no number is refused as well.
    if (!number || *number < 0 || *number > std::numeric_limits<std::uint32_t>::max())
        throw std::runtime_error("Некорректный формат номера документа");
    // LONG is signed, so large numbers wrap: 4294967295 becomes -1. The register's number is read
    // as a LONG too, so the comparison below still matches.
    const auto wanted = static_cast<LONG>(static_cast<std::uint32_t>(*number));
    device.SetAdminPassword();
    if (!device.Params.UseRepeatDocument) {
        driver.set(&ITalvex49::Set_DocumentNumber, wanted);
        driver.set(&ITalvex49::Set_SerialNumber, "");
        driver.set(&ITalvex49::Set_DBFilePath, "");
        return device.Do(&ITalvex49::DBPrintDocument);
    }
    device.Logger().Debug("Use repeat document");
    // Fills in the DocumentNumber that is read next, so it can't be moved below.
    device.Do(&ITalvex49::FNGetStatus);
    const LONG last = driver.get(&ITalvex49::Get_DocumentNumber);
    // Ends without an error: if 120 is wanted and the last document is 121, only the log tells
    // that nothing was printed.
    if (last != wanted)
        return device.Logger().Debug("Nothing is printed: the last document is {}", last);
    device.Do(&ITalvex49::RepeatDocument);
    device.WaitForPrinting();
}

}  // namespace talvex::standard3
