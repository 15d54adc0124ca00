#include "commands/Plugin.h"

#include <algorithm>
#include <exception>

namespace talvex {

template <class Call>
void TDriverPlugins::each(Call call) {
    for (const auto& plugin : plugins_) try {
            call(*plugin);
        } catch (const std::exception& error) {
            Logger().Write(LogLevel::Error, error.what());
        }
}

bool TDriverPlugins::Handles(std::uint16_t command) const {
    return std::any_of(plugins_.begin(), plugins_.end(),
                       [=](const auto& plugin) { return plugin->Handles(command); });
}

void TDriverPlugins::BeforeCommand(std::uint16_t command) {
    for (const auto& plugin : plugins_)
        if (plugin->Handles(command)) plugin->BeforeCommand(command);
}

void TDriverPlugins::AfterCommand(std::uint16_t command) {
    each([=](IDriverPlugin& plugin) {
        if (plugin.Handles(command)) plugin.AfterCommand(command);
    });
}

void TDriverPlugins::Connect() {
    Logger().Write(LogLevel::Debug, "Plugins Connect");
    each([](IDriverPlugin& plugin) { plugin.Connect(); });
}

void TDriverPlugins::Disconnect() {
    Logger().Write(LogLevel::Debug, "Plugins Disconnect");
    each([](IDriverPlugin& plugin) { plugin.Disconnect(); });
}

void TDriverPlugins::SaveParams() {
    each([](IDriverPlugin& plugin) { plugin.SaveParams(); });
}

void TDriverPlugins::LoadParams() {
    each([](IDriverPlugin& plugin) { plugin.LoadParams(); });
}

}  // namespace talvex
