#include "maintenance/firmware/DFUUtil.h"

#include <fmt/format.h>

#include <optional>
#include <string_view>

#include "foundation/Folders.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "platform/Programs.h"

namespace talvex {

namespace {

const TLogger logger("DFU");

Path GetDFUUtilPath() {
    const Path own = GetModulePath() / "DFU" / "Util" / "dfu-util-static";
    return std::filesystem::exists(own) ? own : Path("/usr/bin/dfu-util");
}

ProgramResult run(std::vector<std::string> arguments, std::chrono::milliseconds longestSilence) {
    const Path program = GetDFUUtilPath();
    if (!std::filesystem::exists(program))
        throw std::runtime_error(GetRes("Не найден файл: ") + program.string());
    arguments.insert(arguments.begin(), program.string());
    logger.Debug("{}", fmt::join(arguments, " "));
    const ProgramResult result =
        runProgram(arguments, {.environment = {"LC_ALL=C"},
                               .joinsErrors = true,
                               .longestSilence = longestSilence,
                               .outlivesHost = true});  // half a firmware must not be left
    logger.Debug("DFU ResultCode: {}", result.exitCode);
    logger.Debug("DFU {}", result.output);
    return result;
}

// The text between the last `start` and what ends it.
std::optional<std::string_view> lastAfter(std::string_view text, std::string_view start, char end) {
    const std::size_t at = text.rfind(start);
    if (at == text.npos) return std::nullopt;
    text.remove_prefix(at + start.size());
    return text.substr(0, text.find(end));
}

std::string_view lastLine(std::string_view text) {
    text = trim(text);
    const std::size_t end = text.find_last_of("\r\n");
    return end == text.npos ? "" : text.substr(end + 1);
}

// The program says "Done!" and gives no error also when the device has refused what it got, and an
// error when the device has restarted with it too soon to be asked.
bool hasSucceeded(const ProgramResult& result) {
    const std::size_t end = result.output.rfind("Download done.");
    if (end != std::string::npos) {
        const std::string_view afterwards = std::string_view(result.output).substr(end);
        if (const auto status = lastAfter(afterwards, "status(", ')')) return *status == "0";
        if (afterwards.find("unable to read DFU status after completion") != afterwards.npos)
            return true;
    }
    return result.exitCode == 0 || result.output.find("Done!") != std::string::npos;
}

}  // namespace

EDFUException::EDFUException(int exitCode, std::string_view reason, bool hasBegun)
    : std::runtime_error(fmt::format("DFU util error: {} {}", exitCode, reason)),
      HasBegun(hasBegun) {}

std::set<std::string> FindDFUDevices() {
    const ProgramResult list = run({"-l"}, std::chrono::seconds(30));
    if (list.exitCode != 0) throw EDFUException(list.exitCode, lastLine(list.output), false);
    std::set<std::string> ports;
    for (std::string_view left = list.output; !left.empty();) {
        const std::string_view line = left.substr(0, left.find('\n'));
        left.remove_prefix(std::min(left.size(), line.size() + 1));
        if (!line.starts_with("Found DFU")) continue;
        if (const auto port = lastAfter(line, "path=\"", '"')) ports.emplace(*port);
    }
    return ports;
}

void DFUUtil(const Path& file, const std::string& port, std::chrono::milliseconds longestSilence) {
    logger.Debug("DFU {}", file.string());
    const ProgramResult result = run({"-p", port, "-D", file.string()}, longestSilence);
    if (hasSucceeded(result)) return;
    const bool hasBegun = result.output.find("Copying data from PC") != std::string::npos;
    throw EDFUException(result.exitCode, lastLine(result.output), hasBegun);
}

}  // namespace talvex
