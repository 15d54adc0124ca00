// A shop whose 1C hands over whole documents, by standard 1.7 or 2.2.
#pragma once

#include "emulator/till/Till.h"
#include "onec/DeviceFixture.h"
#include "onec/Host1C.h"

// Drives the add-in as 1C does, against an emulated register on a local port. The constructor
// creates the object by its ProgID, hands over the settings and connects; after that run calls
// members by name, and count and last read what the till has made. The order of the members
// matters: the device must listen and have its port before the object is opened.
class DocumentShop : public testing::Test {
  protected:
    using Form = emulator::Form;

    explicit DocumentShop(const char* progID) : object(progID) {
        open(object, port);
        device.takeCommands();
    }

    static void open(Object1C& with, int tcpPort, const char* password = "30") {
        const std::pair<const char*, Variant> settings[] = {
            {"ConnectionType", Variant("6")},    {"Baudrate", Variant("115200")},
            {"Timeout", Variant("1000")},        {"IPAddress", Variant("127.0.0.1")},
            {"TCPPort", Variant(LONG{tcpPort})}, {"AdminPassword", Variant(password)},
        };
        for (const auto& [name, value] : settings)
            EXPECT_EQ(with.call("УстановитьПараметр", {Variant(name), value}), "True");
        EXPECT_EQ(with.call("Подключить", {Variant()}), "True") << with.lastError();
    }

    // "" or what 1C shows. What the member hands out stays in object.out.
    std::string run(const char* name, std::vector<Variant> arguments = {}, const char* id = "1") {
        arguments.insert(arguments.begin(), Variant(id));
        const std::string result = object.call(name, arguments);
        // lastError is itself a call on the object and overwrites out, so the member's own answers
        // are set aside and put back.
        const std::vector<std::string> out = object.out;
        const std::string text = result == "True" ? "" : object.lastError();
        object.out = out;
        return text;
    }
    std::size_t count(Form form) const {
        std::size_t found = 0;
        for (const auto& document : till.documents()) found += document.form == form;
        return found;
    }
    // The size serves as the last number only while documents count from 1 without gaps.
    std::string last() const { return std::to_string(till.documents().size()); }

    TestFolder folder;
    ImpatientHost host;
    emulator::Register device;
    emulator::Till till{device};
    const int port = device.listen();
    Object1C object;
};
