// The till behind an emulated register: with one, the register keeps settings, shifts, receipts and
// money as a real one would. Entries that a test gives to Register::answer still go first.
//
//     emulator::Register device;
//     emulator::Till till(device);
//
// A receipt that is closed while its answer never arrives is misbehave("85", Fault::Cut); one that
// the register never hears of is misbehave("85", Fault::Deaf).
//
// All functions may be called while hosts are connected.
#pragma once

#include <limits>
#include <mutex>

#include "emulator/Register.h"
#include "emulator/till/State.h"

namespace emulator {

struct Document {
    Form form;
    std::uint32_t number, sign;
    bool sent;
    Tag content;
};

class Till {
  public:
    explicit Till(Register& device, Model model = Model::Storage);
    ~Till();
    Till(const Till&) = delete;
    Till& operator=(const Till&) = delete;

    // A field of the settings tables; numbers are in decimal. Writing asks nobody's leave.
    std::string setting(int table, int row, int field) const;
    void set(int table, int row, int field, const std::string& value);

    // Everything but the reset (16) is refused with this code; the reset empties the tables.
    void loseMemory(int code);
    void loseReceipt();  // the open one is gone, as after some restarts

    // Money registers in kopecks, and operation registers.
    std::int64_t money(int number) const;
    void setMoney(int number, std::int64_t sum);
    int operations(int number) const;
    void setOperations(int number, int value);  // as if the till were older

    // Everything that the fiscal storage has signed, read back from the bytes in its archive. The
    // ledger is the same as text.
    std::vector<Document> documents() const;
    std::string ledger() const;
    void sendDocuments();  // the operator has all of them
    void keepSending();    // and gets new ones while the host asks how many are left
    Bytes messageForOperator() const;
    // How documents and messages come out: so many bytes at a time.
    void putOutPieces(std::size_t size, bool endsByEmptyPiece = false);
    void stayBusyToTheEnd();     // of a document, until the host has heard that there is no more
    void takeTagsFirst();        // ahead of their item, as some models do
    void refuseTag(int number);  // as a register of an older format would
    // From now on documents want a proof of this key, in hexadecimal; "" for none.
    void useKey(const std::string& key);
    std::string key() const;
    void replaceStorage();  // by an empty one; the till begins with one that is registered

    // What has been printed, and how long each printing command keeps the register busy: so many
    // questions for the status and refused commands.
    std::string tape() const;
    std::string picture() const;  // its dots, as a PGM file
    void clearTape();
    void printLowestBitFirst();  // a line of dots that is printed at once
    static constexpr int forever = std::numeric_limits<int>::max();
    void printingTakes(int polls);
    void runOutOfPaper();  // while the next thing is printed, which counts as done
    void loadPaper();      // and the register awaits the command to go on

    // The paper of the printer for single sheets, and the sheet that somebody puts into it.
    std::string sheet() const;
    void insertSheet();
    int fiscalizations() const;

    void setVersion(const std::string& version, int build);  // of the firmware: "T3", 7283
    void setFirmwareDate(const std::string& date);           // "01 02 17" is 1 February 2023

    // The register's clock stands still until somebody moves it.
    void setClock(Clock time);
    void passTime(std::chrono::seconds time);

  private:
    std::optional<Bytes> answer(const Bytes& command);
    void carryOut(const Command& command, Fields& fields, Bytes& answer);

    Register& device_;
    mutable std::mutex mutex_;
    State state_;
};

}  // namespace emulator
