/*
 * Reads XML into pugixml documents and writes them back. Reading turns the bytes into UTF-8 by the
 * declared encoding, parses them and then checks what the library lets pass. Writing prints the
 * elements behind a new declaration and, for a file, replaces what the page lacks by references
 * before encoding. The Load functions take attributes from a parsed element and throw when one is
 * missing or malformed.
 */
#include "foundation/Xml.h"

#include <fmt/format.h>

#include <algorithm>
#include <stdexcept>
#include <vector>

#include <talvex/client.h>

#include "foundation/CodePage.h"
#include "foundation/Text.h"

namespace talvex {

namespace {

[[noreturn]] void fail(std::string_view reason) {
    throw std::runtime_error(fmt::format("XML: {}", reason));
}

// The caller lends the list of names, so that its storage is reused from one element to the next.
void checkAttributes(pugi::xml_node element, std::vector<std::string_view>& names) {
    names.clear();
    for (const auto attribute : element.attributes()) names.push_back(attribute.name());
    if (names.size() < 2) return;
    // Sorting brings equal names side by side, which is where adjacent_find looks.
    std::sort(names.begin(), names.end());
    const auto twice = std::adjacent_find(names.begin(), names.end());
    if (twice != names.end()) fail(fmt::format("attribute {} stands twice", *twice));
}

// Without recursion, since a hostile document may be nested as deeply as it is long.
void checkElements(pugi::xml_node root) {
    std::vector<std::string_view> names;
    // Goes down to the first child, else on to the next sibling, else up until a parent has one.
    // Coming back to the root ends the walk, so siblings of the root are not visited.
    for (pugi::xml_node node = root;;) {
        checkAttributes(node, names);
        if (node.first_child()) {
            node = node.first_child();
            continue;
        }
        while (node != root && !node.next_sibling()) node = node.parent();
        if (node == root) return;
        node = node.next_sibling();
    }
}

// In lower case; empty without a declaration.
std::string declaredEncoding(std::string_view data) {
    if (!data.starts_with("<?xml")) return {};
    // Without a '>' find returns npos, and npos + 1 is 0: the declaration is empty and so is the
    // encoding.
    const std::string_view declaration = data.substr(0, data.find('>') + 1);
    pugi::xml_document document;
    // Only the declaration is parsed, since the rest may not be UTF-8 yet. parse_fragment accepts
    // a buffer without an element.
    document.load_buffer(declaration.data(), declaration.size(),
                         pugi::parse_declaration | pugi::parse_fragment, pugi::encoding_utf8);
    std::string encoding = document.first_child().attribute("encoding").value();
    for (char& c : encoding) c = static_cast<char>(c >= 'A' && c <= 'Z' ? c + 32 : c);
    return encoding;
}

// What the page does not have is written as a reference, which every reader resolves.
std::string withReferences(std::string_view text, CodePage page) {
    std::string result;
    while (!text.empty()) {
        std::size_t length = 1;
        while (length < text.size() && (text[length] & 0xC0) == 0x80) ++length;
        const std::string_view character = text.substr(0, length);
        text.remove_prefix(length);
        // encode gives a question mark for a character that the page lacks. A real question mark
        // has a length of 1 and is kept before that comparison matters.
        if (length == 1 || encode(character, page) != Bytes{'?'}) {
            result += character;
            continue;
        }
        const std::u16string units = toUtf16(character);
        // Characters beyond 0xFFFF come as two units of 10 bits each: 0xD83D and 0xDE00 give
        // 0x10000 + 0xF400 + 0x200, written as &#128512;.
        const std::uint32_t code = units.size() == 1
                                       ? units[0]
                                       : 0x10000 + ((units[0] & 0x3FF) << 10) + (units[1] & 0x3FF);
        result += fmt::format("&#{};", code);
    }
    return result;
}

std::string withDeclaration(const pugi::xml_document& document, std::string_view encoding) {
    return fmt::format("<?xml version=\"1.0\" encoding=\"{}\"?>\n{}", encoding,
                       ElementText(document));
}

}  // namespace

// The nodes belong to the document that is returned, so it must outlive every node taken from it.
pugi::xml_document ParseXml(std::string_view text) {
    if (text.find('\0') != std::string_view::npos) fail("zero byte");
    pugi::xml_document document;
    // As a fragment, so that what stands beside the root is kept and can be refused.
    const auto result = document.load_buffer(
        text.data(), text.size(), pugi::parse_default | pugi::parse_fragment, pugi::encoding_utf8);
    if (!result) fail(fmt::format("{} at byte {}", result.description(), result.offset));

    // parse_default drops the declaration, comments and blank text, so these may stand beside the
    // root and are not seen here.
    const pugi::xml_node root = document.first_child();
    if (!root) fail("no element");
    if (root.type() != pugi::node_element || root.next_sibling())
        fail("something stands beside the document element");
    checkElements(root);
    return document;
}

pugi::xml_document ReadXmlFile(const Path& file) {
    const Bytes data = readFile(file);
    const std::string_view text = charactersOf(data);
    const std::string encoding = declaredEncoding(text);
    // The declaration in the decoded text still says windows-1251, which does no harm because
    // ParseXml tells the library to read UTF-8.
    if (encoding == "windows-1251") return ParseXml(decode(data, CodePage::Windows1251));
    if (encoding.empty() || encoding == "utf-8") return ParseXml(text);
    fail(fmt::format("unknown encoding {}", encoding));
}

std::string XmlText(const pugi::xml_document& document) {
    return withDeclaration(document, "UTF-8");
}

std::string ElementText(pugi::xml_node element) {
    // The library may hand over its output in several pieces, so each is appended.
    struct Writer : pugi::xml_writer {
        std::string text;
        void write(const void* data, std::size_t size) override {
            text.append(static_cast<const char*>(data), size);
        }
    } writer;
    element.print(writer, "  ", pugi::format_indent, pugi::encoding_utf8);
    return std::move(writer.text);
}

void WriteXmlFile(const Path& file, const pugi::xml_document& document, Access access) {
    constexpr CodePage page = CodePage::Windows1251;
    // The references must be made before encoding, which would leave only question marks. They are
    // plain ASCII and pass through it unchanged.
    replaceFile(file, encode(withReferences(withDeclaration(document, "windows-1251"), page), page),
                access);
}

std::string LoadString(pugi::xml_node element, const char* attribute) {
    const pugi::xml_attribute found = element.attribute(attribute);
    // Only a missing attribute throws; one that is present but empty gives an empty string.
    if (!found) throw std::runtime_error(fmt::format("No XML attribute {}", attribute));
    return found.value();
}

std::int32_t LoadInteger(pugi::xml_node element, const char* attribute) {
    const std::string text = LoadString(element, attribute);
    const auto number = textToInteger(text);
    // A number that does not fit 32 bits changes in the cast: 4294967297 becomes 1, differs and is
    // refused.
    if (!number || *number != static_cast<std::int32_t>(*number))
        throw std::runtime_error(fmt::format("Wrong Integer XML Value {}: {}", attribute, text));
    return static_cast<std::int32_t>(*number);
}

}  // namespace talvex
