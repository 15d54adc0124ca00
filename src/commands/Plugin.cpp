#include "commands/Plugin.h"

#include <algorithm>
#include <exception>

#include "commands/FiscalPrinter.h"

namespace talvex {

namespace {

thread_local int withheld = 0;

}  // namespace

void Withhold(int code, std::string_view text) {
    ++withheld;
    RaiseError(code, text);
}

int withheldCommands() { return withheld; }

void TDriverPlugins::call(FunctionRef<void()> work) try {
    printer_.keepHostValues(work);
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error, error.what());
}

bool TDriverPlugins::FollowReceipts() const {
    return std::ranges::any_of(plugins_, [](const auto& p) { return p->FollowsReceipts(); });
}

void TDriverPlugins::BeforeCommand(std::uint16_t command) {
    printer_.inOneRound([&] {
        for (const auto& plugin : plugins_)
            if (plugin->HandlesBefore(command))
                printer_.keepHostValues([&] { plugin->BeforeCommand(command); });
    });
}

void TDriverPlugins::AfterCommand(std::uint16_t command) {
    printer_.inOneRound([&] {
        for (const auto& plugin : plugins_)
            if (plugin->HandlesAfter(command)) call([&] { plugin->AfterCommand(command); });
    });
}

void TDriverPlugins::CallEnded() {
    for (const auto& plugin : plugins_)
        if (plugin->HandlesCallEnd()) call([&] { plugin->CallEnded(); });
}

void TDriverPlugins::Connect() {
    Logger().Write(LogLevel::Debug, "Plugins Connect");
    for (const auto& plugin : plugins_) call([&] { plugin->Connect(); });
}

void TDriverPlugins::Disconnect() {
    Logger().Write(LogLevel::Debug, "Plugins Disconnect");
    for (const auto& plugin : plugins_) call([&] { plugin->Disconnect(); });
}

void TDriverPlugins::SaveParams() {
    for (const auto& plugin : plugins_) call([&] { plugin->SaveParams(); });
}

void TDriverPlugins::LoadParams() {
    for (const auto& plugin : plugins_) call([&] { plugin->LoadParams(); });
}

void TDriverPlugins::LoadFile() {
    for (const auto& plugin : plugins_) call([&] { plugin->LoadFile(); });
}

void TDriverPlugins::SaveFile() {
    for (const auto& plugin : plugins_) plugin->SaveFile();
}

}  // namespace talvex
