// A document that the register makes cannot be taken back, and whoever has asked for it books it by
// our answer alone. So it is noted before the command that makes it, and the note goes when the
// register says that it has made nothing, or when the caller has got his answer (`forget`). Until
// then the same call handed in again gets the document that was made, however often answers are
// lost or the program ends, and from whichever account. For sales that holds whatever else is made
// until the shift is closed.
//
//     DocumentOnce receipt(register, serialNumber, CallOf("Sale", package), {{fiscal::Receipt}});
//     if (!receipt.exists()) {
//         ...  // all that comes before it
//         receipt.expectTotal(subtotal);
//         receipt.make([&] { return sales::CloseCheck(p); });
//     }
#pragma once

#include <optional>
#include <string>

#include "commands/documents/RegisterMemory.h"
#include "platform/MachineLock.h"

namespace talvex {

// A register as whoever makes the document reaches it. What fails is an exception.
class DocumentRegister {
  public:
    virtual ~DocumentRegister() = default;

    // Nothing from a register that counts none of these documents.
    virtual std::optional<NumberedDocument> last(const ExpectedDocument& expected) = 0;
    virtual StoredDocument read(std::uint32_t number) = 0;
    virtual std::string lastFailure() = 0;
    virtual void comeBack() {}                       // behind an answer that was lost
    virtual void cancelBegun() {}                    // what an earlier call could not cancel
    virtual bool hasReceiptOpen() { return false; }  // which is that of this document
};

class DocumentOnce {
  public:
    // Settles what is owed from earlier.
    DocumentOnce(DocumentRegister& device, std::string serialNumber, std::string call,
                 ExpectedDocument expected);

    bool exists() const { return exists_; }
    bool isUnsettled() const { return isUnsettled_; }             // nobody can tell yet
    const StoredDocument& document() const { return document_; }  // that exists; no cash movement
    const std::string& call() const { return call_; }
    // Of a receipt, as the register tells it right before the closing.
    void expectTotal(std::optional<Currency> total) { expected_.total = total; }

    // Runs the command that makes the document. Gives its result, which is a success also when only
    // the answer was lost. When nothing was made without an answer, or nobody can tell, that is an
    // exception. A receipt that is still open then is closed again first: cancelled, it would cost
    // the customer his time, and perhaps another payment. Not so behind a plug-in's Withhold.
    int make(FunctionRef<int()> command);

  private:
    void settle(OwedDocument owed);
    std::uint32_t findAfter(const OwedDocument& owed);
    bool isStillMeant(const OwedDocument& owed);
    int finish();
    void note(const OwedDocument& owed) const;
    void erase(const std::string& call) const;

    DocumentRegister& device_;
    const std::string serialNumber_, call_;
    ExpectedDocument expected_;
    MachineMark running_;
    StoredDocument document_;
    bool exists_ = false, isUnsettled_ = false;
};

}  // namespace talvex
