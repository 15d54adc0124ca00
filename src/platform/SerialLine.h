// The serial ports of this computer: which there are, what stands behind a name like COM3, and how
// a line is set. Failures are std::system_error.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/Descriptor.h"

namespace talvex {

// COMn is a name that the port map turns into a device: an entry "COMn" of the key SerialPorts in
// the settings store, else ttyS0… for COM1…, ttyUSB0… for COM33…, ttyACM0… for COM65….
std::string serialDevice(int comNumber);
std::string serialDevice(std::string_view portName);  // "COM3" or "\\.\COM3", else nothing

struct SerialPort {
    int comNumber = 0;
    std::string device;
    std::string description;
    int usbVendor = 0;  // 0 when it is no USB device
    int usbProduct = 0;
};

// Those that are there and have a name, by number.
std::vector<SerialPort> serialPorts();

enum class Parity { None, Odd, Even, Mark, Space };
enum class StopBits { One, OneAndHalf, Two };

struct SerialSettings {
    int baudRate = 9600;
    int dataBits = 8;
    Parity parity = Parity::None;
    StopBits stopBits = StopBits::One;
    bool dtr = false;  // a device may take a raised line for a start signal
};

// Opens the device for this program alone; EBUSY when another has it.
Descriptor openSerial(const std::string& device);

// As long as this lives, its thread is the only one that can open the device it has opened last,
// also after closing it. A device that is unplugged is let go of when it is opened again.
class SerialHold {
  public:
    SerialHold();
    ~SerialHold();
    SerialHold(const SerialHold&) = delete;
    SerialHold& operator=(const SerialHold&) = delete;

    void release() { line_.reset(); }  // until the next one is opened

  private:
    friend Descriptor openSerial(const std::string& device);
    void take(const std::string& device);

    std::string device_;
    Descriptor line_;
};

// From now on the line carries raw bytes under these settings, without flow control.
void applySettings(int line, const SerialSettings& settings);

enum class SerialWire { DTR, RTS, CTS, DSR, Ring, Carrier };

// A pseudo-terminal has no wires: setting one does nothing, and none is on.
void setWire(int line, SerialWire wire, bool on);
bool wireIsOn(int line, SerialWire wire);

void setBreak(int line, bool on);
int unsentBytes(int line);
void discardOutput(int line);
void waitUntilSent(int line);

}  // namespace talvex
