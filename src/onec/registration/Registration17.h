// The registration of a register as 1C:Enterprise reads and makes it by standard 1.7. Standard 2.2
// has the same in its documents, and more.
#pragma once

#include <string>
#include <string_view>

#include "foundation/Xml.h"
#include "onec/device/Device1C.h"
#include "onec/registration/Registration1C.h"

namespace talvex::standard17 {

// What 1C hands over to register with.
struct TFiscalParametersRec {
    std::string KKTNumber, INN;
    int Tax = 0, WorkMode = 0;  // bits
    int ReasonCode = 0;
    std::string OFDOrganizationName, OrganizationName, AddressSettle, OFDVATIN, AutomatNumber;
};
TFiscalParametersRec ParseFiscalParameters(const pugi::xml_document& document,
                                           bool needsReason = true);
registration::Data DataOf(const TFiscalParametersRec& rec);

// What it reads of a registration, besides the texts in the storage's table.
struct TTableParametersRec {
    registration::State state;
    std::string DateTime, FFDVersion, TaxVariant;
};
TTableParametersRec ReadTableParameters(TDevice1C& device);
void AddRegistration(pugi::xml_node parameters, const TTableParametersRec& rec,
                     FunctionRef<std::string(int field)> storageText);

void GetDataKKT(TDevice1C& device, std::string& TableParametersKKT);
void OperationFN(TDevice1C& device, int OperationType, std::string_view CashierName,
                 std::string_view ParametersFiscal);

}  // namespace talvex::standard17
