// 1C's receipts, corrections and marking requests, as they are read.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

#include "onec/documents/MarkingXml3.h"
#include "onec/documents/ReceiptXml3.h"

using namespace talvex;
using testing::HasSubstr;

namespace {

// An empty result means that nothing was thrown, so tests of a refusal compare with the full
// message or with "".
std::string failure(const std::function<void()>& work) {
    try {
        work();
        return "";
    } catch (const std::exception& error) {
        return error.what();
    }
}

// A text that is not found fails the test, since the XML would otherwise stay as it was and the
// case prove nothing. Just the first occurrence is replaced, so the searched text has to be the
// one meant.
std::string replaced(std::string text, std::string_view what, std::string_view with) {
    const auto at = text.find(what);
    EXPECT_NE(at, std::string::npos) << what;
    return at == std::string::npos ? text : text.replace(at, what.size(), with);
}

Bytes bytes(std::string_view text) { return Bytes(text.begin(), text.end()); }

// Names are limited to 10 here to show the cut. The default standard is 2.2, and 21 selects the
// older one.
TPositions1C read(std::string_view xml, int standard = 22, Package package = Package::Receipt) {
    TPositions1C receipt;
    receipt.BPOVersion = standard;
    receipt.ItemNameLength = 10;
    ReadFromXML(receipt, xml, package);
    return receipt;
}

// Some values are odd on purpose: spaces around AgentSign, an empty DiscountSum and Department,
// and empty child elements. The cases of refusal below each change one place of this text, so an
// edit here has to keep their search strings.
const std::string sale22 = R"(<?xml version="1.0" encoding="UTF-8"?>
<CheckPackage>
  <Parameters PaymentType="1" TaxVariant="0" CashierName="Иванова" AgentSign=" 3 ">
    <AgentData/><UserAttribute Name="Карта" Value="17"/>
  </Parameters>
  <Positions>
    <TextString Text="Добрый день"/>
    <FiscalString Name="Чай индийский" Quantity="1.5" PriceWithDiscount="10.50"
                  SumWithDiscount="15.75" DiscountSum="" Department="" Tax="20/120">
      <GoodCodeData StampType="5408" GTIN="04601234567890" State="1"/><AgentData/>
      <PurveyorData PurveyorPhone=""/>
    </FiscalString>
    <Barcode BarcodeType="QR" Barcode="t=1"/>
  </Positions>
  <Payments Cash="20" ElectronicPayment="0.5" AdvancePayment="0" Credit="0" CashProvision="0"/>
</CheckPackage>)";

TEST(ReceiptXml, ReadsASale) {
    const TPositions1C receipt = read(sale22);
    ASSERT_EQ(receipt.Items.size(), 3u);
    EXPECT_EQ(std::get<TNonFiscalString>(receipt.Items[0]).Text, "Добрый день");
    const auto& line = std::get<TFiscalString22>(receipt.Items[1]);
    // The name is cut to 10 characters, not bytes: three letters, a space and six more, though
    // each Cyrillic letter takes two bytes in UTF-8.
    EXPECT_EQ(line.Name, "Чай индийс");
    EXPECT_EQ(line.Quantity, 1.5);
    EXPECT_EQ(line.Tax, 5);
    // Checks two fields at once. The XML gives neither, so 4 and 1 are the defaults.
    EXPECT_EQ(line.SignMethodCalculation * 10 + line.SignCalculationObject, 41);
    EXPECT_EQ(line.ItemCodeData.StampType, "5408");
    // The same empty AgentData counts as given for the receipt but not for the line, while a
    // PurveyorData whose phone is blank does count.
    EXPECT_TRUE(receipt.AgentData.Enabled);
    EXPECT_FALSE(line.AgentData.Enabled);
    EXPECT_TRUE(line.PurveyorData.Enabled);
    EXPECT_EQ(receipt.UserAttribute.Value, "17");
    // Currency holds ten-thousandths, so 0.5 is 5,000 units.
    EXPECT_EQ(receipt.ElectronicPayment, Currency{5'000});
}

TEST(ReceiptXml, ReadsASaleOfTheOlderStandard) {
    const TPositions1C receipt = read(
        R"(<CheckPackage><Parameters PaymentType="2" TaxVariant="1"/><Positions>
        <FiscalString Name="Чай" Quantity="3" Price="4" Amount="10" Tax="none" Department="2"/>
        </Positions><Payments Cash="1" CashLessType3="9" ElectronicPayment="5"/></CheckPackage>)",
        21);
    const auto& line = std::get<TFiscalString>(receipt.Items.at(0));
    // The sum stands for 10 of amount, 4 for the tax "none" and 2 of department.
    EXPECT_EQ(line.Amount + line.Tax + line.Department, 16);
    EXPECT_EQ(receipt.Payment3, Currency{90'000});
    // ElectronicPayment belongs to the newer standard, so the 5 given here is passed over without
    // a complaint.
    EXPECT_EQ(receipt.ElectronicPayment, Currency{});
}

// The sale line is dropped and the text and barcode remain. A foreign root gives an empty document
// here, whereas a receipt with the wrong root is refused.
TEST(ReceiptXml, TextsHaveNoSales) {
    std::string text = replaced(sale22, "<CheckPackage>", "<Document>");
    text = replaced(text, "</CheckPackage>", "</Document>");
    EXPECT_EQ(read(text, 22, Package::Text).Items.size(), 2u);
    EXPECT_EQ(read("<Other/>", 22, Package::Text).Items.size(), 0u);
}

// An attribute that is missing is told apart from one that is empty or wrong: the first is
// reported by name, the others with their value. The decimal comma is refused too, whatever the
// locale.
TEST(ReceiptXml, RefusesWhatCannotBeRight) {
    const struct {
        const char *what, *with, *failure;
    } cases[] = {
        {"\"15.75\"", "\"10,00\"", "Wrong Double XML Value SumWithDiscount: 10,00"},
        {"\"1.5\"", "\"\"", "Wrong Double XML Value Quantity: "},
        {"\"1.5\"", "\"1e15\"", "Wrong Double XML Value Quantity: 1e15"},
        {"Cash=\"20\"", "Cash=\"2O\"", "Wrong Decimal XML Value Cash: 2O"},
        {" Credit=\"0\"", "", "No XML attribute Credit"},
        {"20/120", "7", "Invalid Tax Value: 7"},
        {"PaymentType=\"1\"", "PaymentType=\"5\"", "Wrong Integer XML Value PaymentType: 5"},
        {" 3 ", "8", "Wrong Integer XML Value AgentSign: 8"},
        {" Value=\"17\"", "", "No XML attribute Value"},
    };
    for (const auto& [what, with, expected] : cases)
        EXPECT_EQ(failure([&] { read(replaced(sale22, what, with)); }), expected);
    EXPECT_EQ(failure([] { read("<Document/>"); }), "Error XML CheckPackage node ");
    // This is not well-formed XML, so the wording comes from the parser and is not fixed by the
    // test.
    EXPECT_NE(failure([] { read("<CheckPackage>"); }), "");
}

TEST(ReceiptXml, ReadsCorrections) {
    const std::string xml = R"(<CheckCorrectionPackage>
        <Parameters CashierName="Иванова" CorrectionType="0" TaxVariant="2" PaymentType="1"
            CorrectionBaseDate="2021-03-05T00:00:00" Sum="60" SumTAX20="10" SumTAX118="3"/>
        <Payments Cash="60" ElectronicPayment="0" AdvancePayment="0" Credit="0" CashProvision="0"
            CashLessType2="20"/></CheckCorrectionPackage>)";
    const auto correction = ParseCheckCorrection22(xml);
    // SumTAX20 fills the field still called SumTAX18, so 10 roubles appear there as 100,000 units.
    EXPECT_EQ(correction.SumTAX18, Currency{100'000});
    EXPECT_EQ(correction.SumTAX118, Currency{30'000});
    EXPECT_EQ(correction.CorrectionBaseDate, 44260);
    // Each reading gives a new Id, so the same XML read twice counts as two corrections.
    EXPECT_NE(correction.Id, ParseCheckCorrection22(xml).Id);
    const auto older = ParseCheckCorrection(xml);
    // 600,000 units of cash, 200,000 of CashLessType2 and the tax type 2 make 800,002.
    EXPECT_EQ(older.Cash.units + older.CashLessType2.units + older.TaxType, 800'002);

    const std::string without = replaced(xml, " ElectronicPayment=\"0\"", "");
    // Both names fill one field, so a package that gives the two is refused rather than one sum
    // silently winning.
    const std::string twice = replaced(xml, "SumTAX20", "SumTAX18=\"5\" SumTAX20");
    const std::string noDate = replaced(xml, "2021-03-05", "0001-01-01");
    EXPECT_EQ(failure([&] { ParseCheckCorrection22(without); }),
              "No XML attribute ElectronicPayment");
    EXPECT_EQ(failure([&] { ParseCheckCorrection22(twice); }), "Error in tax sums");
    // The year 1 is an empty date and is read as 0, not as an error.
    EXPECT_EQ(ParseCheckCorrection22(noDate).CorrectionBaseDate, 0);
    EXPECT_EQ(failure([] {
                  ParseCheckCorrection(
                      "<CheckCorrectionPackage><Parameters PaymentType=\"1\" "
                      "TaxVariant=\"0\"/></CheckCorrectionPackage>");
              }),
              "Error XML Payments node ");
}

// The line break inside the base64 of EAN13 belongs to the test: the value must still be read as
// 46000. The tea carries several codes at once, so that their precedence can be checked.
const std::string sale3 = R"(<CheckPackage>
  <Parameters OperationType="1" TaxationSystem="0" TimeZone="">
    <VendorData VendorPhone="" VendorName=""/><CustomerDetail/>
    <IndustryAttribute DocumentDate="05.03.2021"/>
  </Parameters>
  <Positions>
    <FiscalString Name="Чай" Quantity="1" PriceWithDiscount="100" AmountWithDiscount="100"
        VATRate="0"><AgentData AgentPhone=""/>
      <GoodCodeData EAN13="NDYw
        MDA=" GS1.M="MDEwNDYwMTIzNDU2Nzg5MDIxQUJD" MI="RU-1"/></FiscalString>
    <FiscalString Name="Сок" Quantity="1" PriceWithDiscount="100" AmountWithDiscount="100"
        VATRate="20" VATAmount="16.67" MarkingCode="MDEyMw==">
      <IndustryAttribute DocumentNumber="7"/></FiscalString>
    <Barcode Type="QR" Value="a" ValueBase64="Yg=="/>
  </Positions>
  <Payments ElectronicPayment="200" PrePayment="0" PostPayment="0" Barter="0"/>
  <ElectronicPaymentInfo>
    <ElectronicPayment Amount="123.45" PaymentMethod="255" Identifiers="Б"/>
  </ElectronicPaymentInfo>
</CheckPackage>)";

standard3::TPositions1C3 read3(std::string_view xml) {
    standard3::TPositions1C3 receipt;
    ReadFromXML(receipt, xml);
    return receipt;
}

TEST(ReceiptXml3, ReadsASale) {
    const auto receipt = read3(sale3);
    // An empty time zone has to differ from a real offset, zero included, hence -255.
    EXPECT_EQ(receipt.TimeZone, -255);
    // Elements whose attributes are all blank do not count, and neither does an IndustryAttribute
    // with nothing but a date. The one of the juice, with a document number, does.
    EXPECT_FALSE(receipt.VendorData.Enabled || receipt.CustomerDetail.Enabled ||
                 receipt.IndustryAttribute.Enabled);
    const auto& tea = std::get<standard3::TFiscalString32>(receipt.Items.at(0));
    const auto& juice = std::get<standard3::TFiscalString32>(receipt.Items.at(1));
    EXPECT_FALSE(tea.AgentData.Enabled);
    EXPECT_TRUE(juice.IndustryAttribute.Enabled);
    EXPECT_EQ(juice.MarkingCode, bytes("0123"));
    // The juice has 16.67, which is 100 times 20 / 120. The tea is untaxed and needs no sum, so
    // the receipt counts as having them all.
    EXPECT_TRUE(HasTaxSums(receipt));
    EXPECT_FALSE(HasTaxSums(read3(replaced(sale3, "\"16.67\"", "\"\" ExciseAmount=\"\""))))
        << "the untaxed tea beside it says nothing of the juice";
    const std::string none = replaced(sale3, "\"16.67\"", "\"0\"");
    EXPECT_FALSE(HasTaxSums(read3(none))) << "the register works it out";
    // A tax of 0 is right when the line itself costs 0, so it counts as given here. The search
    // text spans a line break and its eight spaces, so a change to the layout of sale3 breaks it.
    EXPECT_TRUE(
        HasTaxSums(read3(replaced(none, "AmountWithDiscount=\"100\"\n        VATRate=\"20\"",
                                  "AmountWithDiscount=\"0\" VATRate=\"20\""))));
    // ValueBase64 wins over Value when both are there: the result is b and not a.
    EXPECT_EQ(std::get<standard3::TBarcode32>(receipt.Items.at(2)).Barcode, bytes("b"));
    // Б becomes C1, its place in Windows-1251.
    EXPECT_EQ(receipt.ElectronicPayments.at(0).Identifiers, Bytes{0xC1});
    EXPECT_EQ(receipt.ElectronicPayments.at(0).PaymentMethod, 255);

    standard3::TGoodCodeData codes = tea.GoodCodeData;
    // EAN13 is taken ahead of GS1.M. Once it is cleared, GS1.M is used, and the serial number ABC
    // is what follows the 21 in its text.
    EXPECT_EQ(GetItemCodeData(codes).MarkingType, 0x450D);
    EXPECT_EQ(GetItemCodeData(codes).Barcode, bytes("46000"));
    codes.EAN13.clear();
    EXPECT_EQ(GetItemCodeData(codes).MarkingType, 0x444D);
    EXPECT_EQ(GetItemCodeData(codes).SerialNumber, bytes("ABC"));
    // A code with nothing but F3 has no marking type and gives -1.
    EXPECT_EQ(standard3::GetItemCodeData({.F3 = {1}}).MarkingType, -1);
}

TEST(ReceiptXml3, RefusesWhatCannotBeRight) {
    // 255 is accepted in the sale above, so 256 marks the first value beyond the limit.
    const std::pair<std::string, const char*> cases[] = {
        {replaced(sale3, "\"255\"", "\"256\""), "Wrong Integer XML Value PaymentMethod: 256"},
        {replaced(sale3, "OperationType=\"1\"", "OperationType=\"0\""),
         "Wrong Integer XML Value OperationType: 0"},
        {replaced(sale3, "\"16.67\"", "\"16,67\""), "Wrong Double XML Value VATAmount: 16,67"},
        {replaced(sale3, "VATRate=\"20\"", "VATRate=\"21\""), "Invalid Tax Value: 21"},
    };
    for (const auto& [xml, expected] : cases)
        EXPECT_EQ(failure([&, &xml = xml] { read3(xml); }), expected);
    EXPECT_NE(failure([] { read3(replaced(sale3, "MDEyMw==", "*")); }), "");
}

TEST(MarkingXml3, AsksAndAnswers) {
    const auto request = standard3::LoadRequestKM(
        "<RequestKM MarkingCode=\"MDEy\" PlannedStatus=\"1\" Quantity=\"1.5\" "
        "WaitForResult=\"true\">"
        "<FractionalQuantity Numerator=\"1\" Denominator=\"2\"/></RequestKM>");
    EXPECT_EQ(request.MarkingCode, bytes("012"));
    // Whether an attribute was given is kept apart from its value, so a missing measure is not
    // confused with a measure of 0.
    EXPECT_TRUE(request.HasQuantity && request.WaitForResult && request.FractionalQuantity);
    EXPECT_FALSE(request.HasMeasureOfQuantity);
    EXPECT_EQ(request.Denominator, 2);
    EXPECT_EQ(failure([] { standard3::LoadRequestKM("<Request/>"); }), "Wrong XML RequestKM Table");
    EXPECT_THAT(standard3::RequestKMResultToXML(true, false),
                HasSubstr("<RequestKMResult Checking=\"true\" CheckingResult=\"false\" />"));
    EXPECT_THAT(standard3::ProcessingKMResultToXML("1", true, -1, std::nullopt, 2),
                HasSubstr("GUID=\"1\" Result=\"true\" ResultCode=\"0\" HandleCode=\"2\""));
}

}  // namespace
