// What registers without a fiscal storage have instead, and what some of them have besides: a
// fiscal memory, an electronic journal, a printer for single sheets, a list of wares.
#pragma once

#include <array>
#include <map>
#include <string>
#include <vector>

#include "emulator/till/Clock.h"
#include "emulator/till/Tape.h"

namespace emulator {

enum class Model {
    Storage,  // a newer register, which has none of these
    Plain,
    Varnok,  // sells wares by their codes
    SKNO,    // has another device in the journal's place
};

struct Ware {
    std::uint64_t price;
    int department;
    Bytes taxes;
    std::string name;
};

struct Fiscalization {
    std::uint64_t inspectorPassword, number, taxpayer;
    int shift;  // the last one before it
    Clock time;
};

struct ShiftRecord {
    int number;
    Clock time;
    std::array<std::int64_t, 4> totals;  // of each kind of receipt
};

struct Journal {
    bool active = false, closed = false;
    std::vector<std::string> unread;  // of the report that was made ready, the last line first
    Bytes permit = {0x12, 0x34, 0x56};
    int customer = 0;
};

struct SheetPrinter {
    bool present = false, moving = false;
    std::map<int, std::string> lines;
    Tape tape;
};

struct Older {
    Model model = Model::Storage;
    std::map<int, Ware> wares;
    std::vector<Fiscalization> fiscalizations;
    std::vector<ShiftRecord> shifts;
    Journal journal;
    SheetPrinter sheet;
};

}  // namespace emulator
