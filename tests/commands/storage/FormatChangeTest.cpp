// Before a shift opens, a register of an older document format is registered again.

#include "commands/PrinterFixture.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/FormatChange.h"
#include "commands/storage/Storage.h"
#include "emulator/till/Till.h"
#include "platform/SettingsStore.h"

using namespace talvex;
using emulator::Fault;
using emulator::Form;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// Sets up a till whose settings ask for the older format. Table 17 field 17 holds the format, and
// fields 21 and 22 of table 18 hold numbers that the change rewrites with it.
class ChangeOfFormat : public PrinterFixture {
  protected:
    ChangeOfFormat() {
        till.set(17, 1, 17, "2");
        // The same number names the value under MarkingServers, which is how the address for table
        // 19 is found.
        till.set(18, 1, 12, "7704211201");
        till.set(18, 1, 21, "1");
        till.set(18, 1, 22, "8");
        changeSettings(SettingsRoot::User, [](SettingsKey& root) {
            root.make("SOFTWARE\\Veltaria\\Talvex\\MarkingServers").values["7704211201"] =
                std::string("marks.example");
        });
        printer.FWUpdateFFDParams = 1 | 2 | 8;  // with marked goods and insurance
        printer.ConnectionTimeout = 1000;
        // Host properties that a registration would use for itself; a later test checks that they
        // come back.
        printer.KKTRegistrationNumber = "host", printer.TaxType = 4,
        printer.StringForPrinting = "Чай";
    }

    // Joins the three settings that must change together, so one comparison catches a half-done
    // change. They go from "2 1 8" to "4 81 2097216": 81 is 1 + 16 + 64, and 2097216 is 2097152 +
    // 64, without the former 8.
    std::string format() const {
        return till.setting(17, 1, 17) + " " + till.setting(18, 1, 21) + " " +
               till.setting(18, 1, 22);
    }
    // Counts in the till's own documents, so a registration whose answer was lost is counted too.
    int registrations() const {
        int count = 0;
        for (const auto& document : till.documents())
            count += document.form == Form::Reregistration;
        return count;
    }

    emulator::Till till{device};
    FormatChange change{printer};
};

TEST_F(ChangeOfFormat, IsWantedOnlyWhenSettingsFirmwareAndRegistrationSaySo) {
    printer.FWUpdateFFDParams = 2;
    EXPECT_FALSE(change.NeedToChangeToFFD12());
    // Without bit 1 the answer is no before a single table field is read.
    EXPECT_EQ(device.executed("1F"), 0);
    printer.FWUpdateFFDParams = 1;
    EXPECT_TRUE(change.NeedToChangeToFFD12());
    // With format 4 in place the shift can be opened without a change. Setting it back to 2
    // afterwards leaves the open shift as the sole reason to refuse.
    till.set(17, 1, 17, "4");
    EXPECT_FALSE(change.NeedToChangeToFFD12());
    shifts::OpenSession(printer);
    till.set(17, 1, 17, "2");
    EXPECT_FALSE(change.NeedToChangeToFFD12()) << "the shift is open";
}

TEST_F(ChangeOfFormat, RegistersAgainAndLeavesTheHostsValuesAlone) {
    // Lets the till pass its documents on; without this the change would give up, as the last test
    // shows.
    till.keepSending();
    EXPECT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(format(), "4 81 2097216");
    const auto documents = till.documents();
    // The first document was there before. The report on settlements has to precede the new
    // registration, and the shift opens last.
    ASSERT_EQ(documents.size(), 4);
    EXPECT_EQ(documents[1].form, Form::Settlements);
    EXPECT_EQ(documents[2].form, Form::Reregistration);
    EXPECT_EQ(documents[2].content.part(1018).text(), "7701234567");
    EXPECT_EQ(documents[3].form, Form::ShiftOpening);
    EXPECT_EQ(till.setting(19, 1, 5) + ":" + till.setting(19, 1, 6), "marks.example:8777");
    EXPECT_THAT(till.tape(), HasSubstr("ПРОИЗВЕДЕНА"));
    EXPECT_EQ(printer.KKTRegistrationNumber + printer.StringForPrinting, "hostЧай");
    EXPECT_EQ(printer.TaxType, 4);
}

TEST_F(ChangeOfFormat, WaitsForASlowPrinter) {
    till.keepSending();
    till.printingTakes(2);
    EXPECT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(registrations(), 1);
    EXPECT_EQ(device.executed("53"), 1) << "the notice is cut off";
}

TEST_F(ChangeOfFormat, ComesBeforeAnOpeningThatTheHostBegins) {
    till.sendDocuments();
    till.keepSending();
    // The change runs within this call, and the opening that follows must not register a second
    // time.
    EXPECT_EQ(storage::FNBeginOpenSession(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(registrations(), 1);
    EXPECT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
}

TEST_F(ChangeOfFormat, RefusalPutsTheSettingsBack) {
    till.keepSending();
    // The refusal comes when the new settings are already written, so they have to be undone.
    device.answer("FF 34", "FF 34 04");
    EXPECT_THROW(change.ChangeToFFD12(), EDriverError);
    EXPECT_EQ(format(), "2 1 8");
}

TEST_F(ChangeOfFormat, LostAnswerIsSettledByAskingTheRegister) {
    till.keepSending();
    // Cut means that the register has carried the command out and just the answer is missing.
    // Repeating it blindly would register twice; the count of one rules that out.
    device.misbehave("FF 34", Fault::Cut);
    change.ChangeToFFD12();
    EXPECT_EQ(format(), "4 81 2097216");
    EXPECT_EQ(registrations(), 1);
}

TEST_F(ChangeOfFormat, SilentRegisterIsAskedBeforeTheNextShift) {
    till.keepSending();
    printer.ConnectionTimeout = 0;
    // Deaf means that the command never took effect. With the second FF 02 cut as well and no time
    // to reconnect, the driver cannot learn the outcome, and the new settings stay without a
    // registration.
    device.misbehave("FF 34", Fault::Deaf);
    device.misbehave("FF 02", Fault::Cut, 0, 2);
    EXPECT_THROW(change.ChangeToFFD12(), EDriverError);
    EXPECT_EQ(format(), "4 81 2097216") << "the link was gone";
    printer.Disconnect();
    // The question itself does the repair: it finds the unfinished change, restores the old
    // settings and then reports that a change is wanted.
    EXPECT_TRUE(change.NeedToChangeToFFD12());
    EXPECT_EQ(format(), "2 1 8");
}

TEST_F(ChangeOfFormat, ProgramThatWasKilledIsFollowedByOneThatGoesOn) {
    till.keepSending();
    printer.ConnectionTimeout = 0;
    // Where the program ends: after the first setting is written, after the register has done it.
    const struct {
        const char* command;
        Fault fault;
        int occurrence;
    } cases[] = {{"1E", Fault::Deaf, 2}, {"FF 34", Fault::Cut, 1}};
    int registered = 0;
    for (const auto& [command, fault, occurrence] : cases) {
        SCOPED_TRACE(command);
        // Undoes the previous round, and empties the address so that its return shows the change
        // was completed.
        till.set(17, 1, 17, "2");
        till.set(19, 1, 5, "");
        device.misbehave(command, fault, 0, occurrence);
        device.misbehave("FF 02", Fault::Deaf, 0, 2);
        EXPECT_THROW(change.ChangeToFFD12(), EDriverError);
        EXPECT_EQ(till.setting(17, 1, 17), "4");

        // A second printer plays the restarted program. It receives the connection and the
        // TDriverState part, then disconnects to begin with a link of its own.
        TFiscalPrinter next;
        next.ConnectionParams() = printer.ConnectionParams();
        static_cast<TDriverState&>(next) = printer;
        next.Disconnect();
        EXPECT_EQ(shifts::OpenSession(next), 0) << next.ResultCodeDescription;
        EXPECT_EQ(till.setting(17, 1, 17), "4");
        EXPECT_EQ(till.setting(19, 1, 5), "marks.example");
        // Either way a round adds one registration: in the first case the new program makes it, in
        // the second it was made before the break and must be recognised.
        EXPECT_EQ(registrations(), ++registered);
        // Closes the shift, so the next opening is an ordinary one and must not look for an
        // unfinished change.
        EXPECT_EQ(shifts::PrintReportWithCleaning(next), 0);
        sent();
        EXPECT_EQ(shifts::OpenSession(next), 0);
        EXPECT_EQ(registrations(), registered);
        EXPECT_THAT(sent(), Not(Contains(StartsWith("FF 02")))) << "the note is gone";
        shifts::PrintReportWithCleaning(next);
    }
}

TEST_F(ChangeOfFormat, GivesUpWhenDocumentsAreNotSent) {
    // No waiting is allowed, and the till has not been told to send, so the report stays unsent.
    printer.FWUpdateFFDWaitInterval = 0;
    for (const char* waiting : {"its own report", "that and an older one"}) {
        SCOPED_TRACE(waiting);
        till.clearTape();
        try {
            change.ChangeToFFD12();
            ADD_FAILURE() << "documents wait";
        } catch (const EDriverError& error) {
            EXPECT_EQ(error.ErrorCode(), -8);
            EXPECT_THAT(error.what(), HasSubstr("Есть неотправленные в ОФД документы"));
        }
        EXPECT_THAT(till.tape(), HasSubstr("ВОССТАНОВИТЕ СВЯЗЬ"));
        EXPECT_EQ(format(), "2 1 8");
        EXPECT_EQ(registrations(), 0);
    }
    EXPECT_EQ(device.executed("FF 39"), 3) << "before and behind the report, then only before";
}

}  // namespace
