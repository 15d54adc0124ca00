// What plug-ins may do on the road of a command: stop it, ask the register, change any property.
// The host must not notice, nor may one plug-in disturb the next.

#include "commands/PrinterFixture.h"
#include "commands/sales/Sales.h"
#include "commands/service/Service.h"

using namespace talvex;
using testing::ElementsAre;

namespace {

constexpr std::uint16_t beep = 0x13, closeReceipt = 0x85;

// Leaves nothing as it was.
class Meddler : public IDriverPlugin {
  public:
    Meddler(TFiscalPrinter& printer, std::vector<std::string>& seen)
        : printer_(printer), seen_(seen) {}
    // Only these two commands are reported, so the status question that meddle() sends does not
    // call the plug-in again.
    bool HandlesBefore(std::uint16_t command) const override {
        return command == beep || command == closeReceipt;
    }
    bool HandlesAfter(std::uint16_t command) const override { return HandlesBefore(command); }
    void BeforeCommand(std::uint16_t) override {
        meddle("before");
        // Thrown after the meddling, so a refusal too comes with everything changed.
        if (refusesCard) RaiseError(-5, "карта не принята");
    }
    void AfterCommand(std::uint16_t) override {
        meddle("after");
        // The register has already done the command, so this must not alter the result that the
        // host gets.
        throw std::runtime_error("too late");
    }
    void Connect() override { meddle("connect"); }

    bool refusesCard = false;

  private:
    void meddle(const char* when) {
        // Notes what the plug-in finds before spoiling it. With two plug-ins, the second one's
        // entry shows whether the first one's changes were undone in between.
        seen_.push_back(
            fmt::format("{}: {}, {}", when, printer_.ResultCode, CurrencyToStr(printer_.Summ1)));
        printer_.Summ1 = {999};
        printer_.Set_Password(1);
        // Overwrites the copy that the host may have saved, which has to survive as well.
        printer_.SaveState();
        printer_.GetShortECRStatus();
        printer_.setResult(-8, "oops");
    }

    TFiscalPrinter& printer_;
    std::vector<std::string>& seen_;
};

class Plugins : public PrinterFixture {
  protected:
    Meddler& addMeddler() {
        auto meddler = std::make_unique<Meddler>(printer, seen);
        // Taken before the move. The object stays where it is when the printer becomes its owner,
        // so the reference remains good.
        Meddler& added = *meddler;
        printer.Plugins().Add(std::move(meddler));
        return added;
    }

    std::vector<std::string> seen;
};

TEST_F(Plugins, LeaveEverythingToTheHostAsItWas) {
    printer.Summ1 = {10'000};
    // Two values to tell apart: 1.00 in the saved copy and 2.00 in the property itself.
    printer.SaveState();
    printer.Summ1 = {20'000};
    // Reports mode 8 to the plug-ins' questions, while the host must go on seeing 4.
    device.answer("10", "10 00 1E D3 03 08 00 00 A8 D8 00 00 00 00 00 00");
    addMeddler();
    addMeddler();
    EXPECT_EQ(printer.Connect(), 0);
    EXPECT_EQ(printer.ResultCode, 0);
    EXPECT_THAT(seen, ElementsAre("connect: 0, 2.00", "connect: 0, 2.00"));
    seen.clear();
    sent();

    EXPECT_EQ(service::Beep(printer), 0) << "the register has done it";
    EXPECT_THAT(seen, ElementsAre("before: 0, 2.00", "before: 0, 2.00", "after: 0, 2.00",
                                  "after: 0, 2.00"));
    // The questions of the plug-ins carry the password 1 that they set, the host's beep still 1E.
    // Two come before it and two after.
    EXPECT_THAT(sent(), ElementsAre("10 01 00 00 00", "10 01 00 00 00", "13 1E 00 00 00",
                                    "10 01 00 00 00", "10 01 00 00 00"));
    EXPECT_EQ(printer.ResultCodeDescription, "Ошибок нет");
    EXPECT_EQ(printer.Summ1, Currency{20'000});
    EXPECT_EQ(printer.FECRMode, 4) << "as the host last heard";
    printer.RestoreState();
    EXPECT_EQ(printer.Summ1, Currency{10'000}) << "the host's own copy";
}

TEST_F(Plugins, MayStopACommand) {
    addMeddler().refusesCard = true;
    EXPECT_EQ(service::Beep(printer), -5);
    EXPECT_EQ(printer.ResultCodeDescription, "карта не принята");
    EXPECT_EQ(device.executed("13"), 0);
    // The plug-in hears of the end even though its own refusal kept the command from being sent.
    EXPECT_THAT(seen, ElementsAre("before: 0, 0.00", "after: -5, 0.00"));
    printer.PluginsEnabled = false;
    EXPECT_EQ(service::Beep(printer), 0);
}

TEST_F(Plugins, NothingComesBetweenAProofAndItsCommand) {
    device.answer("F7 01",
                  "F7 00 FF 01 01 0C 10 28 08 00 0C 18 01 0C 10 10 "
                  "00 1E 00 00 00 1E 00 00 00 00 11 FF 00 28");
    device.answer("FF 65", "FF 65 00 01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F 10");
    device.answer("FF 66", "FF 66 00");
    device.answer("85", "85 00 1E 00 00 00 00 00");
    printer.AuthKey = "00CF3BA3E3CC6CC2887CA4115725F521";
    // Done before the plug-in is added, so that its questions at connecting don't get into the
    // lists below.
    printer.Connect();
    sent();
    Meddler& meddler = addMeddler();
    const auto codes = [&] {
        std::string codes;
        // Keeps the command code alone: five characters for the two-byte codes, as in "FF 65",
        // otherwise two.
        for (const std::string& command : sent())
            codes += command.substr(0, command.starts_with("FF") ? 5 : 2) + ",";
        return codes;
    };
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    // The plug-in's question 10 comes before FF 65 or after 85, never between FF 65, FF 66 and the
    // closing itself.
    EXPECT_EQ(codes(), "10,FF 65,FF 66,85,10,");

    device.answer("FF 66", "FF 66 4F");
    EXPECT_EQ(sales::CloseCheck(printer), 0x4F);
    // Still the one from the first closing: when FF 66 is refused, 85 is not sent. The plug-in is
    // told 79, which is 0x4F.
    EXPECT_EQ(device.executed("85"), 1);
    EXPECT_EQ(seen.back(), "after: 79, 0.00") << "who took money must hear that it was for nothing";

    meddler.refusesCard = true;
    sent();
    EXPECT_EQ(sales::CloseCheck(printer), -5);
    // A refusal comes before FF 65, so only the plug-in's two questions go out.
    EXPECT_EQ(codes(), "10,10,");
}

// A register tells the text of its last error, which another question would replace.
TEST_F(Plugins, HearOfAFailureOnlyWhenItsTextIsKnown) {
    device.answer("13", "13 4F");
    device.answer("6B", "6B 00 CF E0 F0 EE EB FC");
    addMeddler();
    EXPECT_EQ(service::Beep(printer), 0x4F);
    EXPECT_EQ(printer.ResultCodeDescription, "Пароль");
    // 6B fetches the text of the error and must come before the plug-in's second 10. The first two
    // entries are from connecting, as the list was not emptied before.
    EXPECT_THAT(sent(), ElementsAre("FC", "F7 01", "10 01 00 00 00", "13 1E 00 00 00", "6B",
                                    "10 01 00 00 00"));
}

}  // namespace
