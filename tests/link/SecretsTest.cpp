// No protocol writes passwords or keys into the log.

#include <gmock/gmock.h>

#include <fstream>
#include <sstream>

#include "TestFolder.h"
#include "foundation/Log.h"
#include "link/LinkHost.h"

using emulator::Protocol;

namespace {

// Sends the command in each protocol and gives what the log says about it.
std::string logOf(Protocol protocol, const std::string& command) {
    const TestFolder folder;
    const auto file = folder.path() / "log";
    talvex::Logger().SetFileName(file);
    talvex::Logger().SetEnabled(true);
    LinkHost(protocol).exchange(command);
    talvex::Logger().SetEnabled(false);
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
}

TEST(Secrets, StayOutOfTheLog) {
    const struct {
        Protocol protocol;
        const char* command;
        const char* shown;
    } cases[] = {
        {Protocol::Standard, "13 A1 8F A3 A4 01", "-> 02 06 13 * * * * 01 *\r\n"},
        {Protocol::Standard, "FE E9 A1 A3 A4", "-> 02 05 FE E9\r\n"},
        {Protocol::Standard, "65 A1 8F A3 A4 A1 A3 A4 8F 07",
         "-> 02 0A 65 * * * * * * * * 07 *\r\n"},
        {Protocol::Standard, "0D A1 8F A3 A4 A1 A3 A4 8F 07",
         "-> 02 0A 0D * * * * * * * * 07 *\r\n"},
        {Protocol::Standard, "EC A1 8F A3 A4 A1 A3 A4", "-> 02 08 EC * * * * * * * *\r\n"},
        {Protocol::Standard, "FE 0C A1 A3 A4", "-> 02 05 FE 0C\r\n"},
        {Protocol::Standard, "FF 0A A1 8F A3 A4", "-> 02 06 FF 0A * * * * *\r\n"},
        {Protocol::Second, "13 A1 8F A3 A4 9F", "-> 8F 08 00 01 00 13 * * * * 9F 83 * *\r\n"},
        {Protocol::Second, "FE E9 A1 A3 A4", "-> 8F 07 00 01 00 FE E9\r\n"},
        {Protocol::Third, "13 A1 8F A3 A4 01", "-> 82 00 02 06 00 13 * * * * 01 * *\r\n"},
        {Protocol::Third, "13 A1 8F A3 A4 01", "AData: 13 * * * * 01\r\n"},
        {Protocol::Third, "FE E9 A1 A3 A4", "Result: 82 00 02 05 00 FE E9\r\n"},
    };
    for (const auto& [protocol, command, shown] : cases) {
        const std::string log = logOf(protocol, command);
        EXPECT_THAT(log, testing::HasSubstr(shown));
        EXPECT_THAT(
            log, testing::Not(testing::AnyOf(testing::HasSubstr(" A1"), testing::HasSubstr(" A3"),
                                             testing::HasSubstr(" A4"))));
    }
}

}  // namespace
