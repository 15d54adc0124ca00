// Registers whose firmware knows format 1.2 of fiscal documents, but which are registered with an
// older one, are registered again before a shift opens, if the settings allow it.
//
// A registration cannot be taken back, and settings of the register that say another format than
// its registration must not stay behind. So a change that has begun is noted in the driver's own
// settings until it is finished. Whoever opens the next shift, also after a power failure, asks the
// register what came of it, and goes on from there or puts the register's settings back.
//
// The functions raise what fails, and leave the host's properties as they were.
#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <optional>
#include <stop_token>
#include <string>

#include "foundation/Log.h"
#include "platform/SettingsStore.h"

namespace talvex {

class TFiscalPrinter;

class FormatChange {
  public:
    explicit FormatChange(TFiscalPrinter& printer) : printer_(printer) {}

    bool NeedToChangeToFFD12();                            // first ends a change that was cut off
    void ChangeToFFD12(const std::stop_token& stop = {});  // which counts until something changes
    void EnsureFFD12() {
        if (NeedToChangeToFFD12()) ChangeToFFD12();
    }
    std::int64_t ReadFFDVersion();  // with which the register is registered

  private:
    struct RegisterSettings {
        std::int64_t format, moreModes, reasons;
    };
    struct Begun {
        std::string storage;  // its number
        int registrations;    // that it had before
        RegisterSettings before;
    };

    void endBegun();
    void CheckForSendedDocuments(const std::stop_token& stop);
    void registerWithFormat12(const RegisterSettings& before);
    void writeFormat(const RegisterSettings& settings);
    bool settle(const Begun& change);
    void finish(const Begun& change);
    void printNotice(std::initializer_list<const char*> lines, int linesToFeed);
    void endNotice();

    std::optional<Begun> findBegun();
    void note(const Begun& change);
    void forget(const Begun& change);
    void changeNotes(const std::function<void(SettingsKey&)>& change);

    TFiscalPrinter& printer_;
    TLogger logger_{"TFiscalPrinter"};
    SettingsKey notes_;  // as in the settings, which may be closed to this account
};

}  // namespace talvex
