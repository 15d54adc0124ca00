// The firmware of an emulated register: what runs in it, and the two ways to replace that. Over a
// serial line its boot loader takes a file by XMODEM; over USB it waits on a bus of the test's own,
// where the real dfu-util writes into it (see Libusb.cpp).
//
//     emulator::Firmware firmware(device);
//     firmware.whenNew([&] { device.setSpeed(4800); });
#pragma once

#include <atomic>
#include <filesystem>
#include <functional>
#include <mutex>
#include <thread>

#include "emulator/Register.h"

namespace emulator {

class Firmware {
  public:
    explicit Firmware(Register& device);
    ~Firmware();

    Bytes image() const;                         // in its memory
    bool isWhole() const;                        // otherwise it doesn't start
    void whenNew(std::function<void()> change);  // before the new one answers for the first time

    // What the loader does when it has the whole file. A deaf one misses the end and keeps what was
    // there, a silent one takes the file and says nothing.
    enum class End { Told, Silent, Deaf };
    void atEnd(End end, int patience = 400) { end_ = end, patience_ = patience; }

    // Things that devices on the bus do, each as often as the number says: "refuses" an image with
    // that status, "vanishes" after the last block, "breaks" off after the first, "hangs" there.
    void usb(const std::string& habit, int number, const std::string& port = "1-2");
    void unplugUsb() { isPluggedIn_ = false; }
    void addScanner(const std::string& port);  // it waits for firmware as well
    Bytes written(const std::string& port) const;

  private:
    void load(Line& line);
    bool receive(Line& line);
    void start(Bytes image);
    void watchBus(const std::stop_token& stop);

    Register& device_;
    const std::filesystem::path bus_;
    mutable std::mutex mutex_;
    Bytes image_ = {0x0D};
    bool isWhole_ = true;
    std::atomic<bool> isPluggedIn_ = true;
    std::atomic<End> end_ = End::Told;
    std::atomic<int> patience_ = 400;  // ms between two blocks
    std::function<void()> change_;
    std::jthread watcher_;
};

}  // namespace emulator
