// What the host does with the copies of printed documents: it finds one by its number, walks
// through a shift, and prints them again. One belongs to each automation object and lives as long
// as its driver.
#pragma once

#include <optional>

#include "plugins/receipt_copy/RecDB.h"

namespace talvex {

class TFiscalPrinter;

class TReceiptCopies {
  public:
    explicit TReceiptCopies(TFiscalPrinter& driver) : driver_(driver) {}

    int DBFindDocument();             // DocumentNumber, into the properties
    int DBPrintDocument();            // with its code for the tax office
    int DBQueryDocumentsInSession();  // SessionNumber
    int DBGetNextDocument();
    int DBPrintNextDocument();

  private:
    Path GetDBFileName();
    bool isOfRegister(const std::string& number);
    void DBRecToDriver(const TReceiptDBRec& document);
    TReceiptDBRec find();
    TReceiptDBRec next();
    void print(const TReceiptDBRec& document);
    void printCode(const TReceiptDBRec& document, int operation, const std::string& storage);
    Currency sumOf(const TReceiptDBRec& document);

    TFiscalPrinter& driver_;
    std::optional<TRecDB> shift_;  // being walked through
};

}  // namespace talvex
