// The numbers that registers answer with and keep their settings under, by name. Those that only
// one place uses may stay there.
#pragma once

namespace talvex {

// Errors of a register, which are positive result codes. What GetErrorDescription says of them
// depends on the model.
namespace refusal {
inline constexpr int OtherStorageState = 0x02;  // it has begun another document, or none
inline constexpr int NoDocument = 0x08;         // of the fiscal storage, or nothing more of one
inline constexpr int StorageSilent = 0x2F;      // it may have made the document all the same
inline constexpr int Parameters = 0x33;
inline constexpr int UnknownCommand = 0x37;
inline constexpr int PaidTooLittle = 0x45;
inline constexpr int BufferFull = 0x4B;
inline constexpr int CashlessTooMuch = 0x4D;
inline constexpr int WrongPassword = 0x4F;
inline constexpr int StillPrinting = 0x50;  // the command before this one; nothing was done
inline constexpr int ReceiptClosed = 0x55;
inline constexpr int AwaitsContinuing = 0x58;  // of printing, on new paper; nothing was done
inline constexpr int OpenedByAnother = 0x59;
inline constexpr int NoSuchTable = 0x5D;
inline constexpr int NoPaper = 0x6B;
inline constexpr int MemoryLost = 0x74;
inline constexpr int PowerFailure = 0x75;
inline constexpr int ProgramReplaced = 0x78;
inline constexpr int StorageReplaced = 0x79;
inline constexpr int ReadOnlyField = 0x7A;
inline constexpr int MemoryRestored = 0x93;  // the reset has to be repeated
inline constexpr int JournalNotPrinted = 0xD0;

// It still prints, or its buffer is full: the command was not carried out.
constexpr bool isBusy(int code) {
    return code == StillPrinting || code == BufferFull || code == AwaitsContinuing;
}

// It refuses everything until it is reset and knows the date.
constexpr bool wantsReset(int code) {
    return code == MemoryLost || code == ProgramReplaced || code == StorageReplaced;
}
}  // namespace refusal

// ECRMode
namespace mode {
inline constexpr int DataOutput = 1;
inline constexpr int ShiftOpen = 2;
inline constexpr int ShiftTooLong = 3;
inline constexpr int ShiftClosed = 4;
inline constexpr int DateAwaited = 6;
inline constexpr int ReceiptOpen = 8;
inline constexpr int TestRun = 10;
inline constexpr int FullReport = 11;
inline constexpr int JournalReport = 12;
inline constexpr int SlipLoading = 14;
}  // namespace mode

// ECRAdvancedMode
namespace submode {
inline constexpr int Idle = 0;
inline constexpr int PaperMissing = 1;
inline constexpr int PaperRanOut = 2;
inline constexpr int PaperIsBack = 3;  // and the register awaits the command to go on
inline constexpr int PrintsReport = 4;
inline constexpr int Prints = 5;

constexpr bool lacksPaper(int submode) { return submode == PaperMissing || submode == PaperRanOut; }
}  // namespace submode

// Settings tables. Some models number Storage, Operator and Embedded otherwise: CorrectTableNumber.
namespace table {
inline constexpr int Passwords = 2;  // its values are secrets
inline constexpr int Texts = 4;
inline constexpr int Fonts = 8;
inline constexpr int Service = 10;
inline constexpr int Regional = 17;
inline constexpr int Storage = 18;
inline constexpr int Operator = 19;
inline constexpr int Keys = 23;
inline constexpr int Embedded = 24;  // for registers built into automatic devices
inline constexpr int Driver = 25;
}  // namespace table

}  // namespace talvex
