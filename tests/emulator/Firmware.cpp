#include "emulator/Firmware.h"

#include <stdlib.h>

#include <fstream>
#include <iterator>

namespace emulator {

namespace fs = std::filesystem;

namespace {

constexpr const char* registerPort = "1-2";
constexpr int gap = 200;  // ms; a short block tells its end only by silence
constexpr int SOH = 0x01, EOT = 0x04, ENQ = 0x05, ACK = 0x06, NAK = 0x15;

fs::path makeBus() {
    std::string name = (fs::temp_directory_path() / "talvex-usb-XXXXXX").string();
    return mkdtemp(name.data());
}

unsigned crc(const std::uint8_t* data, std::size_t size) {
    unsigned crc = 0;
    for (std::size_t i = 0; i < size * 8; ++i) {
        const unsigned bit = data[i / 8] >> (7 - i % 8) & 1;
        crc = (crc << 1 | bit) ^ (crc & 0x8000 ? 0x11021 : 0);
    }
    for (int i = 0; i < 16; ++i) crc = crc << 1 ^ (crc & 0x8000 ? 0x11021 : 0);
    return crc;
}

// What is left of a spoilt block must not pass for the next one, nor for the end of the file. Hosts
// that ask again and again must be heard between two questions.
void letPass(Line& line) {
    while (line.read(gap / 2) >= 0) {
    }
}

}  // namespace

Firmware::Firmware(Register& device) : device_(device), bus_(makeBus()) {
    setenv("TALVEX_TEST_USB", bus_.c_str(), 1);
    fs::create_directory(bus_ / registerPort);
    device_.restartInto([this](Line& line) { load(line); });
    watcher_ = std::jthread([this](const std::stop_token& stop) { watchBus(stop); });
}

Firmware::~Firmware() {
    watcher_ = {};
    device_.restartInto(nullptr);
    device_.disconnectAll();  // a loader may still be waiting there
    fs::remove_all(bus_);
}

Bytes Firmware::image() const {
    const std::lock_guard guard(mutex_);
    return image_;
}

bool Firmware::isWhole() const {
    const std::lock_guard guard(mutex_);
    return isWhole_;
}

void Firmware::whenNew(std::function<void()> change) {
    const std::lock_guard guard(mutex_);
    change_ = std::move(change);
}

void Firmware::start(Bytes image) {
    std::unique_lock guard(mutex_);
    image_ = std::move(image);
    isWhole_ = true;
    const auto change = change_;
    guard.unlock();
    if (change) change();
}

// Asks for a file. A host that wants the register itself instead gets it, if it can still start.
void Firmware::load(Line& line) {
    for (;;) {
        line.write({'C'});
        const int first = line.read(50);
        if (first == Line::gone) return device_.stayInLoader(!isWhole());
        if (first == ENQ && isWhole()) return;
        if (first == SOH && receive(line)) return;
        if (first >= 0) letPass(line);
    }
}

// True when all has arrived. Called behind the first byte of the first block.
bool Firmware::receive(Line& line) {
    constexpr std::size_t longest = 3 + 128 + 2;
    if (end_ != End::Deaf) {
        const std::lock_guard guard(mutex_);
        isWhole_ = false;  // the old one is erased
    }
    Bytes file;
    std::uint8_t expected = 1;
    for (int first = SOH; first != Line::gone; first = line.read(patience_)) {
        if (first == EOT) {
            line.heard({EOT});
            if (end_ == End::Deaf) continue;
            if (end_ == End::Told) line.write({ACK});
            start(std::move(file));
            return true;
        }
        if (first != SOH) return false;
        Bytes block = {SOH};
        while (block.size() < longest) {
            const int byte = line.read(gap);
            if (byte < 0) break;
            block.push_back(static_cast<std::uint8_t>(byte));
        }
        line.heard(block);
        const std::size_t size = block.size() < 6 ? 0 : block.size() - 5;
        const bool isGood =
            size > 0 && block[1] + block[2] == 0xFF &&
            crc(&block[3], size) == static_cast<unsigned>(block[3 + size] << 8 | block[4 + size]);
        const bool isRepeated = isGood && block[1] == static_cast<std::uint8_t>(expected - 1);
        if (!isGood || (block[1] != expected && !isRepeated)) {
            letPass(line);
            line.write({NAK});
            continue;
        }
        if (!isRepeated) {
            file.insert(file.end(), block.begin() + 3, block.end() - 2);
            ++expected;
        }
        line.write({ACK});
    }
    return false;
}

void Firmware::usb(const std::string& habit, int number, const std::string& port) {
    std::ofstream(bus_ / port / habit) << number;
}

void Firmware::addScanner(const std::string& port) {
    fs::create_directory(bus_ / port);
    std::ofstream(bus_ / port / "waits");
}

Bytes Firmware::written(const std::string& port) const {
    std::ifstream memory(bus_ / port / "memory", std::ios::binary);
    return {std::istreambuf_iterator<char>(memory), {}};
}

// The register goes from its protocol to the bus, and back when it has been written.
void Firmware::watchBus(const std::stop_token& stop) {
    const fs::path port = bus_ / registerPort;
    for (int switched = 0; !stop.stop_requested();) {
        if (device_.executed("FE ED") > switched) {
            ++switched;
            device_.fallSilent(true);
            if (isPluggedIn_) std::ofstream(port / "waits");
        }
        if (!written(registerPort).empty() && !fs::exists(port / "restarted")) {
            const std::lock_guard guard(mutex_);
            isWhole_ = false;
        }
        if (fs::remove(port / "restarted")) {
            start(written(registerPort));
            fs::remove(port / "memory");
            device_.fallSilent(false);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
}

}  // namespace emulator
