#include <gmock/gmock.h>

#include "TestFolder.h"
#include "foundation/Log.h"

using namespace talvex;

namespace {

TEST(Log, WritesWholeLinesInTheAnsiPageAndHidesSecrets) {
    const TestFolder folder;
    const Path file = folder.path() / "logs" / "talvex.log";
    Logger().SetFileName(file);
    const TLogger logger("TTest");
    logger.Debug("before {}", 1);
    EXPECT_FALSE(std::filesystem::exists(file)) << "written while the log was off";

    Logger().SetEnabled(true);
    logger.Error("Чек {}", 12);
    logger.WriteTxData(Bytes{0x02, 0xAB, 0x1E, 0x08}, {false, false, true, true});
    Logger().SetEnabled(false);

    const Bytes written = readFile(file);
    EXPECT_THAT(std::string(charactersOf(written)),
                testing::MatchesRegex(
                    "\\[[0-9.]+ [0-9:.]+\\] \\[[0-9]+\\] \\[ERROR\\] TTest \xD7\xE5\xEA 12\r\n"
                    "\\[[0-9.]+ [0-9:.]+\\] \\[[0-9]+\\] \\[DEBUG\\] TTest -> 02 AB \\* \\*\r\n"));
}

}  // namespace
