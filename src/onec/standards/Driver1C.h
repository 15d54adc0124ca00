// What the drivers of all standards have in common: the devices that 1C has connected, the one that
// is selected, and the last error. An operation is a function that gets the device:
//
//     driver.Operate("2", [](TDevice1C& device) { receipts::CancelCheck(device); })
//
// Belongs to one object of 1C, whose calls come one after another.
#pragma once

#include <string>

#include "foundation/Log.h"
#include "foundation/Texts.h"
#include "onec/device/Device1C.h"
#include "platform/FunctionRef.h"

namespace talvex {

class TDriver1C {
  public:
    std::string GetVersion();
    int GetLastError(std::string& description) const;

    // Both are false when the operation raises, and the last error says why.
    bool Operate(FunctionRef<void()> operation);
    bool Operate(const std::string& deviceID, FunctionRef<void(TDevice1C&)> operation);

    bool Close(const std::string& deviceID);

    // When these succeed, the last error stays what it was.
    bool OpenCashDrawer(const std::string& deviceID);  // the first one
    bool GetLineLength(const std::string& deviceID, int& LineLength);

  protected:
    explicit TDriver1C(const char* name) : logger_(name) {}

    // As Operate, but a success leaves the last error alone.
    bool Guard(FunctionRef<void()> operation);
    bool Guard(const std::string& deviceID, FunctionRef<void(TDevice1C&)> operation);

    // Connects a new device, which is then the selected one.
    TDevice1C& Connect(FunctionRef<void(TDevice1C&)> open);
    // Does something with a device that exists only meanwhile.
    void Try(FunctionRef<void(TDevice1C&)> operation);
    std::string GetAdditionalDescription() const;
    TDevice1C* Selected() const { return selected_; }
    void ClearError();

    TLogger logger_;
    TDevices1C devices_;

  private:
    void perform(const std::string& deviceID, FunctionRef<void(TDevice1C&)> operation);
    TDevice1C& SelectDevice(const std::string& deviceID);
    TDevice1C& AddWorking(FunctionRef<void(TDevice1C&)> operation);

    TDevice1C* selected_ = nullptr;
    struct {
        int code;
        std::string text;
    } lastError_ = {0, std::string(text::NoErrors)};
};

}  // namespace talvex
