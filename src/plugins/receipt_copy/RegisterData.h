// What copies say of the register that has printed the document. Most of it is asked for once:
// texts belong to a register, and its registration cannot change within a shift.
#pragma once

#include <array>
#include <string>
#include <vector>

#include <talvex/automation.h>

namespace talvex {

class Questions;
class TFiscalPrinter;

struct RegisterData {
    std::vector<std::string> header, trailer;  // that it prints around each document
    std::array<std::string, 16> paymentNames;
    int lineWidth = 0;  // characters

    std::string storage;  // the fiscal storage's number, by which copies are filed
    std::string serialNumber, registrationNumber, taxpayer;
    std::string taxSite, user, address, place;
    int formatVersion = 0, taxSystem = 0;

    // As it stood when the document began
    DATE moment = 0;
    int shift = 0;
    int operatorNumber = 0;
    int receiptKind = -1;  // of an open receipt

    void Update(TFiscalPrinter& driver, Questions& questions);
    void ForgetRegistration() { registrationOf_.clear(); }  // a new shift may have a new storage

  private:
    void readTexts(TFiscalPrinter& driver, Questions& questions);
    void readRegistration(TFiscalPrinter& driver, Questions& questions);

    std::string textsOf_, registrationOf_;  // whose these are
};

}  // namespace talvex
