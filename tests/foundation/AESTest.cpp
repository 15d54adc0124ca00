#include <gmock/gmock.h>
#include <sys/stat.h>

#include "TestFolder.h"
#include "foundation/AES.h"
#include "foundation/AuthKey.h"
#include "foundation/BinUtils.h"
#include "foundation/Log.h"
#include "foundation/Secrets.h"
#include "foundation/StorageRoot.h"

using namespace talvex;

namespace {

ByteView operator""_b(const char* text, std::size_t size) { return bytesOf({text, size}); }

void setKey(const std::string& name, const Bytes& value) {
    changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
        root.make("SOFTWARE\\Veltaria\\Talvex\\Keys").values[name] = value;
    });
}

Bytes numbersFrom(std::uint8_t first) {
    Bytes bytes(16);
    for (auto& byte : bytes) byte = first++;
    return bytes;
}

TEST(AES, EncryptsAsOtherImplementationsDo) {
    EXPECT_EQ(StrToHex2(AESEncrypt(Bytes{0}, {})), "66E94BD4EF8A2C3B884CFA59CA342B2E");
    const Bytes data = AESEncrypt("0123456789abcdefx"_b, "key"_b);
    EXPECT_EQ(StrToHex2(data), "408C56DCC43A8EC2EE11B36B2A6DA83E2EED55B40985BEE0370F1EBE6E020C30");
    EXPECT_EQ(AESEncrypt("0123456789abcdefx"_b, "key\0\0\0\0\0\0\0\0\0\0\0\0\0 and more"_b), data);
    EXPECT_EQ(charactersOf(AESDecrypt(data, "key"_b)),
              std::string_view("0123456789abcdefx\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0", 32));
    EXPECT_EQ(AESEncrypt(Bytes(16), {}).size(), 16u);
    EXPECT_TRUE(AESEncrypt({}, {}).empty());
    EXPECT_THAT([] { AESDecrypt(Bytes(17), {}); },
                testing::ThrowsMessage<std::runtime_error>("Invalid buffer size for decryption"));
}

TEST(AES, TakesTheKeysOfPeersFromTheSettings) {
    const TestFolder folder;
    constexpr auto data = "0123456789abcdefghij";
    const std::string expected = "8FE730AED30D1953557B9507FD0DC9C76DD54ED6A66856E53400FAB32C05ED56";
    setKey("UpdateServiceVector", numbersFrom(17));
    setKey("RoutineKey", numbersFrom(1));
    setKey("RoutineVector", numbersFrom(17));
    EXPECT_EQ(StrToHex2(AESEncrypt_Kelmor(bytesOf(data), numbersFrom(1))), expected);
    EXPECT_EQ(StrToHex2(aes256::Encode(bytesOf(data))), expected);
    EXPECT_EQ(charactersOf(AESDecrypt_Kelmor(HexToStr(expected), numbersFrom(1))).substr(0, 20),
              data);
    for (const Bytes& unfit : {Bytes(16), Bytes{1, 2, 3}}) {
        setKey("RoutineKey", unfit);
        EXPECT_THROW(aes256::Encode(bytesOf(data)), std::runtime_error);
    }
}

TEST(AES, MakesOnlyItsOwnKeys) {
    const TestFolder folder;
    const auto refusal = [](const char* name) {
        return testing::ThrowsMessage<std::runtime_error>(
            std::string("SOFTWARE\\Veltaria\\Talvex\\Keys\\") + name + " is missing");
    };
    setKey("RoutineVector", numbersFrom(17));
    EXPECT_THAT([] { aes256::Encode(Bytes(16)); }, refusal("RoutineKey"));
    EXPECT_THAT([] { AESEncrypt_Kelmor(Bytes(16), {}); }, refusal("UpdateServiceVector"));
    EXPECT_THAT([] { DecryptPass(std::string(32, 'A')); }, refusal("SettingsPassword"));

    const Bytes password = MakeStoredKey(StoredKey::SettingsPassword);
    EXPECT_EQ(MakeStoredKey(StoredKey::SettingsPassword), password);
    EXPECT_EQ(ReadStoredKey(StoredKey::SettingsPassword), password);
    EXPECT_NE(MakeStoredKey(StoredKey::AuthorizationFile), password);
}

TEST(AES, PKCS7PaddingAlwaysAdds) {
    EXPECT_EQ(StrToHex2(PKCS7Padding(Bytes(15, 0xAA))), "AAAAAAAAAAAAAAAAAAAAAAAAAAAAAA01");
    EXPECT_EQ(StrToHex2(PKCS7Padding(Bytes(16, 0xAA))),
              "AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA10101010101010101010101010101010");
}

TEST(StoredPassword, ComesBackFromItsText) {
    const TestFolder folder;
    EXPECT_EQ(EncryptPass(""), "");
    EXPECT_EQ(DecryptPass(""), "");
    for (const std::string password : {"12345", "Пароль", "exactly 16 chars"}) {
        const std::string stored = EncryptPass(password);
        EXPECT_EQ(stored.size(), 32u);
        EXPECT_EQ(DecryptPass(stored), password);
    }
    EXPECT_THROW(DecryptPass(EncryptPass("12345").substr(2)), std::runtime_error);
}

TEST(AuthKey, IsKeptForItsOwnerAndOutOfTheLog) {
    const TestFolder folder;
    const Path log = folder.path() / "logs" / "a.log";
    SetStorageType(1);
    Logger().SetFileName(log);
    Logger().SetEnabled(true);
    EXPECT_TRUE(ReadAuthKey().empty());
    EXPECT_FALSE(std::filesystem::exists(log)) << "nothing to log without a file";

    const Bytes key = numbersFrom(0xA0);
    SaveAuthKey(key);
    EXPECT_EQ(ReadAuthKey(), key);
    Logger().SetEnabled(false);

    const Path file = userDataFolder() / "Bin" / "ak.dat";
    const Bytes stored = readFile(file), written = readFile(log);
    EXPECT_EQ(stored.size(), 16u);
    EXPECT_NE(stored, key);
    EXPECT_THAT(std::string(charactersOf(written)),
                testing::AllOf(testing::HasSubstr("Read: " + StrToHex(stored)),
                               testing::HasSubstr("Read: ****************\r\n"),
                               testing::Not(testing::HasSubstr(StrToHex(key)))));
    struct stat status = {};
    ASSERT_EQ(stat(file.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
}

}  // namespace
