// The fiscal storage: what it is registered for, the document that has been begun, and the archive
// of those that it has signed. Signed documents never change; only the operator's receipt is added.
#pragma once

#include <set>

#include "emulator/till/Clock.h"
#include "emulator/till/Tags.h"

namespace emulator {

// What has been begun, as the storage's status tells it.
enum class Begun {
    Nothing = 0,
    Registration = 0x01,
    ShiftOpening = 0x02,
    Receipt = 0x04,
    ShiftClosing = 0x08,
    Closing = 0x10,
    Reregistration = 0x12,
    Correction = 0x14,
    Settlements = 0x17,
};

// Numbers of documents in the archive.
enum class Form {
    Registration = 1,
    ShiftOpening = 2,
    Receipt = 3,
    StrictForm = 4,
    ShiftClosing = 5,
    Closing = 6,
    Reregistration = 11,
    Settlements = 21,
    Correction = 31,
    StrictFormCorrection = 41,
};

struct Signed {
    Form form;
    std::uint32_t number, sign;
    Clock time;
    Bytes tags;
    Bytes outline;  // what the search for a document tells besides
    bool sent = false;
};

class Storage {
  public:
    enum class Life { Empty = 1, Fiscal = 3, Closed = 7 };

    Life life = Life::Empty;
    std::string number = "9999078900012345";
    std::vector<std::uint32_t> registrations;  // their documents

    // A document may be written when it or nothing has been begun; anything else is refused.
    void begin(Begun document);
    void expect(Begun document, Life wanted = Life::Fiscal) const;
    void cancel();
    Begun begun() const { return begun_; }

    // For the document that is being made, from the host.
    void accept(const Bytes& tags);  // refuses the ones that a test wants refused
    void check(const Bytes& tags) const;
    bool holds(int tag) const;
    void refuse(int tag) { refused_.insert(tag); }

    // Adds number, sign and the host's tags, and ends what has been begun.
    const Signed& write(Form form, Clock time, Bytes tags, const Bytes& outline);
    const Signed& find(std::uint64_t number) const;  // refuses one that it has not
    const std::vector<Signed>& archive() const { return archive_; }

    std::vector<const Signed*> unsent() const;
    void sendAll();

    // For the operator: its next document, and what the operator has answered to it.
    Bytes message() const;  // empty when every document has been sent
    void beginAnswer(std::size_t length);
    void addAnswer(std::size_t offset, const Bytes& piece);  // the last one confirms the document

    // Reading a document piece by piece. Behind the last one comes a refusal, from some registers
    // an empty piece first. Some stay busy with a document until they have said so.
    std::size_t pieceSize = 128;
    bool endsByEmptyPiece = false, isBusyToTheEnd = false;
    void startReading(const Bytes& data);
    Bytes readOn();
    bool reading() const { return !unread_.empty() || owesEnd_; }

  private:
    Begun begun_ = Begun::Nothing;
    Bytes tags_;
    std::set<int> refused_;
    std::vector<Signed> archive_;
    Bytes unread_;
    bool owesEmptyPiece_ = false, owesEnd_ = false;
    std::size_t answerLength_ = 0;
    Bytes answer_;
};

}  // namespace emulator
