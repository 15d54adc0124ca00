#include "link/PPPServiceSettings.h"

#include <fmt/format.h>

#include <algorithm>
#include <nlohmann/json.hpp>
#include <optional>
#include <stdexcept>

#include "foundation/CodePage.h"
#include "foundation/IniFile.h"
#include "foundation/Text.h"
#include "link/ServiceManager.h"

namespace talvex {

namespace {

constexpr std::string_view settings = "settings";
constexpr int lastComNumber = 256;
constexpr std::int32_t lastTCPPort = 65535;
constexpr std::int32_t usualSocksPort = 1080;
constexpr char usualDNS[] = "8.8.8.8";
constexpr char tcpPortTaken[] = "Устройство с таким номером TCP порта уже добавлено";

// Nothing for a section that describes no device.
std::optional<TPPPDevice> readDevice(const IniFile& file, const std::string& section) {
    constexpr std::string_view mark = "COM";
    if (section.find(mark) == std::string::npos) return std::nullopt;
    const auto comNumber = textToInteger(std::string_view(section).substr(mark.size()));
    if (!comNumber || *comNumber < 1 || *comNumber > lastComNumber) return std::nullopt;
    for (const char* key : {"TCPPort", "TCPPortKKT", "SocksPort", "IP", "IPKKT", "DNS"})
        if (!file.ReadString(section, key)) return std::nullopt;
    return TPPPDevice{static_cast<std::int32_t>(*comNumber),
                      file.ReadInteger(section, "TCPPort", 7777),
                      file.ReadInteger(section, "TCPPortKKT", 7778),
                      file.ReadInteger(section, "SocksPort", usualSocksPort),
                      *file.ReadString(section, "IP"),
                      *file.ReadString(section, "IPKKT"),
                      *file.ReadString(section, "DNS")};
}

}  // namespace

Bytes TPPPDevice::ToJsonString() const {
    using Json = nlohmann::ordered_json;
    const Json json = {
        {"handle_signals", false},
        {"resender",
         {{"host", "localhost"},
          {"port", TCPPort},
          {"remote_port", TCPPortKKT},
          {"socks_port", SocksPort}}},
        {"transport", {{"type", "serial"}, {"path", fmt::format("COM{}", ComNumber)}}},
        {"ppp", {{"our_ip", IPKKT}, {"peer_ip", IP}, {"peer_dns", DNS}}},
    };
    return encode(json.dump(-1, ' ', false, Json::error_handler_t::replace), AnsiPage);
}

Path TPPPServiceSettings::GetPPPServiceConfigFileName() {
    const Path service = GetServiceExecutablePath(PPPServiceName);
    return service.empty() ? service : service.parent_path() / "Ombrith.ini";
}

void TPPPServiceSettings::ReadFromFile(const Path& name) {
    const IniFile file = IniFile::Load(name);
    Log = file.ReadBool(settings, "Log", false);
    LogFile = file.ReadString(settings, "LogFile").value_or("Ombrith.log");
    AddFirewallRule = file.ReadBool(settings, "AddFirewallRule", true);
    Devices.clear();
    for (const auto& section : file.Sections()) {
        const auto device = readDevice(file, section.name);
        if (device && !clashOf(*device)) Devices.push_back(*device);
    }
}

void TPPPServiceSettings::SaveToFile(const Path& name) const {
    IniFile file;
    file.WriteString(settings, "Log", Log ? "1" : "0");
    file.WriteString(settings, "LogFile", LogFile);
    file.WriteString(settings, "AddFirewallRule", AddFirewallRule ? "1" : "0");
    for (const TPPPDevice& device : Devices) {
        const std::string section = fmt::format("COM{}", device.ComNumber);
        file.WriteString(section, "TCPPort", std::to_string(device.TCPPort));
        file.WriteString(section, "TCPPortKKT", std::to_string(device.TCPPortKKT));
        file.WriteString(section, "SocksPort", std::to_string(device.SocksPort));
        file.WriteString(section, "IP", device.IP);
        file.WriteString(section, "IPKKT", device.IPKKT);
        file.WriteString(section, "DNS", device.DNS);
    }
    file.Save(name, Access::Everyone);  // the service may run as another user
}

std::int32_t TPPPServiceSettings::GetTCPPortByComNumber(std::int32_t comNumber) const {
    for (const TPPPDevice& device : Devices)
        if (device.ComNumber == comNumber) return device.TCPPort;
    return -1;
}

void TPPPServiceSettings::AddSafe(const TPPPDevice& device) {
    if (const char* clash = clashOf(device)) throw std::runtime_error(clash);
    Devices.push_back(device);
}

void TPPPServiceSettings::AddAuto(std::int32_t comNumber, std::int32_t firstTCPPort,
                                  std::int32_t tcpPortKKT) {
    TPPPDevice device = {comNumber, firstTCPPort, tcpPortKKT, usualSocksPort, {}, {}, usualDNS};
    while (device.TCPPort <= lastTCPPort && has(&TPPPDevice::TCPPort, device.TCPPort))
        ++device.TCPPort;
    if (device.TCPPort < 1 || device.TCPPort > lastTCPPort) throw std::runtime_error(tcpPortTaken);

    constexpr int lastHost = 254;
    const auto address = [](int host) { return fmt::format("192.168.1.{}", host); };
    int host = 1;
    while (host < lastHost && (hasAddress(address(host)) || hasAddress(address(host + 1)))) ++host;
    if (host < lastHost) device.IP = address(host), device.IPKKT = address(host + 1);
    AddSafe(device);  // without addresses it is refused
}

// Why the device cannot stand beside the others, or null.
const char* TPPPServiceSettings::clashOf(const TPPPDevice& device) const {
    if (has(&TPPPDevice::ComNumber, device.ComNumber))
        return "Устройство с таким номером COM порта уже добавлено";
    if (has(&TPPPDevice::TCPPort, device.TCPPort)) return tcpPortTaken;
    if (hasAddress(device.IP)) return "Устройство с таким адресом IP уже добавлено";
    if (hasAddress(device.IPKKT)) return "Устройство с таким адресом IP KKT уже добавлено";
    if (device.IP == device.IPKKT) return "Адреса IP и KKT IP не должны совпадать";
    return nullptr;
}

template <class Type>
bool TPPPServiceSettings::has(Type TPPPDevice::*field, const Type& value) const {
    return std::any_of(Devices.begin(), Devices.end(),
                       [&](const auto& device) { return device.*field == value; });
}

bool TPPPServiceSettings::hasAddress(const std::string& address) const {
    return has(&TPPPDevice::IP, address) || has(&TPPPDevice::IPKKT, address);
}

}  // namespace talvex
