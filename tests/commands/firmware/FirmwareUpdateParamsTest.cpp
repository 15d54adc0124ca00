// The settings of automatic firmware updates.

#include <gmock/gmock.h>

#include "TestFolder.h"
#include "commands/firmware/FirmwareUpdateParams.h"
#include "foundation/StorageRoot.h"

using namespace talvex;

namespace {

// stored() loads into a new object each time, so the tests compare what the settings hold and not
// what is left in memory.
class FirmwareUpdateSettings : public testing::Test {
  protected:
    TFirmwareUpdateParams stored() {
        TFirmwareUpdateParams params;
        params.Load();
        return params;
    }
    // Writes past Save, so that a value of the wrong kind can be planted.
    void store(const char* name, SettingsValue value) {
        changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
            root.make("SOFTWARE\\Veltaria\\Talvex\\FWUpdatePlugin").values[name] = value;
        });
    }

    TestFolder folder;
};

TEST_F(FirmwareUpdateSettings, ComeBackAsTheyWereSaved) {
    // With nothing saved, Load leaves the defaults in place, and reading must not create a key.
    EXPECT_EQ(stored(), TFirmwareUpdateParams());
    EXPECT_TRUE(readSettings(SettingsRoot::User).keys.empty());
    const TFirmwareUpdateParams params = {.Enabled = true,
                                          .ServerUrl = "https://shop/new",
                                          .LocalQuomServerAddress = "10.0.0.7",
                                          .LocalQuomServerPort = 1,
                                          .PollInterval = 0,
                                          .LocalPath = "/srv/прошивки",
                                          .FWUpdateSource = 2,
                                          .FWUpdateMethod = 1,
                                          .QuomServerAddress = "quom"};
    // A zero interval and a Cyrillic path must come back too, not be taken for missing values.
    EXPECT_TRUE(params.Save());
    EXPECT_EQ(stored(), params);
}

TEST_F(FirmwareUpdateSettings, DamagedValueCostsOnlyItself) {
    // Enabled as 7 still counts as true. ServerUrl as a number falls back to its default, and
    // FWUpdateSource is read all the same.
    store("Enabled", 7);
    store("ServerUrl", 5);
    store("FWUpdateSource", 2);
    EXPECT_EQ(stored(), (TFirmwareUpdateParams{.Enabled = true, .FWUpdateSource = 2}));
    // Change edits one field over those stored, so the other two have to survive it.
    TFirmwareUpdateParams::Change([](auto& params) { params.PollInterval = 3; });
    EXPECT_EQ(stored(),
              (TFirmwareUpdateParams{.Enabled = true, .PollInterval = 3, .FWUpdateSource = 2}));
}

}  // namespace
