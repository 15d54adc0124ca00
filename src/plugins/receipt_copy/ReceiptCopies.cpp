#include "plugins/receipt_copy/ReceiptCopies.h"

#include <cmath>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/barcodes/Barcodes.h"
#include "commands/documents/Documents.h"
#include "commands/paper/Paper.h"
#include "commands/storage/Storage.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "plugins/PrintLines.h"
#include "plugins/receipt_copy/CopyFiles.h"

namespace talvex {

namespace {

constexpr std::size_t storageDigits = 16;

// What the code of a receipt calls its kind, which copies number otherwise; 0 for other documents.
int operationOf(int type) {
    constexpr int firstCorrection = 101, operations[] = {1, 3, 2, 4};
    const int kind = type >= firstCorrection ? type - firstCorrection : type - 1;
    return kind >= 0 && kind < std::ssize(operations) ? operations[kind] : 0;
}

// People paste more than the digits, and in a host's buffer other text may follow the zero.
std::string digitsOf(const std::string& number) {
    std::string digits = number.c_str();
    std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
    return digits;
}

}  // namespace

// SerialNumber may name any storage. Where another call has left the number of the register or of
// an item there, the storage in the register is meant.
Path TReceiptCopies::GetDBFileName() {
    std::string folder = driver_.DBFilePath;
    if (folder.empty()) {
        TDBReceiptFileParams params;
        params.Load();
        folder = params.FilePathDB;
    }
    const std::string digits = digitsOf(driver_.SerialNumber);
    if (digits.size() == storageDigits) driver_.SerialNumber = digits;
    const auto file = [&] {
        return Path(folder) / (StorageFileName(driver_.SerialNumber) + ".db");
    };
    const auto isStorage = [&] {
        const bool isNumber = !digits.empty() && digits == driver_.SerialNumber;
        return isNumber && (std::filesystem::exists(file()) ||
                            (digits.size() == storageDigits && !isOfRegister(digits)));
    };
    if (!isStorage()) driver_.Check(storage::FNGetSerial(driver_));
    if (!std::filesystem::exists(file()))
        RaiseError(result::FileNotFound,
                   Format("%s %s", GetRes(text::FileNotFound), file().string()));
    return file();
}

bool TReceiptCopies::isOfRegister(const std::string& number) {
    std::string own;
    driver_.keepHostValues([&] {
        if (driver_.ReadSerialNumber() == result::Success) own = driver_.SerialNumber;
    });
    return AddLeadingZeros(own, storageDigits) == number;
}

void TReceiptCopies::DBRecToDriver(const TReceiptDBRec& document) {
    driver_.DocumentNumber = static_cast<std::int32_t>(document.FDNumber);
    driver_.StringForPrinting = document.RecText;
    driver_.FECRDate = std::floor(document.RecDateTime);
    driver_.FECRTime = document.RecDateTime - driver_.FECRDate;
    driver_.FiscalSign = static_cast<std::int32_t>(document.FiscalSign);
    driver_.DBDocType = document.RecType;
    driver_.SessionNumber = static_cast<std::uint16_t>(document.SessionNumber);
    driver_.Summ1 = document.Summ;
}

TReceiptDBRec TReceiptCopies::find() {
    const auto number = static_cast<std::uint32_t>(driver_.DocumentNumber);
    const auto document = TRecDB(GetDBFileName()).FindReceipt(number);
    if (!document) RaiseError(result::DocumentNotFound, GetRes(text::DocumentNotFound));
    DBRecToDriver(*document);
    return *document;
}

TReceiptDBRec TReceiptCopies::next() {
    const auto document = shift_ ? shift_->GetNextDocument() : std::nullopt;
    if (!document) RaiseError(result::DocumentNotFound, GetRes(text::DocumentNotFound));
    DBRecToDriver(*document);
    return *document;
}

int TReceiptCopies::DBFindDocument() {
    return driver_.guarded([this] { find(); });
}

int TReceiptCopies::DBQueryDocumentsInSession() {
    return driver_.guarded([this] {
        shift_.reset();
        const int session = driver_.SessionNumber;  // the register may be asked for its own
        TRecDB database(GetDBFileName());
        database.StartSessionRequest(session);
        shift_ = std::move(database);
    });
}

int TReceiptCopies::DBGetNextDocument() {
    return driver_.guarded([this] { next(); });
}

int TReceiptCopies::DBPrintNextDocument() {
    return driver_.guarded([this] { print(next()); });
}

int TReceiptCopies::DBPrintDocument() {
    return driver_.guarded([this] {
        const TReceiptDBRec document = find();
        const std::string storage = AddLeadingZeros(driver_.SerialNumber, storageDigits);
        print(document);
        if (const int operation = operationOf(document.RecType))
            printCode(document, operation, storage);
        driver_.Check(driver_.letPrinterFinish());
        driver_.Check(paper::FinishDocument(driver_));
    });
}

// What the register says of itself meanwhile must not replace what the host has asked for.
void TReceiptCopies::print(const TReceiptDBRec& document) {
    const std::string serialNumber = driver_.SerialNumber;
    {
        const Kept reprinting(driver_.isReprinting);
        driver_.isReprinting = true;
        PrintLines(driver_, document.RecText);
    }
    DBRecToDriver(document);
    driver_.SerialNumber = serialNumber;
}

void TReceiptCopies::printCode(const TReceiptDBRec& document, int operation,
                               const std::string& storage) {
    constexpr int qrCode = 3, dotSize = 5, errorCorrection = 2;
    driver_.Check(driver_.letPrinterFinish());
    driver_.BarCode = documents::MakeFiscalQR(storage, std::to_string(document.FDNumber),
                                              std::to_string(document.FiscalSign), operation,
                                              sumOf(document), document.RecDateTime);
    driver_.BarcodeType = qrCode;
    driver_.BarcodeParameter1 = driver_.BarcodeParameter2 = driver_.BarcodeParameter4 = 0;
    driver_.BarcodeParameter3 = dotSize;
    driver_.BarcodeParameter5 = errorCorrection;
    driver_.BarcodeAlignment = 0;
    driver_.Check(barcodes::LoadAndPrint2DBarcode(driver_));
}

// A copy may have the sum before the receipt's discount, and the tax office would not know such a
// code. The sign shows that the storage in the register means the same document.
Currency TReceiptCopies::sumOf(const TReceiptDBRec& document) {
    Currency sum = document.Summ;
    driver_.keepHostValues([&] {
        const bool isFound = documents::Find(driver_) == result::Success;
        if (isFound && static_cast<std::uint32_t>(driver_.FiscalSign) == document.FiscalSign)
            sum = driver_.Summ1;
    });
    return sum;
}

}  // namespace talvex
