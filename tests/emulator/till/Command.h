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
    OtherStorageState = 0x02,
    NoDocument = 0x08,
    NotAsRegistered = 0x19,
    NoData = 0x19,  // in the fiscal memory of older registers
    TooOftenFiscalized = 0x1A,
    BadDate = 0x22,
    Parameters = 0x33,
    ParametersHere = 0x36,  // right for other registers
    ShiftClosed = 0x3D,
    TooLittlePaid = 0x45,
    TooLittleCash = 0x46,
    TotalTooLarge = 0x48,
    OtherReceipt = 0x49,
    ReceiptOpen = 0x4A,
    TooMuchWithoutCash = 0x4D,
    ShiftTooLong = 0x4E,
    WrongPassword = 0x4F,
    StillPrinting = 0x50,
    ReceiptClosed = 0x55,
    NothingToRepeat = 0x56,
    AwaitingPaperCommand = 0x58,
    OtherOperator = 0x59,
    DiscountTooLarge = 0x5A,
    NoSuchTable = 0x5D,
    NegativeTotal = 0x5F,
    PriceTooLarge = 0x61,
    BadQuantity = 0x62,
    BadDepartment = 0x63,
    TooLittleInDepartment = 0x65,
    NoPaper = 0x6B,
    WrongMode = 0x73,
    ReadOnlyField = 0x7A,
    OtherDate = 0x7C,
    NotAuthorized = 0x7F,
    NegativeSurcharges = 0x8C,
    NegativeDiscounts = 0x8D,
    ZeroTotal = 0x8E,
    JournalState = 0xA3,
    NoJournalData = 0xA9,
    AwaitingDate = 0xC0,
    NothingForSheet = 0xC5,
    NoSheet = 0xC6,
    FieldLockedNow = 0xC7,
    UnknownWare = 0xD3,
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
    Question = 4,       // answered at any time, also while the register prints
    Prints = 8,
    OpenShift = 16,
    ClosedShift = 32,
    OpenReceipt = 64,  // of the same operator
    NoReceipt = 128,
    NoPassword = 256,
};

struct Command {
    int code;                 // FF 45 is FF45, and FE F4 is FEF4
    std::size_t least, most;  // bytes after the password
    unsigned rules;
    void (*run)(State&, Fields&, Bytes& answer);
};

inline constexpr std::size_t any = 0xFFFF;  // as many bytes as the frame carries

std::span<const Command> tableCommands();
std::span<const Command> statusCommands();
std::span<const Command> shiftCommands();
std::span<const Command> receiptCommands();
std::span<const Command> printCommands();
std::span<const Command> graphicsCommands();
std::span<const Command> registrationCommands();
std::span<const Command> archiveCommands();
std::span<const Command> fiscalCommands();
std::span<const Command> markingCommands();
// Of older registers
std::span<const Command> memoryCommands();
std::span<const Command> journalCommands();
std::span<const Command> sheetCommands();

}  // namespace emulator
