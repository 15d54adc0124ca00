/*
 * Checks that ParseXml accepts one whole document and nothing beside it, and that files are
 * written in windows-1251 without losing characters. Parsing works on text in memory, while the
 * last test goes through a file and back.
 */
#include <gmock/gmock.h>

#include <string>

#include "TestFolder.h"
#include "foundation/Xml.h"

using namespace talvex;

namespace {

TEST(Xml, RefusesWhatIsNotOneWholeDocument) {
    struct Case {
        const char* name;
        std::string text;
        const char* reason;
    };
    // An empty reason matches any message, so in those cases only the type of the exception
    // counts. The zero byte case gives its length, 4 + 1 + 4 = 9, as the string would otherwise
    // end after a valid document.
    const Case cases[] = {
        {"nothing", " \n", ""},
        {"second root", "<a/><b/>", "beside"},
        {"text behind the root", "<a/>junk", "beside"},
        {"text before the root", "junk<a/>", "beside"},
        {"double attribute", "<r><x/><a n='1' m='2' n='3'/></r>", "attribute n stands twice"},
        {"hidden behind a zero byte", std::string("<a/>\0<b/>", 9), "zero byte"},
        {"cut off", "<a><b>", ""},
        {"wrong end", "<a></b>", ""},
    };
    for (const auto& [name, text, reason] : cases) {
        SCOPED_TRACE(name);
        EXPECT_THAT([&] { ParseXml(text); },
                    testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr(reason)));
    }
    const auto document = ParseXml(
        "\xEF\xBB\xBF<?xml version='1.0' encoding='windows-1251'?><!-- x -->\n"
        "<Чек Сумма='1&lt;2'/>\n<!-- x -->");
    EXPECT_STREQ(document.child("Чек").attribute("Сумма").value(), "1<2")
        << "text is UTF-8, whatever it declares";
}

TEST(Xml, StandsADocumentNestedAsDeeplyAsItIsLong) {
    // Makes 200,000 levels, which would exhaust the stack if parsing, checking or freeing called
    // itself once for each level.
    std::string text;
    for (int i = 0; i < 200'000; ++i) text += "<a>";
    for (int i = 0; i < 200'000; ++i) text += "</a>";
    EXPECT_TRUE(ParseXml(text).child("a"));
}

TEST(Xml, FilesAreWindows1251AndLoseNoCharacter) {
    const TestFolder folder;
    const Path file = folder.path() / "a.xml";
    pugi::xml_document document;
    document.append_child("a").append_attribute("t") = "Чек \"1\" ₸ 😀";
    WriteXmlFile(file, document, Access::OwnerOnly);
    // ₸ and the emoji have no code in windows-1251, so they become the numbers of their
    // characters, U+20B8 = 8376 and U+1F600 = 128512.
    EXPECT_EQ(charactersOf(readFile(file)),
              "<?xml version=\"1.0\" encoding=\"windows-1251\"?>\n"
              "<a t=\"\xD7\xE5\xEA &quot;1&quot; &#8376; &#128512;\" />\n");
    EXPECT_STREQ(ReadXmlFile(file).child("a").attribute("t").value(), "Чек \"1\" ₸ 😀");
}

}  // namespace
