/*
 * Keeps a repeated call from making its document twice, with notes filed under the register's
 * serial number. The constructor settles the notes found there: each is completed with the number
 * of its document, left alone or erased, and exists_ tells whether this call's own document was
 * among them. If it was not, make notes the register's last document, runs the command and, when
 * the answer is lost, looks for what has been added since. In a note, made is 0 until the
 * document's number is known.
 */
#include "commands/documents/DocumentOnce.h"

#include <algorithm>
#include <stdexcept>

#include "commands/Plugin.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/StorageRoot.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

const TLogger logger("DocumentOnce");

constexpr std::string_view runningDocuments = "Documents";

// A document is a cash movement, a sale or, being neither, a report. The kind decides how it is
// looked for and how long its note counts.
bool isCash(const ExpectedDocument& expected) { return expected.counter != 0; }
bool isReport(const ExpectedDocument& expected) {
    return !isCash(expected) && !documents::IsSale(expected);
}

std::string unsettled(const std::string& failure) {
    return Format(GetRes(text::DocumentUnsettled), failure);
}

}  // namespace

DocumentOnce::DocumentOnce(DocumentRegister& device, std::string serialNumber, std::string call,
                           ExpectedDocument expected)
    : device_(device),
      serialNumber_(std::move(serialNumber)),
      call_(std::move(call)),
      expected_(std::move(expected)) {
    for (const OwedDocument& owed : recall(serialNumber_).documents) settle(owed);
    // Only after the loop, since finish may drop the notes of other calls.
    if (!exists_) return;
    logger.Debug("The document was made by an earlier call");
    finish();
}

// What was made for another call waits for that one, since other documents like it may come first.
// Whether another report was made matters to nobody.
void DocumentOnce::settle(OwedDocument owed) try {
    const bool isSame = owed.call == call_, wasKnown = owed.made != 0;
    if (wasKnown && !isSame) return;
    // Another program makes it now.
    if (MachineMark::IsSet(locksFolder(), runningDocuments, owed.call)) return;
    // For another call's report no search is made: made stays 0 and the note is erased below.
    if (!wasKnown && (isSame || !isReport(owed.expected))) owed.made = findAfter(owed);
    if (owed.made != 0 && isStillMeant(owed)) {
        exists_ |= isSame;
        return note(owed);
    }
    erase(owed.call);
    if (!wasKnown && !isCash(expected_)) device_.cancelBegun();
} catch (const std::exception& error) {
    const auto* known = dynamic_cast<const EDriverError*>(&error);
    const int code = known ? known->ErrorCode() : result::OtherFailure;
    // For this call, not knowing must stop everything, or the document could be made twice.
    // Another call's trouble stops it only when the register gives no answer; otherwise it is
    // logged.
    if (owed.call == call_) RaiseError(code, unsettled(error.what()));
    if (known && (code < result::Success || code == refusal::StorageSilent)) throw;
    logger.Error("Nobody can tell of an earlier document: {}", error.what());
}

// Its number, or 0 when the register has not made it.
std::uint32_t DocumentOnce::findAfter(const OwedDocument& owed) {
    const auto& [call, expected, before, made] = owed;
    const auto last = device_.last(expected);
    if (!last) RaiseError(result::OtherFailure, device_.lastFailure());
    if (!isCash(expected)) {
        const auto found = documents::FindAfter(
            expected, before, *last, [&](std::uint32_t number) { return device_.read(number); });
        if (found) document_ = *found;
        return found ? found->number : 0;
    }
    const Currency sum = expected.total.value_or(Currency{});
    // Say movement 7 was the last before and 100 is due. Now 8 with 100 more in the shift is ours,
    // 8 with 150 more is not, and 9 with 150 more cannot be told.
    const Currency moved = {last->money.units - before.money.units};
    if (last->storage != before.storage || last->number <= before.number || moved < sum) return 0;
    if (last->number == before.number + 1) return moved == sum ? last->number : 0;
    // Others have moved money as well, and it may be theirs alone. That is said once.
    if (call == call_) erase(call);
    throw std::runtime_error(GetRes(text::NoConnection));
}

// Whether the same call handed in again means this document. When the shift is closed, or a report
// has others behind it, another program has gone on with the register, and the call is new.
bool DocumentOnce::isStillMeant(const OwedDocument& owed) {
    const auto last = device_.last(owed.expected);
    if (!last || last->storage != owed.before.storage || last->number < owed.made) return false;
    if (isCash(owed.expected)) return true;
    if (isReport(owed.expected) && owed.made < last->number) return false;
    for (std::uint32_t later = owed.made + 1; later <= last->number; ++later)
        if (device_.read(later).type == fiscal::ShiftClosing) return false;
    document_ = device_.read(owed.made);
    return documents::IsExpected(owed.expected, document_);
}

int DocumentOnce::make(FunctionRef<int()> command) {
    const auto before = device_.last(expected_);
    // Without a count there is nothing to compare with later, so the command runs without a note
    // and its code is handed on as it is.
    if (!before) return command();
    const OwedDocument owed = {call_, expected_, *before};
    // Set before the note, so that another program that finds the note sees the mark and leaves it
    // alone.
    running_ = MachineMark(locksFolder(), runningDocuments, call_);
    note(owed);  // the program may not live to see the answer
    constexpr int attempts = 3;
    for (int attempt = 1;; ++attempt) {
        const int withheld = withheldCommands();
        const int code = command();
        // The note stays and its made is still 0; the same call handed in again has to search for
        // the number.
        if (code == result::Success) return finish();
        // A positive code means a refusal and that nothing was made; StorageSilent leaves that
        // open, like the negative codes.
        if (code > result::Success && code != refusal::StorageSilent) {
            erase(call_);
            return code;
        }
        const std::string failure = device_.lastFailure();
        if (withheldCommands() != withheld) {
            erase(call_);
            RaiseError(code, failure);
        }
        logger.Debug("No answer ({}), looking for the document", code);
        try {
            device_.comeBack();
            exists_ = findAfter(owed) != 0;
        } catch (const std::exception& error) {
            logger.Error("The document is unsettled: {}", error.what());
            // Unless findAfter has erased it, the note stays and the next call tries to settle it
            // again.
            isUnsettled_ = true;
            RaiseError(code, unsettled(failure));
        }
        if (exists_) return finish();
        // Nothing was made, so the state in owed still holds for another try. The command runs
        // three times at most.
        if (attempt < attempts && device_.hasReceiptOpen()) continue;
        erase(call_);
        RaiseError(code, failure);
    }
}

// With the shift ends what its calls may still mean.
int DocumentOnce::finish() {
    if (std::ranges::count(expected_.types, fiscal::ShiftClosing))
        remember(serialNumber_, [&](RegisterMemory& memory) {
            std::erase_if(memory.documents, [&](const auto& owed) { return owed.call != call_; });
        });
    return result::Success;
}

void DocumentOnce::note(const OwedDocument& owed) const {
    remember(serialNumber_, [&](RegisterMemory& memory) {
        // Each call has one note at most: a later one replaces the earlier.
        const auto noted = std::ranges::find(memory.documents, owed.call, &OwedDocument::call);
        noted == memory.documents.end() ? memory.documents.push_back(owed) : void(*noted = owed);
    });
}

void DocumentOnce::erase(const std::string& call) const {
    remember(serialNumber_, [&](RegisterMemory& memory) {
        std::erase_if(memory.documents, [&](const auto& owed) { return owed.call == call; });
    });
}

}  // namespace talvex
