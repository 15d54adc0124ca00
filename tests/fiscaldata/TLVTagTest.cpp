// Documents as the fiscal storage gives them: read, shown, searched and written again.

#include <gmock/gmock.h>

#include "emulator/Line.h"
#include "fiscaldata/TagNames.h"
#include "fiscaldata/TagText.h"
#include "foundation/DriverError.h"

// The fuzzer's entry point, called directly by SurvivesDamage.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size);

using namespace talvex;
using emulator::fromHex;
using emulator::toHex;

namespace {

// Tag number and length take two bytes each, low byte first: 0300 2300 is tag 3 with 35 bytes.
// Inside are 1054 (5 bytes with header), the container 1059 (24) and 1020 (6), together 35. The
// quantity 03 E204 is 1250 with three decimals, 1.250; the sum 3930 is 0x3039 = 12345, shown as
// 123.45.
const std::string receipt =
    "03002300 1E04010001 23041400 0604030097A0A9 FF03030003E204 370402001A04 FC0302003930";

std::string textOf(const std::string& document, const TTagTextOptions& options = {}) {
    return TagsToText(ParseTLV(fromHex(document)), options);
}

// Containers that hold each other, the innermost empty.
std::string nested(int depth) {
    // Built from the inside out: each turn puts a header of tag 1059 before what exists, so the
    // length must be taken before the insert. A depth of 33 gives 132 bytes, of which the
    // outermost header announces 128.
    Bytes document;
    for (int i = 0; i < depth; ++i) {
        const std::size_t length = document.size();
        const Bytes header = {0x23, 0x04, static_cast<std::uint8_t>(length),
                              static_cast<std::uint8_t>(length >> 8)};
        document.insert(document.begin(), header.begin(), header.end());
    }
    return toHex(document);
}

TEST(TLV, ShowsAReceipt) {
    EXPECT_EQ(textOf(receipt),
              "Кассовый чек:\r\n"
              " ПРИЗН. РАСЧЕТА:1 (Приход)\r\n"
              " ПРЕДМ. РАСЧЕТА:\r\n"
              "  НАИМЕН. ПРЕДМ. РАСЧЕТА:Чай\r\n"
              "  КОЛ-ВО ПРЕДМ. РАСЧЕТА:1.250\r\n"
              "  ЦЕНА ЗА ЕД. ПРЕДМ. РАСЧ.:10.50\r\n"
              " ИТОГ:123.45\r\n");
    EXPECT_EQ(textOf("03000500 1E04010002", {.ShowTagNumbers = true, .Indent = 2}),
              "3,Кассовый чек:\r\n"
              "  1054,ПРИЗН. РАСЧЕТА:2 (Возврат прихода)\r\n");
}

TEST(TLV, ShowsEveryKindOfValue) {
    // Each record is one rule of display. The six-byte ФП skips two bytes and reads the rest high
    // byte first: F2345678 is 4063516280. A mask of 0x21 has bits 1 and 32, hence two names;
    // 05000080 lists its bits counted from one. The same moment is shown with its time under 1012
    // but as a date under 1178, and midnight drops the time. An unnamed value keeps its number,
    // and a length of 5 with one byte present gives an error text.
    const struct {
        const char* document;
        const char* text;
    } cases[] = {
        {"350406001104F2345678", "ФП:4063516280 (1104F2345678)"},
        {"3504030000000A", "ФП:10 (00000A)"},
        {"36040300444D04", "ФП ОПЕРАТОРА:44 4D 04"},
        {"1F04010021", "СНО:33 (ОБЩ.+ПСН)"},
        {"B904010002", "ВЕРСИЯ ФФД:2 (1.05)"},
        {"B904010005", "ВЕРСИЯ ФФД:5 (5)"},
        {"B504040005000080", "ИЗМ. СВЕД. О ККТ:1,3,32"},
        {"10040400FFFFFFFF", "ФД:4294967295"},
        {"0D0502003930", "ЧИСЛИТЕЛЬ:12345"},
        {"FC03010007", "ИТОГ:0.07"},
        {"FC030800FFFFFFFFFFFFFFFF", "ИТОГ:-0.01"},
        {"F4030400178A955E", "ДАТА, ВРЕМЯ:14.04.2020 10:01:59"},
        {"F403040000FD945E", "ДАТА, ВРЕМЯ:14.04.2020"},
        {"9A040400178A955E", "ДАТА СОВЕРШ. КОРРЕКТ. РАСЧ.:14.04.2020"},
        {"FA0304002031320D", "ИНН:12"},
        {"4E04010005", "СУММА НДС 18%:0.05"},
        {"0A040200010F", "НАЦЕНКА(СТАВКА):1.5"},
        {"0F270400 1E040000", "НЕИЗВЕСТНЫЙ ТЕГ"},
        {"1E04050001", "ПРИЗН. РАСЧЕТА:Ошибка! Некорректная длина"},
    };
    for (const auto& [document, text] : cases)
        EXPECT_EQ(textOf(document, {.TaxValue = "18"}), std::string(text) + "\r\n");
}

// Unknown values are handled differently: document and calculation types name the number in a
// sentence, a reason code becomes the bare number, and a tax bit without a name gives an empty
// text. FindTagInfo gives null for an unknown tag, so its result may be dereferenced only for
// known ones.
TEST(TLV, NamesWhatNumbersMean) {
    EXPECT_EQ(TLVDocTypeToStr(31), "КАССОВЫЙ ЧЕК КОРРЕКЦИИ");
    EXPECT_EQ(TLVDocTypeToStr(9), "Неизвестный тип документа: 9");
    EXPECT_EQ(CalcTypeToStr(0), "Неизв. тип: 0");
    EXPECT_EQ(TaxSystemToStr(0), "Нет");
    EXPECT_EQ(TaxSystemToStr(64), "");
    EXPECT_EQ(ReasonCodeToStr(0), "0");
    EXPECT_EQ(TagDescription(*FindTagInfo(1139), "18"), "сумма НДС по ставке 18%");
    EXPECT_EQ(FindTagInfo(1999), nullptr);
}

TEST(TLV, WritesWhatItReadAndRefusesTheRest) {
    // Nobody knows tag 9999, but its bytes must come back unchanged.
    const std::string unknownTag = "0F270300 010203";
    for (const std::string& document :
         {std::string(), receipt, receipt + unknownTag, std::string("03000000"), nested(32)}) {
        const Bytes bytes = fromHex(document);
        EXPECT_EQ(toHex(GetBinData(ParseTLV(bytes))), toHex(bytes));
    }
    // Two are cut inside the first header of their level; the third is one container deeper than
    // the 32 accepted above.
    const std::string cases[] = {"1E0401",           // no whole header
                                 "03000300 1E0401",  // the same in a container
                                 nested(33)};
    for (const std::string& document : cases) {
        try {
            ParseTLV(fromHex(document));
            ADD_FAILURE() << document << " was read";
        } catch (const EDriverError& error) {
            EXPECT_STREQ(error.what(), "TLV length error");
        }
    }
    // 0x10000 bytes are one more than the two-byte length can express.
    const TTLVTag tooLong = {.TagID = 1162, .Data = Bytes(0x10000)};
    EXPECT_THROW(GetBinData(tooLong), EDriverError);
}

TEST(TLV, KeepsALastRecordThatIsCutOff) {
    // The last record stops in the middle of its header. Because a whole record precedes it, it is
    // kept and marked, whereas the same cut at the very start is refused.
    const TTLVTags tags = ParseTLV(fromHex("1E04010001 FC0302"));
    ASSERT_EQ(tags.size(), 2);
    EXPECT_EQ(tags[1].TagID, 1020);
    EXPECT_TRUE(tags[1].Truncated) << "a sum of 0.00 would be invented";
    EXPECT_EQ(textOf("1E04010001 2304"),
              "ПРИЗН. РАСЧЕТА:1 (Приход)\r\nПРЕДМ. РАСЧЕТА:Ошибка! Некорректная длина\r\n");
    // One byte is left over in the container, so it alone makes the number: 0x23 is 35, not 1059.
    EXPECT_EQ(textOf("03000600 1E04010001 23", {.ShowTagNumbers = true}),
              "3,Кассовый чек:\r\n 1054,ПРИЗН. РАСЧЕТА:1 (Приход)\r\n 35,НЕИЗВЕСТНЫЙ ТЕГ\r\n");
}

TEST(TLV, FindsWhatAContainerHoldsBeforeTheContainerAndWhatFollows) {
    // The outer container holds 11 bytes: an empty container and one name. A second name follows
    // outside. The addresses prove that the inner name wins over the outer one, and the inner 1059
    // over the container around it.
    const TTLVTags tags = ParseTLV(fromHex("23040B00 23040000 0604030097A0A9 0604010041"));
    EXPECT_EQ(FindTag(tags, 1030), &tags[0].Items[1]);
    EXPECT_EQ(FindTag(tags, 1059), &tags[0].Items[0]);
    EXPECT_EQ(FindTag(tags, 1031), nullptr);
}

// Nothing is compared: the test passes if no input crashes or lets an exception out. It tries
// every prefix, the empty one included, then each byte replaced by four values. 0x03 and 0x23 are
// low bytes of container tags, and 0xFF makes lengths run past the end.
TEST(TLV, SurvivesDamage) {
    const Bytes whole = fromHex(receipt);
    for (std::size_t size = 0; size <= whole.size(); ++size)
        LLVMFuzzerTestOneInput(whole.data(), size);
    for (std::size_t place = 0; place < whole.size(); ++place)
        for (const std::uint8_t byte : {0x00, 0x03, 0x23, 0xFF}) {
            Bytes damaged = whole;
            damaged[place] = byte;
            LLVMFuzzerTestOneInput(damaged.data(), damaged.size());
        }
}

}  // namespace
