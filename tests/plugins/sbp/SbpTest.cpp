// SBP payments against a service and a customer display of our own.

#include <fstream>
#include <regex>
#include <sstream>

#include "DeviceEnd.h"
#include "TestCertificates.h"
#include "commands/PrinterFixture.h"
#include "platform/SettingsStore.h"
#include "plugins/sbp/Sbp.h"

using namespace talvex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Takes so many commands, a line each.
class Display : public LastingTerminal {
  public:
    Display(const std::string& portName, int commands)
        : LastingTerminal(portName), worker_([this, commands] {
              for (int i = 0; i < commands; ++i) {
                  std::string line;
                  while (!line.ends_with("\r\n")) {
                      const Bytes byte = receive(1);
                      if (byte.empty()) return;
                      line += static_cast<char>(byte[0]);
                  }
                  lines_.push_back(line);
                  send({'[', 'O', 'K', ']', '\r', '\n'});
              }
          }) {}

    const std::vector<std::string>& lines() {
        worker_.join();
        return lines_;
    }

  private:
    std::vector<std::string> lines_;
    std::jthread worker_;
};

class Sbp : public PrinterFixture {
  protected:
    Sbp() {
        hideSystemPorts();
        printer.BrisvanServerURL = server.url();
        printer.SbpLogin = "shop";
        printer.SbpPassword = "Secret7";
        printer.SbpINN = "7701234567";
        printer.Summ1 = {1'502'500};
        answers["AuthorizeByLogin"] = R"({"token":"T1","errorCode":0})";
        answers["CreatePayData"] =
            R"({"payData":"https://qr.example/A1","serverPaymentId":"S1","errorCode":0})";
        answers["GetPayStatus"] = R"({"status":2,"isStatusFinal":true})";
        answers["Refund"] = answers["Cancel"] = R"({"errorCode":0,"status":3})";
    }

    std::string answerTo(const emulator::HttpRequest& request) {
        if (whenAsked) std::exchange(whenAsked, nullptr)();
        const std::string& answer = answers[request.target.substr(request.target.rfind('/') + 1)];
        return answer.starts_with('{') ? "200 OK\n\n" + answer : answer;
    }
    // The value that the last request had for this key.
    std::string lastValue(const std::string& key) {
        return nlohmann::json::parse(server.requests().back().body).value(key, "");
    }

    std::function<void()> whenAsked;             // once
    std::map<std::string, std::string> answers;  // by the last part of the address
    TestCertificates certificates;
    emulator::HttpsServer server{
        certificates.server(),
        [this](const emulator::HttpRequest& request) { return answerTo(request); }};
    TSbp sbp{printer, certificates.client()};
};

TEST_F(Sbp, ShowsTheCustomerACodeAndTellsThatHePaid) {
    Display display("COM4", 3);
    printer.BrisvanUseQRDisplay = 1;
    printer.QRDisplayPortNumber = 4;
    printer.QRDisplayText = "Кафе\r\n[OFF]";
    ASSERT_EQ(sbp.CreatePayData(), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(display.lines(), ElementsAre("[QL]https://qr.example/A1\r\n", "[T1]Кафе  [OFF]\r\n",
                                             "[T2]150,25 руб\r\n"));

    const auto requests = server.requests();
    ASSERT_EQ(requests.size(), 2);
    EXPECT_EQ(requests[0].method + requests[0].target, "POST/api/v1/AuthorizeByLogin");
    EXPECT_EQ(requests[0].body, R"({"processingName":"NSPK_SBP_Login","Login":"shop",)"
                                R"("Password":"Secret7","INN":"7701234567"})");
    EXPECT_EQ(requests[1].target, "/api/v1/CreatePayData");
    const std::regex payment(
        R"~(\{"processingName":"NSPK_SBP_Login","requestId":"[0-9A-F]{32}","token":"T1",)~"
        R"~("clientPaymentId":"[0-9]{16}","amount":15025\})~");
    EXPECT_TRUE(std::regex_match(requests[1].body, payment)) << requests[1].body;
    EXPECT_EQ(lastValue("clientPaymentId"), printer.BrisvanClientPaymentID);

    ASSERT_EQ(sbp.GetPayStatus(), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(lastValue("clientPaymentId"), printer.BrisvanClientPaymentID);
    EXPECT_EQ(printer.BrisvanPayStatus, 2);
    EXPECT_EQ(printer.BrisvanIsStatusFinal, -1);
}

TEST_F(Sbp, ForgetsThePaymentBefore) {
    ASSERT_EQ(sbp.CreatePayData(), 0);
    ASSERT_EQ(sbp.GetPayStatus(), 0);
    answers["AuthorizeByLogin"] = "401 Unauthorized\n\n{}";
    EXPECT_EQ(sbp.CreatePayData(), -8);
    EXPECT_EQ(printer.ResultCodeDescription, "Authorize error:401, Unauthorized; {}");
    EXPECT_EQ(printer.BrisvanPayStatus, 0);
    EXPECT_EQ(printer.BrisvanIsStatusFinal, 0);
    EXPECT_EQ(printer.BrisvanServerPaymentID, "");
    EXPECT_EQ(printer.BrisvanClientPaymentID, "");
    EXPECT_THAT(printer.BarCode, IsEmpty());
}

TEST_F(Sbp, RefundsOnceWhenTheAnswerWasLost) {
    printer.BrisvanServerPaymentID = "S1";
    std::vector<std::string> ids;
    // Hangs up; a part of an answer; an answer of somebody else; the answer; the next refund.
    for (const char* answer : {"", R"({"errorCode":0)", "200 OK\n\n<html>", "{}", "{}"}) {
        answers["Refund"] = answer;
        EXPECT_EQ(sbp.Refund(), std::string(answer) == "{}" ? 0 : -8) << answer;
        ids.push_back(lastValue("refundPaymentClientId"));
    }
    EXPECT_THAT(ids, ElementsAre(ids[0], ids[0], ids[0], ids[0], Not(ids[0])));
    EXPECT_EQ(server.requests().size(), 6);  // authorized once
}

TEST_F(Sbp, TellsOneRefundFromAnother) {
    printer.BrisvanServerPaymentID = "S1";
    const auto refund = [this](const std::string& answer) {
        answers["Refund"] = answer;
        sbp.Refund();
        return lastValue("refundPaymentClientId");
    };
    const std::string lost = refund("");
    printer.Summ1 = {500'000};
    EXPECT_NE(refund("{}"), lost) << "another sum";
    printer.Summ1 = {1'502'500};

    const auto pass = [](int hours) {
        changeSettings(SettingsRoot::User, [&](SettingsKey& store) {
            auto& acts = store.make("SOFTWARE\\Veltaria\\Talvex\\Sbp\\Unanswered").values;
            for (auto& [act, value] : acts) {
                auto& note = std::get<std::string>(value);
                note =
                    note.substr(0, 32) + std::to_string(std::stoll(note.substr(32)) - hours * 3600);
            }
        });
    };
    pass(23);
    EXPECT_EQ(refund(""), lost);
    pass(25);
    const std::string later = refund("");
    EXPECT_NE(later, lost) << "the customer has brought back another part";

    // The disk is full by the time that the answer comes.
    const Path settings = userDataFolder() / "settings.json", kept = userDataFolder() / "kept";
    whenAsked = [&] {
        std::filesystem::rename(settings, kept);
        std::filesystem::create_directories(settings / "in the way");
    };
    EXPECT_EQ(refund("{}"), later);
    EXPECT_EQ(printer.ResultCode, 0);
    std::filesystem::remove_all(settings);
    std::filesystem::rename(kept, settings);
    EXPECT_NE(refund("{}"), later);
}

TEST_F(Sbp, RefundsOnceItHasLoggedInAgain) {
    printer.BrisvanServerPaymentID = "S1";
    ASSERT_EQ(sbp.Refund(), 0);
    const std::string refund = std::exchange(answers["Refund"], "401 Unauthorized\n\n{}");
    answers["AuthorizeByLogin"] = R"({"token":"T2","errorCode":0})";
    std::string refused;
    whenAsked = [&] {
        refused = lastValue("refundPaymentClientId");
        whenAsked = [&] { answers["Refund"] = refund; };  // for the new token
    };
    EXPECT_EQ(sbp.Refund(), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(lastValue("token"), "T2");
    EXPECT_EQ(lastValue("refundPaymentClientId"), refused);

    answers["Refund"] = "401 Unauthorized\n\n{}";
    const auto asked = server.requests().size();
    EXPECT_EQ(sbp.Refund(), -8);
    EXPECT_EQ(printer.ResultCodeDescription, "Refund error:401, Unauthorized; {}");
    EXPECT_EQ(server.requests().size(), asked + 3) << "it tries no more";
}

TEST_F(Sbp, RefundsOnceThoughTheProgramIsStartedAnew) {
    printer.BrisvanServerPaymentID = "S1";
    answers["Refund"] = "502 Bad Gateway";
    EXPECT_NE(sbp.Refund(), 0);
    const std::string first = lastValue("refundPaymentClientId");
    answers["Refund"] = R"({"errorCode":0,"status":3})";
    TSbp again(printer, certificates.client());
    EXPECT_EQ(again.Refund(), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(lastValue("refundPaymentClientId"), first);
    EXPECT_EQ(again.Refund(), 0);
    EXPECT_NE(lastValue("refundPaymentClientId"), first) << "another part of the same sum";
}

TEST_F(Sbp, CountsAPaymentWhoseDisplayFallsSilent) {
    class SilentDisplay : public LastingTerminal {
      public:
        using LastingTerminal::LastingTerminal;
    } const display("COM7");
    printer.BrisvanUseQRDisplay = true;
    printer.QRDisplayPortNumber = 7;
    EXPECT_EQ(sbp.CreatePayData(), 0) << printer.ResultCodeDescription;
    printer.QRDisplayPortNumber = 8;
    EXPECT_NE(sbp.CreatePayData(), 0) << "no customer has seen this code";
}

TEST_F(Sbp, CarriesTheErrorOfTheService) {
    answers["Cancel"] = R"({"errorCode":17,"errorMessage":"Late"})";
    EXPECT_EQ(sbp.Cancel(), -8);
    EXPECT_EQ(printer.ResultCodeDescription, "Cancel error: 17, Late\r\n");
    EXPECT_EQ(printer.BrisvanErrorCode, 17);
    EXPECT_EQ(printer.BrisvanErrorMessage, "Late");
    EXPECT_EQ(sbp.GetPayStatus(), 0);
    EXPECT_EQ(printer.BrisvanErrorCode, 0);
    EXPECT_EQ(printer.BrisvanErrorMessage, "");
}

TEST_F(Sbp, PaysByTheCodeOfTheTill) {
    answers["CreateCashRegisterCode"] = R"({"payData":"https://qr.example/pay/AB12CD?a=b/c"})";
    ASSERT_EQ(sbp.CreateCashRegisterCode(), 0) << printer.ResultCodeDescription;
    ASSERT_EQ(sbp.CreatePayDataByCode(), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(server.requests().back().body,
                HasSubstr(R"("amount":15025,"qrcId":"AB12CD","useStaticCode":true})"));
}

TEST_F(Sbp, RoundsToKopecks) {
    const std::pair<std::int64_t, const char*> sums[] = {{1'234'550, R"("amount":12346})"},
                                                         {1'234'450, R"("amount":12344})"},
                                                         {40, R"("amount":0})"}};
    for (const auto& [sum, amount] : sums) {
        printer.Summ1 = {sum};
        ASSERT_EQ(sbp.CreatePayData(), 0);
        EXPECT_THAT(server.requests().back().body, HasSubstr(amount));
    }
    printer.Summ1 = {-1};
    EXPECT_EQ(sbp.CreatePayData(), -9);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("Summ1"));
}

TEST_F(Sbp, TellsNothingToAFalseServer) {
    TSbp real(printer);
    EXPECT_EQ(real.CreatePayData(), -8);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("certificate"));
    for (const char* url : {"http://127.0.0.1@sbp.invalid/", "http://localhost.invalid:80/"}) {
        printer.BrisvanServerURL = url;
        EXPECT_EQ(real.CreatePayData(), -8);
        EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("http")) << url;  // not spoken
    }
    printer.BrisvanServerURL = "http://127.0.0.1:1";
    EXPECT_EQ(real.CreatePayData(), -8);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("connect"));
    EXPECT_THAT(server.requests(), IsEmpty());
}

TEST_F(Sbp, KeepsSecretsOutOfTheLog) {
    const auto file = folder.path() / "log";
    Logger().SetFileName(file);
    Logger().SetEnabled(true);
    printer.BrisvanParamName = "sbp.password";
    printer.BrisvanParamValue = "Secret7";
    EXPECT_EQ(sbp.SetParam(), -9);
    answers["AuthorizeByLogin"] = R"({"token" : "Secret8"})";
    answers["GetPayStatus"] =
        R"(500 Oops
Content-Type: text/plain

{"was":"{\"token\":\"Secret8\"}","Token":"Secret8)";
    EXPECT_EQ(sbp.GetPayStatus(), -8);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("GetPayStatus error:500, Oops; {"));
    Logger().SetEnabled(false);
    std::ostringstream log;
    log << std::ifstream(file).rdbuf();
    EXPECT_THAT(log.str(), HasSubstr("sbp set param: sbp.password: ***"));
    EXPECT_THAT(log.str(), HasSubstr(R"("Login":"shop","Password":"***")"));
    EXPECT_THAT(log.str() + printer.ResultCodeDescription, Not(HasSubstr("Secret")));
}

}  // namespace
