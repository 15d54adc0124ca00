// The remote driver against a server that the test plays.

#include <gmock/gmock.h>

#include "TestFolder.h"
#include "foundation/DriverError.h"
#include "foundation/Log.h"
#include "link/RemoteDriver.h"

using namespace talvex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// Holds what the played server is to reply and what it was asked, while the driver under test
// talks to it through a Connection. The connector makes a new Connection whenever the driver
// connects, but they share this one object, so calls and settings outlast a connection. A test
// sets result codes and texts here, works the driver, and compares the list of calls with their
// arguments. SendData and the properties RawAnswer and RawTxData carry the bytes as hexadecimal
// text.
struct Server {
    std::vector<std::string> calls;                            // "OpenPort 1 6 100"
    std::map<std::string, std::int32_t, std::less<>> results;  // 0 for those not named
    std::string answer, received, sent;
    bool connected = true;
};

class Connection : public IRemoteServer {
  public:
    explicit Connection(Server& server) : server_(server) {}
    bool Connected() override { return server_.connected; }
    // The call is noted before the result goes in, so the list shows the third argument of
    // SendData as the driver passed it. For SendData the code returns through that argument and
    // the text as the value; other methods return the code itself.
    RemoteValue Call(std::string_view method, std::vector<RemoteValue>& arguments) override {
        note(method, arguments);
        const auto found = server_.results.find(method);
        const std::int32_t result = found == server_.results.end() ? 0 : found->second;
        if (method != "SendData") return result;
        arguments.at(2) = result;
        return server_.answer;
    }
    // A property without a case of its own yields its name, which is why the server's version
    // reads "FileVersion" below.
    RemoteValue Get(std::string_view property) override {
        if (property == "RawAnswer") return server_.received;
        if (property == "RawTxData") return server_.sent;
        if (property == "ResultDescription") return std::string("Порт занят");
        return std::string(property);
    }
    void Set(std::string_view property, const RemoteValue& value) override {
        note(property, {value});
    }

  private:
    void note(std::string_view name, const std::vector<RemoteValue>& values) {
        std::string text(name);
        for (const RemoteValue& value : values) {
            // A value that is no 32-bit number has to be a string, otherwise std::get throws.
            const auto* number = std::get_if<std::int32_t>(&value);
            text += " " + (number ? std::to_string(*number) : std::get<std::string>(value));
        }
        server_.calls.push_back(text);
    }

    Server& server_;
};

class RemoteDriver : public testing::Test {
  protected:
    // The driver is already built when this body runs, so these values reach it only because it
    // reads params when it needs them.
    RemoteDriver() {
        params.UseIPAddress = true;
        params.IPAddress = "192.168.0.5";
        params.TCPPort = 211;
        params.ComNumber = 1;
        params.BaudRate = 6;
        params.Timeout = 100;
    }

    // The server's calls since the last time, without the one that connects.
    std::vector<std::string> calls() {
        // The exchange leaves an empty list behind, so a later check sees just the calls made
        // since.
        auto made = std::exchange(server.calls, {});
        std::erase_if(made, [](const auto& call) { return call.starts_with("Connect "); });
        return made;
    }

    // Gives 0 when nothing was thrown. The text compared here is the server's ResultDescription,
    // so this also checks that the driver passes it on.
    int failureOf(const std::function<void()>& action) {
        try {
            action();
        } catch (const EDriverError& error) {
            EXPECT_STREQ(error.what(), "Порт занят");
            return error.ErrorCode();
        }
        return 0;
    }

    Server server;
    std::string reached;
    TConnectionParams params;
    // Has to stand before the driver, which is built from it, and after the server and the address
    // that it uses.
    const RemoteConnector connector = [this](const std::string& host, int port) {
        reached = host + ":" + std::to_string(port);
        return std::make_unique<Connection>(server);
    };
    TTCPDriver driver{params, connector};
};

TEST_F(RemoteDriver, CarriesACommandAsHexadecimalText) {
    // Five digits make two bytes, 01 and 00; the odd last digit is dropped.
    server.answer = "01002";
    server.received = "0201";
    server.sent = "02FF";
    TCommandRec command;
    command.Command = {0x01, 0xAB, 0x7F};
    command.Timeout = 5000;
    driver.OpenPort();
    EXPECT_EQ(reached, "192.168.0.5:211");
    driver.Send(command);
    // SendData gets the command's own 5000 ms, while the 100 from the settings goes to OpenPort.
    EXPECT_THAT(calls(),
                ElementsAre("ProtocolType 0", "OpenPort 1 6 100", "SendData 5000 01ab7f 0"));
    EXPECT_EQ(command.Answer, (Bytes{0x01, 0x00}));
    EXPECT_EQ(command.RxData, (Bytes{0x02, 0x01}));
    EXPECT_EQ(command.TxData, (Bytes{0x02, 0xFF}));

    // A failed command still hands over the bytes received, here the single 15.
    server.results["SendData"] = -1;
    server.received = "15";
    EXPECT_EQ(failureOf([&] { driver.Send(command); }), -1);
    EXPECT_EQ(command.RxData, (Bytes{0x15}));
    server.answer = "0g";
    EXPECT_THROW(driver.Send(command), std::runtime_error);
}

TEST_F(RemoteDriver, ReservesThePort) {
    driver.LockPort();
    EXPECT_TRUE(driver.GetPortLocked());
    driver.UnlockPort();
    EXPECT_FALSE(driver.GetPortLocked());
    // A refused reservation must not count as one, and the list below shows no UnlockPort after
    // it.
    server.results["LockPort"] = -18;
    EXPECT_EQ(failureOf([&] { driver.LockPort(); }), -18);
    EXPECT_FALSE(driver.GetPortLocked());
    driver.AdminUnlockPort(7);
    driver.AdminUnlockPorts();
    driver.OpenCheck(1, 30);
    driver.CloseCheck(1);
    EXPECT_THAT(calls(), ElementsAre("LockPort 1", "UnlockPort", "LockPort 1", "AdminUnlockPort 7",
                                     "AdminUnlockPorts", "OpenCheck 1 30", "CloseCheck 1"));
}

TEST_F(RemoteDriver, ConnectsWhenItHasToAndNoticesADrop) {
    EXPECT_EQ(driver.ServerVersion(), "недоступна");
    driver.ClosePort();
    // Neither asking for the version nor closing the port makes a connection, so the connector has
    // not been called yet.
    EXPECT_EQ(reached, "");
    driver.OpenPort();
    EXPECT_TRUE(driver.GetPortOpened());
    EXPECT_EQ(driver.ServerVersion(), "FileVersion");
    server.connected = false;
    EXPECT_FALSE(driver.GetPortOpened());

    server.connected = true;
    // The connection itself comes about here and the server's Connect then returns 5, so the
    // driver has to give up a connection that it already holds.
    server.results["Connect"] = 5;
    driver.Disconnect();
    EXPECT_EQ(failureOf([&] { driver.Connect(); }), 5);
    EXPECT_EQ(driver.ServerVersion(), "недоступна") << "a server that refused is not connected";
}

TEST_F(RemoteDriver, NamesItsPort) {
    // The speed is the setting 6 written out as 115200.
    EXPECT_EQ(driver.GetPortName(), "TCP:192.168.0.5:211 COM1:115200");
    params.ComputerName = "till-2";
    EXPECT_EQ(TDCOMDriver(params, connector).GetPortName(), "DCOM:till-2 COM1:115200");
}

TEST_F(RemoteDriver, KeepsPasswordsOutOfTheLog) {
    const TestFolder folder;
    const Path file = folder.path() / "log";
    Logger().SetFileName(file);
    Logger().SetEnabled(true);
    TCommandRec command;
    command.Command = {0x13, 0x4E, 0x61, 0xBC, 0x00};
    driver.Send(command);
    command.Command = {0xFE, 0xE9, 0x4E, 0x61, 0xBC};
    driver.Send(command);
    Logger().SetEnabled(false);
    const std::string log(charactersOf(readFile(file)));
    // Two asterisks stand for each of the four bytes after 13. After FE E9 nothing is shown, not
    // even how much was left out.
    EXPECT_THAT(log, HasSubstr("-> (13********)"));
    EXPECT_THAT(log, HasSubstr("-> (fee9)"));
    // Looked for in both spellings, as the driver's text for the server and as spaced capitals.
    EXPECT_THAT(log, Not(HasSubstr("4e61")));
    EXPECT_THAT(log, Not(HasSubstr("4E 61")));
}

TEST_F(RemoteDriver, SaysThatRealServersAreOutOfReach) {
    TTCPDriver real(params);
    try {
        real.OpenPort();
        // Reached only if opening did not throw, which the checks in the handler could not notice.
        ADD_FAILURE();
    } catch (const EDriverError& error) {
        EXPECT_EQ(error.ErrorCode(), -16);
        EXPECT_THAT(error.what(), HasSubstr("Ошибка подключения"));
    }
    EXPECT_FALSE(real.GetPortOpened());
}

}  // namespace
