// What the search for registers says of ports that an account may not use.

#include <thread>

#include "Accounts.h"
#include "DeviceEnd.h"
#include "automation/Host.h"
#include "link/DeviceSearch.h"

using namespace talvex;

namespace {

TEST(DeviceSearch, SaysWhyAPortCannotBeOpened) {
    if (!isRoot()) GTEST_SKIP() << "needs another account";
    const Terminal rootsOwn;
    callLibrary("DllCanUnloadNow");  // loads it from where the other account may not look
    expectDone(startAs(5020, 5020, [&] {
        const TestFolder folder;
        EXPECT_EQ(callLibrary("DllRegisterServer"), S_OK);
        hideSystemPorts();
        nameDevice("COM6", rootsOwn.path());
        TDeviceSearch search(false, true);
        ASSERT_EQ(search.Ports.size(), 1u);
        search.Start();
        while (!search.Completed()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        EXPECT_EQ(search.Ports[0]->State().Text,
                  "-2: СOM порт недоступен. Нет прав на порт: добавьте пользователя в группу "
                  "dialout");
    }));
}

}  // namespace
