// What the driver object knows of firmware updates. Whoever creates it hands in the implementation.
#pragma once

#include <string>

namespace talvex {

class TFiscalPrinter;

class IFirmwareUpdate {
  public:
    virtual ~IFirmwareUpdate() = default;

    // From any thread. While it runs, nobody else may talk to the register.
    virtual bool IsRunning() const = 0;

    // Of the file FileName, as the host's properties say; it returns when the update is under way.
    // What keeps it from that raises, and the register was not touched.
    virtual void Start(TFiscalPrinter& host) = 0;
    virtual void Stop() = 0;  // and waits until the register can be left alone

    virtual int Status() const = 0;  // 0 none or done, 1 running, 2 failed
    virtual std::string StatusMessage() const = 0;
};

}  // namespace talvex
