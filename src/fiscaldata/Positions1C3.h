// Receipts as 1C:Enterprise hands them over by its standards 3.x, parsed. Some of the records have
// the names of older ones and other fields, hence a namespace of their own. Texts that 1C left out
// are empty, marking codes and barcodes are decoded.
#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include <talvex/automation.h>

#include "fiscaldata/Positions1C.h"
#include "foundation/Currency.h"
#include "platform/Bytes.h"
#include "platform/Guid.h"

namespace talvex::standard3 {

struct TCorrectionData {
    bool Enabled = false;
    std::int32_t AType = 0;
    std::string Description;
    DATE Date = 0;
    std::string Number;
};

struct TAgentData {
    bool Enabled = false;
    std::string AgentOperation;
    std::string AgentPhone;
    std::string PaymentProcessorPhone;
    std::string AcquirerOperatorPhone;
    std::string AcquirerOperatorName;
    std::string AcquirerOperatorAddress;
    std::string AcquirerOperatorINN;
};

struct TVendorData {
    bool Enabled = false;
    std::string VendorPhone;
    std::string VendorName;
    std::string VendorINN;
};

struct TCustomerDetail {
    bool Enabled = false;
    std::string Info;
    std::string INN;
    bool DateOfBirthEnabled = false;
    DATE DateOfBirth = 0;
    std::string Citizenship;
    bool DocumentTypeCodeEnabled = false;
    std::int32_t DocumentTypeCode = 0;
    std::string DocumentData;
    std::string Address;
};

struct TOperationalAttribute {
    bool Enabled = false;
    DATE DateTime = 0;
    std::int32_t OperationID = 0;
    std::string OperationData;
};

struct TIndustryAttribute {
    bool Enabled = false;
    std::string IdentifierFOIV;
    std::string DocumentDate;
    std::string DocumentNumber;
    std::string AttributeValue;
};

struct TPayments {
    Currency Cash;
    Currency ElectronicPayment;
    Currency PrePayment;
    Currency PostPayment;
    Currency Barter;
};

struct TElectronicPayment {
    Currency Amount;
    std::uint8_t PaymentMethod = 0;
    Bytes Identifiers;
    Bytes AdditionalInformation;
};

struct TFractionalQuantity {
    bool Enabled = false;
    std::int32_t Numerator = 0;
    std::int32_t Denominator = 0;
};

struct TItemCodeData {
    std::int32_t MarkingType = -1;
    Bytes GTIN;
    Bytes SerialNumber;
    Bytes Barcode;
};

struct TGoodCodeData {
    bool Enabled = false;
    Bytes NotIdentified;
    Bytes EAN8;
    Bytes EAN13;
    Bytes ITF14;
    Bytes GS1_0;
    Bytes GS1_M;
    Bytes KMK;
    Bytes MI;
    Bytes EGAIS20;
    Bytes EGAIS30;
    Bytes F1, F2, F3, F4, F5, F6;
    Bytes GTIN;
};

struct TFiscalString32 {
    std::string Name;
    double Quantity = 0;
    double PriceWithDiscount = 0;
    double SumWithDiscount = 0;
    double DiscountSum = 0;
    std::int32_t Department = 0;
    std::int32_t Tax = 0;  // as in TFiscalString22, then 5 %, 7 %, 5/105, 7/107, 22 %, 22/122
    double TaxSumm = 0;
    std::int32_t SignMethodCalculation = 4;
    std::int32_t SignCalculationObject = 1;
    Bytes Marking;           // of the goods code
    std::string MarkingRaw;  // the same as 1C wrote it
    TAgentData AgentData;
    TVendorData VendorData;
    std::string AgentSign;
    std::string CountryOfOfigin;
    std::string CustomsDeclaration;
    std::string ExciseAmount;
    std::string AdditionalAttribute;
    std::string MeasurementUnit;
    TIndustryAttribute IndustryAttribute;
    TFractionalQuantity FractionalQuantity;
    TGoodCodeData GoodCodeData;
    Bytes MarkingCode;  // of the line itself
    std::int32_t MeasureOfQuantity = 0;
};

struct TNonFiscalString32 {
    std::string Text;
};

struct TBarcode32 {
    Bytes Barcode;
    std::string BarcodeType;
};

using TPosition1C3 = std::variant<TFiscalString32, TNonFiscalString32, TBarcode32>;

struct TPositions1C3 {
    std::string Id = newGuid();       // names the document for the cloud service
    std::int32_t BPOVersion = 0;      // of the 1C standard
    std::int32_t FFDversion = 0;      // of the register; 4 is format 1.2
    std::int32_t ItemNameLength = 0;  // longer names are cut; 0 leaves them whole
    std::vector<TPosition1C3> Items;  // in the order of the document
    TPayments Payments;
    std::vector<TElectronicPayment> ElectronicPayments;
    bool DeliveryRetail = false;
    std::string SenderEmail;
    std::string SaleAddress;
    std::string SaleLocation;
    std::string CustomerEmail;
    std::string CustomerPhone;
    std::string CustomerInfo;
    std::string CustomerINN;
    std::string AgentPhone;
    std::string AdditionalAttribute;
    std::string CashierName;
    std::string CashierVATIN;
    std::string AgentSign;
    std::int32_t OperationType = 0;
    std::int32_t TaxVariant = 0;
    TCorrectionData CorrectionData;
    TAgentData AgentData;
    TVendorData VendorData;
    TUserAttribute UserAttribute;
    TCustomerDetail CustomerDetail;
    std::string AutomatNumber;
    std::int32_t TimeZone = -255;  // when 1C names none
    bool OnlineOperation = false;
    TOperationalAttribute OperationalAttribute;
    TIndustryAttribute IndustryAttribute;
};

struct TCheckCorrectionParamsRec3 : TCheckCorrectionParamsRec22 {
    std::string SettlementsAddress;
    std::string SettlementPlace;
};

}  // namespace talvex::standard3
