#include "link/ServiceManager.h"

#include <stdexcept>

#include "foundation/Log.h"
#include "platform/Programs.h"

namespace talvex {

namespace {

const TLogger logger("ServiceManager");

ProgramResult control(std::vector<std::string> words, const std::string& name,
                      Asking asking = Asking::No) {
    if (asking == Asking::No) words.insert(words.begin(), "--no-ask-password");
    words.insert(words.begin(), "systemctl");
    words.insert(words.end(), {"--", name + ".service"});
    return runProgram(words);
}

// One property of the service, empty when there is none to ask.
std::string property(const std::string& name, const std::string& property) try {
    const ProgramResult answer = control({"show", "--property=" + property}, name);
    const std::string start = property + "=";
    if (answer.exitCode != 0 || !answer.output.starts_with(start)) return {};
    return answer.output.substr(start.size(), answer.output.find('\n') - start.size());
} catch (const std::exception& error) {
    logger.Debug("{}", error.what());
    return {};
}

// The system's own words, without the line's end.
[[noreturn]] void refuse(const ProgramResult& answer) {
    throw std::runtime_error(answer.errors.substr(0, answer.errors.find_last_not_of('\n') + 1));
}

}  // namespace

bool ServiceInstalled(const std::string& name) { return property(name, "LoadState") == "loaded"; }

ServiceState ServiceGetStatus(const std::string& name) {
    const std::string state = property(name, "ActiveState");
    if (state == "active" || state == "reloading") return ServiceState::Running;
    if (state == "activating") return ServiceState::StartPending;
    if (state == "deactivating") return ServiceState::StopPending;
    return ServiceState::Stopped;
}

bool ServiceRunning(const std::string& name) {
    return ServiceGetStatus(name) == ServiceState::Running;
}

bool ServiceStart(const std::string& name, Asking asking) {
    if (!ServiceInstalled(name)) return false;
    const ProgramResult answer = control({"start"}, name, asking);
    // A service that was started and has failed is no refusal.
    if (answer.exitCode != 0 && property(name, "ActiveState") != "failed") refuse(answer);
    const ProgramResult enabled = control({"enable"}, name, asking);
    if (enabled.exitCode != 0) refuse(enabled);
    return ServiceRunning(name);
}

bool ServiceStop(const std::string& name, Asking asking) {
    if (!ServiceInstalled(name)) return false;
    const ProgramResult answer = control({"stop"}, name, asking);
    if (answer.exitCode != 0) refuse(answer);
    return ServiceGetStatus(name) == ServiceState::Stopped;
}

// "ExecStart={ path=/opt/till/service ; argv[]=/opt/till/service --quiet ; … }"
std::string GetServiceExecutablePath(const std::string& name) {
    constexpr std::string_view before = "path=", after = " ; ";
    const std::string start = property(name, "ExecStart");
    const std::size_t found = start.find(before);
    if (found == std::string::npos) return {};
    const std::size_t begin = found + before.size();
    return start.substr(begin, start.find(after, begin) - begin);
}

}  // namespace talvex
