#include "commands/firmware/FirmwareUpdateParams.h"

#include "foundation/Log.h"
#include "foundation/PluginSettings.h"
#include "foundation/StorageRoot.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

const TLogger logger("TFirmwareUpdateParams");

constexpr std::string_view plugin = "FWUpdatePlugin";

// Names each value to the visitor, with the field that holds it.
template <class Params, class Visitor>
void visitValues(Params& params, Visitor visit) {
    visit("Enabled", params.Enabled);
    visit("ServerUrl", params.ServerUrl);
    visit("LocalQuomServerAddress", params.LocalQuomServerAddress);
    visit("LocalQuomServerPort", params.LocalQuomServerPort);
    visit("PollInterval", params.PollInterval);
    visit("LocalPath", params.LocalPath);
    visit("FWUpdateSource", params.FWUpdateSource);
    visit("FWUpdateMethod", params.FWUpdateMethod);
    visit("QuomServerAddress", params.QuomServerAddress);
}

TFirmwareUpdateParams read(const PluginSettings& settings) {
    TFirmwareUpdateParams params;
    visitValues(params, [&](const char* name, auto& field) { settings.read(name, field); });
    return params;
}

}  // namespace

void TFirmwareUpdateParams::Load() { *this = read(PluginSettings(plugin)); }

bool TFirmwareUpdateParams::Save() const {
    return Change([this](TFirmwareUpdateParams& stored) { stored = *this; });
}

bool TFirmwareUpdateParams::Change(FunctionRef<void(TFirmwareUpdateParams&)> change) try {
    changeSettings(GetRegRootKey(GetStorageType()), [&](SettingsKey& root) {
        TFirmwareUpdateParams params = read({root, plugin});
        change(params);
        PluginSettings settings;
        visitValues(params,
                    [&](const char* name, const auto& field) { settings.write(name, field); });
        settings.save(root, plugin);
    });
    return true;
} catch (const std::exception& error) {
    logger.Error("{}{}", GetRes(text::WriteParamsFailed), error.what());
    return false;
}

}  // namespace talvex
