// Requests to a service outside, and what must not happen on the way.

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "TestCertificates.h"
#include "platform/HttpsClient.h"

using namespace talvex;
using namespace std::chrono_literals;

namespace {

// The server sends the current text of answer, or holds it back while silent is true. It is the
// last member, so it is built after the certificates, the string and the flag that it uses, and
// destroyed before them. A test that sets silent must clear it again, as the handler loops until
// then.
class Https : public testing::Test {
  protected:
    // Whether the server may have acted on the request that got no answer.
    bool connectedBeforeFailure(std::stop_token stop = {}) {
        try {
            client.get(server.url(), {}, stop);
        } catch (const HttpError& error) {
            reason = error.what();
            return error.connected();
        }
        // An answer is a failure of the test here, and reason then keeps its earlier text.
        ADD_FAILURE() << "answered";
        return false;
    }

    TestCertificates certificates;
    HttpsClient client = certificates.client();
    std::string answer;
    std::atomic<bool> silent = false;
    std::string reason;
    emulator::HttpsServer server{certificates.server(), [this](const emulator::HttpRequest&) {
                                     while (silent) std::this_thread::sleep_for(1ms);
                                     return answer;
                                 }};
};

TEST_F(Https, SendsAsTheCallerSaysAndFollowsNobody) {
    // A client that took its proxy from the environment would go to port 1 instead of the server.
    setenv("https_proxy", "http://127.0.0.1:1", 1);
    answer = "302 Moved Away\nLocation: " + server.url() + "elsewhere\n\nnot here";
    const std::string body(100'000, 'x');
    const HttpAnswer found = client.post(server.url() + "a?b=c", {"X-Shop: 7"}, body);
    // With mostRedirects as it is by default, the 302 itself is the answer, with its own body, and
    // the server sees a single request.
    EXPECT_EQ(found.status, 302);
    EXPECT_EQ(found.statusLine, "HTTP/1.1 302 Moved Away");
    EXPECT_EQ(found.body, "not here");
    ASSERT_EQ(server.requests().size(), 1);
    EXPECT_EQ(server.requests()[0].target, "/a?b=c");
    EXPECT_THAT(server.requests()[0].headers, testing::HasSubstr("\r\nX-Shop: 7\r\n"));
    EXPECT_EQ(server.requests()[0].body, body);
}

TEST_F(Https, TellsNothingToAServerThatNobodyVouchesFor) {
    // Without the authority the server's certificate cannot be verified, and that must show before
    // any request is sent.
    client.authority.clear();
    EXPECT_FALSE(connectedBeforeFailure());
    EXPECT_THAT(reason, testing::HasSubstr("certificate"));
    EXPECT_TRUE(server.requests().empty());
}

TEST_F(Https, RefusesAKeyWithAPassPhrase) {
    openssl({"ec", "-in", client.key, "-aes128", "-passout", "pass:secret", "-out",
             certificates.file("locked.key")});
    client.key = certificates.file("locked.key");
    EXPECT_FALSE(connectedBeforeFailure());
    EXPECT_TRUE(server.requests().empty());
}

TEST_F(Https, EndsEveryWait) {
    answer = "200 OK\n\n0123456789";
    // The body has ten bytes. A limit of 9 fails, after the server has been reached, and a limit
    // of 10 lets the same answer through.
    client.longestAnswer = 9;
    EXPECT_TRUE(connectedBeforeFailure());
    EXPECT_EQ(reason, "The answer is longer than 9 bytes");
    client.longestAnswer = 10;
    EXPECT_EQ(client.get(server.url(), {}).body, "0123456789");

    silent = true;
    std::stop_source stop;
    {
        // The two requests above are already recorded, so the third is the silent one. Stopping
        // only after it has arrived makes sure that the client is connected.
        const std::jthread stopping([&] {
            while (server.requests().size() < 3) std::this_thread::sleep_for(1ms);
            stop.request_stop();
        });
        EXPECT_TRUE(connectedBeforeFailure(stop.get_token()));
    }
    client.connectLimit = 200ms;
    client.answerLimit = 0ms;
    // The result is not checked, only that the wait ended for lack of time.
    connectedBeforeFailure();
    EXPECT_THAT(reason, testing::ContainsRegex("time(d out|out)"));
    silent = false;
}

TEST_F(Https, RedirectsNeverLeadIntoTheOpen) {
    // Speaks plain HTTP, and sends /secure on to the HTTPS server.
    emulator::HttpsServer plain({}, [&](const emulator::HttpRequest& request) {
        return request.target == "/secure" ? "302 Found\nLocation: " + server.url() + "\n\n"
                                           : "200 OK\n\nin the open";
    });
    client.mostRedirects = 3;
    client.allowsPlainToPrivateNetwork = true;
    EXPECT_EQ(client.get(plain.url(), {}).body, "in the open");
    answer = "200 OK\n\nin secret";
    EXPECT_EQ(client.post(plain.url() + "secure", {}, "question").body, "in secret");
    // The body of the post must survive the redirect, which some clients turn into a get without
    // one.
    EXPECT_EQ(server.requests().back().body, "question");

    // From HTTPS neither plain HTTP nor a local file may be reached, even though plain HTTP to the
    // private network is allowed here.
    for (const std::string& target :
         {plain.url(), certificates.file("server.pem").insert(0, "file://")}) {
        answer = "302 Found\nLocation: " + target + "\n\n";
        EXPECT_FALSE(connectedBeforeFailure()) << target;
        EXPECT_THAT(reason, testing::HasSubstr("not supported"));
    }
    // The server points to itself. Once the redirects are used up, the last 302 is returned
    // instead of an error.
    answer = "302 Found\nLocation: " + server.url() + "\n\n";
    EXPECT_EQ(client.get(server.url(), {}).status, 302) << "and not for ever";
}

TEST_F(Https, PlainHttpStaysInThePrivateNetwork) {
    client.allowsPlainToPrivateNetwork = true;
    client.connectLimit = client.answerLimit = 50ms;
    constexpr std::pair<const char*, bool> hosts[] = {
        {"8.8.8.8", false},          {"172.32.0.1", false},         {"[2001:db8::1]", false},
        {"[::ffff:8.8.8.8]", false}, {"100.64.0.1", false},         {"127.0.0.1:1", true},
        {"[::1]:1", true},           {"[::ffff:127.0.0.1]:1", true}};
    for (const auto& [host, isPrivate] : hosts) {
        try {
            client.get(std::string("http://") + host, {});
            ADD_FAILURE() << host;
        } catch (const HttpError& error) {
            // Every host must fail, but a private one for some other reason than the network it is
            // in.
            EXPECT_EQ(std::string(error.what()).find("private network") == std::string::npos,
                      isPrivate)
                << host << ": " << error.what();
        }
    }
}

TEST_F(Https, StopsAtOnceWhileAServerIsSilent) {
    silent = true;
    std::stop_source stop;
    std::chrono::steady_clock::time_point stopped;
    {
        const std::jthread stopping([&] {
            while (server.requests().empty()) std::this_thread::sleep_for(1ms);
            // Gives the client time to settle into its wait for the answer.
            std::this_thread::sleep_for(50ms);
            stopped = std::chrono::steady_clock::now();
            stop.request_stop();
        });
        // The thread is joined at the end of this block, so stopped is written before it is read
        // below.
        connectedBeforeFailure(stop.get_token());
    }
    EXPECT_LT(std::chrono::steady_clock::now() - stopped, 500ms);
    silent = false;
    // An ordinary answer in between shows that the client can still be used after a stop.
    answer = "200 OK\n\n";
    client.get(server.url(), {});
    silent = true;
    client.silenceLimit = 1s;
    connectedBeforeFailure();
    EXPECT_THAT(reason, testing::HasSubstr("too slow"));
    silent = false;
}

}  // namespace
