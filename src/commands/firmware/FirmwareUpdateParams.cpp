#include "commands/firmware/FirmwareUpdateParams.h"

#include <fmt/format.h>

#include "foundation/Log.h"
#include "foundation/StorageRoot.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

const TLogger logger("TFirmwareUpdateParams");

std::string place() { return fmt::format("{}\\FWUpdatePlugin", settingsKey); }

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

struct Reader {
    const SettingsKey& key;

    void operator()(const char* name, bool& field) const {
        std::int32_t number = field;
        (*this)(name, number);
        field = number != 0;
    }
    template <class Value>
    void operator()(const char* name, Value& field) const {
        if (const auto value = key.get<Value>(name)) {
            field = *value;
        } else if (key.values.contains(name)) {
            logger.Error("{}{}", GetRes(text::ReadParamsFailed), name);
        }
    }
};

void read(const SettingsKey& root, TFirmwareUpdateParams& params) {
    params.SetDefaults();
    if (const SettingsKey* key = root.find(place())) visitValues(params, Reader{*key});
}

}  // namespace

void TFirmwareUpdateParams::Load() try {
    SetDefaults();
    read(readSettings(GetRegRootKey(GetStorageType())), *this);
} catch (const std::exception& error) {
    logger.Error("{}{}", GetRes(text::ReadParamsFailed), error.what());
}

bool TFirmwareUpdateParams::Save() const {
    return Change([this](TFirmwareUpdateParams& stored) { stored = *this; });
}

bool TFirmwareUpdateParams::Change(FunctionRef<void(TFirmwareUpdateParams&)> change) try {
    changeSettings(GetRegRootKey(GetStorageType()), [&](SettingsKey& root) {
        TFirmwareUpdateParams params;
        read(root, params);
        change(params);
        auto& values = root.make(place()).values;
        visitValues(params, [&](const char* name, const auto& field) {
            if constexpr (std::is_same_v<decltype(field), const bool&>) {
                values.insert_or_assign(name, std::int32_t{field});
            } else {
                values.insert_or_assign(name, field);
            }
        });
    });
    return true;
} catch (const std::exception& error) {
    logger.Error("{}{}", GetRes(text::WriteParamsFailed), error.what());
    return false;
}

}  // namespace talvex
