// A document that 1C asks a register for: see DocumentOnce. 1C has its answer when the call that
// made the document has succeeded; see ForgetTold.
//
//     FiscalDocument report(device, {{fiscal::ShiftOpening}}, "OpenShift", package);
//     if (!report.Exists()) {
//         ...  // all that comes before it
//         report.Make(&ITalvex49::OpenSession);
//     }
#pragma once

#include <optional>
#include <string>

#include "commands/documents/DocumentOnce.h"
#include "onec/device/Device1C.h"

namespace talvex {

class FiscalDocument : private DocumentRegister {
  public:
    using Expected = ExpectedDocument;

    // The operation and what 1C hands over with it tell whether a call is the same one again.
    FiscalDocument(TDevice1C& device, Expected expected, std::string_view operation,
                   std::string_view package);

    // The main object then holds its number and sign, unless it is a cash movement.
    bool Exists() const { return once_.exists(); }
    const std::string& Call() const { return once_.call(); }
    void ExpectTotal(std::optional<Currency> total) { once_.expectTotal(total); }

    // Runs the command that makes the document. Raises only when the document is not there, or
    // nobody can tell. An open receipt that lacks paper waits for it, however long that takes.
    template <class Interface>
    void Make(HRESULT (Interface::*method)(LONG*), std::string_view prefix = {}) {
        Make([&] { return device_.Driver().run(method); }, prefix);
    }
    void Make(FunctionRef<int()> command, std::string_view prefix = {});

    // The same, and waits until it is printed.
    template <class Interface>
    void PrintAndWait(HRESULT (Interface::*method)(LONG*)) {
        PrintAndWait([&] { return device_.Driver().run(method); });
    }
    void PrintAndWait(FunctionRef<int()> command);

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
    bool IsUnsettled() const { return once_.isUnsettled(); }

    // 1C gets the answer of the call that has run: the next one like it is another.
    static void ForgetTold(TDevice1C& device);

  private:
    static std::string begin(TDevice1C& device, std::string_view operation,
                             std::string_view package);
    std::optional<NumberedDocument> last(const Expected& expected) override;
    StoredDocument read(std::uint32_t number) override;
    std::string lastFailure() override;
    void comeBack() override;
    void cancelBegun() override;
    bool hasReceiptOpen() override;
    void cancel();
    void withPaper(FunctionRef<void()> closing);
    void waitForPrinting();
    bool isReceiptAwaitingPaper();

    TDevice1C& device_;
    DocumentOnce once_;
};

// Makes a whole receipt. A register whose fiscal storage has fallen silent works again after a
// restart. The steps then run once more: their FiscalDocument finds what was made the first time. A
// failure says what a card has paid all the same.
void MakeWithRestart(TDevice1C& device, FunctionRef<void()> steps);

// Asks about a document that was made, which no failure can change any more: it is only logged.
bool LearnAfterwards(TDevice1C& device, FunctionRef<int()> question);
template <class Interface>
bool LearnAfterwards(TDevice1C& device, HRESULT (Interface::*question)(LONG*)) {
    return LearnAfterwards(device, [&] { return device.Driver().run(question); });
}

}  // namespace talvex
