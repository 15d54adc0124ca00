#include "commands/PrinterFixture.h"
#include "commands/acceptor/Acceptor.h"

using namespace talvex;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class Acceptor : public PrinterFixture {};

TEST_F(Acceptor, CountsItsNotes) {
    std::string counts;
    for (int kind = 0; kind < 24; ++kind) counts += kind == 23 ? " 2C 01 00 00" : " 05 00 00 00";
    device.answer("E6", "E6 00 1E 02" + counts);
    printer.RegisterNumber = 2;
    ASSERT_EQ(acceptor::Registers(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(device.executed("E6 1E 00 00 00 02"), 1);
    printer.BanknoteType = 23;
    EXPECT_EQ(acceptor::ReadBanknoteCount(printer), 0);
    EXPECT_EQ(printer.BanknoteCount, 300);

    sent();
    printer.BanknoteType = 24;
    EXPECT_EQ(acceptor::ReadBanknoteCount(printer), -9);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("BanknoteType"));
    printer.RegisterNumber = 3;
    EXPECT_EQ(acceptor::Registers(printer), -9);
    EXPECT_THAT(sent(), ElementsAre());
}

TEST_F(Acceptor, TellsWhatItIsDoing) {
    device.answer("E5", "E5 00 1E 01 15 00");
    ASSERT_EQ(printer.WithPassword<0xE5>(), 0);
    EXPECT_EQ(printer.CashAcceptorPollingMode, 1);
    EXPECT_EQ(printer.Poll1, 0x15);
    device.answer("E7", "E7 00 1D");
    EXPECT_EQ(printer.WithPassword<0xE7>(), 0);
    EXPECT_EQ(printer.OperatorNumber, 29);
}

}  // namespace
