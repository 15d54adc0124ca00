/*
 * Holds the sets of settings in memory, fills them from the file or with defaults, and finds the
 * one for a port. Read() replaces the whole object, so a pointer or reference from FindParam() or
 * GetCurrentParam() must not be kept across Read(), Load() or SetDefaults().
 */
#include "plugins/receipt_export/CashParams.h"

#include <fmt/format.h>

#include <algorithm>
#include <stdexcept>

#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/StorageRoot.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr int ports = 256;

// The file holds a password, so it lies where the other settings do, for the same accounts.
Path fileName() { return settingsFolder() / "CashControl.cfg"; }

std::string portCaption(int number) { return fmt::format("COM{}", number); }

}  // namespace

void TCashParams::SetDefaults() {
    Enabled = false;
    Mode = TCashControlMode::cmCommonParams;
    // Index 0 is the common set and 1 to 256 are the ports, 257 sets in all.
    Items.assign(1 + ports, {});
    Items[0].Caption = "Общие";
    for (int port = 1; port <= ports; ++port) Items[port].Caption = portCaption(port);
}

void TCashParams::Read() {
    // A missing file gives the defaults; a damaged one throws before the assignment.
    const auto file = readFileIfAny(fileName());
    *this = file ? decodeCashParams(*file) : TCashParams();
}

void TCashParams::Load() try {
    SetDefaults();
    Read();
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Debug, fmt::format("TCashParams.Load {}", error.what()));
}

void TCashParams::Save() const {
    replaceFile(fileName(), encodeCashParams(*this), settingsAccess());
}

const TCashParam* TCashParams::FindParam(int comNumber) const {
    if (Mode == TCashControlMode::cmCommonParams) return &Items[0];
    const std::string caption = portCaption(comNumber);
    // Searched by caption and not by index, as a file may hold fewer sets than SetDefaults()
    // makes, or another order.
    const auto found = std::ranges::find_if(Items, [&](const TCashParam& param) {
        return compareIgnoringCase(param.Caption, caption) == 0;
    });
    return found == Items.end() ? nullptr : &*found;
}

const TCashParam& TCashParams::GetCurrentParam(int comNumber) const {
    if (const TCashParam* param = FindParam(comNumber)) return *param;
    throw std::runtime_error(
        Format("%s, %s.", GetRes(text::NoExportParams), portCaption(comNumber)));
}

}  // namespace talvex
