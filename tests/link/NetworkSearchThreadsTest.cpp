// Registers that announce themselves on the loopback interface.

#include <gmock/gmock.h>

#include <condition_variable>
#include <random>

#include "Announcements.h"
#include "link/IPUtils.h"
#include "link/TCPDeviceSearch.h"
#include "platform/Files.h"

using namespace talvex;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

const std::string announcement = "XXX; SN 0123; IP 192.168.1.10; port 7778";

class NetworkSearchThreads : public testing::Test {
  protected:
    NetworkSearchThreads() {
        search.OnFound = [this](const TTCPSearchRec& rec) {
            const std::lock_guard guard(mutex);
            found.push_back(rec.SN + " " + rec.IP + " " + std::to_string(rec.port));
            changed.notify_all();
        };
        search.Start();
    }

    // Everything reported up to the register that is announced here.
    std::vector<std::string> reportedUntil(const char* address, const std::string& last) {
        const auto came = [&] { return !found.empty() && found.back() == last + " 1.1.1.1 1"; };
        std::unique_lock lock(mutex);
        bool done = false;
        for (int tries = 0; tries < 100 && !done; ++tries) {  // a full socket loses datagrams
            announce(address, "XXX; SN " + last + "; IP 1.1.1.1; port 1");
            done = changed.wait_for(lock, std::chrono::milliseconds(100), came);
        }
        EXPECT_TRUE(done);
        if (done) found.pop_back();
        return std::exchange(found, {});
    }

    const AnnouncementPort port;
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<std::string> found;
    TTCPDeviceSearch search;
};

TEST_F(NetworkSearchThreads, ListsEachRegisterOnce) {
    announce("127.0.0.1", announcement);
    announce("127.0.0.1", announcement);
    announce("127.0.0.1", "XXX; SN 0123; IP 192.168.1.99; port 7778");
    EXPECT_THAT(reportedUntil("127.0.0.1", "end"), ElementsAre("0123 192.168.1.10 7778"));
    EXPECT_EQ(search.Items().size(), 2u);

    search.Stop();
    EXPECT_THAT(search.Items(), IsEmpty());
    search.Start();
    announce("::1", announcement);
    EXPECT_THAT(reportedUntil("::1", "end"), ElementsAre("0123 192.168.1.10 7778"));
}

TEST_F(NetworkSearchThreads, IsNotHarmedByNoise) {
    std::mt19937 random(1);
    for (int i = 0; i < 300; ++i) {
        std::string noise = i % 2 ? announcement.substr(0, random() % 20) : "XXX;";
        for (auto length = random() % 200; length > 0; --length)
            noise += "; \"\0SNIPort0\xFF"[random() % 14];
        announce("127.0.0.1", noise);
    }
    EXPECT_THAT(reportedUntil("127.0.0.1", "end"), IsEmpty());
}

TEST(NetworkSearch, ReadsAnnouncements) {
    using namespace std::string_literals;
    const struct {
        std::string datagram;
        const char* serial;  // null for what is no announcement
        const char* address = "";
        int port = 0;
    } cases[] = {
        {announcement, "0123", "192.168.1.10", 7778},
        {"\xFF\xFE\x01;\tSN 1;\tIP a;\tport 65535", "1", "a", 65535},
        {"XXX;\" SN 1\"; IP a; port 1", "1", "a", 1},
        {"XXX;\" SN 1;\"\"2\"\"\"; IP a; port 1", "1;\"2\"", "a", 1},
        {"XXX; SN 1; SN 2; other 3; IP a; port 1", "2", "a", 1},
        {"XXX; SN \xCA\xCA\xD2; IPV6A fd00::2; port 1", "ККТ", "", 1},
        {"XXX;SN 0123;IP 192.168.1.10;port 7778", nullptr},
        {"XXX; SN 1; IP a;\0 port 1"s, nullptr},
        {"XXX; SN 1; IP a", nullptr},
        {"XXX; SN 1; IP a; port 0", nullptr},
        {"XXX; SN 1; IP a; port 65536", nullptr},
        {"XXX; SN 1; IP a; port x", nullptr},
        {"XXX; SN 1; port 1", nullptr},
        {"XXX; IP a; port 1", nullptr},
        {"", nullptr},
    };
    for (const auto& [datagram, serial, address, port] : cases) {
        SCOPED_TRACE(datagram);
        const auto found = TTCPSearchRec::Parse(bytesOf(datagram));
        ASSERT_EQ(found.has_value(), serial != nullptr);
        if (!found) continue;
        EXPECT_EQ(found->SN, serial);
        EXPECT_EQ(found->IP, address);
        EXPECT_EQ(found->port, port);
    }
}

TEST(IPUtils, ReadsAddressesLeniently) {
    EXPECT_EQ(IPUtils::StrToIPv4("1.2.3.4"), (TIPv4{1, 2, 3, 4}));
    EXPECT_EQ(IPUtils::StrToIPv4("1.2.3.4.5"), (TIPv4{1, 2, 3, 4}));
    EXPECT_EQ(IPUtils::StrToIPv4("1.2.3.300"), (TIPv4{1, 2, 3, 44}));
    EXPECT_EQ(IPUtils::StrToIPv4("1.-2.x.65536"), (TIPv4{1, 0, 0, 0}));
    EXPECT_EQ(IPUtils::StrToIPv4("192.168.0.1").Value(), 0xC0A80001u);
    EXPECT_THROW(IPUtils::StrToIPv4("1.2.3"), std::runtime_error);
    EXPECT_THROW(NLDIPTypes::StrToIPv4("localhost"), NLDIPTypes::EIPv4Error);

    const struct {
        const char* text;
        TIPv6 address;
    } cases[] = {
        {"1:2:3:4:5:6:7:ffff", {1, 2, 3, 4, 5, 6, 7, 0xFFFF}},
        {"::", {}},
        {"::1", {0, 0, 0, 0, 0, 0, 0, 1}},
        {"fe80::1:2", {0xFE80, 0, 0, 0, 0, 0, 1, 2}},
        {"1::", {1}},
        {"::ffff:10.0.0.1", {0, 0, 0, 0, 0, 0xFFFF, 0x0A00, 1}},
    };
    for (const auto& [text, address] : cases) EXPECT_EQ(NLDIPTypes::StrToIPv6(text), address);
    for (const char* text : {"", "1:2:3", "1:2:3:4:5:6:7:10000", "1:2:3:4::5:6:7:8:9", "1::2::3",
                             "::ffff:10.0.0.256", "::fffe:1.2.3.4", "::f.", "till.example.com"})
        EXPECT_THROW(NLDIPTypes::StrToIPv6(text), NLDIPTypes::EIPv6Error) << text;
}

}  // namespace
