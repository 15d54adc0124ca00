/*
 * Tries the settings store together with the files and named locks beneath it. Changes go through
 * changeSettings, which hands a tree of keys to a function and stores what that leaves, and
 * readSettings shows what has arrived. Forked processes change the same file, are killed while
 * doing so or hold a lock, and the results are judged from the parent. Other tests damage files,
 * put pipes and links in their place or give them to other accounts.
 */
#include <gmock/gmock.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <semaphore>
#include <thread>

#include "Accounts.h"
#include "TestFolder.h"
#include "platform/AppendFile.h"
#include "platform/NamedLock.h"
#include "platform/SettingsStore.h"

using namespace talvex;
using namespace std::chrono_literals;

namespace {

TEST(SettingsStore, KeepsTypesAndFindsNamesInAnyCase) {
    const TestFolder folder;
    changeSettings(SettingsRoot::User, [](SettingsKey& root) {
        // Backslashes at either end add no keys of their own, as the lookup below does without
        // them.
        SettingsKey& key = root.make("\\SOFTWARE\\Test\\");
        key.values["Number"] = -5;
        // A whole number stored as a double must come back as a double.
        key.values["Real"] = 2.0;
        key.values["Текст"] = std::string("\"кавычки\"\n");
        key.values["Bytes"] = Bytes{0, 255};
    });
    const SettingsKey root = readSettings(SettingsRoot::User);
    const SettingsKey* key = root.find("software\\TEST");
    ASSERT_TRUE(key);
    EXPECT_EQ(key->get<std::int32_t>("number"), -5);
    EXPECT_EQ(key->get<double>("Real"), 2.0);
    EXPECT_EQ(key->get<std::string>("Текст"), "\"кавычки\"\n");
    EXPECT_EQ(key->get<Bytes>("Bytes"), (Bytes{0, 255}));
    EXPECT_EQ(key->get<std::string>("Number"), std::nullopt) << "read as another type";

    struct stat file = {};
    ASSERT_EQ(stat((userDataFolder() / "settings.json").c_str(), &file), 0);
    EXPECT_EQ(file.st_mode & 0777, 0600u);
}

TEST(SettingsStore, LosesNoChangeOfSeveralProcesses) {
    const TestFolder folder;
    constexpr int processes = 4, changes = 25;
    for (int p = 0; p < processes; ++p) {
        // The parent goes on to the next fork. The child leaves through _exit, so it neither runs
        // the rest of the test nor destroys the parent's folder.
        if (fork()) continue;
        for (int i = 0; i < changes; ++i)
            changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
                root.values[std::to_string(p) + "." + std::to_string(i)] = i;
            });
        _exit(0);
    }
    for (int p = 0; p < processes; ++p) wait(nullptr);
    // The names, such as "2.17", are all different, so 4 * 25 = 100 values must be there. A
    // process that wrote back an outdated tree would lose some.
    EXPECT_EQ(readSettings(SettingsRoot::User).values.size(), std::size_t{processes * changes});
}

TEST(SettingsStore, LosesNothingWhenAWriterIsKilledAgainAndAgain) {
    const TestFolder folder;
    // How many changes each writer knows to be stored.
    constexpr int writers = 3;
    // Ordinary memory would be copied by fork. This page is shared with the children, outlives
    // them and starts as zeros.
    auto* stored = static_cast<std::atomic<int>*>(
        mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    // Returns the process number in the parent. The child counts up its own value until it is
    // killed.
    const auto start = [&](int number) {
        const pid_t process = fork();
        if (process) return process;
        for (;;) {
            int count = 0;
            changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
                const std::string name = std::to_string(number);
                // The count goes on from the stored one, so a new writer with the same number
                // continues where the killed one ended.
                count = root.get<std::int32_t>(name).value_or(0) + 1;
                root.values[name] = count;
            });
            // Noted only after the change has returned, so the note may lag behind the file by one
            // but never run ahead of it.
            stored[number] = count;
            std::this_thread::sleep_for(1ms);  // the others want the lock too
        }
    };
    const auto stop = [](pid_t process) {
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    };
    const pid_t steady[] = {start(1), start(2)};
    for (int kills = 0; kills < 20; ++kills) {
        const int before = stored[0];
        const pid_t victim = start(0);
        while (stored[0] == before) std::this_thread::sleep_for(100us);
        // The victim has stored at least one change by now. The delay grows from 1000 to 8543
        // microseconds over the 20 rounds, so that the kills hit different moments of a change.
        std::this_thread::sleep_for(std::chrono::microseconds(1000 + 397 * kills));
        stop(victim);
    }
    for (const pid_t process : steady) stop(process);

    const SettingsKey root = readSettings(SettingsRoot::User);
    for (int i = 0; i < writers; ++i) {
        EXPECT_GT(stored[i], 0);
        // One may have been killed between the change and its note of it.
        EXPECT_THAT(root.get<std::int32_t>(std::to_string(i)),
                    testing::Optional(testing::AnyOf(stored[i].load(), stored[i] + 1)));
    }
    // One more change must clear away whatever the killed writers left, so that only the settings
    // and their lock remain.
    changeSettings(SettingsRoot::User, [](SettingsKey&) {});
    for (const auto& entry : std::filesystem::directory_iterator(userDataFolder()))
        EXPECT_THAT(entry.path().filename().string(),
                    testing::AnyOf("settings.json", "settings.json.lock"));
}

TEST(SettingsStore, AChangeWithinAChangeIsNotLost) {
    const TestFolder folder;
    changeSettings(SettingsRoot::User, [](SettingsKey& root) {
        // The inner change must reach the tree that the outer one is working on. Otherwise the
        // outer one would store its older tree over it, and one value would be left instead of
        // two.
        changeSettings(SettingsRoot::User, [](SettingsKey& same) { same.values["inner"] = 1; });
        EXPECT_EQ(readSettings(SettingsRoot::User).get<std::int32_t>("inner"), 1);
        root.values["outer"] = 2;
    });
    EXPECT_EQ(readSettings(SettingsRoot::User).values.size(), 2u);
}

TEST(SettingsStore, SaysWhenAnotherProgramNeverLetsItSave) {
    const TestFolder folder;
    const Path file = userDataFolder() / "settings.json";
    NamedLock lock = NamedLock::besideFile(file);
    const std::lock_guard guard(lock);
    // The lock lets its own thread in again, so the change has to come from another one to be kept
    // waiting.
    std::jthread([&] {
        EXPECT_THAT([] { changeSettings(SettingsRoot::User, [](SettingsKey&) {}); },
                    testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr(file.string())));
    }).join();
}

TEST(SettingsStore, KeepsADamagedFileBeside) {
    const TestFolder folder;
    const Path file = userDataFolder() / "settings.json";
    replaceFile(file, bytesOf("{ half"));
    // Reading reports the damage and names the file. The next change sets the file aside and
    // begins with an empty tree.
    EXPECT_THAT([] { readSettings(SettingsRoot::User); },
                testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr(file.string())));
    changeSettings(SettingsRoot::User, [](SettingsKey& root) { root.values["a"] = 1; });
    EXPECT_EQ(readSettings(SettingsRoot::User).get<std::int32_t>("a"), 1);
    EXPECT_EQ(charactersOf(readFile(file.string() + ".damaged")), "{ half");
}

TEST(SettingsStore, HoldsNoMoreKeysWithinKeysThanTheStack) {
    const TestFolder folder;
    std::string name, nested;
    // Each round adds one level to both: a part "a\" to the name and an opened object to the JSON
    // text, which is closed again by 20,000 braces.
    for (int i = 0; i < 20'000; ++i) {
        name += "a\\";
        nested += "{\"a\\\\\": ";
    }
    // Too deep a tree must end in an exception, whether it is made here or read from a file, and
    // not in an overflowing stack.
    EXPECT_THROW(changeSettings(SettingsRoot::User, [&](SettingsKey& root) { root.make(name); }),
                 std::runtime_error);
    replaceFile(userDataFolder() / "settings.json",
                bytesOf(nested + "1" + std::string(20'000, '}')));
    EXPECT_THROW(readSettings(SettingsRoot::User), std::runtime_error);
    // 400 characters are 200 levels, which must still be stored and found.
    changeSettings(SettingsRoot::User, [&](SettingsKey& root) { root.make(name.substr(0, 400)); });
    EXPECT_TRUE(readSettings(SettingsRoot::User).find(name.substr(0, 400)));
}

TEST(SettingsStore, IsEmptyBelowWhatIsNoFolder) {
    // /dev/null is not a folder, so nothing can exist below it. Reading takes that for an empty
    // store, but a change must not be lost in silence.
    setenv("TALVEX_USER_DATA", "/dev/null/.config", 1);
    EXPECT_TRUE(readSettings(SettingsRoot::User).keys.empty());
    EXPECT_THROW(changeSettings(SettingsRoot::User, [](SettingsKey&) {}), std::system_error);
}

TEST(SettingsStore, ClassesAreForEverybodyWhateverTheUmask) {
    const TestFolder folder;
    const mode_t before = umask(0077);
    changeSettings(SettingsRoot::MachineClasses, [](SettingsKey&) {});
    umask(before);
    const auto readers = std::filesystem::perms(0044);
    for (const Path& path : {commonDataFolder(), commonDataFolder() / "classes.json"})
        EXPECT_EQ(std::filesystem::status(path).permissions() & readers, readers) << path;
}

TEST(Files, APipeHoldsNobodyUp) {
    const TestFolder folder;
    const Path pipe = folder.path() / "pipe";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    // Opening a pipe to read normally waits for a writer. Both calls must fail at once instead.
    EXPECT_THROW(readFile(pipe), std::system_error);
    EXPECT_FALSE(AppendFile().open(pipe));
}

TEST(Files, OnlyLinksOfRootAndOneselfAreFollowed) {
    const TestFolder folder;
    const Path target = folder.path() / "target", link = folder.path() / "link";
    std::filesystem::create_directory(target);
    replaceFile(target / "a", bytesOf("mine"));
    // The way back through ".." makes the link harder to resolve, but it still ends at target.
    std::filesystem::create_directory_symlink("target/../target", link);
    std::filesystem::create_symlink("a", target / "b.lock");
    EXPECT_EQ(charactersOf(readFile(link / "b.lock")), "mine");
    EXPECT_TRUE(AppendFile().open(link / "b.lock"));
    // A link to itself must end in an error, not in an endless search.
    std::filesystem::create_symlink("circle", folder.path() / "circle");
    EXPECT_THROW(readFile(folder.path() / "circle"), std::system_error);

    if (!isRoot()) GTEST_SKIP() << "needs several accounts";
    constexpr uid_t cashier = 5010;
    const auto expectRefused = [](const Path& seen) {
        EXPECT_THROW(readFile(seen / "b.lock"), std::system_error) << seen;
        EXPECT_FALSE(AppendFile().open(seen / "b.lock")) << seen;
        EXPECT_THROW(NamedLock::besideFile(seen / "b").lock(), std::system_error) << seen;
    };
    // lchown changes the owner of the link itself, not of the file it leads to.
    ASSERT_EQ(lchown((target / "b.lock").c_str(), cashier, 0), 0);
    expectRefused(target);
    // The new file takes the place of the cashier's link, so the same name can be read again.
    replaceFile(target / "b.lock", {});
    EXPECT_TRUE(readFile(link / "b.lock").empty()) << "instead of the link";
    ASSERT_EQ(lchown(link.c_str(), cashier, 0), 0);
    expectRefused(link);
    EXPECT_THROW(replaceFile(link / "c", {}), std::system_error);
    // Unlike replaceFile this does not throw, but nothing may appear behind the link.
    createFolder(link / "d", Access::Everyone);
    EXPECT_FALSE(exists(target / "d"));
}

TEST(NamedLock, IsFreeAgainWhenItsHolderIsKilled) {
    const TestFolder folder;
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t holder = fork();
    if (holder == 0) {
        NamedLock lock("Test");
        lock.lock();
        // The byte tells the parent that the lock is held; before that its own attempt could
        // succeed.
        [[maybe_unused]] const auto written = write(ready[1], "x", 1);
        pause();
    }
    char byte;
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    NamedLock lock("Test");
    EXPECT_FALSE(lock.lockFor(30ms));
    kill(holder, SIGKILL);
    waitpid(holder, nullptr, 0);
    EXPECT_TRUE(lock.lockFor(1s));
    EXPECT_TRUE(NamedLock("Test").lockFor(0ms)) << "its thread may take it again";
}

TEST(NamedLock, OfAParentsThreadKeepsNoChildOutForEver) {
    const TestFolder folder;
    NamedLock lock("Test");
    std::binary_semaphore isHeld(0), isEnough(0);
    // The lock is held by a thread that fork does not copy. In the child nobody could ever release
    // what the parent's memory says about it, so the child must depend on the parent's real
    // unlock.
    std::jthread holder([&] {
        const std::lock_guard guard(lock);
        isHeld.release();
        isEnough.acquire();
    });
    isHeld.acquire();
    const pid_t child = fork();
    // The exit code is 0 when the child got the lock.
    if (child == 0) _exit(!NamedLock("Test").lockFor(5s));
    isEnough.release();
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
}

TEST(NamedLock, IsFreeAgainWhileAForkedProcessLives) {
    const TestFolder folder;
    NamedLock lock("Test");
    lock.lock();
    const pid_t inheritor = fork();
    // The child keeps copies of the parent's open descriptors until it is killed. They must not
    // keep the lock held after unlock.
    if (inheritor == 0) pause();
    lock.unlock();
    EXPECT_TRUE(lock.lockFor(100ms));
    lock.unlock();
    kill(inheritor, SIGKILL);
    waitpid(inheritor, nullptr, 0);
}

}  // namespace
