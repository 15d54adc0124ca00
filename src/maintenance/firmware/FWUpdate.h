// Updates one register: looks whether all is there, saves what the new firmware may lose, writes
// it, and brings the register back as the shop knows it. How the firmware gets into the register is
// what the two kinds of update differ in.
//
// It drives a driver object of its own, on a thread of its own. Failures are exceptions; a stop is
// one. From the moment when the register has been sent away for its firmware until it is back to
// work nothing stops an update: half a firmware and default tables are no state to leave a till in.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>

#include "commands/FiscalPrinter.h"
#include "maintenance/firmware/FirmwareFile.h"
#include "maintenance/firmware/UpdateNotes.h"
#include "platform/SerialLine.h"

namespace talvex {

// Times that registers need. The host sets those of the other stages.
struct TUpdatePauses {
    std::chrono::milliseconds AfterXModem{30'000};
    std::chrono::milliseconds AfterXModemReboot{10'000};
    std::chrono::milliseconds OtherUpdate{900'000};  // three attempts that all take long
    std::chrono::milliseconds SilentDFUUtil{120'000};
    std::chrono::milliseconds SpeedChange{10'000};
    std::chrono::milliseconds SearchedByte{3'000};  // from a register that may have another speed
    std::chrono::milliseconds XModemByte{3'000};
    std::chrono::milliseconds XModemLoader{30'000};
};

// Raises what keeps the register from being updated now: a document, a report, or what it still
// prints, whoever has begun it. One that is out of order may need just a new firmware, but would
// lose its cash counter when that has to be paid in again.
void RequireQuiet(TFiscalPrinter& p, bool paysCashIn = false);

class TFWUpdate {
  public:
    using Time = std::chrono::milliseconds;

    // What they refer to outlives the update.
    struct Order {
        TFiscalPrinter& Driver;
        std::int32_t HostConnection;  // how the host will look for the register afterwards
        TConnectionParams HostLink;
        std::stop_token Stop;
        std::function<void(const std::string&)> ShowStatus;
        TUpdatePauses Pauses;
        std::string& GivenUp;  // settings that the register will not get back, for people
    };

    TFWUpdate(const char* name, const Order& order, bool isInLoader = false);
    virtual ~TFWUpdate() = default;
    TFWUpdate(const TFWUpdate&) = delete;
    TFWUpdate& operator=(const TFWUpdate&) = delete;

    void Execute(std::shared_ptr<const TFirmwarePart> part, bool isLast);

    bool IsWritten() const { return isWritten_; }  // also when bringing the register back failed
    bool IsError123() const { return isError123_; }
    // The settings that the new firmware has refused, for people; they stay owed.
    const std::string& Refused() const { return refused_; }

  protected:
    virtual void prepare() = 0;      // what can be checked before the register is touched
    virtual void checkRegister() {}  // and what it can say of itself
    // False when nobody has said that the register took it.
    virtual bool write(const TFirmwareFile& file) = 0;
    virtual Time pauseAfterWrite() const = 0;
    virtual Time pauseAfterReboot() const = 0;
    virtual bool savesCash() const { return false; }
    virtual bool alwaysReboots() const { return false; }

    void CheckStopFlag() const;
    void Delay(Time time);
    void release();
    bool isReleased() const { return !isStoppable_; }
    bool paysCashIn() const { return cash_.units > 0; }
    bool isLocal() const { return order_.HostConnection == 0; }

    const TLogger logger_;
    const Order order_;
    TFiscalPrinter& driver_;
    const bool isInLoader_;  // where an update that broke off has left the register

    void identify();
    void restoreSettings();
    void settleTables();  // behind a write that has failed

    // Rediscovery.cpp
    void find();
    void SetBaudrate(int code);
    void restoreSpeed();

  private:
    void open();
    void warn();
    std::string software();
    void restoreTables();
    void saveCash();
    void restoreCash();
    Currency cash();
    void restoreMoneyUnit();
    void restore(bool isConfirmed);
    void reboot();

    // Rediscovery.cpp
    void useHostLink();
    bool isHostLink() const;
    void DiscoverDevice();
    bool isFound();
    bool isFoundOnPorts();
    bool isExpected(const std::string& serialNumber) const;
    int ReadSerial();
    int resetLostMemory();
    void useOtherPassword();
    void insist(FunctionRef<void()> step);

    std::string serialNumber_;  // "" when the register could not tell it
    // A register that comes back must not come back to another program: what that one sells and
    // reads would be wrong until the tables are back.
    SerialHold hold_;
    std::shared_ptr<const TFirmwarePart> part_;
    bool isLast_ = true;                 // of its package
    std::string sha256_;                 // of its file
    std::optional<TUpdateNotes> notes_;  // none while the register cannot say which one it is
    std::string software_;               // that it had before
    bool savesTables_ = false;
    std::string refused_;
    Currency cash_{};
    bool countsHundredths_ = true;
    bool isError123_ = false;  // the register works, but not its fiscal part
    bool isReset_ = false;     // it has the passwords with which it left the factory
    bool isWritten_ = false;
    bool isStoppable_ = true;  // until the register is released
};

}  // namespace talvex
