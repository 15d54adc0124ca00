// Everything that a till remembers, and what all its commands have in common.
#pragma once

#include <map>
#include <optional>
#include <set>

#include "emulator/till/Authorization.h"
#include "emulator/till/Clock.h"
#include "emulator/till/Counters.h"
#include "emulator/till/Graphics.h"
#include "emulator/till/Older.h"
#include "emulator/till/Storage.h"
#include "emulator/till/Tape.h"

namespace emulator {

struct Shift {
    bool open = false;
    int number = 0;  // the last one when none is open
    Clock openedAt{};
    int receipts = 0;
};

struct Marking {
    std::optional<Bytes> awaiting{};  // a checked code, until the host accepts or declines it
    std::set<Bytes> accepted{};
    std::map<std::uint32_t, Bytes> notifications{};  // of sold codes, by the receipt's number
    std::optional<std::size_t> reading{};            // from where in the first of them
};

inline constexpr int tagBlocks = 1;  // the type of loaded blocks that hold tags or a marking code

struct State {
    std::string version = "10";  // of the firmware, two letters
    int build = 550;
    std::string built = "01 02 17";  // on this day, in hexadecimal
    int operatorNumber = 0;          // who gave the command that is being carried out
    Clock clock = std::chrono::sys_days(std::chrono::year(2026) / 12 / 25) + std::chrono::hours(12);
    std::optional<std::chrono::sys_days> unconfirmedDate;

    int lostMemory = 0;  // what it says to everything until it is reset
    Authorization authorization;
    Tables tables;
    Counters counters;
    Tape tape;
    Graphics graphics;
    Storage storage;
    Older older;
    int unit = 1;  // kopecks that count as one in the sums of commands and answers
    bool keepsSending = false;
    Shift shift;
    std::optional<Receipt> receipt;
    bool tagsComeFirst = false;  // ahead of their item
    bool textDocument = false;
    Marking marking;
    std::map<int, Bytes> loaded;  // in blocks, by their type, for the command that needs them

    bool shiftTooLong() const;  // 24 hours
    int mode() const;           // as the status tells it
    std::int64_t sumIn(Fields& fields) const;
    void appendSum(Bytes& answer, std::int64_t kopecks, int width) const;

    Bytes& tagsOfItem();  // those that the host sends now
    void beginDocument(const std::string& title);
    int endDocument();  // gives its number
    void endDocument(const Signed& document);
};

}  // namespace emulator
