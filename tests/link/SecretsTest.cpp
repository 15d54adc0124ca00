// No protocol writes passwords or keys into the log.

#include <gmock/gmock.h>

#include <chrono>
#include <fstream>
#include <sstream>
#include <thread>

#include "TestFolder.h"
#include "foundation/Log.h"
#include "link/LinkHost.h"
#include "platform/FunctionRef.h"

using emulator::Protocol;

namespace {

// What the log says about the work.
std::string logOf(talvex::FunctionRef<void()> work) {
    const TestFolder folder;
    const auto file = folder.path() / "log";
    talvex::Logger().SetFileName(file);
    talvex::Logger().SetEnabled(true);
    work();
    // Switched off before the file is read, and read before the folder goes out of scope.
    talvex::Logger().SetEnabled(false);
    std::ostringstream text;
    // A log without a byte gives an empty string, which would pass a check that something is
    // absent; the tests therefore also look for something that must be there.
    text << std::ifstream(file).rdbuf();
    return text.str();
}

TEST(Secrets, StayOutOfTheLog) {
    // A1, A3 and A4 mark the secret bytes, and 8F among them is a byte that the second protocol
    // replaces. There A1 8F A3 A4 takes five bytes on the line but shows as four asterisks, while
    // the open 9F after it appears as 9F 83. The checksum is hidden too, since it depends on the
    // secret.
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
        // A new host for each case keeps the numbers in the expected frames fixed: 1 in the second
        // protocol, 2 in the third.
        const std::string log = logOf([&] { LinkHost(protocol).exchange(command); });
        EXPECT_THAT(log, testing::HasSubstr(shown));
        // 8F is not looked for, because it also begins the frames of the second protocol.
        EXPECT_THAT(
            log, testing::Not(testing::AnyOf(testing::HasSubstr(" A1"), testing::HasSubstr(" A3"),
                                             testing::HasSubstr(" A4"))));
    }
}

// The register hands an answer over until somebody has taken it, over a port opened anew as well.
TEST(Secrets, StayOutOfTheLogWhenTheAnswerComesLate) {
    const std::string readPassword = "1F 1E 00 00 00 02 01 01", beep = "13 1E 00 00 00";
    for (const Protocol protocol : {Protocol::Standard, Protocol::Second, Protocol::Third})
        for (const bool isStartedAnew : {false, true}) {
            SCOPED_TRACE(testing::Message() << static_cast<int>(protocol) << isStartedAnew);
            const std::string log = logOf([&] {
                LinkHost till(protocol, 7);
                till.params.MaxAnsCount = 1;
                till.commandTimeout = 100;
                till.device.answer("1F", "1F 00 A1 A3 A4");
                // The host stops waiting after 100 ms and the secret answer comes after 150, when
                // the command that asked for it is over.
                till.device.misbehave("1F", emulator::Fault::Late, 150);
                till.failure(readPassword);
                if (isStartedAnew) {
                    // With the 100 ms already waited this makes 200, so the late answer is there
                    // before the port is opened anew.
                    std::this_thread::sleep_for(std::chrono::milliseconds(100));
                    till.startAnew();
                }
                till.commandTimeout = 1000;
                EXPECT_EQ(till.answer(beep), "13 00 1E");
                // The first beep may still meet the old answer; the second runs on a line that has
                // settled.
                EXPECT_EQ(till.answer(beep), "13 00 1E");
            });
            EXPECT_THAT(log, testing::Not(testing::AnyOf(testing::HasSubstr(" A1"),
                                                         testing::HasSubstr(" A3"),
                                                         testing::HasSubstr(" A4"))));
            EXPECT_THAT(log, testing::HasSubstr(" 13 00")) << "hidden for ever";
        }
}

}  // namespace
