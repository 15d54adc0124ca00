// Receipts as 1C:Enterprise hands them over by its standards 1.7 and 2.2, parsed. Texts that 1C
// left out are empty.
#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include <talvex/automation.h>

#include "foundation/Currency.h"
#include "platform/Guid.h"

namespace talvex {

struct TAgentData {
    bool Enabled = false;
    std::string PayingAgentOperation;
    std::string PayingAgentPhone;
    std::string ReceivePaymentsOperatorPhone;
    std::string MoneyTransferOperatorPhone;
    std::string MoneyTransferOperatorName;
    std::string MoneyTransferOperatorAddress;
    std::string MoneyTransferOperatorVATIN;
};

struct TPurveyorData {
    bool Enabled = false;
    std::string PurveyorPhone;
    std::string PurveyorName;
    std::string PurveyorVATIN;
};

struct TUserAttribute {
    bool Enabled = false;
    std::string Name;
    std::string Value;
};

struct TItemCodeData {
    std::string StampType;
    std::string Stamp;
    std::string SerialNumber;
    std::string GTIN;
    std::string MarkingCode;
    std::int32_t State = 0;
};

// A sale line of standard 1.7.
struct TFiscalString {
    double Amount = 0;
    double Quantity = 0;
    double Price = 0;
    std::int32_t Tax = 0;  // 1 to 6, as in TFiscalString22
    std::string Name;
    std::string Barcode;
    std::int32_t Department = 0;
};

struct TFiscalString22 {
    std::string Name;
    double Quantity = 0;
    double PriceWithDiscount = 0;
    double SumWithDiscount = 0;
    double DiscountSum = 0;
    std::int32_t Department = 0;
    std::int32_t Tax = 0;  // 20 %, 10 %, 0 %, none, 20/120, 10/110
    std::int32_t SignMethodCalculation = 4;
    std::int32_t SignCalculationObject = 1;
    TItemCodeData ItemCodeData;
    TAgentData AgentData;
    TPurveyorData PurveyorData;
    std::string AgentSign;
    std::string CountryOfOfigin;
    std::string CustomsDeclaration;
    std::string ExciseAmount;
    std::string AdditionalAttribute;
    std::string MeasurementUnit;
};

struct TNonFiscalString {
    std::string Text;
};

struct TBarcode {
    std::string Barcode;
    std::string BarcodeType;
};

using TPosition1C = std::variant<TFiscalString, TFiscalString22, TNonFiscalString, TBarcode>;

struct TPositions1C {
    std::string Id = newGuid();       // names the document for the cloud service
    std::int32_t BPOVersion = 0;      // 22 for standard 2.2
    std::int32_t FFDversion = 0;      // of the register
    std::int32_t ItemNameLength = 0;  // longer names are cut; 0 leaves them whole
    std::vector<TPosition1C> Items;   // in the order of the document
    std::int32_t PaymentType = 0;     // sale, return of a sale, purchase, return of a purchase
    std::int32_t TaxVariant = 0;
    std::string SenderEmail;
    std::string CustomerEmail;
    std::string CustomerPhone;
    std::string CustomerInfo;
    std::string CustomerINN;
    std::string AgentPhone;
    std::string AgentSign;
    std::string CashierName;
    std::string CashierVATIN;
    std::string AdditionalAttribute;
    TAgentData AgentData;
    TPurveyorData PurveyorData;
    TUserAttribute UserAttribute;
    Currency Cash;
    Currency Payment1, Payment2, Payment3;  // standard 1.7; the other four are of 2.2
    Currency ElectronicPayment;
    Currency AdvancePayment;
    Currency Credit;
    Currency CashProvision;
};

struct TCheckCorrectionParamsRec22 {
    std::string Id = newGuid();
    std::string CashierName;
    std::string CashierVATIN;
    std::int32_t CorrectionType = 0;
    std::int32_t TaxVariant = 0;
    std::int32_t PaymentType = 0;
    std::string CorrectionBaseName;
    DATE CorrectionBaseDate = 0;
    std::string CorrectionBaseNumber;
    Currency Sum;
    Currency SumTAX18;  // the standard rate, whatever it is now
    Currency SumTAX10;
    Currency SumTAX0;
    Currency SumTAXNone;
    Currency SumTAX110;
    Currency SumTAX118;
    Currency Cash;
    Currency ElectronicPayment;
    Currency AdvancePayment;
    Currency Credit;
    Currency CashProvision;
};

}  // namespace talvex
