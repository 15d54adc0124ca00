// Loading and saving the driver's settings. They are replaced whole, so reading them takes no lock,
// and an account can use those that it may not change.

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <utility>

#include "commands/FiscalPrinter.h"
#include "commands/SettingsTable.h"
#include "foundation/AES.h"
#include "foundation/DriverError.h"
#include "foundation/LogFileName.h"
#include "foundation/Secrets.h"
#include "foundation/StorageRoot.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "foundation/Version.h"

namespace talvex {

namespace {

constexpr std::string_view root = "\\SOFTWARE\\Veltaria\\Talvex\\";
constexpr std::string_view driverKey = "\\SOFTWARE\\Veltaria\\Talvex\\Param";

SettingsRoot storageRoot() { return GetRegRootKey(GetStorageType()); }

struct ValuePath {
    std::string key;
    std::string name;
};

// "Param\ComNumber" names the value ComNumber of the key Param, with or without the root before it.
ValuePath splitPath(std::string_view path) {
    constexpr std::string_view beginning = root.substr(1);
    if (compareIgnoringCase(path.substr(0, beginning.size()), beginning) == 0)
        path.remove_prefix(beginning.size());
    const std::size_t end = path.rfind('\\');
    if (end == path.npos) return {};
    return {std::string(path.substr(0, end)), std::string(path.substr(end + 1))};
}

// The setting of the driver that this value of the store is, if any.
const Setting* settingOf(const SettingsKey& store, const SettingsKey& key, std::string_view name) {
    if (&key != store.find(driverKey)) return nullptr;
    const auto& settings = driverSettings();
    const auto found = std::ranges::find_if(settings, [&](const Setting& setting) {
        return compareIgnoringCase(setting.name, name) == 0;
    });
    return found == settings.end() ? nullptr : &*found;
}

std::string textOf(const SettingsValue& value) {
    if (const auto* number = std::get_if<std::int32_t>(&value)) return std::to_string(*number);
    const auto* text = std::get_if<std::string>(&value);
    return text ? *text : std::string();
}

enum ParamType { Integer = 1, Text = 2, Boolean = 3 };

SettingsValue toValue(int type, const std::string& text) {
    if (type == Text) return text;
    if (type == Boolean) {
        for (const char* yes : {"true", "1", "-1"})
            if (compareIgnoringCase(text, yes) == 0) return 1;
        for (const char* no : {"false", "0"})
            if (compareIgnoringCase(text, no) == 0) return 0;
        throw std::runtime_error(fmt::format("'{}' is neither true nor false", text));
    }
    std::int32_t number = 0;
    const char* end = text.data() + text.size();
    const auto parsed = std::from_chars(text.data(), end, number);
    if (parsed.ec != std::errc{} || parsed.ptr != end)
        throw std::runtime_error(fmt::format("'{}' is not a valid integer value", text));
    return number;
}

}  // namespace

// The log is the process's: what the host has made of it since must not end with another object,
// only with the last one.
int TFiscalPrinter::LoadParams() try {
    if (!std::exchange(hasSettings_, true)) loadsLog_ = objectsWithSettings_++ == 0;
    LoadDrvParams(loadsLog_);
    LoadDevices();
    WriteLogStart();
    translation_.Load();
    return settingsResult();
} catch (const std::exception& error) {
    return HandleException(error);
}

int TFiscalPrinter::ReadParams() try {
    LoadDrvParams(true);
    LoadDevices();
    return settingsResult();
} catch (const std::exception& error) {
    return HandleException(error);
}

int TFiscalPrinter::SaveParams() try {
    int code = result::Success;
    TLogicDevices devices = devices_;  // which count as saved only when they are
    changeSettings(storageRoot(), [&](SettingsKey& store) {
        code = SaveDrvParams(store);
        devices.Save(storageRoot());
    });
    devices_ = std::move(devices);
    unreadSettings_.clear();
    WriteLogParameters();
    plugins_.SaveParams();
    plugins_.SaveFile();
    return code == result::Success ? ClearResult() : code;
} catch (const EDriverError& error) {
    return HandleException(error);
} catch (const std::exception& error) {
    return HandleException(
        EDriverError(result::OtherFailure, GetRes(text::WriteParamsFailed) + reasonOf(error)));
}

int TFiscalPrinter::settingsResult() {
    return unreadSettings_.empty() ? ClearResult()
                                   : setResult(result::OtherFailure, unreadSettings_);
}

// Without its settings the driver looks for the register in the usual places, and hosts that only
// connect would never learn why it is not there.
int TFiscalPrinter::explainFailure(int code) {
    if (code < 0 && !unreadSettings_.empty())
        setResult(code, fmt::format("{}. {}", ResultCodeDescription, unreadSettings_));
    return code;
}

// Defaults first, then what is stored. One bad value costs only itself.
void TFiscalPrinter::LoadDrvParams(bool withLog) {
    const auto isWanted = [&](const Setting& setting) { return withLog || !setting.ofProcess; };
    for (const Setting& setting : driverSettings())
        if (setting.defaultValue && isWanted(setting)) setting.set(*this, *setting.defaultValue);
    CheckFMConnection = true;
    CheckEJConnection = UpdateFirmwareSuspended = MCOSUSign = false;
    plugins_.LoadFile();

    SettingsKey stored;
    unreadSettings_.clear();
    try {
        stored = readSettings(storageRoot());
    } catch (const std::exception& error) {
        unreadSettings_ = GetRes(text::ReadParamsFailed) + reasonOf(error);
        logger_.Error("{}", unreadSettings_);
    }
    const SettingsKey* key = stored.find(driverKey);
    if (!key) return;
    constexpr int moscow = 2;  // the register's number for UTC+3
    FTimeZone = moscow;
    FAutoSetTimeZone = 0;
    for (const Setting& setting : driverSettings()) {
        const auto value = key->values.find(setting.name);
        if (value == key->values.end() || !isWanted(setting)) continue;
        try {
            setting.set(*this, value->second);
        } catch (const std::exception& error) {
            logger_.Error("{}{} ({})", GetRes(text::ReadParamsFailed), error.what(), setting.name);
        }
    }
    if (!withLog) return;
    // The machine's settings name the log of the account that saved them.
    const Path log = Logger().FileName();
    std::error_code error;
    if (storageRoot() == SettingsRoot::Machine && !AppendFile::mayOpen(log) &&
        std::filesystem::is_directory(log.parent_path(), error))
        Logger().SetFileName(GetDefaultLogFileName());
}

// A value that cannot be read from the driver is left out, and its error is the result.
int TFiscalPrinter::SaveDrvParams(SettingsKey& store) {
    int code = result::Success;
    SettingsKey& key = store.make(driverKey);
    for (const Setting& setting : driverSettings()) try {
            key.values.insert_or_assign(std::string(setting.name), setting.get(*this));
        } catch (const std::exception& error) {
            logger_.Error("{}{}", GetRes(text::WriteParamsFailed), error.what());
            code = HandleException(error);
        }
    return code;
}

void TFiscalPrinter::LoadDevices() try {
    devices_.Load(storageRoot());
} catch (const std::exception& error) {
    logger_.Error("{}{}", GetRes(text::ReadDevicesFailed), error.what());
}

void TFiscalPrinter::WriteLogStart() {
    logger_.WriteSeparator();
    logger_.Debug("LOG START");
    logger_.Debug("Talvex. KELMOR. Версия файла: {}", GetFileVersionInfoStr());
    logger_.WriteSeparator();
    WriteLogParameters();
}

void TFiscalPrinter::WriteLogParameters() {
    if (!Logger().Enabled()) return;
    for (const Setting& setting : driverSettings()) try {
            const std::string value = setting.secret ? "***" : textOf(setting.get(*this));
            Logger().Write(LogLevel::Debug, fmt::format("{}={}", setting.name, value));
        } catch (const std::exception& error) {
            Logger().Write(LogLevel::Debug, fmt::format("{}: {}", setting.name, error.what()));
        }
}

int TFiscalPrinter::ReadRegistryParam() try {
    ClearResult();
    const ValuePath path = splitPath(RegistryParamName);
    const std::string keyPath = std::string(root) + path.key;
    const SettingsKey store = readSettings(storageRoot());
    const SettingsKey* key = store.find(keyPath);
    if (!key) return result::Success;
    const auto found = key->values.find(path.name);
    if (found == key->values.end())
        throw std::runtime_error(
            fmt::format("registry value not found: {}\\{}", keyPath, path.name));
    switch (RegistryParamType) {
        case Integer:
        case Text:
            RegistryParamValue = textOf(found->second);
            // Hosts read and write passwords as they are.
            if (const Setting* setting = settingOf(store, *key, path.name);
                setting && setting->encrypted)
                RegistryParamValue = DecryptPass(RegistryParamValue);
            break;
        case Boolean:
            RegistryParamValue = textOf(found->second) == "0" ? "false" : "true";
            break;
        default:
            break;
    }
    return result::Success;
} catch (const std::exception& error) {
    return HandleException(error);
}

int TFiscalPrinter::WriteRegistryParam() try {
    ClearResult();
    const ValuePath path = splitPath(RegistryParamName);
    if (path.key.empty() || path.name.empty()) return InvalidParam("RegistryParamName");
    if (RegistryParamType < Integer || RegistryParamType > Boolean)
        return InvalidParam("RegistryParamType");
    SettingsValue value = toValue(RegistryParamType, RegistryParamValue);
    changeSettings(storageRoot(), [&](SettingsKey& store) {
        SettingsKey& key = store.make(std::string(root) + path.key);
        if (const Setting* setting = settingOf(store, key, path.name)) {
            if (setting->encrypted) value = EncryptPass(RegistryParamValue);
            setting->set(*this, value);
        }
        key.values.insert_or_assign(path.name, std::move(value));
        if (&key == store.find(keysPlace)) CheckStoredKey(path.name);
    });
    unreadSettings_.clear();
    plugins_.LoadParams();
    return result::Success;
} catch (const std::bad_variant_access&) {
    return InvalidParam("RegistryParamType");
} catch (const std::exception& error) {
    return HandleException(
        EDriverError(result::OtherFailure, GetRes(text::WriteParamsFailed) + reasonOf(error)));
}

int TFiscalPrinter::PluginsUpdateSettings() {
    plugins_.LoadParams();
    return ClearResult();
}

}  // namespace talvex
