#include <fstream>
#include <sstream>

#include "commands/PrinterFixture.h"
#include "commands/marking/Marking.h"
#include "commands/shifts/Shifts.h"
#include "emulator/till/Till.h"
#include "foundation/Base64.h"
#include "foundation/Log.h"
#include "foundation/StorageRoot.h"

using namespace talvex;
using testing::HasSubstr;
using testing::Not;

namespace {

const std::string plainText = "0123456789ABCDEFGHIJ", plain = "MDEyMzQ1Njc4OUFCQ0RFRkdISUo=";

class Encryption : public PrinterFixture {
  protected:
    Encryption() {
        changeSettings(SettingsRoot::User, [](SettingsKey& root) {
            Bytes key(16), vector(16);
            for (std::uint8_t i = 0; i < 16; ++i) key[i] = i, vector[i] = 0x10 + i;
            auto& keys = root.make("SOFTWARE\\Veltaria\\Talvex\\Keys").values;
            keys["RoutineKey"] = key, keys["RoutineVector"] = vector;
        });
        speak(emulator::Protocol::Third, 2);
        EXPECT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
    }

    void speak(emulator::Protocol protocol, int type) {
        device.speak(protocol);
        printer.Disconnect();
        printer.ConnectionParams().SetProtocolType(type);
    }

    emulator::Till till{device};
};

TEST_F(Encryption, GoesThereAndBackAndLeavesNoTrace) {
    const auto log = folder.path() / "log";
    Logger().SetFileName(log);
    Logger().SetEnabled(true);
    printer.FEncryptData = "1" + plain;
    EXPECT_EQ(marking::Encrypt(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(device.executed("FF F0 1E 00 00 00 01 14 00 9B E3 7D D9 A6 32 28 52 85 5F D5 77 ED "
                              "0B 73 A0 7A 05 FE 06 EE 61 79 1C 26 41 3D 6B 59 A0 D6 9A"),
              1);
    printer.FDecryptData = printer.FEncryptedData;
    EXPECT_EQ(marking::Decrypt(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.FDecryptedData, "1" + EncodeBase64(bytesOf(plainText + std::string(12, 0))));
    Logger().SetEnabled(false);

    std::stringstream text;
    text << std::ifstream(log).rdbuf();
    EXPECT_THAT(text.str(), HasSubstr("DATA: FF F0 * * * * 01 14 00"));
    for (const std::string& trace : {plainText.substr(0, 8), plain.substr(0, 12),
                                     std::string("30 31 32 33"), std::string("30313233")})
        EXPECT_THAT(text.str(), Not(HasSubstr(trace)));
    EXPECT_THAT(printer.GetECROutput(), Not(HasSubstr("31")));
}

TEST_F(Encryption, IsRefusedAtTheWrongMoment) {
    printer.FEncryptData = "1" + plain;
    const auto expectRefusal = [&](const char* when) {
        printer.FEncryptedData = printer.FDecryptedData = "previous";
        EXPECT_EQ(marking::Encrypt(printer), 115) << when;
        EXPECT_EQ(marking::Decrypt(printer), 115) << when;
        EXPECT_EQ(printer.FEncryptedData + printer.FDecryptedData, "") << when;
    };
    printer.BarCode = "0104601234567890215ABC", printer.ItemStatus = 1;
    EXPECT_EQ(marking::Check(printer), 0) << printer.ResultCodeDescription;
    expectRefusal("a code awaits its decision");
    EXPECT_EQ(marking::Decline(printer), 0);
    EXPECT_EQ(marking::Encrypt(printer), 0) << printer.ResultCodeDescription;
    speak(emulator::Protocol::Standard, 0);
    expectRefusal("a frame protocol without it");
    speak(emulator::Protocol::Third, 2);
    EXPECT_EQ(shifts::PrintReportWithCleaning(printer), 0) << printer.ResultCodeDescription;
    expectRefusal("the shift is closed");
    EXPECT_EQ(device.executed("FF F0"), 1);
}

}  // namespace
