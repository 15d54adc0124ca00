// Registers that want a proof of the driver's key before they make a fiscal document.

#include "commands/PrinterFixture.h"
#include "commands/authorization/Authorization.h"
#include "commands/service/Service.h"
#include "emulator/till/Till.h"
#include "foundation/AuthKey.h"
#include "platform/SettingsStore.h"

using namespace talvex;
using emulator::Fault;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

constexpr const char* P = " 1E 00 00 00";
constexpr const char* oldKey = "101112131415161718191A1B1C1D1E1F";
constexpr const char* newKey = "A0A1A2A3A4A5A6A7A8A9AAABACADAEAF";
constexpr const char* newKeySpaced = "A0 A1 A2 A3 A4 A5 A6 A7 A8 A9 AA AB AC AD AE AF";

class Authorization : public PrinterFixture {
  protected:
    Authorization() {
        till.set(23, 1, 11, "30000000012345678");
        printer.RequestErrorDescription = false;
    }

    void needAuthorization() {
        device.answer("F7 01",
                      "F7 00 FF 01 01 0C 10 28 08 00 0C 18 01 0C 10 10 "
                      "00 1E 00 00 00 1E 00 00 00 00 11 FF 00 28");
        printer.GetPrinterModel();
        sent();
    }
    int openShift() { return printer.Send(printer.Cmd(0xE0).Password()); }

    emulator::Till till{device};
};

TEST_F(Authorization, GoesAheadOfADocumentWhereItIsWanted) {
    service::Beep(printer);
    openShift();
    sent();
    EXPECT_EQ(printer.SendAuth(printer.Cmd(0x41).Password()), 0);
    EXPECT_THAT(sent(), ElementsAre(std::string("41") + P));

    openShift();
    printer.Disconnect();
    needAuthorization();
    till.useKey(oldKey);
    printer.AuthKey = "1011";
    EXPECT_EQ(printer.SendAuth(printer.Cmd(0x41).Password()), -9);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("AuthKey"));
    EXPECT_THAT(sent(), ElementsAre());

    printer.AuthKey = oldKey;
    EXPECT_EQ(printer.SendAuth(printer.Cmd(0x41).Password()), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(), ElementsAre(std::string("FF 65") + P,
                                    std::string("FF 66") + P +
                                        " 84 66 68 DA 0B 54 62 B4 5D D6 98 8D 09 15 2F B9",
                                    std::string("41") + P));
}

TEST_F(Authorization, CommandWhoseAnswerIsLostIsNotTriedWithAnotherKey) {
    openShift();
    printer.Disconnect();
    needAuthorization();
    till.useKey(oldKey);
    printer.AuthKey = oldKey;
    SaveNewAuthKeys({emulator::fromHex(newKey)});
    device.misbehave("41", Fault::Cut);
    EXPECT_EQ(printer.SendAuth(printer.Cmd(0x41).Password()), -1);
    EXPECT_EQ(device.executed("41"), 1);
    EXPECT_EQ(device.executed("FF 65"), 1);
}

TEST_F(Authorization, KeyIsKeptAndLeavesNoTraceInTheLog) {
    const Path log = folder.path() / "a.log";
    Logger().SetFileName(log);
    Logger().SetEnabled(true);
    printer.AuthKeyStorageType = 1;
    printer.AuthKey = std::string(newKey).substr(2);
    EXPECT_EQ(authorization::WriteAuthKey(printer), -9);
    EXPECT_EQ(authorization::SaveAuthKey(printer), -9) << "it would replace the only copy";
    EXPECT_THAT(sent(), ElementsAre());

    printer.AuthKey = newKey;
    EXPECT_EQ(authorization::WriteAuthKey(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(), testing::Contains(std::string("FE E9 ") + newKeySpaced +
                                          " 4E 61 FF 4F D7 94 6A 00 00 00 00 00 00 00 00 00"));
    EXPECT_EQ(printer.GetECRInput(), "02 22 FE E9 ");
    EXPECT_EQ(ReadAuthKey(), emulator::fromHex(newKey));
    Logger().SetEnabled(false);
    EXPECT_THAT(std::string(charactersOf(readFile(log))),
                AllOf(HasSubstr("FE E9"), Not(HasSubstr("A0 A1")), Not(HasSubstr("A0A1"))));

    till.set(23, 1, 11, "-");
    EXPECT_EQ(authorization::WriteAuthKey(printer), -8);
    EXPECT_EQ(printer.ResultCodeDescription, "Некорректный uin");
}

struct KeyChange {
    const char* name;
    int storageType;
    Fault fault;  // of the command that carries the key
    bool isRefused;
    const char* expected;  // the key in the register
};

class AuthorizationChange : public Authorization, public testing::WithParamInterface<KeyChange> {};

// Whatever becomes of the new key, the shop can sell afterwards.
TEST_P(AuthorizationChange, LeavesAKeyThatTheRegisterTakes) {
    const KeyChange& change = GetParam();
    needAuthorization();
    till.useKey(oldKey);
    printer.AuthKeyStorageType = change.storageType;
    if (change.storageType == 0) {
        printer.AuthKey = oldKey, printer.NewAuthKey = newKey;
    } else {
        SaveAuthKey(emulator::fromHex(oldKey));
        printer.AuthKey = newKey;
    }
    if (change.isRefused) device.answer("FE E9", "FE 33");
    if (change.fault != Fault::None) device.misbehave("FE E9", change.fault);
    const int code = authorization::RewriteAuthKey(printer);
    EXPECT_EQ(code, change.isRefused              ? 0x33
                    : change.fault == Fault::None ? 0
                                                  : -1)
        << printer.ResultCodeDescription;
    EXPECT_EQ(till.key(), emulator::toHex(emulator::fromHex(change.expected)));

    for (int document = 0; document < 2; ++document) {
        const int shift = document == 0 ? 0xE0 : 0x41;
        EXPECT_EQ(printer.SendAuth(printer.Cmd(shift).Password()), 0)
            << printer.ResultCodeDescription;
    }
    EXPECT_TRUE(ReadNewAuthKeys().empty());
    EXPECT_EQ(printer.AuthKeys().GetAuthKey(), emulator::fromHex(change.expected));
}

INSTANTIATE_TEST_SUITE_P(, AuthorizationChange,
                         testing::Values(KeyChange{"InFile", 1, Fault::None, false, newKey},
                                         KeyChange{"InProperty", 0, Fault::None, false, newKey},
                                         KeyChange{"Refused", 1, Fault::None, true, oldKey},
                                         KeyChange{"AnswerLost", 1, Fault::Cut, false, newKey},
                                         KeyChange{"AnswerLostWithProperty", 0, Fault::Cut, false,
                                                   newKey},
                                         KeyChange{"NeverArrived", 1, Fault::Deaf, false, oldKey}),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(Authorization, ResetNeedsACodeThatOnlyTheMakerKnows) {
    EXPECT_EQ(authorization::ResetAuthKey(printer), -8);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("Keys\\ResetAuthKey"));
    EXPECT_EQ(device.executed("FE"), 0);

    changeSettings(SettingsRoot::User, [](SettingsKey& root) {
        root.make("SOFTWARE\\Veltaria\\Talvex\\Keys").values["ResetAuthKey"] =
            std::string("11223344");
    });
    till.useKey(oldKey);
    EXPECT_EQ(authorization::ResetAuthKey(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(till.key(), "");
}

}  // namespace
