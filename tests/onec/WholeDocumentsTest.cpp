// Whole documents of 1C with everything filled in that they may hold, no two values alike, and all
// that the fiscal storage has signed of them.

#include "onec/DeviceFixture.h"
#include "onec/device/Printing1C.h"
#include "onec/receipts/Receipts17.h"
#include "onec/receipts/Receipts3.h"

using emulator::Tag;

namespace {

// What the register adds on its own account: who and where it is, the time and the numbers.
bool isOfRegister(const Tag& tag) {
    // made() asks this of a document's outermost tags only. One of these numbers nested inside
    // another tag would still be printed and compared.
    constexpr int numbers[] = {1012, 1018, 1037, 1038, 1040, 1041, 1042, 1077};
    return std::ranges::find(numbers, tag.number) != std::end(numbers);
}

// A line for each tag.
std::string textOf(const Tag& tag) {
    // A tag without parts is its number and value, such as "1021 Иванова". A composite tag puts
    // its parts in brackets, with a line break between them and none before the first.
    if (tag.parts.empty()) return fmt::format("{} {}", tag.number, tag.text());
    std::string text;
    for (const Tag& part : tag.parts) text += (text.empty() ? "" : "\n") + textOf(part);
    return fmt::format("{} ({})", tag.number, text);
}

// The same of a shorter text, in which commas stand between tags.
std::string lines(std::string_view text) {
    // Lets an expected text be wrapped freely after commas. "1084 (1085 Карта, 1086 17)" becomes
    // the two lines that textOf() gives for that tag. A line break that follows no comma stays,
    // and no expected value may contain a comma.
    std::string result;
    bool isBehindComma = false;
    for (const char c : text) {
        // The flag stays set while blanks are skipped, so a line break and the indentation after
        // it vanish together. Spaces before a comma are kept, which matters for a value padded
        // with spaces, such as tag 1245.
        if (isBehindComma && (c == ' ' || c == '\n')) continue;
        isBehindComma = c == ',';
        result += isBehindComma ? '\n' : c;
    }
    return result;
}

// Each test calls open() once, then has made22() or made3() hand one package to the driver, and
// compares the text of the document that the emulated register stored with the expected one.
// Answers returned to 1C are not looked at.
class WholeDocuments : public Device1C {
  protected:
    // The register's table is filled in before the driver object opens, and the shift is opened
    // last, through the driver itself. The format decides much of what is expected: the same kind
    // of package gives different tags under "2" and under "4".
    void open(int standard, const char* format) {
        till.set(17, 1, 17, format);
        till.set(18, 1, 5, "63");  // registered for every tax system
        object.BPOVersion = standard;
        // Any standard but 22 goes to Open3(). The tests pass 32 for it.
        standard == 22 ? object.Open2() : object.Open3();
        call([&] { printing::OpenShift(object); });
    }

    // What a document of 1C became, by the departments' sums and the tags.
    template <class Make>
    std::string made(Make make) {
        // The count taken beforehand shows whether the call added exactly one document. If it did
        // not, the word "nothing" is compared, not some earlier document that happens to be last.
        const std::size_t before = till.documents().size();
        EXPECT_EQ(failure([&] { call(make); }), "");
        if (till.documents().size() != before + 1) return "nothing";
        const emulator::Document document = till.documents().back();
        // The text starts with a line break because the expected raw strings have one right after
        // their opening bracket.
        std::string text = fmt::format("\nform {}\n", static_cast<int>(document.form));
        // Four sums belong to each of 16 departments: numbers 16 to 19 give 16 / 4 + 1 = 5. Zero
        // sums are left out. They are read as they stand and not as a difference from before, so a
        // test should make one document only.
        for (int number = 0; number < 4 * 16; ++number)
            if (const auto sum = till.money(number))
                text += fmt::format("department {}: {}\n", number / 4 + 1, sum);
        // The tags keep the order of the document, so an expected text fixes their order as well
        // as their values.
        for (const Tag& tag : document.content.parts)
            if (!isOfRegister(tag)) text += textOf(tag) + "\n";
        return text;
    }
    std::string made22(const std::string& package, bool isCorrection = false) {
        int number = 0, shift = 0;
        std::string sign, site;
        return made([&] {
            if (isCorrection) {
                // This method takes no bool, unlike ProcessCheck(), so the two cannot be chosen by
                // one conditional expression as in made3().
                standard22::ProcessCheckCorrection(object, package, number, shift, sign, site);
            } else {
                standard22::ProcessCheck(object, false, package, number, shift, sign, site);
            }
        });
    }
    std::string made3(const std::string& package, bool isCorrection = false) {
        std::string answer;
        return made([&] {
            (isCorrection ? standard3::ProcessCorrectionCheck : standard3::ProcessCheck)(
                object, false, package, answer);
        });
    }
};

// The positions add up to 150 + 11 + 12 + 13 + 14 + 15 = 215, and so do the payments, 63 + 20 + 30
// + 45 + 57. Change one side and the other has to follow. Sums are expected in hundredths, hence
// 21500 in tag 1020.
TEST_F(WholeDocuments, SaleOfStandard22) {
    open(22, "2");
    // No tax is given here, so it is worked out of each sum: 150 * 20 / 120 = 25.00 and 14 * 20 /
    // 120 = 2.33, which give 2500 and 233. For the rates 0 and none the totals 1104 and 1105 hold
    // the turnover. Some codes become bits: TaxVariant 2 is 1 << 2 = 4 in tag 1055, and agent 6 is
    // 1 << 6 = 64 in tag 1222. In tag 1162 the GTIN is a six-byte number, high byte first,
    // followed by the letters of the serial number. Positions without a department count in
    // department 1.
    EXPECT_EQ(made22(R"(<CheckPackage>
<Parameters PaymentType="1" TaxVariant="2" CashierName="Иванова" CashierVATIN="770000000001"
  CustomerEmail="c@x.ru" CustomerPhone="+71" SenderEmail="s@x.ru" CustomerInfo="Петров"
  CustomerINN="770000000002" AgentSign="1" AdditionalAttribute="Доп">
  <AgentData PayingAgentOperation="Приём" PayingAgentPhone="+72" ReceivePaymentsOperatorPhone="+73"
    MoneyTransferOperatorPhone="+74" MoneyTransferOperatorName="Перевод"
    MoneyTransferOperatorAddress="Тула" MoneyTransferOperatorVATIN="770000000003"/>
  <PurveyorData PurveyorPhone="+75" PurveyorName="Склад" PurveyorVATIN="770000000004"/>
  <UserAttribute Name="Карта" Value="17"/>
</Parameters>
<Positions>
  <FiscalString Name="Чай" Quantity="1.5" PriceWithDiscount="100" SumWithDiscount="150"
    DiscountSum="5" SignMethodCalculation="3" SignCalculationObject="2" Tax="20" Department="5"
    SignSubjectCalculationAgent="6" ExciseAmount="1.15" CountryOfOrigin="643"
    CustomsDeclaration="ГТД" AdditionalAttribute="Байховый" MeasurementUnit="кг">
    <GoodCodeData StampType="5408" GTIN="04601234567890" SerialNumber="ABC"/>
    <AgentData PayingAgentOperation="Заказ" PayingAgentPhone="+76"
      ReceivePaymentsOperatorPhone="+77" MoneyTransferOperatorPhone="+78"
      MoneyTransferOperatorName="Почта" MoneyTransferOperatorAddress="Орёл"
      MoneyTransferOperatorVATIN="770000000005"/>
    <PurveyorData PurveyorPhone="+79" PurveyorName="Завод" PurveyorVATIN="770000000006"/>
  </FiscalString>
  <FiscalString Name="Б" Quantity="1" PriceWithDiscount="11" SumWithDiscount="11" Tax="10"/>
  <FiscalString Name="В" Quantity="1" PriceWithDiscount="12" SumWithDiscount="12" Tax="0"/>
  <FiscalString Name="Г" Quantity="1" PriceWithDiscount="13" SumWithDiscount="13" Tax="none"/>
  <FiscalString Name="Д" Quantity="1" PriceWithDiscount="14" SumWithDiscount="14" Tax="20/120"/>
  <FiscalString Name="Е" Quantity="1" PriceWithDiscount="15" SumWithDiscount="15" Tax="10/110"/>
</Positions>
<Payments Cash="63" ElectronicPayment="20" AdvancePayment="30" Credit="45" CashProvision="57"/>
</CheckPackage>)"),
              lines(R"(
form 3
department 1: 6500
department 5: 15000
1021 Иванова, 1054 1, 1055 4
1059 (1030 //Чай, 1079 10000, 1023 1.5, 1043 15000, 1199 1, 1200 2500, 1214 3, 1212 2,
    1162 44 4D 04 2F 4E F3 B2 D2 41 42 43, 1230 643, 1231 ГТД, 1191 Байховый, 1197 кг, 1229 115,
    1223 (1044 Заказ, 1073 +76, 1074 +77, 1075 +78, 1026 Почта, 1005 Орёл, 1016 770000000005),
    1224 (1171 +79, 1225 Завод), 1226 770000000006, 1222 64)
1059 (1030 //Б, 1079 1100, 1023 1, 1043 1100, 1199 2, 1200 100, 1214 4, 1212 1)
1059 (1030 //В, 1079 1200, 1023 1, 1043 1200, 1199 5, 1200 0, 1214 4, 1212 1)
1059 (1030 //Г, 1079 1300, 1023 1, 1043 1300, 1199 6, 1200 0, 1214 4, 1212 1)
1059 (1030 //Д, 1079 1400, 1023 1, 1043 1400, 1199 3, 1200 233, 1214 4, 1212 1)
1059 (1030 //Е, 1079 1500, 1023 1, 1043 1500, 1199 4, 1200 136, 1214 4, 1212 1)
1020 21500, 1031 6300, 1081 2000, 1215 3000, 1216 4500, 1217 5700, 1102 2500, 1103 100, 1104 1200,
1105 1300, 1106 233, 1107 136, 1008 +71, 1008 c@x.ru, 1117 s@x.ru, 1192 Доп, 1044 Приём, 1073 +72,
1074 +73, 1075 +74, 1026 Перевод, 1005 Тула, 1016 770000000003, 1171 +75, 1057 2
1084 (1085 Карта, 1086 17)
1227 Петров, 1228 770000000002, 1203 770000000001
)"));
}

// A correction of this standard has no positions, so no department sums are expected, and the
// taxes come from the package as they are: SumTAX20="1" is 100 in tag 1102. Of the date of its
// basis only the day survives, with 00:00 for the time.
TEST_F(WholeDocuments, CorrectionOfStandard22) {
    open(22, "2");
    EXPECT_EQ(made22(R"(<CheckCorrectionPackage>
<Parameters CashierName="Иванова" CashierVATIN="770000000001" CorrectionType="1" TaxVariant="2"
  PaymentType="3" CorrectionBaseName="Акт" CorrectionBaseNumber="17"
  CorrectionBaseDate="2021-03-05T14:07:09" Sum="215" SumTAX20="1" SumTAX10="2" SumTAX0="3"
  SumTAXNone="4" SumTAX120="5" SumTAX110="6"/>
<Payments Cash="63" ElectronicPayment="20" AdvancePayment="30" Credit="45" CashProvision="57"/>
</CheckCorrectionPackage>)",
                     true),
              lines(R"(
form 31
1173 1, 1021 Иванова, 1054 3, 1055 4, 1020 21500, 1031 6300, 1081 2000, 1215 3000, 1216 4500,
1217 5700, 1102 100, 1103 200, 1104 300, 1105 400, 1106 500, 1107 600, 1203 770000000001,
1177 Акт, 1179 17, 1178 05.03.21 00:00
)"));
}

// The first position and the payments are fixed: the payments make 65 + 20 + 30 + 45 + 55 = 215
// and the position 150, so otherLines must add up to 65. The two electronic payments, 12.50 and
// 7.50, likewise make up the 20 paid electronically. The correction data stand in every package,
// and a sale is expected to leave them out.
std::string package3(const char* type, const std::string& otherLines) {
    return "<CheckPackage><Parameters OperationType=\"" + std::string(type) + R"("
  CashierName="Иванова" CashierINN="770000000001" TaxationSystem="2" CustomerEmail="c@x.ru"
  CustomerPhone="+71" SenderEmail="s@x.ru" AgentType="1" AdditionalAttribute="Доп"
  OperationOnline="true">
  <CorrectionData Type="1" Description="Акт" Date="2021-03-05T14:07:09" Number="17"/>
  <AgentData AgentOperation="Приём" AgentPhone="+72" PaymentProcessorPhone="+73"
    AcquirerOperatorPhone="+74" AcquirerOperatorName="Перевод" AcquirerOperatorAddress="Тула"
    AcquirerOperatorINN="770000000003"/>
  <VendorData VendorPhone="+75" VendorName="Склад" VendorINN="770000000004"/>
  <UserAttribute Name="Карта" Value="18"/>
  <CustomerDetail Info="Петров" INN="770000000002" DateOfBirth="1980-02-01T00:00:00"
    Citizenship="398" DocumentTypeCode="21" DocumentData="4509" Address="Псков"/>
  <OperationalAttribute DateTime="2022-04-06T15:08:10" OperationID="9" OperationData="Смена"/>
  <IndustryAttribute IdentifierFOIV="030" DocumentDate="07.05.2023" DocumentNumber="31"
    AttributeValue="Аптека"/>
</Parameters>
<Positions>
  <FiscalString Name="Чай" Quantity="1.5" PriceWithDiscount="100" AmountWithDiscount="150"
    DiscountAmount="5" PaymentMethod="3" CalculationSubject="2" VATRate="20" VATAmount="7"
    Department="5" CalculationAgent="6" ExciseAmount="1.15" CountryOfOrigin="643"
    CustomsDeclaration="ГТД" AdditionalAttribute="Байховый" MeasurementUnit="кг"
    MeasureOfQuantity="11" MarkingCode="MDEyMzQ1Njc4OQ==">
    <IndustryAttribute IdentifierFOIV="032" DocumentDate="08.06.2024" DocumentNumber="33"
      AttributeValue="Рынок"/>
    <GoodCodeData MarkingCode="NDU2Nw==" NotIdentified="QTE=" EAN8="QTI=" EAN13="QTM=" ITF14="QTQ="
      GS1.0="QTU=" GS1.M="QTY=" KMK="QTc=" MI="A8" EGAIS20="QTk=" EGAIS30="QjA=" F1="QjE="
      F2="QjI=" F3="QjM=" F4="QjQ=" F5="QjU=" F6="QjY="/>
    <AgentData AgentOperation="Заказ" AgentPhone="+76" PaymentProcessorPhone="+77"
      AcquirerOperatorPhone="+78" AcquirerOperatorName="Почта" AcquirerOperatorAddress="Орёл"
      AcquirerOperatorINN="770000000005"/>
    <VendorData VendorPhone="+79" VendorName="Завод" VendorINN="770000000006"/>
  </FiscalString>)" +
           otherLines + R"(</Positions>
<Payments Cash="65" ElectronicPayment="20" PrePayment="30" PostPayment="45" Barter="55"/>
<ElectronicPaymentInfo>
  <ElectronicPayment Amount="12.50" PaymentMethod="1" Identifiers="А1" AdditionalInformation="Б1"/>
  <ElectronicPayment Amount="7.50" PaymentMethod="2" Identifiers="А2" AdditionalInformation="Б2"/>
</ElectronicPaymentInfo>
</CheckPackage>)";
}

// The rate serves as the name too, so tag 1030 tells which line an expected position came from.
// The tax is written after "0.", so it needs two digits to mean hundredths: 31 is 0.31, while 5
// would be 0.50. It is deliberately not what the rate would give, 1.00 for 11 at 10%, which shows
// that the given tax is passed on and not worked out anew.
std::string line3(const char* rate, int sum, int tax, const char* inside = "") {
    return fmt::format(
        "<FiscalString Name=\"{0}\" Quantity=\"1\" PriceWithDiscount=\"{1}\" "
        "AmountWithDiscount=\"{1}\" VATRate=\"{0}\" VATAmount=\"0.{2}\">{3}</FiscalString>",
        rate, sum, tax, inside);
}

// 11 + 12 + 13 + 14 + 15 = 65, as package3() needs. Together with the 20% of its first position
// these rates fill the totals in tags 1102 to 1107.
const std::string oldRates = line3("10", 11, 31) + line3("0", 12, 0) + line3("none", 13, 0) +
                             line3("20/120", 14, 34) + line3("10/110", 15, 35);
// 6 + 7 + 8 + 9 + 16 + 19 = 65 again. These rates come out as 7 to 12 in tag 1199, and their
// totals are nested in tag 1115. The fraction 3/4 adds tags 1293 and 1294 to its line, while the
// quantity in tag 1023 stays 1.
const std::string newRates =
    line3("5", 6, 36) +
    line3("7", 7, 37, "<FractionalQuantity Numerator=\"3\" Denominator=\"4\"/>") +
    line3("5/105", 8, 38) + line3("7/107", 9, 39) + line3("22", 16, 40) + line3("22/122", 19, 41);

TEST_F(WholeDocuments, SaleOfStandard3) {
    open(32, "2");
    // The first position has 700 for its tax, as given, where standard 22 would work out 2500.
    // Names come without the "//" that standard 22 puts before them. By this format the unit of
    // measurement is the text in tag 1197, and the position's industry attribute, the customer's
    // birth date and the address are left out. Of the document's vendor only the phone remains,
    // whereas a position keeps the name and INN as well.
    EXPECT_EQ(made3(package3("1", oldRates)), lines(R"(
form 3
department 1: 6500
department 5: 15000
1021 Иванова, 1054 1, 1055 4
1059 (1030 Чай, 1079 10000, 1023 1.5, 1043 15000, 1199 1, 1200 700, 1214 3, 1212 2,
    1162 926299444, 1230 643, 1231 ГТД, 1191 Байховый, 1197 кг, 1229 115, 1223 (1044 Заказ,
    1073 +76, 1074 +77, 1075 +78, 1026 Почта, 1005 Орёл, 1016 770000000005), 1224 (1171 +79,
    1225 Завод), 1226 770000000006, 1222 64)
1059 (1030 10, 1079 1100, 1023 1, 1043 1100, 1199 2, 1200 31, 1214 4, 1212 1)
1059 (1030 0, 1079 1200, 1023 1, 1043 1200, 1199 5, 1200 0, 1214 4, 1212 1)
1059 (1030 none, 1079 1300, 1023 1, 1043 1300, 1199 6, 1200 0, 1214 4, 1212 1)
1059 (1030 20/120, 1079 1400, 1023 1, 1043 1400, 1199 3, 1200 34, 1214 4, 1212 1)
1059 (1030 10/110, 1079 1500, 1023 1, 1043 1500, 1199 4, 1200 35, 1214 4, 1212 1)
1020 21500, 1031 6500, 1081 2000, 1215 3000, 1216 4500, 1217 5500, 1102 700, 1103 31, 1104 1200,
1105 1300, 1106 34, 1107 35, 1008 +71, 1008 c@x.ru, 1117 s@x.ru, 1192 Доп, 1044 Приём, 1073 +72,
1074 +73, 1075 +74, 1026 Перевод, 1005 Тула, 1016 770000000003, 1171 +75, 1057 2
1084 (1085 Карта, 1086 18)
1227 Петров, 1228 770000000002
1270 (1271 9, 1272 Смена, 1273 06.04.22 15:08)
1261 (1262 030, 1263 07.05.2023, 1264 31, 1265 Аптека)
1234 (1235 (1082 1250, 1236 1, 1237 А1, 1238 Б1), 1235 (1082 750, 1236 2, 1237 А2, 1238 Б2))
1203 770000000001, 1125 1
)"));
}

TEST_F(WholeDocuments, CorrectionOfStandard3) {
    open(32, "4");
    // By format 4 a correction carries its positions, so departments have sums again. The unit is
    // now the code in tag 2108, and the customer's details are gathered in tag 1256. Tag 1300
    // comes once for each attribute of GoodCodeData after the first, A1 to B6 in their order. MI
    // is written plainly as A8, the others in Base64. The time of tag 1273 is kept to the minute,
    // while tag 1178 has only the day.
    EXPECT_EQ(made3(package3("3", newRates), true), lines(R"(
form 31
department 1: 6500
department 5: 15000
1021 Иванова, 1054 3, 1055 4
1059 (1030 Чай, 1079 10000, 1023 1.5, 1043 15000, 1199 1, 1200 700, 1214 3, 1212 2, 2108 11,
    2000 0123456789, 1300 A1, 1300 A2, 1300 A3, 1300 A4, 1300 A5, 1300 A6, 1300 A7, 1300 A8,
    1300 A9, 1300 B0, 1300 B1, 1300 B2, 1300 B3, 1300 B4, 1300 B5, 1300 B6, 1262 032,
    1263 08.06.2024, 1264 33, 1265 Рынок, 1230 643, 1231 ГТД, 1191 Байховый, 1229 115,
    1223 (1044 Заказ, 1073 +76, 1074 +77, 1075 +78, 1026 Почта, 1005 Орёл, 1016 770000000005),
    1224 (1171 +79, 1225 Завод), 1226 770000000006, 1222 64)
1059 (1030 5, 1079 600, 1023 1, 1043 600, 1199 7, 1200 36, 1214 4, 1212 1)
1059 (1030 7, 1079 700, 1023 1, 1043 700, 1199 8, 1200 37, 1214 4, 1212 1, 1293 3, 1294 4)
1059 (1030 5/105, 1079 800, 1023 1, 1043 800, 1199 9, 1200 38, 1214 4, 1212 1)
1059 (1030 7/107, 1079 900, 1023 1, 1043 900, 1199 10, 1200 39, 1214 4, 1212 1)
1059 (1030 22, 1079 1600, 1023 1, 1043 1600, 1199 11, 1200 40, 1214 4, 1212 1)
1059 (1030 22/122, 1079 1900, 1023 1, 1043 1900, 1199 12, 1200 41, 1214 4, 1212 1)
1020 21500, 1031 6500, 1081 2000, 1215 3000, 1216 4500, 1217 5500, 1102 700
1115 (1119 (1199 7, 1200 36), 1119 (1199 8, 1200 37), 1119 (1199 9, 1200 38), 1119 (1199 10,
    1200 39), 1119 (1199 11, 1200 40), 1119 (1199 12, 1200 41))
1008 +71, 1008 c@x.ru, 1117 s@x.ru, 1192 Доп, 1044 Приём, 1073 +72, 1074 +73, 1075 +74,
1026 Перевод, 1005 Тула, 1016 770000000003, 1171 +75, 1057 2
1084 (1085 Карта, 1086 18)
1177 17, 1173 1, 1178 05.03.21 00:00, 1179 17
1256 (1227 Петров, 1228 770000000002, 1243 01.02.1980, 1244 398,
    1245 21                              , 1246 4509, 1254 Псков)
1270 (1271 9, 1272 Смена, 1273 06.04.22 15:08)
1261 (1262 030, 1263 07.05.2023, 1264 31, 1265 Аптека)
1234 (1235 (1082 1250, 1236 1, 1237 А1, 1238 Б1), 1235 (1082 750, 1236 2, 1237 А2, 1238 Б2))
1203 770000000001, 1125 1
)"));
}

// The same full package as for a sale, but by format 2 only the sums, the cashier and the basis of
// the correction reach the register. The package has no tax totals of its own, so they are
// gathered from the positions: 700 from the first one, 31 from the line at 10%.
TEST_F(WholeDocuments, CorrectionOfStandard3ByTheOlderFormat) {
    open(32, "2");
    EXPECT_EQ(made3(package3("1", oldRates), true), lines(R"(
form 31
1173 1, 1021 Иванова, 1054 1, 1055 4, 1020 21500, 1031 6500, 1081 2000, 1215 3000, 1216 4500,
1217 5500, 1102 700, 1103 31, 1104 1200, 1105 1300, 1106 34, 1107 35, 1203 770000000001, 1177 Акт,
1179 17, 1178 05.03.21 00:00
)"));
}

}  // namespace
