// Queries and controls the companion services, which are units of the system's service manager.
// On a computer without one no service is installed.
#pragma once

#include <string>

namespace talvex {

enum class ServiceState { Stopped = 1, StartPending = 2, StopPending = 3, Running = 4 };

bool ServiceInstalled(const std::string& name);
ServiceState ServiceGetStatus(const std::string& name);  // Stopped for one that is not installed
bool ServiceRunning(const std::string& name);

// Both wait, and tell whether the service has reached the state. One that is not installed has
// not; a refusal of the system is an exception with its text. A started service will also start
// with the computer from now on. Where a person looks on, the system may ask for a password.
enum class Asking { No, Allowed };
bool ServiceStart(const std::string& name, Asking asking = Asking::No);
bool ServiceStop(const std::string& name, Asking asking = Asking::No);

std::string GetServiceExecutablePath(const std::string& name);  // empty when not installed

}  // namespace talvex
