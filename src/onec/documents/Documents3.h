// The small documents that surround the operations of 1C's standards 3.x: who stands at the till,
// what state the register is in afterwards, and what document it has made.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "fiscaldata/cloud/Answers.h"
#include "foundation/Currency.h"
#include "onec/device/Device1C.h"
#include "onec/device/PrintGuard.h"

namespace talvex::standard3 {

struct TInputParametersRec {
    std::string CashierName, CashierVATIN, SaleAddress, SaleLocation;
    bool PrintRequired = false, PrintRequiredPresented = false;
};
TInputParametersRec XMLToInputParameters(std::string_view xml);
// For reports and cash.
Paper PaperFor(const TDevice1C& device, const TInputParametersRec& input);

inline constexpr DATE noTime = 25569;  // 1970, for times that there are none of

struct TOutputParametersRec {
    std::int32_t ShiftNumber = 0;
    std::int32_t CheckNumber = 0;              // the last fiscal document
    std::int32_t ShiftClosingCheckNumber = 0;  // the shift's last receipt
    DATE DateTime = noTime;
    std::int32_t ShiftState = 0;  // closed (1), open (2), open for more than 24 hours (3)
    Currency CashBalance;
    std::int32_t BacklogDocumentsCounter = 0, BacklogDocumentFirstNumber = 0;
    DATE BacklogDocumentFirstDateTime = noTime;
    bool FNError = false, FNOverflow = false, FNFail = false;
    DATE FNValidityDate = noTime;
};
std::string OutputParametersToXML(const TOutputParametersRec& state);
TOutputParametersRec ReadOutputParameters(TDevice1C& device);
// After a document was made, which no failure can change any more: what the register does not tell
// stays 0, and the shift as the document has left it.
TOutputParametersRec LearnOutputParameters(TDevice1C& device, int shiftState);
TOutputParametersRec ReadOutputParametersOD();  // the cloud service has no shifts

struct TDocumentOutputParametersRec {
    std::int32_t ShiftNumber = 0, CheckNumber = 0, ShiftClosingCheckNumber = 0;
    std::string AddressSiteInspections, FiscalSign;
    DATE DateTime = noTime;
    bool PrintError = false;
};
std::string DocumentOutputParametersToXML(const TDocumentOutputParametersRec& document);
// Of the document whose number and sign the main object holds. Never raises.
TDocumentOutputParametersRec ReadDocumentOutputParameters(TDevice1C& device, bool printed);
std::string DocStatusToDocumentOutputParameters(const TODDocStatus& status, const TLogger& logger);

DATE JSToDateTime(std::string_view text);  // "2023-05-06T07:08:09" and whatever follows

bool IsASPDModel(TDevice1C& device);  // by the last status

}  // namespace talvex::standard3
