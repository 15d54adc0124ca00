// Conversions between the types that late-bound hosts mix freely. A wrong one is a wrong sum.

#include <gtest/gtest.h>

#include <cmath>

#include <talvex/client.h>

using namespace talvex;

namespace {

std::string asText(const VARIANT& value) {
    return Variant(static_cast<const Variant&>(value)).utf8();
}

// The text is compared after a failure too, where the target must have stayed empty.
struct Conversion {
    Variant source;
    VARTYPE type;
    std::string text;  // of the result; "" when it must fail
    HRESULT result = S_OK;
};

TEST(Variant, ConvertsBetweenTypes) {
    const Variant empty;
    Variant date;
    // Days since 30.12.1899. The fraction .58829861 of a day is 50829 seconds, which is 14:07:09.
    date.vt = VT_DATE, date.dblVal = 45356.58829861111;
    // Halves go to the even neighbour: 2.5 becomes 2 and 3.5 becomes 4. VT_CY counts
    // ten-thousandths in 64 bits, so 12'345'600 is 1234.56. "1.00005" is 10000.5 of them and
    // becomes 10000, while "1.000051" is past the half and becomes 10001. True is -1 as a number.
    const Conversion cases[] = {
        {Variant(2.5), VT_I4, "2"},
        {Variant(3.5), VT_I4, "4"},
        {Variant(-2.5), VT_I4, "-2"},
        {Variant("10,5"), VT_R8, "10.5"},
        {Variant("0.285"), VT_CY, "0.285"},
        {Variant("922337203685477.5807"), VT_CY, "922337203685477.5807"},
        {Variant("-922337203685477.5808"), VT_CY, "-922337203685477.5808"},
        {Variant("1.00005"), VT_CY, "1"},
        {Variant("1.000051"), VT_CY, "1.0001"},
        {Variant(1.005), VT_CY, "1.005"},
        {Variant(LONG{7}), VT_CY, "7"},
        {Variant(CURRENCY{12'345'600}), VT_R8, "1234.56"},
        {Variant(true), VT_I4, "-1"},
        {Variant("true"), VT_BOOL, "True"},
        {Variant(LONG{5}), VT_BOOL, "True"},
        {empty, VT_BSTR, ""},
        {date, VT_BSTR, "05.03.2024 14:07:09"},
        {Variant("05.03.2024"), VT_DATE, "05.03.2024"},
        {Variant("31.02.2024"), VT_DATE, "", DISP_E_TYPEMISMATCH},
        {Variant(3e9), VT_I4, "", DISP_E_OVERFLOW},
        {Variant(std::nan("")), VT_I4, "", DISP_E_OVERFLOW},
        {Variant(1e18), VT_CY, "", DISP_E_OVERFLOW},
        {Variant("922337203685477.5808"), VT_CY, "", DISP_E_OVERFLOW},
        {Variant(LONG{-1}), VT_UI4, "", DISP_E_OVERFLOW},
        {Variant("ten"), VT_I4, "", DISP_E_TYPEMISMATCH},
    };
    for (const Conversion& c : cases) {
        SCOPED_TRACE(c.source.utf8() + " to type " + std::to_string(c.type));
        Variant converted;
        EXPECT_EQ(VariantChangeType(&converted, &c.source, c.type), c.result);
        EXPECT_EQ(converted.vt, c.result == S_OK ? c.type : VARTYPE{VT_EMPTY});
        EXPECT_EQ(asText(converted), c.text);
    }
}

TEST(Variant, FollowsAReferenceAndLeavesItsTargetAlone) {
    LONG number = 42;
    VARIANT reference = {};
    reference.vt = VT_BYREF | VT_I4, reference.byref = &number;
    VARIANT outer = {};
    // Two steps lead to the number: outer refers to a VARIANT that itself refers to the LONG.
    outer.vt = VT_BYREF | VT_VARIANT, outer.byref = &reference;
    Variant text;
    ASSERT_EQ(VariantChangeType(&text, &outer, VT_BSTR), S_OK);
    EXPECT_EQ(text.utf8(), "42");
    EXPECT_EQ(number, 42);
}

TEST(Text, HoldsZeroCharactersAndSurvivesDamage) {
    // The length is given because a search for the end would stop at the zero. In UTF-8 the two
    // letters take two bytes each, which makes five with the zero.
    const String text(std::u16string_view(u"А\0Б", 3));
    EXPECT_EQ(SysStringLen(text.get()), 3u);
    EXPECT_EQ(text.utf8(), std::string("А\0Б", 5));
    EXPECT_EQ(toUtf16("\xF0\x9F\x98\x80"), u"\U0001F600");
    // The byte FF never occurs in UTF-8, and half a surrogate pair stands for no character. Both
    // become U+FFFD, whose bytes are EF BF BD.
    EXPECT_EQ(toUtf8(toUtf16("a\xFFz")), "a\xEF\xBF\xBDz");
    EXPECT_EQ(toUtf8(std::u16string(1, char16_t{0xD800})), "\xEF\xBF\xBD");
    // A null string counts as an empty one.
    EXPECT_EQ(SysStringLen(nullptr), 0u);
}

TEST(SafeArray, OwnsItsElements) {
    // The indexes begin at 1, so 1 and 2 are valid while 0 and 3 lie just outside.
    SAFEARRAY* array = SafeArrayCreateVector(VT_VARIANT, 1, 2);
    const Variant text("чек");
    ASSERT_EQ(SafeArrayPutElement(array, 2, &text), S_OK);
    EXPECT_EQ(SafeArrayPutElement(array, 3, &text), DISP_E_BADINDEX);
    EXPECT_EQ(SafeArrayPutElement(array, 0, &text), DISP_E_BADINDEX);

    Variant holder;
    // From here on holder owns the array, and clearing it destroys the array with its elements.
    holder.vt = VT_ARRAY | VT_VARIANT, holder.parray = array;
    const Variant copy(holder);
    void* data = nullptr;
    ASSERT_EQ(SafeArrayAccessData(array, &data), S_OK);
    // The array is locked while its data is accessed. The refused clear must leave holder as it
    // was, since the same call has to succeed after the unlock.
    EXPECT_NE(VariantClear(&holder), S_OK) << "an array in use was destroyed";
    ASSERT_EQ(SafeArrayUnaccessData(array), S_OK);
    ASSERT_EQ(VariantClear(&holder), S_OK);

    Variant element;
    // The first array is gone by now, so the text must come from the copy's own element.
    ASSERT_EQ(SafeArrayGetElement(copy.parray, 2, &element), S_OK);
    EXPECT_EQ(element.utf8(), "чек");
}

TEST(SafeArray, MayBeNestedDeeperThanTheStackGoes) {
    Variant nest;
    for (int i = 0; i < 200'000; ++i) {
        SAFEARRAY* outer = SafeArrayCreateVector(VT_VARIANT, 0, 1);
        void* place = nullptr;
        SafeArrayAccessData(outer, &place);
        // Swapping moves the nest into the new array at no cost, and leaves the empty element in
        // nest to be overwritten. A copy would walk through all levels in each round.
        std::swap(*static_cast<VARIANT*>(place), static_cast<VARIANT&>(nest));
        SafeArrayUnaccessData(outer);
        nest.vt = VT_ARRAY | VT_VARIANT, nest.parray = outer;
    }
    Variant copy;
    // Copying may refuse such a depth, but clearing must get through all 200,000 levels, or the
    // memory could not be freed.
    EXPECT_EQ(VariantCopy(&copy, &nest), E_INVALIDARG);
    EXPECT_EQ(VariantChangeType(&copy, &nest, VT_I4), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(VariantClear(&nest), S_OK);
}

}  // namespace
