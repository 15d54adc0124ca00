/*
 * Prints a receipt line as text, registers it and attaches its marking codes and tags.
 * PrintFiscalLineFN sets the order: checks first, then the printed text, then DoOperation, with
 * BindTags ahead of the operation or behind it depending on the model. RegisterLines serves lines
 * that come with an amount of their own and splits them where price times quantity would miss it.
 * PrintPair lays out the two-column text for the other printing functions.
 */
#include "onec/receipts/FiscalLine.h"

#include <fmt/format.h>

#include <cmath>
#include <cstdlib>
#include <stdexcept>

#include "foundation/BinUtils.h"
#include "foundation/PrinterModel.h"
#include "foundation/Text.h"
#include "onec/device/Printing1C.h"
#include "onec/device/Tags1C.h"

namespace talvex::receipts {

namespace {

constexpr int fullPayment = 4;                          // SignMethodCalculation
constexpr int otherIncome = 15, insurancePayment = 16;  // SignCalculationObject

std::string_view PaymentTypeSignToStr(int sign) {
    constexpr std::string_view texts[] = {
        "ПРЕДОПЛАТА 100%",           "ПРЕДОПЛАТА",        "АВАНС",         "ПОЛНЫЙ РАСЧЕТ",
        "ЧАСТИЧНЫЙ РАСЧЕТ И КРЕДИТ", "ПЕРЕДАЧА В КРЕДИТ", "ОПЛАТА КРЕДИТА"};
    // Signs count from 1, so 0 and anything past the table end as unknown.
    return sign >= 1 && sign <= std::ssize(texts) ? texts[sign - 1] : "НЕИЗВ.";
}

std::string_view PaymentItemSignToStr(int sign) {
    constexpr std::string_view unknown = "НЕИЗВ.";
    // The position is the sign less one. The two unknown entries hold the places of 28 and 29, and
    // without them 30 to 33 would get the wrong names.
    constexpr std::string_view texts[] = {
        "ТОВАР",
        "АТ",
        "РАБОТА",
        "УСЛУГА",
        "СТАВКА ИГРЫ",
        "ВЫИГРЫШ АИ",
        "СТАВКА ЛОТЕРЕИ",
        "ВЫИГРЫШ ЛОТЕРЕИ",
        "РИД",
        "ПЛАТЕЖ",
        "АВ",
        "СПР",
        "ИПР",
        "ИМУЩЕСТВЕННОЕ ПРАВО",
        "ВНЕРЕЛЕАЛИЗАЦИОННЫЙ ДОХОД",
        "СТРАХОВЫЕ ВЗНОСЫ",
        "ТОРГОВЫЙ СБОР",
        "ТУРИСТИЧЕСКИЙ НАЛОГ",
        "ЗАЛОГ",
        "РАСХОД",
        "ВЗНОСЫ НА ОПС ИП",
        "ВЗНОСЫ НА ОПС",
        "ВЗНОСЫ НА ОМС ИП",
        "ВЗНОСЫ НА ОМС",
        "ВЗНОСЫ НА ОСС",
        "ПЛАТЁЖ КАЗИНО",
        "ВЫДАЧА ДС",
        unknown,
        unknown,
        "АТНМ",
        "АТМ",
        "ТНМ",
        "ТМ",
    };
    return sign >= 1 && sign <= std::ssize(texts) ? texts[sign - 1] : unknown;
}

// The register prints the names of these itself.
bool IsNamedByRegister(const TFiscalString22& line) {
    return line.SignCalculationObject == otherIncome ||
           line.SignCalculationObject == insurancePayment;
}

// Prints only for format value 2 and with the setting on. A full payment leaves the left side
// empty, and only the kind of item is shown.
void PrintSigns(TDevice1C& device, const TFiscalString22& line) {
    constexpr int format105 = 2;
    if (device.FFFDVersion != format105 || !device.Params.EnablePaymentSignPrint) return;
    const int method = line.SignMethodCalculation;
    PrintPair(device, method == fullPayment ? "" : PaymentTypeSignToStr(method),
              PaymentItemSignToStr(line.SignCalculationObject));
}

void PrintTextLines(TDevice1C& device, const TFiscalString22& line) {
    if (!IsNamedByRegister(line)) {
        printing::PrintText2(device, line.Name, true);
        PrintPair(device, "",
                  fmt::format("{:.15g} \x0B {:.2f}", line.Quantity, line.PriceWithDiscount));
        // Department 0 means none and prints a blank; the others count from 1. PrintFiscalLineFN
        // has checked the range before.
        PrintPair(device,
                  line.Department == 0
                      ? " "
                      : device.FDepartments.at(static_cast<std::size_t>(line.Department - 1)),
                  fmt::format("{:.2f}", line.SumWithDiscount));
        if (!line.ItemCodeData.StampType.empty() && !line.ItemCodeData.GTIN.empty())
            PrintPair(device, "", "[M]");
        PrintSigns(device, line);
    }
    // Lines named by the register still get their tax and discount printed. Taxes count from 1, so
    // a 0 would turn into a huge index that at() rejects, and the line would not reach
    // DoOperation.
    printing::PrintText2(device, device.FTaxNames.at(static_cast<std::size_t>(line.Tax - 1)),
                         false);
    PrintDiscount(device, line.DiscountSum);
}

void SendItemCode(TDevice1C& device, const TItemCodeData& code) {
    constexpr int fur = 2;
    if (code.StampType.empty()) return;
    const auto type = textToInteger(code.StampType);
    if (!type) throw std::runtime_error("Invalid Stamp Type value " + code.StampType);
    const TMainObject& driver = device.Driver();
    // The text is read as decimal, but this one type goes to the driver with the same digits in
    // hexadecimal: "1520" becomes 0x1520, which is 5408. Other types pass unchanged.
    driver.set(&ITalvex49::Set_MarkingType, *type == 1520 ? 0x1520 : *type);
    // The type is read back from the driver, so it must be set first. For type 2 the stamp takes
    // the place of the serial number.
    driver.set(&ITalvex49::Set_SerialNumber,
               driver.get(&ITalvex49::Get_MarkingType) == fur ? code.Stamp : code.SerialNumber);
    driver.set(&ITalvex49::Set_GTIN, code.GTIN);
    device.Do(&ITalvex49::FNSendItemCodeData);
}

void BindTags(TDevice1C& device, const TFiscalString22& line, bool isModelType2) {
    const TItemCodeData& code = line.ItemCodeData;
    if (!isModelType2 && !code.MarkingCode.empty() && device.FSessionRegOpened) {
        device.Driver().set(&ITalvex49::Set_BarCode, code.MarkingCode);
        device.Do(&ITalvex49::FNBindMarkingItem);
    }
    SendItemCode(device, code);
    SendTags(device, TagOf::Operation,
             {{1230, line.CountryOfOfigin},
              {1231, line.CustomsDeclaration},
              {1191, line.AdditionalAttribute},
              {1197, line.MeasurementUnit}});
    SendExcise(device, line.ExciseAmount);
    const TPurveyorData& purveyor = line.PurveyorData;
    SendTags(device, TagOf::Operation,
             {{1223, AgentTags(line.AgentData)},
              {1224, Tag1C::Members{{1171, purveyor.PurveyorPhone}, {1225, purveyor.PurveyorName}}},
              {1226, purveyor.PurveyorVATIN},
              AgentTag(1222, line.AgentSign)});
}

}  // namespace

// Works in whole kopecks, so that the sums of the lines returned add up to the given amount
// exactly.
std::vector<TFiscalString22> RegisterLines(const TFiscalString& line) {
    const auto kopecks = [](double roubles) { return Round2(roubles * 100); };
    const auto make = [&](double quantity, std::int64_t price, std::int64_t amount,
                          std::int64_t discount) {
        TFiscalString22 made;
        made.Name = line.Name;
        made.Quantity = quantity;
        made.PriceWithDiscount = static_cast<double>(price) / 100;
        made.SumWithDiscount = static_cast<double>(amount) / 100;
        made.DiscountSum = static_cast<double>(discount) / 100;
        made.Department = line.Department;
        made.Tax = line.Tax;
        return made;
    };
    // Six decimals are kept, which also lets the comparisons with 0 and 1 below be exact.
    const double quantity = static_cast<double>(Round2(line.Quantity * 1e6)) / 1e6;
    const std::int64_t amount = kopecks(line.Amount);
    // No quantity, or a single piece, needs no division: the amount itself is the price of one
    // piece, and the discount is what the price lies above it.
    if (quantity == 0 || quantity == 1)
        return {make(1, amount, amount, kopecks(line.Price) - amount)};

    const std::int64_t discount = kopecks(line.Price * quantity) - amount;
    const std::int64_t price = Round2(static_cast<double>(amount) / quantity);
    const std::int64_t tooMuch = Round2(static_cast<double>(price) * quantity) - amount;
    // A difference of one kopeck is left in a single line, which carries the exact amount beside
    // its price.
    if (std::abs(tooMuch) <= 1) return {make(quantity, price, amount, discount)};

    // For 7 pieces at 10.03 the price is 143 kopecks and 7 * 143 = 1001, so tooMuch is -2. Two
    // pieces then cost 144, together 288, and the other five cost 715, which makes 1003. The
    // quotient tooMuch / pieces is only the sign, 1 or -1.
    const std::int64_t pieces = std::abs(tooMuch);  // each of them a kopeck off
    const std::int64_t otherPrice = price - tooMuch / pieces;
    const std::int64_t ofOthers = pieces * otherPrice;
    // A fraction of the quantity stays in the first line, since pieces is whole. The discount goes
    // with the second line alone, or it would be printed twice.
    return {make(quantity - static_cast<double>(pieces), price, amount - ofOthers, 0),
            make(static_cast<double>(pieces), otherPrice, ofOthers, discount)};
}

void PrintFiscalLineFN(TDevice1C& device, const TFiscalString22& line) {
    CheckFiscal(device);
    device.SetAdminPassword();
    // The upper bound is included because departments count from 1. It is checked before anything
    // is printed or sold.
    if (line.Department < 0 || line.Department > std::ssize(device.FDepartments))
        throw std::runtime_error("Invalid Department value");
    const bool isModelType2 = IsModelType2(device.GetModelID());
    PrintTextLines(device, line);
    // Models of type 2 take the tags before the operation, the others after it, so exactly one of
    // the two calls runs.
    if (isModelType2) BindTags(device, line, isModelType2);
    // Behind two strokes the register does not print it once more.
    DoOperation(device, line, (IsNamedByRegister(line) ? "" : "//") + line.Name);
    if (!isModelType2) BindTags(device, line, isModelType2);
}

// The handler covers the whole body: an amount that cannot be read, a negative one or a failure to
// send it is logged, and the caller goes on with the sale.
void SendExcise(TDevice1C& device, const std::string& amount) try {
    if (amount.empty()) return;
    const Currency sum = StrToCurrency(amount);
    if (sum < Currency{}) throw std::runtime_error("negative excise " + amount);
    SendTags(device, TagOf::Operation, {{1229, sum}});
} catch (const std::exception& error) {
    device.Logger().Error("Excise: {}", error.what());
}

void PrintDiscount(TDevice1C& device, double discount) {
    constexpr double nothing = 1e-8;
    // Amounts are doubles, so a remainder of rounding must not print as a discount of 0.00.
    if (std::fabs(discount) <= nothing) return;
    PrintPair(device, discount > 0 ? "СКИДКА" : "НАДБАВКА",
              fmt::format("{:.2f}", std::fabs(discount)));
}

void PrintPair(TDevice1C& device, std::string_view name, std::string_view value) {
    // Signed, so that a name longer than the line gives a negative room and not a huge one.
    const auto room = device.FLineLength - static_cast<std::ptrdiff_t>(lengthOf(name));
    // Strictly greater keeps at least one space between the two. With 32 characters and a name of
    // 10, a value of 21 still fits; one of 22 is joined by a single space, and the 33 characters
    // are left to the wrapping.
    const bool fits = room > static_cast<std::ptrdiff_t>(lengthOf(value));
    std::string line(name);
    line += fits ? padLeft(value, static_cast<std::size_t>(room)) : " " + std::string(value);
    device.Logger().Debug(">>{}", line);
    printing::PrintStringWithWrap(device, line);
}

}  // namespace talvex::receipts
