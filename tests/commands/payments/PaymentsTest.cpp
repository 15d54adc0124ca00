/*
 * Checks the payment commands byte for byte against canned answers of an emulated device. A test
 * sets properties of the printer, calls a payments function and compares the frame sent and the
 * properties read back. sent() empties the log as it returns it, so a bare call discards earlier
 * traffic.
 */
#include "commands/PrinterFixture.h"
#include "commands/payments/Payments.h"

using namespace talvex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class Payments : public PrinterFixture {
  protected:
    Payments() {
        printer.OPSystem = 1;
        printer.OPTransactionType = 2;
        printer.OPBarcodeInputType = 0;
        // Sums are held in ten-thousandths of a rouble and sent in kopecks: 105'000 is 10.50 and
        // goes out as 1050, or 1A 04 00 00 00.
        printer.Summ1 = {105'000};
        printer.OPIdPayment = "A1";
    }
};

TEST_F(Payments, AreAskedForWithoutAPassword) {
    device.answer("FF 50", "FF 50 00 07 07 07 07 07 07 07 07 42");
    ASSERT_EQ(payments::Pay(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(device.executed("FF 50 01 02 00 1A 04 00 00 00 41 31 00"), 1);
    EXPECT_EQ(printer.OPIdPayment, "A1");

    sent();
    printer.OPSystem = 256;
    EXPECT_EQ(payments::Pay(printer), -9);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("OPSystem"));
    EXPECT_THAT(sent(), IsEmpty());
}

// A cut identifier could be another customer's.
TEST_F(Payments, LongerThanAFrameAreNotSent) {
    ASSERT_EQ(printer.Connect(), 0);
    sent();
    // Ten bytes of the command stand before the identifier, so 255 digits cannot fit behind them.
    printer.OPIdPayment = std::string(255, '7');
    EXPECT_NE(payments::Pay(printer), 0);
    EXPECT_THAT(sent(), IsEmpty()) << printer.ResultCodeDescription;
}

TEST_F(Payments, AreToldOfAfterwards) {
    // 39 30 is 0x3039, that is 12345 kopecks; the spaces that pad the identifier are dropped.
    device.answer("FF 51", "FF 51 00 03 01 39 30 00 00 00 05 42 37 20 20");
    ASSERT_EQ(payments::GetLastStatus(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.OPSystem, 3);
    EXPECT_EQ(printer.OPTransactionType, 1);
    EXPECT_EQ(printer.Summ1, Currency{1'234'500});
    EXPECT_EQ(printer.OPTransactionStatus, 5);
    EXPECT_EQ(printer.OPIdPayment, "B7");

    printer.OPRequisiteNumber = 4;
    device.answer("FF 52 04", "FF 52 00 CF EB E0 F2 20");
    ASSERT_EQ(payments::GetLastRequisite(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.OPRequisiteValue, "Плат");
}

TEST_F(Payments, KnowTheRegisterByItsToken) {
    device.answer("FF 53", "FF 53 00 30 31 32 33 34 35 36 37 38 39 41");
    ASSERT_EQ(payments::GenerateMonoToken(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.Token, "0123456789");
    // Nine characters are one short of a token: the call fails and the old token stays.
    device.answer("FF 53", "FF 53 00 41 41 41 41 41 41 41 41 41");
    EXPECT_EQ(payments::GenerateMonoToken(printer), -7);
    EXPECT_EQ(printer.Token, "0123456789");
}

}  // namespace
