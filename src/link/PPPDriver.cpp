#include "link/PPPDriver.h"

#include <stdexcept>

#include "foundation/Format.h"
#include "foundation/Texts.h"
#include "link/PPPServiceSettings.h"
#include "link/ServiceManager.h"

namespace talvex {

namespace {

TConnectionParams& atLocalService(TConnectionParams& params) {
    params.UseTCP = true;
    params.UseIPAddress = true;
    params.IPAddress = "127.0.0.1";
    params.ComputerName = "127.0.0.1";
    params.TCPPort = 7700;  // until the port is opened
    params.TCPConnectionTimeout = 2000;
    params.TLSMode = 0;
    return params;
}

}  // namespace

TPPPDriver::TPPPDriver(TConnectionParams& params)
    : params_(params), socket_(atLocalService(params)) {}

// The service may have been started or given other ports since the last time.
void TPPPDriver::OpenPort() {
    if (GetPortOpened()) return;
    logger_.Debug("OpenPort COM{} timeout: {}", params_.ComNumber, params_.Timeout);
    params_.TCPPort = GetTCPPort();
    socket_.OpenPort();
}

int TPPPDriver::GetTCPPort() const {
    if (!ServiceInstalled(PPPServiceName))
        throw std::runtime_error(GetRes("Служба Ombrith не установлена"));
    if (!ServiceRunning(PPPServiceName))
        throw std::runtime_error(GetRes("Служба Ombrith не запущена"));
    TPPPServiceSettings settings;
    settings.ReadFromFile(TPPPServiceSettings::GetPPPServiceConfigFileName());
    const int port = settings.GetTCPPortByComNumber(params_.ComNumber);
    if (port < 1)
        throw std::runtime_error(
            Format(GetRes("Порт COM%d отсутствует в конфигурации Ombrith"), params_.ComNumber));
    return port;
}

}  // namespace talvex
