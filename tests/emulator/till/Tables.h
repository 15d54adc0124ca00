// The settings tables: rows of fields that are numbers or texts, the values they hold, and who may
// write them. Table 2 holds the passwords of the operators 1 to 30.
#pragma once

#include <array>
#include <map>
#include <string>

#include "emulator/till/Command.h"

namespace emulator {

enum class Editing { Always, ShiftClosed, Never };

struct Field {
    int table, number;
    const char* name;
    bool isText;
    int size;                       // bytes
    std::uint64_t lowest, highest;  // of a number
    const char* value;              // at first, as text
    Editing editing;
};

struct Table {
    int number;
    const char* name;
    int rows, fields;
};

class Tables {
  public:
    static constexpr int operators = 30, administrator = 29;  // this one and the last
    static constexpr int cashiers = 2, texts = 4, payments = 5, taxes = 6, format = 17,
                         storage = 18;

    // Both refuse what does not exist.
    static const Table& table(int number);
    static Field field(int table, int number);

    Bytes read(int table, int row, int field) const;  // as the command carries it
    void write(int table, int row, int field, const Bytes& value);

    std::string text(int table, int row, int field) const;  // a number in decimal
    std::uint64_t number(int table, int row, int field) const;
    void set(int table, int row, int field, const std::string& value);  // whoever may write it

    void reset();  // all that can be written

    int operatorWith(std::uint64_t password) const;  // refuses a password that nobody has

  private:
    std::map<std::array<int, 3>, Bytes> values_;  // only what differs from the start
};

}  // namespace emulator
