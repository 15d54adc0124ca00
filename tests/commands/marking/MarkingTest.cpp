#include "commands/PrinterFixture.h"
#include "commands/documents/Documents.h"
#include "commands/marking/Marking.h"
#include "commands/marking/MarkingState.h"
#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/Tags.h"
#include "emulator/Protocols.h"
#include "emulator/till/Till.h"
#include "foundation/BinUtils.h"

using namespace talvex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

const std::string password = " 1E 00 00 00";
const std::string code = " 30 34 36 30 31 32 33 34 35 36 37 38 39";

struct Watcher : IBridgeEvents {
    std::vector<TimcDataOnline> sent;
    std::vector<std::string> receipts, failures;
    bool fails = false;

    bool IsSubscribed(const std::string&) override { return true; }
    void ShiftOpened(const std::string&) override {}
    void ShiftClosed(const std::string&) override {}
    void CashierNamed(const std::string&, const std::string&) override {}
    void CommandFailed(const std::string&, int failure, const std::string& text) override {
        failures.push_back(std::to_string(failure) + " " + text);
    }
    void CodeSent(const std::string&, const TimcDataOnline& data) override {
        sent.push_back(data);
        if (fails) throw std::runtime_error("no service");
    }
    void ReceiptClosed(const std::string&, int number, const std::vector<TexKi>& codes) override {
        receipts.push_back(std::to_string(number));
        for (const TexKi& sold : codes) receipts.back() += " " + sold.ki + "=" + sold.ofdstatus;
    }
};

struct Scanner : IMarkingScanner {
    std::string shown;
    void SendMCStatus(int port, ByteView status) override {
        if (port != 7) RaiseError(result::ScannerFailure, "no scanner there");
        shown = StrToHex(status.first(2));
    }
};

class MarkingFixture : public PrinterFixture {
  protected:
    MarkingFixture() {
        printer.BarCode = "460123456789";
        printer.ItemStatus = 1;
        printer.Connect();
        sent();
    }

    // As the bridge does before anybody can subscribe.
    void watch() {
        TEcrInfo info;
        ASSERT_TRUE(printer.FillEcrInfo(info));
        printer.SetBridgeEvents(&watcher);
        sent();
    }

    emulator::Till till{device};
    Watcher watcher;
};

class Marking : public MarkingFixture {
  protected:
    Marking() {
        device.answer("FF 61", "FF 61 00 03 00 05 07 00 0F 3D 08 01 00 01");
        device.answer("FF 67", "FF 67 00 45 0D 01");
    }
};

TEST_F(Marking, ChecksACode) {
    printer.MCCheckWithOSU = true;
    ASSERT_EQ(marking::Check(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(), ElementsAre("FF 61" + password + " 01 80 0D 00" + code));
    EXPECT_EQ(printer.CheckItemLocalResult, 3);
    EXPECT_EQ(printer.MarkingType2, 5);
    EXPECT_EQ(printer.KMServerErrorCode, 0);
    EXPECT_EQ(printer.KMServerCheckingStatus, 15);
    EXPECT_EQ(storage::GetTLVDataHex(printer), "3D 08 01 00 01");

    const struct {
        std::string answer;
        int result, error, status;
        std::string tags;
    } cases[] = {
        {"00 00 00 00", 0, -1, -1, ""},
        {"00 00 00 03 20 07 AA", 0, 32, 7, ""},
        {"00 00 00 03 05 07 AA", 0, 5, -1, ""},
        {"00 00 00 02 00", -7, 5, -1, ""},
    };
    for (const auto& [answer, result, error, status, tags] : cases) {
        device.answer("FF 61", "FF 61 00 " + answer);
        EXPECT_EQ(marking::Check(printer), result) << answer;
        EXPECT_EQ(printer.KMServerErrorCode, error) << answer;
        EXPECT_EQ(printer.KMServerCheckingStatus, status) << answer;
        EXPECT_EQ(storage::GetTLVDataHex(printer), tags) << answer;
    }
}

TEST_F(Marking, SendsNoTagsOfTheItemBefore) {
    device.answer("FF 4D", "FF 4D 00");
    device.answer("FF 0C", "FF 0C 00");
    device.answer("FF 46", "FF 46 00");
    printer.CustomerEmail = "a@b";
    printer.UserAttributeValue = "mdlp7/";
    printer.RegistrationNumber = 1;
    const std::string unit = "3C 08 01 00 0B";
    device.answer("FF 3B", "FF 3B 00 " + unit);
    device.answer("FF 0E", "FF 0E 00 " + unit);
    const struct {
        const char* name;
        std::function<void()> before;
        std::string tags;  // with their length
    } cases[] = {
        {"the host's", [&] { storage::SetTLVDataHex(printer, unit); }, "05 " + unit},
        {"the server's answer", [] {}, "00"},
        {"the binding's answer", [&] { marking::Bind(printer); }, "00"},
        {"the host's again", [&] { storage::SetTLVDataHex(printer, unit); }, "05 " + unit},
        {"the customer's", [&] { storage::FNSendCustomerEmail(printer); }, "00"},
        {"made for it",
         [&] {
             printer.TagNumber = 2108, printer.TagType = 0, printer.TagValueInt = 11;
             EXPECT_EQ(storage::GetTagAsTLV(printer), 0) << printer.ResultCodeDescription;
         },
         "05 " + unit},
        {"sent with the item",
         [&] {
             storage::SetTLVDataHex(printer, unit);
             storage::FNSendTLVOperation(printer);
         },
         "00"},
        {"a document's", [&] { EXPECT_EQ(printer.WithPassword<0xFF3B>(), 0); }, "00"},
        {"the host's behind it", [&] { storage::SetTLVDataHex(printer, unit); }, "05 " + unit},
        {"the registration's", [&] { EXPECT_EQ(documents::RequestRegistration(printer), 0); },
         "00"},
        {"a medicine's",
         [&] { EXPECT_EQ(marking::SellMedicine(printer), 0) << printer.ResultCodeDescription; },
         "00"},
    };
    for (const auto& [name, before, tags] : cases) {
        SCOPED_TRACE(name);
        before();
        sent();
        ASSERT_EQ(marking::Check(printer), 0) << printer.ResultCodeDescription;
        const std::string length = tags.substr(0, 2), bytes = tags.substr(2);
        EXPECT_THAT(sent(), ElementsAre("FF 61" + password + " 01 00 0D " + length + code + bytes));
    }
}

TEST_F(Marking, ChecksPartOfAPack) {
    printer.ItemStatus = 2;
    printer.DivisionalQuantity = true;
    printer.Numerator = "1", printer.Denominator = "3";
    ASSERT_EQ(marking::CheckQuantity(printer), 0) << printer.ResultCodeDescription;
    printer.ItemStatus = 1;
    EXPECT_EQ(marking::CheckQuantity(printer), 0);
    EXPECT_THAT(sent(),
                ElementsAre("FF 61" + password + " 02 00 0D 2D" + code +
                                " 3C 08 01 00 00 FF 03 08 00 00 01 00 00 00 00 00 00 0B 05 18 00 "
                                "0D 05 08 00 01 00 00 00 00 00 00 00 0E 05 08 00 03 00 00 00 00 "
                                "00 00 00",
                            "FF 61" + password + " 01 00 0D 00" + code));
    printer.Denominator = "x";
    EXPECT_EQ(marking::CheckQuantity(printer), -9);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("Denominator"));
}

TEST_F(Marking, BindsACode) {
    printer.MCOSUSign = true;
    printer.TLVData = {1, 2, 3};
    ASSERT_EQ(marking::Bind(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.MarkingType, 17677);
    EXPECT_EQ(printer.MarkingTypeEx, 1);
    EXPECT_EQ(printer.CheckItemLocalResult, -1);
    device.answer("FF 67", "FF 67 00 44 4D 01 03 00 05 02 00 0F");
    device.answer("DD", "DD 00 1E");
    EXPECT_EQ(marking::BindLoaded(printer), 0);
    EXPECT_EQ(printer.CheckItemLocalResult, 3);
    EXPECT_EQ(printer.KMServerCheckingStatus, 15);
    EXPECT_THAT(sent(), ElementsAre("FF 67" + password + " 0D" + code + " FF",
                                    "DD" + password + " 01 00" + code.substr(3),
                                    "FF 67" + password + " 0C"));
}

TEST_F(Marking, SendsTheOlderTag) {
    device.answer("FF 4D", "FF 4D 00");
    printer.GTIN = "04601234567890";
    const struct {
        int kind;
        std::string serialNumber, barCode, tag, serialAfterwards;
    } cases[] = {
        {17485, "ABC", "", "0B 00 44 4D 04 2F 4E F3 B2 D2 41 42 43", "ABC"},
        {3, "ABCDEFGHIJKLMNO", "",
         "15 00 44 4D 04 2F 4E F3 B2 D2 41 42 43 44 45 46 47 48 49 4A 4B 4C 4D", "ABCDEFGHIJKLM"},
        {2, "Б", "", "16 00 52 46 81 20 20 20 20 20 20 20 20 20 20 20 20 20 20 20 20 20 20 20",
         "Б                   "},
        {0, "", "12", "04 00 00 00 31 32", ""},
        {17677, "", "4601234567890", "08 00 45 0D 04 2F 4E F3 B2 D2", ""},
        {258, "", "A", "03 00 01 02 41", ""},
    };
    for (const auto& [kind, serialNumber, barCode, tag, serialAfterwards] : cases) {
        printer.MarkingType = kind;
        printer.SerialNumber = serialNumber, printer.BarCode = barCode;
        EXPECT_EQ(marking::SendItemCode(printer), 0) << kind << printer.ResultCodeDescription;
        EXPECT_THAT(sent(), ElementsAre("FF 4D" + password + " 8A 04 " + tag));
        EXPECT_EQ(printer.SerialNumber, serialAfterwards);
    }
}

TEST_F(Marking, NothingGoesOutThatWouldBeAnotherCode) {
    using Member = int (*)(TFiscalPrinter&);
    const struct {
        std::string property;
        Member member;
        std::function<void()> spoil;
        int result = -9;
    } cases[] = {
        {"BarCode", marking::Check, [&] { printer.BarCode = std::string(256, '1'); }},
        {"BarCode", marking::Check, [&] { printer.BarCode = "46漢"; }},
        {"Barcode", marking::Bind, [&] { printer.BarCode = std::string(249, '1'); }},
        {"BarCode", marking::BindLoaded, [&] { printer.BarCode = std::string(256, '1'); }},
        {"ItemStatus", marking::Check, [&] { printer.ItemStatus = 7; }},
        {"CheckItemMode", marking::Check, [&] { printer.CheckItemMode = 1; }},
        {"", marking::Check, [&] { printer.TLVData = Bytes(256); }, -42},
        {"GTIN", marking::SendItemCode, [&] { printer.GTIN = "281474976710656"; }},
        {"SerialNumber", marking::SendItemCode, [&] { printer.SerialNumber = ""; }},
        {"MarkingType", marking::SendItemCode, [&] { printer.MarkingType = 65536; }},
        {"BarCode", marking::SendItemCode,
         [&] { printer.MarkingType = 17677, printer.BarCode = "46a"; }},
        {"TagValueStr", marking::SellMedicine, [&] { printer.UserAttributeValue = ""; }},
        {"Barcode", marking::SellMedicine, [&] { printer.BarCode = std::string(249, '1'); }},
    };
    printer.MarkingType = 3, printer.GTIN = "1", printer.SerialNumber = "A";
    printer.UserAttributeValue = "A";
    printer.SaveState();
    for (const auto& [property, member, spoil, result] : cases) {
        printer.RestoreState();
        spoil();
        EXPECT_EQ(member(printer), result) << property;
        EXPECT_THAT(printer.ResultCodeDescription, HasSubstr(property));
    }
    EXPECT_EQ(marking::CheckAtServer(printer), -12);
    EXPECT_THAT(sent(), IsEmpty());
    printer.RestoreState();
    printer.ItemStatus = -1;
    EXPECT_EQ(marking::Check(printer), 0);
}

TEST_F(Marking, ScannerShowsWhatTheRegisterFound) {
    std::string status = "FE 00 0F";
    for (int i = 0; i < 48; ++i) status += " 01";
    device.answer("FE 0B", status);
    printer.MCScannerAutoSendMCStatus = true;
    EXPECT_EQ(marking::Check(printer), -12) << "there is none";
    Scanner scanner;
    printer.Marking().scanner = &scanner;
    EXPECT_EQ(marking::Check(printer), -50);
    EXPECT_EQ(marking::Bind(printer), 0) << "the code is in the receipt";
    EXPECT_EQ(printer.ResultCode, 0);
    printer.MCScannerComNumber = 7;
    EXPECT_EQ(marking::Check(printer), 0);
    EXPECT_EQ(scanner.shown, "0F 01");
    EXPECT_EQ(device.executed("FE 0B 00 00 00 00"), 4);
    printer.MCScannerKeyHex = "01 AB";
    device.answer("FE 0C", "FE 00 01");
    EXPECT_EQ(marking::AgreeScannerKey(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(device.executed("FE 0C 01 AB"), 1);
    EXPECT_THAT(printer.GetECRInput(), testing::Not(HasSubstr("AB")));
}

// The emulated fiscal storage keeps the code with its item, and its notification of it.
class MarkedSale : public MarkingFixture {
  protected:
    MarkedSale() { EXPECT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription; }

    void sell(const std::string& barCode, int (*bind)(TFiscalPrinter&) = marking::Bind) {
        printer.BarCode = barCode;
        printer.CheckType = 1, printer.Quantity = 1, printer.Price = Currency{100'000};
        printer.PaymentTypeSign = 4, printer.PaymentItemSign = 33;
        printer.StringForPrinting = "Сыр";
        EXPECT_EQ(sales::FNOperation(printer), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(bind(printer), 0) << printer.ResultCodeDescription;
    }

    void pay() {
        printer.Summ1 = Currency{1'000'000};
        EXPECT_EQ(sales::FNCloseCheckEx(printer), 0) << printer.ResultCodeDescription;
    }
};

TEST_F(MarkedSale, EachCodeStandsOnItsItem) {
    const std::string first =
                          "0104601234567890215ABC\x1D"
                          "93XYZ",
                      second = "0104601234567890215DEF";
    watch();
    watcher.fails = true;
    for (const std::string& barCode : {first, second}) {
        printer.BarCode = barCode;
        EXPECT_EQ(marking::Check(printer), 0);
        EXPECT_EQ(marking::Accept(printer), 0);
        EXPECT_EQ(printer.KMServerCheckingStatus, 15);
    }
    sell(first);
    sell(second);
    pay();
    const emulator::Document receipt = till.documents().back();
    std::string codes;
    for (const auto& item : receipt.content.all(1059))
        codes += std::string(item.part(2000).value.begin(), item.part(2000).value.end()) + "=" +
                 std::to_string(item.part(2106).whole()) + "/";
    EXPECT_EQ(codes, first + "=15/" + second + "=15/");

    ASSERT_EQ(watcher.sent.size(), 4u);
    const std::string shown = "0104601234567890215ABC<0x1D>93XYZ";
    EXPECT_EQ(watcher.sent[2].imcParams.ki, shown);
    EXPECT_TRUE(watcher.sent[2].onlineValidation.itemInfoCheckResult.imcCheckResult);
    EXPECT_EQ(watcher.sent[2].onlineValidation.markOperatorItemStatus,
              "itemEstimatedStatusCorrect");
    EXPECT_THAT(watcher.receipts, ElementsAre(std::to_string(receipt.number) + " " + shown +
                                              "=15 " + second + "=15"));

    ASSERT_EQ(printer.WithPassword<0xFF71>(), 0);
    EXPECT_EQ(printer.NotificationCount, 1);
    Bytes notification;
    while (std::ssize(notification) < printer.NotificationSize) {
        ASSERT_EQ(printer.WithPassword<0xFF72>(), 0);
        EXPECT_EQ(printer.DataOffset, std::ssize(notification));
        notification.insert(notification.end(), printer.DataBlock.begin(), printer.DataBlock.end());
    }
    printer.CheckSum = static_cast<int>(emulator::crc16(notification, 0x1021));
    EXPECT_EQ(marking::ConfirmNotificationRead(printer), 0);
    EXPECT_EQ(printer.WithPassword<0xFF70>(), 0);
    EXPECT_EQ(printer.MessageCount, 0);
    EXPECT_EQ(printer.WithPassword<0xFF68>(), 0);
    EXPECT_EQ(printer.FECRDate, 25569) << "no date at all";
    EXPECT_EQ(printer.FECRTime, 0);
}

TEST_F(MarkedSale, CodesWaitUntilTheirItemIsPrinted) {
    till.printingTakes(2);
    for (const auto bind : {marking::Bind, marking::BindLoaded}) {
        sell("0104601234567890215ABC", bind);
        EXPECT_EQ(printer.WaitForPrinting(), 0);
    }
}

TEST_F(MarkedSale, UncheckedCodeNeverCountsAsChecked) {
    watch();
    printer.BarCode = "0104601234567890215ABC";
    EXPECT_EQ(marking::Check(printer), 0);
    EXPECT_EQ(marking::Decline(printer), 0);
    sell("0104601234567890215DEF");
    const TimcDataOnline& unchecked = watcher.sent.back();
    EXPECT_FALSE(unchecked.offlineValidation.fmCheckResult);
    EXPECT_FALSE(unchecked.onlineValidation.itemInfoCheckResult.imcCheckFlag);
    EXPECT_EQ(sales::CancelCheck(printer), 0);
    sell("0104601234567890215DEF");
    pay();
    const emulator::Document receipt = till.documents().back();
    EXPECT_THAT(watcher.receipts,
                ElementsAre(std::to_string(receipt.number) + " 0104601234567890215DEF=-1"))
        << "neither what was cancelled nor what was declined";
    EXPECT_EQ(receipt.content.part(1059).part(2106).whole(), 0);
}

// Whoever has asked about it may have gone, or has never got the answer.
TEST_F(MarkedSale, CodeThatNobodyDecidedUponHoldsUpNoOther) {
    watch();
    const std::string left = "0104601234567890215ABC", sold = "0104601234567890215DEF";
    for (const std::string& barCode : {left, sold}) {
        printer.BarCode = barCode;
        EXPECT_EQ(marking::Check(printer), 0) << printer.ResultCodeDescription;
    }
    EXPECT_EQ(marking::Accept(printer), 0) << printer.ResultCodeDescription;
    sell(left);
    sell(sold);
    printer.Summ1 = Currency{1'000'000};
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    const emulator::Document receipt = till.documents().back();
    const auto items = receipt.content.all(1059);
    EXPECT_EQ(items[0].part(2106).whole(), 0);
    EXPECT_EQ(items[1].part(2106).whole(), 15);
    EXPECT_THAT(watcher.receipts,
                ElementsAre(testing::StartsWith(std::to_string(receipt.number) + " " + left + "=")))
        << "though this closing tells no number";
}

TEST_F(MarkedSale, MedicineIsSoldWithAllItsTags) {
    printer.CheckType = 1, printer.Quantity = 1, printer.Price = Currency{100'000};
    printer.PaymentTypeSign = 4, printer.PaymentItemSign = 1;
    printer.UserAttributeValue = "mdlp7/";
    EXPECT_EQ(marking::SellMedicine(printer), 0) << printer.ResultCodeDescription;
    printer.Summ1 = Currency{-10'000};
    sent();
    EXPECT_EQ(sales::FNCloseCheckMdlp(printer), -9);
    EXPECT_THAT(sent(), IsEmpty());
    printer.UserAttributeName = "mdlp";
    printer.Summ1 = Currency{100'000};
    EXPECT_EQ(sales::FNCloseCheckMdlp(printer), 0) << printer.ResultCodeDescription;
    const emulator::Tag receipt = till.documents().back().content;
    EXPECT_EQ(receipt.part(1059).part(1191).text(), "mdlp7/");
    EXPECT_EQ(receipt.part(1084).part(1086).text(), "mdlp7/");
    EXPECT_EQ(receipt.part(1059).part(2000).value.size(), 13u);
}

TEST_F(MarkedSale, WatcherHearsOfTheSameRegisterAfterReconnecting) {
    watch();
    device.answer("13", "13 64");
    printer.RequestErrorDescription = false;
    EXPECT_EQ(service::Beep(printer), 100);
    printer.Disconnect();
    printer.Connect();
    EXPECT_EQ(service::Beep(printer), 100);
    printer.Disconnect();
    EXPECT_EQ(service::Beep(printer), 100) << "it may be another one";
    EXPECT_EQ(watcher.failures.size(), 2u);
    EXPECT_THAT(watcher.failures[0], testing::StartsWith("100 "));
}

}  // namespace
