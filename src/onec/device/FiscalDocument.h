// A document that the register makes cannot be taken back, and 1C books it by our answer alone. So
// it is noted on disk before the command that makes it. The note goes when the register says that
// it has made nothing, or when 1C is told of the document; see ForgetTold. Until then the same call
// handed in again gets the document that was made, however often answers are lost or the program
// ends. For sales that holds whatever else is made until the shift is closed.
//
//     FiscalDocument report(device, {{fiscal::ShiftOpening}}, "OpenShift", package);
//     if (!report.Exists()) {
//         ...  // all that comes before it
//         report.Make(&ITalvex49::OpenSession);
//     }
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "commands/documents/Outcome.h"
#include "onec/device/Device1C.h"
#include "onec/device/RegisterMemory.h"

namespace talvex {

class FiscalDocument {
  public:
    using Expected = ExpectedDocument;

    // The operation and what 1C hands over with it tell whether a call is the same one again.
    FiscalDocument(TDevice1C& device, Expected expected, std::string_view operation,
                   std::string_view package);
    FiscalDocument(const FiscalDocument&) = delete;
    FiscalDocument& operator=(const FiscalDocument&) = delete;

    // The main object then holds its number and sign, unless it is a cash movement.
    bool Exists() const { return exists_; }

    // Runs the command that makes the document. Raises only when the document is not there, or
    // nobody can tell.
    template <class Interface>
    void Make(HRESULT (Interface::*method)(LONG*), std::string_view prefix = {}) {
        Make([&] { return device_.Driver().run(method); }, prefix);
    }
    void Make(FunctionRef<int()> command, std::string_view prefix = {});

    // The same, and waits until it is printed.
    template <class Interface>
    void PrintAndWait(HRESULT (Interface::*method)(LONG*)) {
        device_.printAndWait([&] { return settle([&] { return device_.Driver().run(method); }); },
                             false);
    }

    // The steps that begin the document and make it. When one fails, what was begun is cancelled,
    // or it would keep the register from all other documents. The step's failure is raised.
    void MakeOrCancel(FunctionRef<void()> steps);
    // The same after the command that begins it, whose refusal leaves nothing to cancel. Another
    // document that somebody has left begun is in its way, and is cancelled.
    template <class Interface>
    void MakeOrCancel(HRESULT (Interface::*begin)(LONG*), FunctionRef<void()> steps) {
        MakeOrCancel([&] { return device_.Driver().run(begin); }, steps);
    }
    void MakeOrCancel(FunctionRef<int()> begin, FunctionRef<void()> steps);

    // The register or its storage cannot be reached, so nobody knows yet.
    bool IsUnsettled() const { return unsettled_; }

    // 1C gets the answer of the call that has run: the next one like it is another.
    static void ForgetTold(TDevice1C& device);

  private:
    void settleEarlier(const UnsettledDocument& earlier);
    bool claim();
    void note(std::optional<UnsettledDocument> document);
    void endShift();
    void cancelBegun();
    void cancel();
    int settle(FunctionRef<int()> command, std::string_view prefix = {});

    TDevice1C& device_;
    Expected expected_;
    std::string call_;
    bool exists_ = false, unsettled_ = false;
};

// A register whose fiscal storage has fallen silent works again after a restart. The steps then run
// once more: their FiscalDocument finds what was made the first time.
void MakeWithRestart(TDevice1C& device, FunctionRef<void()> steps);

// Asks about a document that was made, which no failure can change any more: it is only logged.
bool LearnAfterwards(TDevice1C& device, FunctionRef<int()> question);
template <class Interface>
bool LearnAfterwards(TDevice1C& device, HRESULT (Interface::*question)(LONG*)) {
    return LearnAfterwards(device, [&] { return device.Driver().run(question); });
}

}  // namespace talvex
