// A host that opens the driver's windows in this process: everything is as in production, only
// that no program is started for them.
#pragma once

#include <thread>

#include "automation/Host.h"
#include "automation/ObjectCalls.h"
#include "automation/VXTalvex.h"
#include "dialogs/Application.h"
#include "dialogs/Person.h"
#include "foundation/StorageRoot.h"

class WindowHost : public Host, private talvex::IDriverWindows {
  protected:
    WindowHost() {
        talvex::driverWindows = this;
        talvex::SetStorageType(1);  // an earlier test may have chosen the machine's settings
        // Of the test program's own copy of the driver, which these windows belong to.
        talvex::createObject<talvex::TVXTalvex>(talvex::IID_ITalvex49, driver.receiveVoid());
    }
    ~WindowHost() override {
        if (host_.joinable()) {
            // A test that failed half-way leaves its windows open.
            person.leaves();
            host_.join();
        }
        talvex::driverWindows = nullptr;
    }

    // The host's call, which lasts as long as the window.
    template <class Interface>
    void open(talvex::HRESULT (Interface::*member)(talvex::LONG*)) {
        host_ = std::thread([this, member] { (driver.get()->*member)(&result_); });
    }
    // Also one that only opens from others.
    void open(std::string_view window) {
        host_ = std::thread([this, window] { show(window, *driver.get(), callLock_); });
    }
    talvex::LONG closed() {
        host_.join();
        return result_;
    }

    template <class Value>
    Value property(std::string_view name) {
        return talvex::perform({talvex::Get(name)}, *driver.get()).value<Value>(0);
    }
    void run(const talvex::ObjectCalls& calls) {
        const auto answer = talvex::perform(calls, *driver.get());
        EXPECT_EQ(answer.code, 0) << answer.text;
        EXPECT_EQ(answer.refusal, "");
    }
    template <class Value>
    void set(std::string_view name, const Value& value) {
        run({talvex::Set(name, value)});
    }

    Person person;

  private:
    void Show(talvex::DriverWindow window, talvex::ITalvex49& object,
              talvex::FairLock& callLock) override {
        show(nameOf(window), object, callLock);
    }
    static void show(std::string_view window, talvex::ITalvex49& object,
                     talvex::FairLock& callLock) {
        auto [ours, theirs] = talvex::MessageSocket::pair();
        auto line = std::make_shared<talvex::MessageSocket>(std::move(theirs));
        QMetaObject::invokeMethod(
            qApp, [line, window] { talvex::runWindow(window, std::move(*line)); },
            Qt::QueuedConnection);
        bool begun = false;
        if (!serveObject(ours, object, callLock, begun)) throw std::runtime_error("window lost");
    }

    std::thread host_;
    talvex::FairLock callLock_;  // for windows that the object itself did not open
    talvex::LONG result_ = 0;
};
