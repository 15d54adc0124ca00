// The settings file of the PPP network service: which register it serves on which serial port, and
// on which local TCP port it offers it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/Files.h"

namespace talvex {

inline constexpr char PPPServiceName[] = "Ombrith";

struct TPPPDevice {
    std::int32_t ComNumber = 0;
    std::int32_t TCPPort = 0;     // on this computer
    std::int32_t TCPPortKKT = 0;  // on the register
    std::int32_t SocksPort = 0;
    std::string IP;     // of this computer on the PPP link
    std::string IPKKT;  // of the register
    std::string DNS;

    Bytes ToJsonString() const;  // as the service takes it

    friend bool operator==(const TPPPDevice&, const TPPPDevice&) = default;
};

// No two devices share a serial port, a TCP port or an address.
class TPPPServiceSettings {
  public:
    static Path GetPPPServiceConfigFileName();  // empty when the service is not installed

    void ReadFromFile(const Path& file);  // a device that clashes with one before it is left out
    void SaveToFile(const Path& file) const;

    std::int32_t GetTCPPortByComNumber(std::int32_t comNumber) const;  // -1 when there is none

    // Both throw, with a text for people, and add nothing when the device clashes with another.
    void AddSafe(const TPPPDevice& device);
    // Takes the first free TCP port from this one on, and the first free pair of addresses.
    void AddAuto(std::int32_t comNumber, std::int32_t firstTCPPort, std::int32_t tcpPortKKT);

    bool Log = false;
    std::string LogFile;
    bool AddFirewallRule = false;
    std::vector<TPPPDevice> Devices;

  private:
    const char* clashOf(const TPPPDevice& device) const;
    template <class Type>
    bool has(Type TPPPDevice::*field, const Type& value) const;
    bool hasAddress(const std::string& address) const;
};

}  // namespace talvex
