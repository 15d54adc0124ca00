// A video system that the receipt export reports to, over TCP or UDP on 127.0.0.1. It refuses
// connections until it is opened, and reads only when the test asks for what has arrived.
//
// It shares no code with the driver: letters and checksums are its own.
#pragma once

#include <string>
#include <vector>

namespace emulator {

class Receiver {
  public:
    enum class Kind { Tcp, Udp };
    explicit Receiver(Kind kind = Kind::Tcp);
    ~Receiver();
    Receiver(const Receiver&) = delete;
    Receiver& operator=(const Receiver&) = delete;

    std::string port() const;  // as text
    void open();
    void hangUp();  // on the host that is connected

    // As they came, each up to `end`, which is left out. Fewer when they do not come in time.
    std::vector<std::string> take(std::size_t count, const std::string& end = "\r\n");
    // Frames of CashControl as UTF-8. One with a wrong checksum is marked so.
    std::vector<std::string> frames(std::size_t count);
    std::string lines(std::size_t count);  // of PosControl, as UTF-8
    bool isQuiet();                        // nothing more arrives

  private:
    bool read(int milliseconds);

    const Kind kind_;
    int socket_, connection_ = -1;
    std::string data_;
};

}  // namespace emulator
