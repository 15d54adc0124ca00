#include "maintenance/firmware/FWUpdateDFU.h"

#include <algorithm>
#include <iterator>

#include "commands/firmware/Firmware.h"
#include "foundation/StorageRoot.h"
#include "maintenance/firmware/DFUUtil.h"
#include "platform/MachineLock.h"

namespace talvex {

// That the program is there and starts.
void TFWUpdateDFU::prepare() { FindDFUDevices(); }

bool TFWUpdateDFU::write(const TFirmwareFile& file) try {
    // Two registers that wait for firmware at the same time could not be told apart.
    MachineLock bus(locksFolder(), "FirmwareUpdate");
    const auto deadline = std::chrono::steady_clock::now() + order_.Pauses.OtherUpdate;
    while (!bus.tryLock()) {
        // Any account can take the lock, and the till answers nobody meanwhile.
        if (std::chrono::steady_clock::now() > deadline)
            throw std::runtime_error("Другая программа не заканчивает обновление прошивки");
        Delay(Time(100));
    }
    const std::set<std::string> others = FindDFUDevices();

    release();
    order_.ShowStatus("Форматирование SD карты");
    driver_.Send(driver_.Cmd(0xFE04).Number(0, 4));
    // That takes long enough for another program to begin a receipt.
    if (!IsError123()) RequireQuiet(driver_, paysCashIn());
    order_.ShowStatus("Обновление прошивки: Переход в режим DFU");
    // A register that doesn't answer may have switched all the same. Then it is on the bus.
    if (const int code = firmware::SetDFUMode(driver_); code > 0) driver_.Check(code);
    driver_.Disconnect();
    logger_.Debug("Delay before dfu: {}", driver_.FWUpdDelayBeforeWrite);
    Delay(Time(driver_.FWUpdDelayBeforeWrite));

    order_.ShowStatus("Обновление прошивки: Запись прошивки");
    DFU(file.Copy(), others);
    return true;
} catch (const std::exception&) {
    if (isReleased()) settleTables();
    throw;
}

// Until the time is over, for a register that is late on the bus. Once writing has begun there is
// no old firmware to go back to, so it gets as many attempts as may help, each with time of its
// own.
void TFWUpdateDFU::DFU(const Path& file, const std::set<std::string>& others) {
    using Clock = std::chrono::steady_clock;
    constexpr int mostBegun = 3;
    const Time timeout(driver_.FWUpdWriteTimeout);
    logger_.Debug("DFU Timeout = {}", timeout.count());
    auto deadline = Clock::now() + timeout;
    for (int begun = 0;;) try {
            return DFUUtil(file, portOfRegister(others), order_.Pauses.SilentDFUUtil);
        } catch (const EDFUException& error) {
            if (error.HasBegun) ++begun, deadline = Clock::now() + timeout;
            if (begun == mostBegun || Clock::now() > deadline) throw;
            Delay(Time(100));
            logger_.Error("DFU error. {}. Try DFU again", error.what());
        }
}

// Other devices may wait for firmware too: scanners, a second register. This one came last.
std::string TFWUpdateDFU::portOfRegister(const std::set<std::string>& others) {
    constexpr int inputOutputError = 74;  // as dfu-util would have it
    const std::set<std::string> all = FindDFUDevices();
    std::vector<std::string> added;
    std::set_difference(all.begin(), all.end(), others.begin(), others.end(),
                        std::back_inserter(added));
    if (added.empty())
        throw EDFUException(inputOutputError, "No DFU capable USB device available", false);
    if (added.size() > 1) throw std::runtime_error("Найдено несколько устройств в режиме DFU");
    return added.front();
}

}  // namespace talvex
