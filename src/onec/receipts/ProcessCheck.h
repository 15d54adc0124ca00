// A whole sale of 1C:Enterprise by its standards 1.7 and 2.2 becomes one fiscal receipt, made by
// the register. 1C books the sale by the answer alone.
#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "foundation/BinUtils.h"
#include "onec/device/Device1C.h"
#include "onec/documents/ReceiptXml.h"

namespace talvex::receipts {

// The outputs are set when the receipt is there. One that fails is cancelled; the older standard
// leaves it open until the next operation when only its closing is refused. A package whose receipt
// was made by an earlier call, of which nobody knew, gets that receipt.
void doProcessCheck(TDevice1C& device, std::string_view CashierName, bool Electronically,
                    std::string_view CheckPackage, int& CheckNumber, int& SessionNumber,
                    std::string& FiscalSign, std::string& AddressSiteInspections);

TPositions1C ReadReceipt(const TDevice1C& device, std::string_view package);

// What the receipts of all standards have in common.

// Whatever becomes of it, the device has none open. One that the register could not be told of is
// cancelled before the next operation.
void CancelFailed(TDevice1C& device);
void CancelLeftOpen(TDevice1C& device);  // never raises

// Where the customer's copy goes, and from whom. `failure` is what 1C reads ahead of the address
// that the register refuses.
template <class Receipt>
void SendCustomer(TDevice1C& device, const Receipt& receipt, std::string_view failure = {}) {
    const std::pair<const std::string&, std::string_view> addresses[] = {
        {receipt.CustomerPhone, "CustomerPhone"}, {receipt.CustomerEmail, "CustomerEmail"}};
    for (const auto& [address, name] : addresses) {
        if (address.empty()) continue;
        device.Driver().set(&ITalvex49::Set_CustomerEmail, address);
        device.Do(&ITalvex49::FNSendCustomerEmail,
                  failure.empty() ? std::string() : std::string(failure).append(name));
    }
    if (!receipt.SenderEmail.empty()) {
        device.SetSenderEmail(receipt.SenderEmail);
    } else if (!receipt.CustomerPhone.empty() || !receipt.CustomerEmail.empty()) {
        device.SetSenderEmail(device.FSenderEmail);
    }
}

inline double WholeKopecks(double sum) { return static_cast<double>(Round2(sum * 100)) / 100; }

}  // namespace talvex::receipts
