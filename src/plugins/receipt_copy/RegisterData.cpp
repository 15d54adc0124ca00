/*
 * Gathers what copies say of a register by asking the driver through Questions, and keeps it
 * between documents. Update takes the status first, then reads the texts again for another
 * register and the registration again for another register or shift. The two private strings
 * remember whose data is held; they are emptied when the questions were given up, so that the next
 * Update asks anew.
 */
#include "plugins/receipt_copy/RegisterData.h"

#include <fmt/format.h>

#include "commands/FiscalPrinter.h"
#include "commands/fonts/Fonts.h"
#include "commands/storage/Storage.h"
#include "foundation/DeviceValues.h"
#include "foundation/Text.h"
#include "platform/Machine.h"
#include "plugins/Questions.h"
#include "plugins/ReceiptText.h"

namespace talvex {

namespace {

constexpr std::size_t numberDigits = 16;

// Divides the printing width by that of a character in font 1, so 384 and 12 give 32. The checks
// keep zero out of the division and the quotient at one or more; otherwise the model's usual width
// is taken.
int readLineWidth(TFiscalPrinter& driver, Questions& questions) {
    driver.FontType = 1;
    const bool isTold = questions.ask(&fonts::GetFontMetrics) && driver.FCharWidth > 0 &&
                        driver.FPrintWidth >= driver.FCharWidth;
    return isTold ? driver.FPrintWidth / driver.FCharWidth
                  : static_cast<int>(usualLineWidth(driver.FUModel));
}

}  // namespace

void RegisterData::Update(TFiscalPrinter& driver, Questions& questions) {
    const bool isTold = questions.askAsHost(&TFiscalPrinter::GetECRStatus);
    moment = isTold && driver.FECRDate > 0 ? driver.FECRDate + driver.FECRTime
                                           : toDate(localNow().time).value_or(0);
    shift = isTold ? questions.shift() : 0;
    operatorNumber = isTold ? driver.OperatorNumber : 0;
    // -1 means that no receipt is open, or that the status was not told.
    receiptKind = isTold && driver.FECRMode == mode::ReceiptOpen ? driver.FECRMode8Status : -1;

    const std::string& known = driver.KnownSerialNumber();
    // A width of zero means that the texts have not been read yet, whatever the serial number
    // says.
    if (textsOf_ != known || lineWidth == 0) readTexts(driver, questions);
    // Register 1234 in shift 7 gives "1234 7".
    const std::string registration = fmt::format("{} {}", known, shift);
    if (registrationOf_ != registration) readRegistration(driver, questions);
    // What is missing may be there next time.
    textsOf_ = questions.gaveUp() ? "" : known;
    registrationOf_ = questions.gaveUp() ? "" : registration;
}

void RegisterData::readTexts(TFiscalPrinter& driver, Questions& questions) {
    constexpr int paymentTypes = 5;  // their table
    header.clear(), trailer.clear();
    for (const int row : {12, 13, 14}) header.push_back(questions.setting(table::Texts, row, 1));
    for (const int row : {1, 2, 3}) trailer.push_back(questions.setting(table::Texts, row, 1));
    for (std::size_t i = 0; i < paymentNames.size(); ++i)
        paymentNames[i] = questions.setting(paymentTypes, static_cast<int>(i) + 1, 1);
    lineWidth = readLineWidth(driver, questions);
}

void RegisterData::readRegistration(TFiscalPrinter& driver, Questions& questions) {
    // Without an answer, a number already held for the same register stays, so that its copies are
    // still filed together. textsOf_ names the register of the last Update here, since Update sets
    // it only afterwards.
    if (questions.ask(&storage::FNGetSerial)) {
        storage = AddLeadingZeros(driver.SerialNumber, numberDigits);
    } else if (storage.empty() || textsOf_ != driver.KnownSerialNumber()) {
        storage =
            AddLeadingZeros(driver.KnownSerialNumber(), numberDigits);  // older ones have none
    }
    taxSystem = static_cast<std::int32_t>(
        textToInteger(questions.setting(table::Storage, 1, 5)).value_or(0));
    // This answer comes in SerialNumber too, so the storage's number had to be copied before.
    const bool hasNumber = questions.ask(&TFiscalPrinter::ReadSerialNumber);
    serialNumber = AddLeadingZeros(hasNumber ? driver.SerialNumber : "", numberDigits);
    const bool isTold = questions.ask(&storage::FNGetFiscalizationResult);
    // Emptied without an answer, or another register's data could stay.
    registrationNumber = isTold ? trim(driver.KKTRegistrationNumber) : "";
    taxpayer = isTold ? driver.INN : "";
    taxSite = questions.setting(table::Storage, 1, 13);
    formatVersion = questions.formatVersion().value_or(0);
    user = questions.setting(table::Storage, 1, 7);
    address = questions.setting(table::Storage, 1, 9);
    place = questions.setting(table::Storage, 1, 14);
}

}  // namespace talvex
