// What must be remembered of a register's updates when the program that made them has ended: the
// shop's settings that it has not got back yet, and the firmware that it has had. They lie on the
// disk for all accounts that may use the register. While an object of this kind lives, nobody else
// updates this register or touches its notes.
//
// One thread at a time. Failures are exceptions.
#pragma once

#include <mutex>
#include <string>

#include "platform/NamedLock.h"

namespace talvex {

class TFiscalPrinter;
struct TPrinterTables;

class TUpdateNotes {
  public:
    explicit TUpdateNotes(const std::string& serialNumber);
    TUpdateNotes(const TUpdateNotes&) = delete;
    TUpdateNotes& operator=(const TUpdateNotes&) = delete;

    // All tables, into a copy that stays for people. What is owed already counts, and not what the
    // register has in its place.
    void SaveTables(TFiscalPrinter& p) const;
    void OweTables() const { owe(saved_); }  // those: the register may lose them from now on
    bool OwesTables() const;
    // They are owed until the register has taken every value. Those that it refuses for good are
    // given up when its shift is closed and no other firmware is to follow.
    struct Refusals {
        std::string Owed, GivenUp;  // for people
    };
    Refusals GiveTablesBack(TFiscalPrinter& p, bool mayGiveUp) const;
    static bool IsAnythingOwed();  // to whatever register

    void NoteFirmware(const std::string& sha256, bool isWritten, bool isLastOfPackage = true) const;
    // An automatic update writes no file twice, and not more than one a day, whatever its source
    // offers.
    bool AllowUpdate(const std::string& sha256) const;

  private:
    void owe(const Path& tables) const;
    void oweOnly(const TPrinterTables& tables) const;
    TPrinterTables writeOwed(TFiscalPrinter& p) const;  // gives what stays owed
    bool isInsidePackage() const;

    Path saved_, owed_, firmware_;
    NamedLock lock_;
    std::unique_lock<NamedLock> guard_;
};

}  // namespace talvex
