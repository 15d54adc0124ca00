// CashControl.cfg, which other programs read as well.

#include <gmock/gmock.h>

#include <cstdlib>

#include "TestFolder.h"
#include "plugins/receipt_export/CashParams.h"

using namespace talvex;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Saves settings to CashControl.cfg and checks them in three ways: by the bytes of the file, by a
// separate Pascal program that prints it as text, and by loading it again. The damage test skips
// the disk and works on encodeCashParams and decodeCashParams directly. Without changes params
// holds 257 sets, so index 256 is the last one.
class CashParams : public testing::Test {
  protected:
    // As a library that did not write it understands it.
    std::string readByOthers() {
        // The reader is compiled anew on each call, so fpc must be installed. Its units and the
        // program itself go to the test folder, not beside the source.
        const std::string reader = folder.path() / "reader", text = folder.path() / "text";
        const std::string compile = "fpc -v0 -FU" + folder.path().string() + " -o" + reader;
        EXPECT_EQ(std::system((compile + " " SHOW_RESOURCE).c_str()), 0);
        EXPECT_EQ(std::system((reader + " " + file.string() + " " + text).c_str()), 0);
        return std::string(charactersOf(readFile(text)));
    }

    TestFolder folder;
    const Path file = userDataFolder() / "CashControl.cfg";
    TCashParams params;
};

TEST_F(CashParams, FileIsWhatOthersExpect) {
    params.Save();
    using namespace std::string_literals;
    const Bytes data = readFile(file);
    // The header takes 21 bytes, and its size field 78 A0 00 00 is 41'080 with the lowest byte
    // first; together 41'101.
    EXPECT_EQ(data.size(), 41'101);
    // The suffix s keeps the zeros inside the literal; as a plain C string it would end at the
    // first one.
    EXPECT_THAT(std::string(charactersOf(data)),
                StartsWith("\xFF\x0A\0TCASHPARAMS\0\x30\x10\x78\xA0\0\0TPF0\x0BTCashParams\0"s));
    // The sets hold passwords.
    EXPECT_EQ(std::filesystem::status(file).permissions(),
              std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);

    params.Enabled = true;
    params.Mode = TCashControlMode::cmPortParams;
    // These values need more room than small ones: -70'000 does not fit 16 bits, 300 does not fit
    // 8, and 300 characters are too many for a length of one byte. As they stand in the last set,
    // everything before them must be read correctly too.
    params.Items[256].Password = -70'000;
    params.Items[256].HeaderLineCount = 300;
    params.Items[256].PosControlReceiptSeparator = std::string(300, '=');
    params.Save();
    const std::string text = readByOthers();
    std::size_t sets = 0;
    for (std::size_t at = 0; (at = text.find("object TCashParam\n", at)) != text.npos; ++at) ++sets;
    EXPECT_EQ(sets, 257);
    EXPECT_THAT(text, HasSubstr("Mode = cmPortParams"));
    EXPECT_THAT(text, HasSubstr("Caption = #1054#1073#1097#1080#1077\n")) << "Общие";
    EXPECT_THAT(text, HasSubstr("Password = -70000"));
    EXPECT_THAT(text, HasSubstr("HeaderLineCount = 300"));
}

TEST_F(CashParams, KeepWhatWasSaved) {
    // The receipt sign lies beyond 16 bits and takes two units in UTF-16.
    const std::string texts[] = {"Общие", "№1 — «Лавка»", std::string(300, '='), "чек 🧾",
                                 "x"};
    params.Items.resize(5);
    for (int i = 0; i < 5; ++i) params.Items[i].Caption = texts[i];
    params.Items[1].Password = 123'456;
    params.Items[1].SetUseTCP(false);
    // Read as a signed number this would come back as -1.
    params.Items[1].CashProtocol = 0xFFFF'FFFF;
    params.Enabled = true;
    params.Save();

    TCashParams loaded;
    loaded.Load();
    EXPECT_TRUE(loaded.Enabled);
    ASSERT_EQ(loaded.Items.size(), 5);
    for (int i = 0; i < 5; ++i) EXPECT_EQ(loaded.Items[i].Caption, texts[i]);
    EXPECT_EQ(loaded.Items[1].Password, 123'456);
    EXPECT_FALSE(loaded.Items[1].GetUseTCP());
    EXPECT_EQ(loaded.Items[1].CashProtocol, 0xFFFF'FFFF);
}

// Cut anywhere, or with any byte changed, the file gives other settings or the defaults.
TEST_F(CashParams, DamagedFileIsNoHarm) {
    // One set keeps the file short, as each of its bytes is tried several times.
    params.Items.resize(1);
    const Bytes whole = encodeCashParams(params);
    for (std::size_t size = 0; size < whole.size(); ++size)
        EXPECT_ANY_THROW(decodeCashParams(ByteView(whole).first(size))) << size;
    for (std::size_t at = 0; at < whole.size(); ++at)
        for (const int change : {0x01, 0x80, 0xFF}) {
            Bytes damaged = whole;
            damaged[at] ^= change;
            try {
                // A changed byte may go unnoticed, but must not change the number of sets.
                EXPECT_EQ(decodeCashParams(damaged).Items.size(), 1);
            } catch (const std::exception&) {
            }
        }

    params.Items.clear();
    params.Save();
    params.Load();
    EXPECT_EQ(params.Items.size(), 257) << "without any set";
    EXPECT_EQ(params.Items[0].Caption, "Общие");
}

}  // namespace
