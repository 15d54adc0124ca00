// A device of 1C beside its emulated register: what the operations of the standards are tried on.
#pragma once

#include "automation/Host.h"
#include "emulator/till/Till.h"
#include "foundation/DriverError.h"
#include "onec/device/Device1C.h"
#include "onec/device/FiscalDocument.h"

using namespace talvex;

struct ImpatientHost {
    ImpatientHost() {
        EXPECT_EQ(callLibrary("DllRegisterServer"), S_OK);
        using std::chrono::milliseconds;
        deviceWaits = {milliseconds(300), milliseconds(20), milliseconds(300), milliseconds(20),
                       milliseconds(300)};
    }
    ~ImpatientHost() { deviceWaits = {}; }
};

class Device1C : public testing::Test {
  protected:
    Device1C() {
        object.Params.ConnectionType = 6;
        object.Params.Baudrate = 115200;
        object.Params.Timeout = 2000;
        object.Params.IPAddress = "127.0.0.1";
        object.Params.TCPPort = device.listen();
        object.Params.AdminPassword = 30;
    }

    template <class Work>
    std::string failure(Work work) {
        try {
            work();
            return "";
        } catch (const EDriverError& error) {
            return std::to_string(error.ErrorCode()) + " " + error.what();
        } catch (const std::exception& error) {
            return error.what();
        }
    }

    // As the drivers of the standards run an operation.
    template <class Work>
    void call(Work work) {
        object.ApplyDeviceParams();
        work();
        FiscalDocument::ForgetTold(object);
    }

    // As after a restart that nobody has noticed, behind the next answer that says this.
    void loseReceiptBehind(const std::string& answer) {
        device.onPiece([this, answer, isLost = false](const std::string& piece) mutable {
            if (isLost || !piece.starts_with("R") || piece.find(answer) == piece.npos) return;
            till.loseReceipt();
            isLost = true;
        });
    }

    TestFolder folder;
    ImpatientHost host;
    emulator::Register device;
    emulator::Till till{device};
    TMainObject driver;
    TDevice1C object{driver, 1};
};
