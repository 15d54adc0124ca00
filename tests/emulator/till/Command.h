// One command as the till meets it: what may be refused, the fields that it carries, and the rules
// that hold for each code. All numbers on the wire are little-endian.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "emulator/Line.h"

namespace emulator {

// Thrown before anything has changed; the register's error byte.
enum class Refusal : std::uint8_t {
    Parameters = 0x33,
    WrongPassword = 0x4F,
    NoSuchTable = 0x5D,
    ReadOnlyField = 0x7A,
};

// What a command carries after its code and password, taken from front to back.
class Fields {
  public:
    explicit Fields(Bytes bytes) : bytes_(std::move(bytes)) {}

    std::size_t left() const { return bytes_.size() - taken_; }
    Bytes take(std::size_t count);  // a command that ends too early is refused
    std::uint64_t number(int width);
    std::string text(std::size_t width);

  private:
    Bytes bytes_;
    std::size_t taken_ = 0;
};

std::uint64_t numberIn(const Bytes& bytes);
void append(Bytes& bytes, std::uint64_t number, int width);
void append(Bytes& bytes, const Bytes& more);

struct State;

enum Rule : unsigned {
    Anybody = 0,
    Administrator = 1,  // operators 29 and 30
    NoOperator = 2,     // the answer does not begin with the operator's number
};

struct Command {
    int code;                 // FF 45 is FF45
    std::size_t least, most;  // bytes after the password
    unsigned rules;
    void (*run)(State&, Fields&, Bytes& answer);
};

inline constexpr std::size_t any = 250;  // as many bytes as a frame carries

std::span<const Command> tableCommands();

}  // namespace emulator
