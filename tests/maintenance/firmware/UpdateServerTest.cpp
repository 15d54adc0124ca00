// What an update server and a folder offer, and what is refused of it.

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <unistd.h>

#include <nlohmann/json.hpp>

#include "TestCertificates.h"
#include "emulator/Line.h"
#include "maintenance/firmware/LocalFirmware.h"
#include "maintenance/firmware/UpdateServerClient.h"
#include "platform/Date.h"

using namespace talvex;
using testing::HasSubstr;

namespace {

DATE day(int year, int month, int day) { return *toDate({year, month, day}); }

class UpdateServer : public testing::Test {
  protected:
    std::string failureOf(auto work) {
        try {
            work();
        } catch (const std::exception& error) {
            return error.what();
        }
        return "none";
    }

    TestCertificates certificates;
    const TUpdateServerClient client{certificates.client()};
    std::string answer;
    const emulator::HttpsServer::Service service = [this](const emulator::HttpRequest&) {
        return answer;
    };
    emulator::HttpsServer open{{}, service};
    emulator::HttpsServer secure{certificates.server(), service};
};

TEST_F(UpdateServer, IsToldTheDateOfTheFirmware) {
    answer = R"(200 OK

{"update_available": true, "description": "новая", "url": "a", "url_old_frs": "b",
 "version": 71, "critical": true, "more": []})";
    const TUpdateServerRec found = client.USCheckForUpdate(open.url(), day(2021, 3, 14));
    EXPECT_EQ(open.requests()[0].method, "POST");
    EXPECT_EQ(open.requests()[0].body, R"({"build_date": "14.03.2021"})");
    EXPECT_TRUE(found.UpdateAvailable && found.Critical);
    EXPECT_EQ(found.Version, 71);
    EXPECT_EQ(found.Description + found.DownloadUrl + found.DownloadUrlOld, "новаяab");

    answer = "200 OK\n\n{\"update_available\": false}";
    EXPECT_FALSE(client.USCheckForUpdate(open.url(), 0).UpdateAvailable);
}

TEST_F(UpdateServer, WrongAnswersAreNoOffers) {
    const std::string nested = R"({"update_available": false, "a": )" + std::string(70'000, '[') +
                               std::string(70'000, ']');
    const std::pair<std::string, const char*> answers[] = {
        {"200 OK\n\n" + nested + "}", "Json parse error: too deeply nested"},
        {"404 Not Found\n\n{}", "Invalid server response code: 404 Not Found"},
        {"200 OK\n\n<html>", "Json parse error: no object"},
        {"200 OK\n\n{}", "Json parse error: no field update_available"},
        {"200 OK\n\n{\"update_available\": true}", "Json parse error: no field description"},
    };
    for (const auto& [wrong, reason] : answers) {
        answer = wrong;
        EXPECT_EQ(failureOf([&] { client.USCheckForUpdate(open.url(), 0); }), reason);
    }
    answer =
        "200 OK\n\n" +
        nlohmann::json{
            {"update_available", true}, {"description", ""}, {"url", "http://me:secret@127.0.0.1/"},
            {"url_old_frs", ""},        {"version", 1},      {"critical", false}}
            .dump();
    EXPECT_EQ(failureOf([&] { client.USCheckForUpdate(secure.url(), 0); }),
              "The update server leads from https: to http://***@127.0.0.1/");
}

TEST_F(UpdateServer, OnlyWholeFirmwareIsKept) {
    const std::string binary(
        "\x7F"
        "ELF\0\1",
        6);
    constexpr const char* wrong[] = {
        "HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\n\1\2\3",
        "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n3\r\n\1\2\3\r\n",
        "HTTP/1.1 200 OK\r\n\r\n\1\2\3",
        "HTTP/1.1 200 OK\r\nContent-Length: 70000000\r\n\r\n\1\2\3",
        "200 OK\n\n",
        "200 OK\n\n<html>\r\n\tВойдите</html>",
        "403 Forbidden\n\n\1\2\3",
        "302 Found\nLocation: file:///bin/true\n\n\1\2\3",
    };
    const Path file = certificates.file("Temp/upd_app.bin");
    for (const char* bad : wrong) {
        answer = bad;
        EXPECT_NE(failureOf([&] { client.HttpDownloadFile(open.url(), file); }), "none") << bad;
        EXPECT_FALSE(std::filesystem::exists(file)) << bad;
    }
    answer = "200 OK\n\n" + binary;
    const TUpdateServerClient stranger;
    EXPECT_THAT(failureOf([&] { stranger.HttpDownloadFile(secure.url(), file); }),
                HasSubstr("certificate"));
    client.HttpDownloadFile(secure.url(), file);
    EXPECT_EQ(charactersOf(readFile(file)), binary);
}

// Nobody has asked for that.
TEST_F(UpdateServer, MaySendCompressed) {
    const Path file = certificates.file("plain");
    const auto send = [&](const std::string& content, const char* encoding) {
        replaceFile(file, bytesOf(content));
        answer = fmt::format("200 OK\nContent-Encoding: {}\n\n", encoding) +
                 runProgram({"gzip", "-c", file}).output;
    };
    const std::string firmware(5000, '\1');
    send(firmware, "gzip");
    EXPECT_EQ(charactersOf(client.Download(open.url())), firmware);
    send("<html>", "gzip");
    EXPECT_THAT(failureOf([&] { client.Download(open.url()); }), HasSubstr("text"));
    send(firmware, "unheard-of");
    EXPECT_NE(failureOf([&] { client.Download(open.url()); }), "none");
    answer.resize(answer.size() - 10);
    EXPECT_NE(failureOf([&] { client.Download(open.url()); }), "none");
}

// A server as shops have it.
TEST_F(UpdateServer, MayBeNginx) {
    int port = 0, tlsPort = 0;
    for (int* free : {&port, &tlsPort}) close(emulator::listenLocally(*free));
    const Path root = certificates.file("");
    const Bytes firmware(300'000, 3);
    replaceFile(root / "upd_app.bin", firmware);
    const std::string config = fmt::format(
        "{}pid {}nginx.pid; events {{}} http {{ access_log off; root {};"
        "server {{ listen 127.0.0.1:{}; location /moved {{"
        " return 301 https://127.0.0.1:{}/upd_app.bin; }} }}"
        "server {{ listen 127.0.0.1:{} ssl; ssl_certificate {}; ssl_certificate_key {}; }} }}",
        getuid() == 0 ? "user root;" : "", root.string(), root.string(), port, tlsPort, tlsPort,
        certificates.file("server.pem"), certificates.file("server.key"));
    replaceFile(root / "nginx.conf", bytesOf(config));
    const auto nginx = [&](std::vector<std::string> words) {
        words.insert(words.begin(),
                     {"/usr/sbin/nginx", "-e", root / "errors", "-c", root / "nginx.conf"});
        return runProgram(words);
    };
    const ProgramResult started = nginx({});
    ASSERT_EQ(started.exitCode, 0) << started.errors;
    for (const std::string& url : {fmt::format("http://127.0.0.1:{}/upd_app.bin", port),
                                   fmt::format("https://127.0.0.1:{}/upd_app.bin", tlsPort),
                                   fmt::format("http://127.0.0.1:{}/moved", port)})
        EXPECT_TRUE(client.Download(url) == firmware) << url;
    nginx({"-s", "stop"});
}

TEST(UpdateLog, ShowsNoPasswords) {
    EXPECT_EQ(WithoutPasswords(R"(https://me:p@ss@host/a@b and "ftp://token@x" http://host/?q=@)"),
              R"(https://***@host/a@b and "ftp://***@x" http://host/?q=@)");
}

TEST(FirmwareFolder, OffersTheNewestToOlderRegisters) {
    const TestFolder folder;
    const auto put = [&](const std::string& name) {
        createFolder((folder.path() / name).parent_path(), Access::OwnerOnly);
        replaceFile(folder.path() / name, bytesOf("x"));
    };
    for (const char* name :
         {"20181024/upd_app_for_old_frs.bin", "20200115/upd_app.bin", "tmp/upd_app.bin",
          "2020011/upd_app.bin", "20201332/upd_app.bin", "20210101"})
        put(name);
    const auto check = [&](bool withKeys, DATE date) {
        return LocalFolderCheckForUpdate(folder.path(), withKeys, date);
    };
    EXPECT_FALSE(check(true, day(2020, 1, 15)).UpdateAvailable);
    EXPECT_FALSE(check(false, day(2018, 1, 1)).UpdateAvailable) << "the newest has none for it";
    auto found = check(true, day(2020, 1, 14));
    EXPECT_TRUE(found.UpdateAvailable && !found.Critical);
    EXPECT_EQ(found.FileName, folder.path() / "20200115" / "upd_app.bin");
    put("20200115/critical.ini");
    EXPECT_TRUE(check(true, day(2020, 1, 14)).Critical);

    const Path newest = folder.path() / "20200115" / "upd_app.bin";
    EXPECT_THROW(ReadLocalFirmware(newest), std::runtime_error) << "a text";
    put("20200115/other");
    std::filesystem::remove(newest);
    for (const char* target : {"other", "upd_app.bin"}) {
        std::filesystem::create_symlink(target, newest);
        EXPECT_FALSE(check(true, day(2020, 1, 14)).UpdateAvailable) << "a link";
        std::filesystem::remove(newest);
    }
    std::filesystem::create_symlink("20210102", folder.path() / "20210102");
    put("20200115/upd_app.bin");
    EXPECT_TRUE(check(true, day(2020, 1, 14)).UpdateAvailable) << "beside a link to itself";
    EXPECT_FALSE(LocalFolderCheckForUpdate("/nowhere", true, 0).UpdateAvailable);
}

}  // namespace
