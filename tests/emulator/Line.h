// One host's connection to the emulated register, as bytes with time-outs.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace emulator {

using Bytes = std::vector<std::uint8_t>;

// "02 05 13" or "020513" as bytes, and back with blanks.
Bytes fromHex(const std::string& text);
std::string toHex(const Bytes& bytes);
std::string times(int count, const std::string& text);
inline std::string zeros(int count) { return times(count, " 00"); }

// A socket that listens on 127.0.0.1, at a free port when none is given.
int listenLocally(int& port);

// What happens to a single byte on its way.
enum class Slip { None, Missing, Doubled, Changed, Delayed, HangUp };

class Line {
  public:
    // Owns the descriptor. `note` learns of every piece: who said it, 'H' or 'R', and what. `slip`
    // is asked about every byte.
    Line(int descriptor, std::function<void(char, const Bytes&)> note,
         std::function<Slip(char)> slip)
        : descriptor_(descriptor), note_(std::move(note)), slip_(std::move(slip)) {}
    ~Line() { hangUp(); }
    Line(const Line&) = delete;
    Line& operator=(const Line&) = delete;

    static constexpr int nothing = -1;    // no byte in time
    static constexpr int gone = -2;       // the connection has ended
    static constexpr int slipTime = 300;  // ms that a delayed byte is late

    int read(int milliseconds);
    void write(const Bytes& bytes);
    void heard(const Bytes& bytes) { note_('H', bytes); }
    void cut() { cut_ = true; }  // from any thread; the reader finds the host gone
    void hangUp();               // by the reader: the host finds the register gone

  private:
    void transmit(const Bytes& bytes);

    int descriptor_;
    std::function<void(char, const Bytes&)> note_;
    std::function<Slip(char)> slip_;
    int repeated_ = nothing;  // a doubled byte that is still to be read
    std::atomic<bool> cut_ = false;
};

}  // namespace emulator
