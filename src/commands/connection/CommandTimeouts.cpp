/*
 * Lets the host read and change how long each command may take, one command by its index or all at
 * once, and keeps these times in a file. Changes stay in the object's catalogue until
 * SaveCommandParams writes them.
 */
#include <system_error>

#include "commands/FiscalPrinter.h"
#include "commands/connection/Connection.h"
#include "foundation/Folders.h"

namespace talvex::connection {

namespace {

// Beside the library, or with the user's data where that folder cannot be written.
constexpr const char* fileName = "Timeouts.cfg";
Path ownFile() {
    return (isWritable(GetModulePath()) ? GetModulePath() : userDataFolder()) / fileName;
}

}  // namespace

int GetCommandParams(TFiscalPrinter& p) {
    const TPrinterCommand* command = p.Catalogue().GetItem(p.CommandIndex);
    if (!command) return p.InvalidParam("CommandIndex");
    p.FCommandCode = command->Code;
    p.FCommandName = command->Name;
    p.FCommandTimeout = command->Timeout;
    p.FCommandDefTimeout = command->DefTimeout;
    return p.ClearResult();
}

int SetCommandParams(TFiscalPrinter& p) {
    TPrinterCommand* command = p.Catalogue().GetItem(p.CommandIndex);
    if (!command) return p.InvalidParam("CommandIndex");
    // Of the shown values the timeout alone is taken over; the code, name and default stay as the
    // catalogue has them.
    command->Timeout = p.FCommandTimeout;
    return p.ClearResult();
}

int SetAllCommandsParams(TFiscalPrinter& p) {
    p.Catalogue().SetTimeout(p.FCommandTimeout);
    return p.ClearResult();
}

int SetDefCommandsParams(TFiscalPrinter& p) {
    p.Catalogue().SetDefTimeout();
    return p.ClearResult();
}

int SaveCommandParams(TFiscalPrinter& p) {
    return p.guarded([&] { p.Catalogue().SaveToFile(ownFile()); });
}

// Who has none of his own uses those that the administrator has saved for all.
void LoadCommandParams(TFiscalPrinter& p) try {
    const Path own = ownFile();
    std::error_code unreadable;
    // With an error code exists does not throw: a path that cannot be examined counts as absent,
    // and the shared file is read.
    const bool hasOwn = std::filesystem::exists(own, unreadable);
    p.Catalogue().LoadFromFile(hasOwn ? own : GetModulePath() / fileName);
} catch (const std::exception& error) {
    // A file that cannot be loaded is logged and not raised, so the caller goes on.
    p.Log().Error("LoadCommandParams {}", error.what());
}

}  // namespace talvex::connection
