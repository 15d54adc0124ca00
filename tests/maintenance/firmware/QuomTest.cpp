// Firmware in parts, from a service that speaks in secret and may say anything.

#include <gmock/gmock.h>

#include "TestFolder.h"
#include "emulator/QuomService.h"
#include "foundation/BinUtils.h"
#include "foundation/StorageRoot.h"
#include "maintenance/firmware/QuomClient.h"
#include "platform/Date.h"

using namespace talvex;
using namespace std::chrono_literals;
using emulator::QuomService;
using testing::HasSubstr;

namespace {

class Quom : public testing::Test {
  protected:
    Quom() {
        storeKey("UpdateServiceKey", key);
        storeKey("UpdateServiceVector", vector);
        service.built = 1'615'680'000 + 86'399;  // 14 March 2021, 23:59:59
        service.parts = {Bytes(60'000, 1), Bytes(60'000, 2), Bytes(7, 3)};
    }

    void storeKey(const std::string& name, const Bytes& value) {
        changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
            root.make("SOFTWARE\\Veltaria\\Talvex\\Keys").values[name] = value;
        });
    }

    std::string get(const TUpdatedRegister& device) try {
        TQuomClient client("127.0.0.1", service.port());
        client.AnswerLimit = 300ms;
        return client.GetFirmware(device).FileName.lexically_relative(GetFirmwarePath());
    } catch (const std::exception& error) {
        return error.what();
    }

    TestFolder folder;
    const Bytes key = HexToStr("000102030405060708090A0B0C0D0E0F");
    const Bytes vector = HexToStr("101112131415161718191A1B1C1D1E1F");
    const TUpdatedRegister device = {"12345678", *toDate({2021, 3, 13})};
    QuomService service{key, vector};
};

TEST_F(Quom, IsAskedInItsOwnWords) {
    EXPECT_EQ(StrToHex2(GetPacket({"12345678"}, 1, *toDate({2021, 3, 14, 10}))),
              "06DF09422020203330303030303030303132333435363738"
              "303130313031303120004E61FF4FD7946A0000280000"
              "FB3CDB2C2187DB3B90AC92C164C0AC5873EEBC0211C84531495A586221C950B0");
    EXPECT_ANY_THROW(GetPacket({"12-34"}, 1, 0));
}

TEST_F(Quom, FirmwareIsTheSumOfItsParts) {
    EXPECT_EQ(get(device), "20210314/upd_app.bin");
    Bytes whole(60'000, 1);
    whole.resize(120'000, 2);
    whole.resize(120'007, 3);
    EXPECT_TRUE(readFile(GetFirmwarePath() / "20210314/upd_app.bin") == whole);
    ASSERT_EQ(service.requests().size(), 3);
    EXPECT_EQ(service.requests()[2].part, 3);

    get(device);
    EXPECT_EQ(service.requests().size(), 4) << "only the date is asked for";
    get({"87654321", device.FirmwareDate});
    EXPECT_EQ(service.requests().size(), 7);
    EXPECT_EQ(get({"87654321", device.FirmwareDate + 5, false}), "20210314/upd_app_for_old_frs.bin")
        << "also where the register has newer firmware";
    EXPECT_EQ(service.requests().back().uin, "40000000087654321");
    EXPECT_EQ(get({"12345678", device.FirmwareDate + 1}), "") << "it has this one";
}

TEST_F(Quom, AnswersThatCannotBeRightLeaveNoFile) {
    using Answer = QuomService::Answer;
    struct {
        int part;
        std::function<void(Answer&)> change;
        const char* reason;
    } const cases[] = {
        {1, [](Answer& answer) { answer.erase(8219); }, "no date"},
        {1, [](Answer& answer) { answer.erase(8221); }, "no number of parts"},
        {1, [](Answer& answer) { answer[8221] = Bytes(4); }, "no number of parts"},
        {2, [](Answer& answer) { answer.erase(8222); }, "no data"},
        {2, [](Answer& answer) { answer[8220] = {3}; }, "something else"},
        {3, [](Answer& answer) { ++answer[8219][0]; }, "something else"},
        {3, [](Answer& answer) { answer[8213] = {22}; },
         "Quom server error: 22, Сообщение не принято, сервер перегружен, попробуйте позже"},
        {3, [](Answer& answer) { answer.clear(); }, ""},
    };
    for (const auto& [part, change, reason] : cases) {
        service.habit = [&](const QuomService::Request& request, Answer& answer) {
            if (request.part == part) change(answer);
        };
        EXPECT_THAT(get(device), HasSubstr(reason));
        EXPECT_FALSE(std::filesystem::exists(GetFirmwarePath() / "20210314/upd_app.bin"));
    }
    service.habit = {};
    service.parts.clear();
    EXPECT_EQ(get(device),
              "Quom server error: 11, Сообщение принято, запрашиваемая информация отсутствует");
    service.parts = {Bytes(10)};
    service.key[0] ^= 1;
    EXPECT_THAT(get(device), HasSubstr("has no date"));
}

TEST_F(Quom, WithoutKeysNobodyIsAsked) {
    for (const char* name : {"UpdateServiceKey", "UpdateServiceVector"}) {
        const TestFolder empty;
        storeKey(name, key);
        EXPECT_THAT(get(device), HasSubstr("is missing"));
    }
    EXPECT_TRUE(service.requests().empty());
}

}  // namespace
