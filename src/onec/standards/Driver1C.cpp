/*
 * Gives every operation the same frame: updates are suspended, the device is looked up and
 * prepared, the operation runs, and an exception turns into false plus a last error. Operate
 * clears the last error beforehand, while Guard leaves it alone until something fails. The devices
 * share one main object, and selected_ remembers which of them it serves, so SelectDevice, Connect
 * and Close have to keep that pointer right.
 */
#include "onec/standards/Driver1C.h"

#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "foundation/Version.h"
#include "onec/Texts1C.h"
#include "onec/device/FieldChanges.h"
#include "onec/device/FiscalDocument.h"
#include "onec/device/Printing1C.h"
#include "onec/receipts/ProcessCheck.h"

namespace talvex {

namespace {

// An automatic update would take the register away between two commands of an operation.
class WithoutUpdates {
  public:
    // If suspending fails, the exception reaches Guard's handler before the operation has begun,
    // and the destructor does not run.
    explicit WithoutUpdates(const TMainObject& driver) : driver_(driver) { suspend(true); }
    // It may run while a failed operation's exception is under way, when a second one leaving it
    // would end the program. So a failure to resume updates is only logged.
    ~WithoutUpdates() {
        try {
            suspend(false);
        } catch (const std::exception& error) {
            Logger().Write(LogLevel::Error, error.what());
        }
    }
    WithoutUpdates(const WithoutUpdates&) = delete;
    WithoutUpdates& operator=(const WithoutUpdates&) = delete;

  private:
    void suspend(bool value) const { driver_.set(&ITalvex49::Set_UpdateFirmwareSuspended, value); }

    const TMainObject& driver_;
};

}  // namespace

std::string TDriver1C::GetVersion() {
    ClearError();
    return GetFileVersionInfoStr();
}

int TDriver1C::GetLastError(std::string& description) const {
    description = GetAdditionalDescription();
    logger_.Debug("GetLastError {}", description);
    return lastError_.code;
}

std::string TDriver1C::GetAdditionalDescription() const {
    // The cast shows a negative code as its 32 bits: 5 becomes "05h", -1 becomes "FFFFFFFFh".
    return fmt::format("{:02X}h, {}", static_cast<std::uint32_t>(lastError_.code), lastError_.text);
}

bool TDriver1C::Operate(FunctionRef<void()> operation) {
    ClearError();
    return Guard(operation);
}

// The try block encloses the whole body, so quiet is already destroyed, and updates resumed, when
// the handler runs. An EDriverError keeps its own code and other exceptions get OtherFailure.
bool TDriver1C::Guard(FunctionRef<void()> operation) try {
    const WithoutUpdates quiet(devices_.Driver());
    operation();
    return true;
} catch (const std::exception& error) {
    const auto* known = dynamic_cast<const EDriverError*>(&error);
    // Operations throw their own texts as they stand in the source.
    lastError_ = {known ? known->ErrorCode() : result::OtherFailure, GetRes(error.what())};
    logger_.Debug("HandleException: {}, {}", lastError_.code, lastError_.text);
    return false;
}

bool TDriver1C::Operate(const std::string& deviceID, FunctionRef<void(TDevice1C&)> operation) {
    return Operate([&] { perform(deviceID, operation); });
}

bool TDriver1C::Guard(const std::string& deviceID, FunctionRef<void(TDevice1C&)> operation) {
    return Guard([&] { perform(deviceID, operation); });
}

void TDriver1C::perform(const std::string& deviceID, FunctionRef<void(TDevice1C&)> operation) {
    TDevice1C& device = SelectDevice(deviceID);
    operation(device);
    // Reached only when the operation has not thrown.
    FiscalDocument::ForgetTold(device);
}

bool TDriver1C::OpenCashDrawer(const std::string& deviceID) {
    return Guard(deviceID, [](TDevice1C& device) { printing::OpenCashDrawer(device, 0); });
}

bool TDriver1C::GetLineLength(const std::string& deviceID, int& LineLength) {
    return Guard(deviceID, [&](TDevice1C& d) { LineLength = printing::GetLineLength(d); });
}

bool TDriver1C::Close(const std::string& deviceID) {
    return Operate([&] {
        TDevice1C& device = SelectDevice(deviceID);
        // Cleared before the removal, or it would point to a device that is gone.
        selected_ = nullptr;
        devices_.Remove(device);  // which disconnects it
    });
}

// The main object is connected to one register at a time.
TDevice1C& TDriver1C::SelectDevice(const std::string& deviceID) {
    const auto id = textToInteger(deviceID);
    if (!id) RefuseParameter("DeviceID");
    TDevice1C* device = devices_.ItemByID(*id);
    if (!device) RaiseError(result::InvalidProperty, GetRes(text::UnknownDevice));
    if (selected_ && selected_ != device) selected_->Disconnect();
    // Set before the steps below, which may throw: the device then still counts as selected. They
    // are repeated for each operation, even when the device is the same as last time.
    selected_ = device;
    device->ApplyDeviceParams();
    device->SetUserPassword();
    receipts::CancelLeftOpen(*device);
    PutBackFields(*device);
    return *device;
}

TDevice1C& TDriver1C::Connect(FunctionRef<void(TDevice1C&)> open) {
    if (selected_) selected_->Disconnect();
    // The former device is disconnected first, but selected_ moves on only after open has
    // succeeded.
    selected_ = &AddWorking(open);
    return *selected_;
}

void TDriver1C::Try(FunctionRef<void(TDevice1C&)> operation) {
    // On success the device is removed here, on failure by AddWorking. selected_ is not touched
    // either way.
    devices_.Remove(AddWorking(operation));
}

// One that fails is not kept.
TDevice1C& TDriver1C::AddWorking(FunctionRef<void(TDevice1C&)> operation) {
    TDevice1C& device = devices_.Add();
    try {
        operation(device);
        return device;
    } catch (...) {
        devices_.Remove(device);
        throw;
    }
}

void TDriver1C::ClearError() { lastError_ = {result::Success, std::string(text::NoErrors)}; }

}  // namespace talvex
