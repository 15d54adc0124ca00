// A shop whose 1C drives its register by standard 1.0, which has a value array of settings.
#pragma once

#include <fmt/format.h>

#include <fstream>

#include "emulator/till/Till.h"
#include "onec/Host1C.h"

class Shop : public testing::Test {
  protected:
    // Registers the library first, so that objects can be made by name. Index 16 chooses the
    // connection, 6 being a TCP socket, and 19 its port; a derived fixture may change elements
    // until it calls open().
    Shop() {
        EXPECT_EQ(callLibrary("DllRegisterServer"), talvex::S_OK);
        for (const int index : {0, 6, 7, 8, 9})
            array.elements[index] = talvex::Variant(talvex::LONG{1});
        array.elements[1] = talvex::Variant(talvex::LONG{115200});
        array.elements[2] = talvex::Variant("1");
        array.elements[3] = talvex::Variant("30");
        array.elements[4] = talvex::Variant(talvex::LONG{2000});
        array.elements[10] = array.elements[11] = talvex::Variant(false);
        array.elements[12] = talvex::Variant("КАРТА");
        array.elements[13] = talvex::Variant("БОНУС");
        array.elements[16] = talvex::Variant(talvex::LONG{6});
        array.elements[18] = talvex::Variant("127.0.0.1");
        array.elements[19] = talvex::Variant(talvex::LONG{port});
    }

    // Points at the member array instead of copying it, so a later open() sees changed elements.
    // The value must not outlive the fixture.
    talvex::Variant settings() {
        talvex::Variant value;
        value.vt = talvex::VT_DISPATCH, value.pdispVal = &array;
        return value;
    }
    // Returns the id or the error text, so a failed comparison shows the reason.
    std::string open(Object1C& object) {
        const std::string done = object.call("Подключить", {settings(), talvex::Variant()});
        return done == "True" ? object.out[0] : object.lastError();
    }

    // Ends of TCP connections to the register, as the system counts them.
    int connections() {
        // Port 8080 would be looked for as ":1F90 ", and " 01 " is the state of an established
        // connection. Both ends are on this machine, so one connection counts as 2.
        const std::string end = fmt::format(":{:04X} ", port);
        std::ifstream table("/proc/net/tcp");
        int count = 0;
        for (std::string line; std::getline(table, line);)
            count += line.find(end) != std::string::npos && line.find(" 01 ") != std::string::npos;
        return count;
    }

    // The order matters: till and port are built from device, which must come first.
    TestFolder folder;
    emulator::Register device;
    emulator::Till till{device};
    const int port = device.listen();
    ValuesArray array;
};
