/*
 * Checks where settings are stored and what is read when a file is absent, damaged or already
 * filled by someone else. Each test makes a TestFolder first, then goes through the functions
 * under test or plants raw contents with write() and compares exact bytes. The storage type and
 * the language are also held by the process, so the order of calls within a test matters.
 */
#include <gmock/gmock.h>

#include <fstream>

#include "TestFolder.h"
#include "foundation/IniFile.h"
#include "foundation/Language.h"
#include "foundation/StorageRoot.h"

using namespace talvex;

namespace {

void write(const Path& file, std::string_view text) { std::ofstream(file) << text; }

TEST(StorageRoot, ReadsTheStorageTypeOfTheCommonFileFirst) {
    const TestFolder folder;
    EXPECT_EQ(LoadStorageType(), 1) << "no file";
    SaveStorageType(3);
    EXPECT_EQ(LoadStorageType(), 3);
    EXPECT_EQ(charactersOf(readFile(userDataFolder() / "Talvex.xml")),
              "<?xml version=\"1.0\" encoding=\"windows-1251\"?>\n"
              "<Root>\n  <StorageType>3</StorageType>\n</Root>\n");

    const Path common = commonDataFolder() / "Talvex.xml";
    // A number that cannot be read, a missing element and a document that is cut off all give 1,
    // the same as no file. The user's file still says 3 here, so it is not asked once the common
    // file exists.
    for (const char* damaged : {"<Root><StorageType>abc</StorageType></Root>", "<Root/>", "<Ro"}) {
        write(common, damaged);
        EXPECT_EQ(LoadStorageType(), 1) << damaged;
    }
    // 0 differs from the fallback 1, so this shows that the number was really read in spite of the
    // blanks around it.
    write(common, "<Root><StorageType> 0\n</StorageType></Root>");
    EXPECT_EQ(LoadStorageType(), 0);
    SaveStorageType(2);
    EXPECT_EQ(LoadStorageType(), 2);
    EXPECT_NE(charactersOf(readFile(userDataFolder() / "Talvex.xml")).find(">3<"),
              std::string::npos)
        << "the user's file is left alone";
}

TEST(StorageRoot, AStorageTypeThatCannotBeWrittenDoesNotHold) {
    const TestFolder folder;
    SetStorageType(1);
    std::filesystem::remove_all(userDataFolder());
    // A file in place of the folder makes the write fail whatever rights the account has, even for
    // root.
    write(folder.path() / "user", "a file where the folder should be");
    EXPECT_THROW(SetStorageType(2), std::exception);
    EXPECT_EQ(GetStorageType(), 1);
    SetStorageType(0);  // for all accounts, so it lies elsewhere
    EXPECT_EQ(LoadStorageType(), 0);
    SetStorageType(1);
}

TEST(StorageRoot, LogicalDevicesAndTableWindowsAreReadWhereSettingsAreWritten) {
    const TestFolder folder;
    for (const int type : {0, 1}) {
        SetStorageType(type);
        changeSettings(GetRegRootKey(type), [&](SettingsKey& root) {
            auto& values = root.make("Software\\Veltaria\\Talvex\\Logical Devices\\3").values;
            values["TCPPort"] = 7778 + type;
            values["IPAddress"] = std::string("10.0.0.1");
            values["UseIPAddress"] = 1;
        });
        SaveTableWindowParams(5, {type, 20, 300, 400});
    }
    // Both types are written before either is read. If they shared one place, the later port 7779
    // and left edge 1 would turn up under type 0.
    for (const int type : {0, 1}) {
        SetStorageType(type);
        const SavedLogicalDevice device(3), missing(4);
        EXPECT_EQ(device.ReadIntegerValue("TCPPort"), 7778 + type);
        EXPECT_EQ(device.ReadStringValue("IPAddress"), "10.0.0.1");
        EXPECT_TRUE(device.ReadBoolValue("UseIPAddress"));
        EXPECT_EQ(missing.ReadIntegerValue("TCPPort"), -1);
        EXPECT_EQ(missing.ReadStringValue("IPAddress"), "");
        EXPECT_FALSE(missing.ReadBoolValue("UseIPAddress"));

        const auto window = ReadTableWindowParams(5);
        ASSERT_TRUE(window);
        EXPECT_EQ(window->left, type);
        EXPECT_EQ(window->height, 400);
        EXPECT_FALSE(ReadTableWindowParams(6));
    }
}

TEST(IniFile, ChangesOnlyWhatIsWritten) {
    const TestFolder folder;
    const Path file = folder.path() / "a.ini";
    write(file,
          "; \xD7\xE5\xEA\r\n[Main]\r\n; comment\r\n Name = \" a=b \" "
          "\r\nnoise\r\n[Main]\r\nX=1\r\n");
    IniFile ini = IniFile::Load(file);
    // Names ignore case, and the quotes keep the outer spaces of the value and its equals sign.
    EXPECT_EQ(ini.ReadString("MAIN", "name"), " a=b ");
    EXPECT_EQ(ini.ReadString("Main", "X"), std::nullopt) << "the first of two sections counts";
    ini.WriteString("main", "NAME", "2");
    ini.WriteString("New", "Key", "Имя");
    ini.Save(file);
    // Only the Name line changes: it keeps the spelling of the file, not NAME, and loses its
    // blanks. Comments, noise and the second section stay byte for byte, and the new section goes
    // to the end in windows-1251.
    EXPECT_EQ(charactersOf(readFile(file)),
              "; \xD7\xE5\xEA\r\n[Main]\r\n; comment\r\nName=2\r\nnoise\r\n[Main]\r\nX=1\r\n"
              "[New]\r\nKey=\xC8\xEC\xFF\r\n");
    ini.EraseSection("new");
    EXPECT_EQ(ini.ReadString("New", "Key"), std::nullopt);
}

TEST(Language, IsRussianUnlessTheFileSaysEN) {
    const TestFolder folder;
    EXPECT_EQ(ReadLanguage(), "RU");
    // Asked before SetLanguage, so the process has settled on its language by the time the file
    // changes.
    const std::string before = GetLanguage();
    SetLanguage("EN");
    EXPECT_EQ(ReadLanguage(), "EN");
    EXPECT_EQ(GetLanguage(), before) << "a process keeps its language";
    SetLanguage("de");
    EXPECT_EQ(ReadLanguage(), "RU");

    write(GetLanguageParamsFileName(), "{\"Library\": \"a cashier's\"}");
    SetLanguage("EN");
    EXPECT_EQ(charactersOf(readFile(GetLanguageParamsFileName())), "[Locale]\r\nLang=EN\r\n")
        << "what root has written could be renamed to his settings";
}

}  // namespace
