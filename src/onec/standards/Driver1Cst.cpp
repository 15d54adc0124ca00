/*
 * Offers the calls of standard 1.0 by wrapping device, receipt and printing functions in the frame
 * of the common driver. Open keeps its device and hands out the ID as text, while DeviceTest and
 * LoadLogo use a device that exists only during the call.
 */
#include "onec/standards/Driver1Cst.h"

#include "onec/device/Printing1C.h"
#include "onec/receipts/Receipts1C.h"

namespace talvex {

// Device 1 is never connected: programs know 2 as their first one.
TDriver1Cst::TDriver1Cst() : TDriver1C("TDriver1Cst") { devices_.Add(); }

bool TDriver1Cst::Open(const TValuesArray& array, std::string& deviceID) {
    return Operate([&] {
        const TDevice1C& device = Connect([&](TDevice1C& added) { added.Open(array); });
        // Not reached when connecting fails, so deviceID then keeps the caller's value.
        deviceID = std::to_string(device.ID());
    });
}

bool TDriver1Cst::DeviceTest(const TValuesArray& array, std::string& description) {
    const bool works =
        Operate([&] { Try([&](TDevice1C& device) { device.DeviceTest(array, description); }); });
    // On failure the caller gets the code and text of the last error in place of whatever the test
    // has written.
    if (!works) description = GetAdditionalDescription();
    return works;
}

bool TDriver1Cst::LoadLogo(const TValuesArray& array, const std::string& LogoFileName,
                           bool CenterLogo, int& LogoSize, std::string& description) {
    const bool loaded = Operate([&] {
        Try([&](TDevice1C& device) {
            printing::LoadLogo(device, array, LogoFileName, CenterLogo, LogoSize, description);
        });
    });
    if (!loaded) description = GetAdditionalDescription();
    return loaded;
}

bool TDriver1Cst::CloseCheck(const std::string& deviceID, double Cash, double PayByCard,
                             double PayByCredit) {
    return Operate(deviceID, [&](TDevice1C& device) {
        // The call brings only three sums. The fourth and the discount come from the public
        // fields, which keep their values from one receipt to the next until they are set anew.
        receipts::CloseCheck(device, Cash, PayByCard, PayByCredit, PayType4, DiscountOnCheck);
    });
}

bool TDriver1Cst::OpenCashDrawer(const std::string& deviceID, int CashDrawerID) {
    return Guard(deviceID, [&](TDevice1C& d) { printing::OpenCashDrawer(d, CashDrawerID); });
}

bool TDriver1Cst::OpenSession(const std::string& deviceID) {
    return Guard(deviceID, [](TDevice1C& device) { printing::OpenSession(device); });
}

}  // namespace talvex
