// A cloud fiscal service stands in for the register: it makes the receipts and corrections of
// standard 2.2, and its settings say what 1C:Enterprise reads of the register.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "fiscaldata/cloud/Exchange.h"
#include "onec/device/Device1C.h"

namespace talvex::receipts {

// Lives as long as the process. Tests trust an authority of their own.
inline HttpsClient& cloudHttps = *new HttpsClient;

// For every client of the service.
TODSettings ODSetParams(const TDeviceParams17& params);

// A document of which the service did not tell what became of it is asked for when the same package
// comes again, and sent under its old id when the service does not have it.
void doProcessCheckOD(TDevice1C& device, std::string_view CheckPackage, int& CheckNumber,
                      int& SessionNumber, std::string& FiscalSign,
                      std::string& AddressSiteInspections);
void doProcessCheckCorrectionOD(TDevice1C& device, std::string_view CheckCorrectionPackage,
                                int& CheckNumber, int& SessionNumber, std::string& FiscalSign,
                                std::string& AddressSiteInspections);

// The same for any document: `id` becomes the one that it was sent under before.
TODDocStatus SendOnce(TDevice1C& device, const TODExchange& client, std::string_view kind,
                      std::string_view package, std::string& id,
                      const std::function<TODDocStatus()>& send);

std::string GetODFFDVersion(const TDeviceParams17& params);
std::string GetODTaxSystems(const TDeviceParams17& params);

}  // namespace talvex::receipts
