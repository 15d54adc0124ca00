// Documents come out of the storage whole or not at all.

#include "commands/PrinterFixture.h"
#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/storage/DocumentReader.h"
#include "emulator/till/Till.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"

using namespace talvex;
using emulator::Fault;

namespace {

// Puts one receipt of twelve lines into an emulated till. Twelve times 10'000 makes the 120'000
// paid at the close, and AutoOpenSession spares the tests a separate shift opening.
class Documents : public PrinterFixture {
  protected:
    // A receipt of more than ten blocks.
    Documents() {
        printer.RequestErrorDescription = false;
        printer.AutoOpenSession = true;
        printer.CheckType = 1, printer.Quantity = 1, printer.Price = {10'000};
        printer.StringForPrinting = std::string(128, 'a');
        for (int i = 0; i < 12; ++i) sales::FNOperation(printer);
        printer.Summ1 = {120'000};
        EXPECT_EQ(sales::FNCloseCheckEx(printer), 0) << printer.ResultCodeDescription;
        // The number comes from the till's last document, because the shift opening has taken a
        // number of its own before the receipt.
        printer.DocumentNumber = static_cast<std::int32_t>(till.documents().back().number);
    }

    // Built anew for each reading, so a test can choose another document by changing
    // DocumentNumber first.
    Command request() { return printer.Cmd(0xFF3A).Password().Long(printer.DocumentNumber); }

    emulator::Till till{device};
};

TEST_F(Documents, AreReadForTheHostAndBesideIt) {
    const Bytes document = DocumentReader(printer).read(request());
    EXPECT_EQ(std::ssize(document), printer.DataLength);
    EXPECT_EQ(emulator::textOf(emulator::tagsIn(document)),
              emulator::textOf(till.documents().back().content.parts));
    EXPECT_EQ(printer.ResultCode, 0) << "the end is no failure";

    // A refused Beep leaves 0x4F and TLVData gets one marker byte. A reader given its own
    // password, 30, must return the same document and disturb neither.
    device.answer("13", "13 4F");
    service::Beep(printer);
    printer.TLVData = {1};
    EXPECT_EQ(DocumentReader(printer, 30).read(request()), document);
    EXPECT_EQ(printer.ResultCode, 0x4F);
    EXPECT_EQ(printer.TLVData, Bytes{1});
}

TEST_F(Documents, HaveNoHoleWhereABlockWasLost) {
    const Bytes document = DocumentReader(printer).read(request());
    // The third answer to FF 3B is cut off in the middle of the document. Both ways of reading
    // must still give the bytes of the undisturbed copy, neither skipping a block nor doubling
    // one.
    device.misbehave("FF 3B", Fault::Cut, 0, 3);
    EXPECT_EQ(DocumentReader(printer).read(request()), document);
    device.misbehave("FF 3B", Fault::Cut, 0, 3);
    EXPECT_EQ(DocumentReader(printer, 30).read(request()), document);

    // No document has this number, so the reader throws, and the host finds the refusal in
    // ResultCode as well.
    printer.DocumentNumber = 99;
    EXPECT_THROW(DocumentReader(printer).read(request()), EDriverError);
    EXPECT_EQ(printer.ResultCode, refusal::NoDocument);
}

// Some are busy with a document until they have said that there is no more of it.
TEST_F(Documents, LeaveTheRegisterFree) {
    till.stayBusyToTheEnd();
    const Bytes document = DocumentReader(printer).read(request());
    // The drawer serves as a probe: it opens only if the reader has gone on asking until the till
    // let go of the document.
    EXPECT_EQ(sales::OpenDrawer(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(DocumentReader(printer, 30).read(request()), document);
    EXPECT_EQ(sales::OpenDrawer(printer), 0) << printer.ResultCodeDescription;

    sent();
    DocumentReader(printer).read(request());
    // One command is the request itself, the rest are FF 3B, so this is the position of the
    // closing question. A fault placed there strikes when the data is already complete, and must
    // not cost the caller the document.
    const auto questions = static_cast<int>(sent().size()) - 1;
    for (const Fault fault : {Fault::Cut, Fault::Deaf}) {
        device.misbehave("FF 3B", fault, 0, questions);
        EXPECT_EQ(DocumentReader(printer).read(request()), document) << "which is there";
        EXPECT_EQ(printer.ResultCode, 0);
        EXPECT_TRUE(device.behave());
    }
}

TEST_F(Documents, ThatNobodyReadsToTheEndAreReadAway) {
    // Sends the request without reading a block, which leaves the till refusing other work with
    // 0x73. ResetECR has to fetch the remainder, even though one of the answers on the way is cut.
    ASSERT_EQ(printer.Send(request()), 0);
    EXPECT_EQ(sales::OpenDrawer(printer), 0x73);
    device.misbehave("FF 3B", Fault::Cut, 0, 3);
    EXPECT_EQ(printer.ResetECR(), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(sales::OpenDrawer(printer), 0);
}

}  // namespace
