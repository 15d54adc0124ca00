#include <fstream>
#include <functional>
#include <sstream>
#include <thread>

#include "bridge/EsmBridge.h"
#include "commands/PrinterFixture.h"
#include "commands/bridge/BridgeMessages.h"
#include "commands/bridge/BridgeServer.h"
#include "commands/connection/Connection.h"
#include "commands/marking/Marking.h"
#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "emulator/till/Till.h"
#include "foundation/Log.h"
#include "foundation/StorageRoot.h"

using namespace talvex;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

EsmBridge& service() { return loadEsmBridge(ESM_BRIDGE_LIBRARY); }

class BridgeThreads : public PrinterFixture {
  protected:
    BridgeThreads() {
        changeSettings(SettingsRoot::User, [](SettingsKey& root) {
            root.make("SOFTWARE\\Veltaria\\Talvex\\Bridge").values["Library"] =
                std::string(ESM_BRIDGE_LIBRARY);
            auto& keys = root.make("SOFTWARE\\Veltaria\\Talvex\\Keys").values;
            Bytes key(16), vector(16);
            for (std::uint8_t i = 0; i < 16; ++i) key[i] = i, vector[i] = 0x10 + i;
            keys["RoutineKey"] = key, keys["RoutineVector"] = vector;
        });
        device.speak(emulator::Protocol::Third);
        printer.ConnectionParams().SetProtocolType(2);
        printer.FCommandTimeout = 5000;
        printer.ConnectionParams().Timeout = 2000;
        service().start();
    }

    ~BridgeThreads() override {
        service().hang(false);
        membership.reset();
        waitFor([] { return !service().isConnected(); });
    }

    void join() {
        membership.emplace(printer);
        waitFor([] { return service().isConnected(); });
        // The library may say so before the driver has heard of it.
        waitFor([&] { return BridgeServer::Instance().isConnected(); });
    }

    static void waitFor(const std::function<bool()>& done) {
        const auto deadline = std::chrono::steady_clock::now() + 20s;
        while (!done() && std::chrono::steady_clock::now() < deadline)
            std::this_thread::sleep_for(1ms);
        EXPECT_TRUE(done());
    }

    static std::string request(const std::string& function, const std::string& data = "{}") {
        return "{\"ecrSerial\":\"" + serial + "\",\"function\":\"" + function +
               "\",\"data\":" + data + "}";
    }

    // What jq makes of a message.
    std::string jq(const std::string& filter, const std::string& message) {
        const auto file = folder.path() / "message";
        std::ofstream(file) << message;
        FILE* program = popen(("jq -cr '" + filter + "' " + file.string()).c_str(), "r");
        std::string result;
        for (int c; (c = fgetc(program)) != EOF;) result += static_cast<char>(c);
        pclose(program);
        if (!result.empty()) result.pop_back();  // the end of the line
        return result;
    }

    void subscribe() {
        EXPECT_EQ(printer.Connect(), 0) << printer.ResultCodeDescription;
        serial = till.setting(18, 1, 1);
        EXPECT_EQ(jq(".data.error.code", service().ask(request("connect"))), "0");
    }

    // Each step is a call of the host, and the service may come in between any two of them.
    template <class Step>
    int call(Step step) {
        const std::lock_guard guard(printer.CallLock());
        return step(printer);
    }

    int sell(const std::string& code) {
        call([&](TFiscalPrinter& p) {
            p.CheckType = 1, p.Quantity = 1, p.Price = Currency{100'000};
            p.PaymentTypeSign = 4, p.PaymentItemSign = 33;
            p.StringForPrinting = "Сыр";
            p.BarCode = code, p.ItemStatus = 1;
            return 0;
        });
        if (const int failure = call(marking::Check)) return failure;
        if (const int failure = call(marking::Accept)) return failure;
        if (const int failure = call(sales::FNOperation)) return failure;
        return call(marking::Bind);
    }

    int pay() {
        call([](TFiscalPrinter& p) { return p.Summ1 = Currency{1'000'000}, 0; });
        return call(sales::FNCloseCheckEx);
    }

    static inline std::string serial;
    emulator::Till till{device};
    std::optional<BridgeMembership> membership;
};

TEST_F(BridgeThreads, ServiceHearsOfTheSale) {
    join();
    subscribe();
    EXPECT_EQ(jq(".data.ecrInfo | .ecrSerial, .developer, .shiftState",
                 service().ask(request("getEcrInfo"))),
              serial + "\nVeltaria\nclosed");
    EXPECT_EQ(jq(".data.ecrList[].ecrSerial", service().ask(request("getConnectedEcrList"))),
              serial);

    EXPECT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(sell("0104601234567890215ABC"), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(sell("0104601234567890215DEF"), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(pay(), 0) << printer.ResultCodeDescription;
    const std::string document = std::to_string(till.documents().back().number);
    device.answer("13", "13 64");
    printer.RequestErrorDescription = false;
    EXPECT_EQ(talvex::service::Beep(printer), 100);
    waitFor([] { return service().messages().size() >= 8; });

    std::vector<std::string> events;
    for (const std::string& message : service().messages()) {
        EXPECT_EQ(jq(".ecrSerial", message), serial);
        events.push_back(
            jq("[.function, (.data.receiptImcData | .receipt_id, .ofd_status), "
               "(.data.error | .code, .module)] | map(select(. != null)) | "
               "join(\" \")",
               message));
    }
    const std::string code = "imcOnlineMethodsEvent";
    EXPECT_THAT(events, ElementsAre("shiftOpenedEvent", "imcPermissionRequest", code, code, code,
                                    code, "receiptData " + document + " 0", "errorEvent 100 ККТ"));
}

TEST_F(BridgeThreads, EachReceiptIsToldWithItsOwnCodes) {
    join();
    subscribe();
    EXPECT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
    for (const std::string code : {"0104601234567890215ABC", "0104601234567890215DEF"}) {
        // The register restarts, and tells of it by its mode or by a refusal.
        EXPECT_EQ(sell("0104601234567890215LOST"), 0) << printer.ResultCodeDescription;
        till.loseReceipt();
        call(code.ends_with("ABC") ? CommandCall(&TFiscalPrinter::GetECRStatus)
                                   : sales::CloseCheck);
        EXPECT_EQ(sell(code), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(pay(), 0) << printer.ResultCodeDescription;
    }
    std::vector<std::string> told;
    waitFor([&] {
        told = service().messages();
        std::erase_if(told, [](const auto& message) {
            return message.find("\"receiptData\"") == std::string::npos;
        });
        return told.size() == 2;
    });
    ASSERT_EQ(told.size(), 2u);
    EXPECT_THAT(told[0], HasSubstr("ABC"));
    EXPECT_THAT(told[1], HasSubstr("DEF"));
    EXPECT_THAT(told[1], Not(HasSubstr("ABC")));
    EXPECT_THAT(told, testing::Each(Not(HasSubstr("LOST"))));
}

TEST_F(BridgeThreads, DeeplyNestedRequestIsRefused) {
    const std::string deep = std::string(70'000, '[') + std::string(70'000, ']');
    EXPECT_THROW(ParseRequest("{\"data\":" + deep + R"(,"ecrSerial":"1","function":"connect"})"),
                 std::runtime_error);
}

TEST_F(BridgeThreads, HangingServiceHoldsUpNobody) {
    join();
    subscribe();
    service().hang(true);  // until the test ends
    EXPECT_EQ(shifts::OpenSession(printer), 0);
    for (int i = 0; i < 10; ++i) EXPECT_EQ(sell("0104601234567890215ABC"), 0);
    EXPECT_EQ(pay(), 0);
    TFiscalPrinter another;
    const BridgeMembership member(another);
}

TEST_F(BridgeThreads, BusyServiceChangesNothing) {
    join();
    subscribe();
    EXPECT_EQ(shifts::OpenSession(printer), 0);
    const auto log = folder.path() / "log";
    Logger().SetFileName(log);
    Logger().SetEnabled(true);
    const std::string plain = "MDEyMzQ1Njc4OUFCQ0RFRkdISUo=";
    printer.FEncryptData = "host";
    printer.PortNumber = 77;
    std::vector<std::jthread> threads;
    std::atomic<int> encrypted = 0;
    for (int i = 0; i < 2; ++i)
        threads.emplace_back([&](std::stop_token stop) {
            while (!stop.stop_requested()) {
                service().ask(request("getEcrInfo"));
                const std::string answer = service().ask(
                    request("encryptData", "{\"data\":\"" + plain + "\",\"dataType\":\"simple\"}"));
                encrypted += answer.find("\"code\": 0") != std::string::npos;
            }
        });
    for (int receipt = 0; receipt < 10; ++receipt) {
        EXPECT_EQ(sell("0104601234567890215ABC"), 0);
        EXPECT_EQ(pay(), 0);
        call([](TFiscalPrinter& p) { return p.InvalidParam("mark"); });
        std::this_thread::sleep_for(20ms);
        call([](TFiscalPrinter& p) {
            EXPECT_EQ(p.ResultCode, -9);
            EXPECT_EQ(p.BarCode + p.FEncryptData, "0104601234567890215ABChost");
            EXPECT_EQ(p.PortNumber, 77);
            return 0;
        });
    }
    waitFor([&] { return encrypted > 0; });
    threads.clear();
    printer.Disconnect();
    EXPECT_FALSE(printer.GetConnected());
    service().ask(request("getEcrInfo"));
    EXPECT_FALSE(printer.GetConnected()) << "the port of a register that the host let go of";
    Logger().SetEnabled(false);
    EXPECT_EQ(till.money(193), 10'000) << "ten receipts of 10.00";
    std::stringstream text;
    text << std::ifstream(log).rdbuf();
    EXPECT_THAT(text.str(), Not(HasSubstr(plain.substr(0, 12))));
}

TEST_F(BridgeThreads, RegisterThatTheHostLetGoIsFoundAgain) {
    auto& devices = printer.Devices();
    devices.Load(SettingsRoot::User);
    devices.FLDNumber = 1;
    EXPECT_EQ(connection::GetParamLD(printer), 0);
    devices.FLDConnectionType = 6, devices.FLDProtocolType = 2;
    devices.FLDUseIPAddress = true, devices.FLDIPAddress = "127.0.0.1";
    devices.FLDTCPPort = printer.ConnectionParams().TCPPort;
    devices.FLDTimeout = 2000;
    EXPECT_EQ(connection::SetParamLD(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(connection::SetActiveLD(printer), 0) << printer.ResultCodeDescription;
    devices.Save(GetRegRootKey(GetStorageType()));
    join();
    subscribe();
    TFiscalPrinter other;  // keeps the link up; nothing answers it
    other.ConnectionType = 6;
    const BridgeMembership member(other);
    membership.reset();
    printer.Disconnect();
    EXPECT_EQ(jq(".data.ecrInfo.ecrSerial", service().ask(request("getEcrInfo"))), serial);
    till.set(18, 1, 1, "0000000000000001");
    EXPECT_EQ(service().ask(request("getEcrInfo")), "");
    waitFor([] { return !service().messages().empty(); });
    EXPECT_EQ(jq(".data.error.code", service().messages().back()), "1026");
    till.set(18, 1, 1, serial);
}

TEST_F(BridgeThreads, LateAnswersStayInTheirBuffers) {
    join();
    subscribe();
    const int refused = service().announce("no request");
    EXPECT_EQ(refused, 1);
    const auto start = std::chrono::steady_clock::now();
    const int size = service().announce(request("getEcrInfo"));
    EXPECT_GT(std::chrono::steady_clock::now() - start, 2900ms);
    EXPECT_GT(size, 100);
    EXPECT_EQ(service().fetch(refused), "") << "too long for it";
    service().fetch(size);
    EXPECT_EQ(service().fetch(0), "") << "nobody has asked";
    EXPECT_THAT(service().ask(request("getEcrInfo")), StartsWith("{"));
}

TEST_F(BridgeThreads, ServiceThatRefusesIsAskedAgain) {
    service().refuse(true);
    membership.emplace(printer);
    std::this_thread::sleep_for(50ms);
    EXPECT_FALSE(service().isConnected());
    service().refuse(false);
    TFiscalPrinter another;
    const BridgeMembership member(another);
    waitFor([] { return service().isConnected(); });
}

TEST_F(BridgeThreads, ServiceIsFoundWheneverItStarts) {
    bridgePause = 50ms;
    service().refuse(true);
    membership.emplace(printer);
    std::this_thread::sleep_for(100ms);
    for (const char* start : {"later than the till", "anew"}) {
        SCOPED_TRACE(start);
        service().start();
        waitFor([] { return service().isConnected(); });
    }
}

}  // namespace
