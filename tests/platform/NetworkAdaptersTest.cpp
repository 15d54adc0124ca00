/*
 * Checks the list of network adapters against the loopback one, and the spreading of link-local
 * addresses over that list.
 */
#include <gmock/gmock.h>

#include "platform/NetworkAdapters.h"

using namespace talvex;
using testing::Contains;
using testing::ElementsAre;
using testing::Field;

namespace {

TEST(NetworkAdapters, HaveTheirAddresses) {
    const auto adapters = networkAdapters();
    EXPECT_THAT(adapters, Contains(AllOf(Field(&NetworkAdapter::isLoopback, true),
                                         Field(&NetworkAdapter::address, "127.0.0.1"),
                                         Field(&NetworkAdapter::mask, "255.0.0.0"))));
}

TEST(NetworkAdapters, ALinkLocalAddressIsLookedForOnEach) {
    // Only a link-local address without a zone is spread; others stay as they are.
    EXPECT_THAT(onEachAdapter("::1"), ElementsAre("::1"));
    EXPECT_THAT(onEachAdapter("till.example.com"), ElementsAre("till.example.com"));
    EXPECT_THAT(onEachAdapter("fe80::1%eth7"), ElementsAre("fe80::1%eth7"));
    std::vector<std::string> expected;
    for (const auto& adapter : networkAdapters())
        if (adapter.hasIPv6 && adapter.name != "lo") expected.push_back("fe80::1%" + adapter.name);
    // With adapters eth0 and wlan0, both with IPv6, this is fe80::1%eth0 and fe80::1%wlan0, in the
    // order of the list.
    EXPECT_EQ(onEachAdapter("fe80::1"), expected);
}

}  // namespace
