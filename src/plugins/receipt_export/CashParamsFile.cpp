// CashControl.cfg: a tree of objects with named values behind a short header, all numbers
// little-endian. Names and short texts have their length in a byte before them.

#include <fmt/format.h>

#include <algorithm>
#include <limits>
#include <stdexcept>

#include <talvex/client.h>

#include "foundation/BinStream.h"
#include "foundation/CodePage.h"
#include "plugins/receipt_export/CashParams.h"

namespace talvex {

namespace {

// The byte ahead of each value, which says how the rest is read. Numbers take 1, 2 or 4 bytes;
// ShortText and Identifier have a length of one byte, LongText and Utf8Text of four; WideText
// counts 16-bit units instead of bytes; False and True are complete in themselves.
enum ValueType : std::uint8_t {
    Int8 = 2,
    Int16 = 3,
    Int32 = 4,
    ShortText = 6,
    Identifier = 7,
    False = 8,
    True = 9,
    LongText = 12,
    WideText = 18,
    Utf8Text = 20,
};

constexpr std::uint8_t headerMark = 0xFF;
constexpr std::uint16_t resourceType = 10, resourceFlags = 0x1030;
constexpr std::string_view resourceName = "TCASHPARAMS", signature = "TPF0";
constexpr std::string_view rootClass = "TCashParams", setClass = "TCashParam";

// The place in the array is the enum's value, for writing and for reading, so both must keep the
// same order.
constexpr std::string_view modes[] = {"cmCommonParams", "cmPortParams"};
constexpr std::string_view netProtocols[] = {"npUDP", "npTCP"};

// Both directions name the same values in the same order.
template <class Params, class Use>
void eachRootValue(Params& params, Use use) {
    // Params is const when writing and not when reading. A name taken out here makes Reader refuse
    // files that still have it, as it accepts no unknown values.
    use("Mode", params.Mode);
    use("Enabled", params.Enabled);
    use("ItemIndex", params.ItemIndex);
}

template <class Param, class Use>
void eachSetValue(Param& param, Use use) {
    use("Port", param.Port);
    use("Host", param.Host);
    use("Caption", param.Caption);
    use("Password", param.Password);
    use("NetProtocol", param.NetProtocol);
    use("HeaderLineCount", param.HeaderLineCount);
    use("CashProtocol", param.CashProtocol);
    use("UseTextAsWareName", param.UseTextAsWareName);
    use("WareNameLineNumber", param.WareNameLineNumber);
    use("PosControlReceiptSeparator", param.PosControlReceiptSeparator);
}

class Writer {
  public:
    void name(std::string_view text) {
        // The length has one byte, so the text must be shorter than 256; write() checks this
        // before it comes here.
        stream_.WriteByte(static_cast<std::uint8_t>(text.size()));
        stream_.WriteString(bytesOf(text));
    }
    void end() { stream_.WriteByte(0); }

    void operator()(std::string_view property, const std::string& text) {
        if (text.empty()) return;
        name(property);
        write(text);
    }
    template <class Value>
    void operator()(std::string_view property, const Value& value) {
        name(property);
        write(value);
    }

    const Bytes& data() const { return stream_.Data(); }

  private:
    void write(std::int32_t number) {
        const auto fits = [&]<class Type>(Type) {
            return number >= std::numeric_limits<Type>::min() &&
                   number <= std::numeric_limits<Type>::max();
        };
        // The smallest size that holds the number: 100 takes one byte, 200 two since a signed byte
        // ends at 127, and 40000 four since a signed word ends at 32767.
        const int size = fits(std::int8_t{}) ? 1 : fits(std::int16_t{}) ? 2 : 4;
        stream_.WriteByte(size == 1 ? Int8 : size == 2 ? Int16 : Int32);
        stream_.WriteInt(number, size);
    }
    // Large values go as negative numbers: 4294967295 becomes -1 in one byte, and the cast in
    // Reader turns it back.
    void write(std::uint32_t number) { write(static_cast<std::int32_t>(number)); }
    void write(bool value) { stream_.WriteByte(value ? True : False); }
    void write(TCashControlMode mode) { identifier(modes[static_cast<int>(mode)]); }
    void write(TNetProtocol protocol) { identifier(netProtocols[static_cast<int>(protocol)]); }
    void identifier(std::string_view text) {
        stream_.WriteByte(Identifier);
        name(text);
    }

    void write(const std::string& text) {
        const std::u16string wide = toUtf16(text);
        // UTF-8 has as many bytes as UTF-16 has units only when all is ASCII, which the ANSI page
        // reads the same way. So COM12 is a ShortText.
        const bool isPlain = wide.size() == text.size();
        if (isPlain && text.size() < 256) {
            stream_.WriteByte(ShortText);
            return name(text);
        }
        // Takes the shorter form: five Cyrillic letters are 10 bytes in both, so Utf8Text stays,
        // while two euro signs are 6 bytes against 4 and go as WideText. ASCII never gets in here.
        if (text.size() > 2 * wide.size()) {
            stream_.WriteByte(WideText);
            stream_.WriteDWORD(static_cast<std::uint32_t>(wide.size()));
            for (const char16_t character : wide) stream_.WriteWord(character);
            return;
        }
        stream_.WriteByte(isPlain ? LongText : Utf8Text);
        stream_.WriteDWORD(static_cast<std::uint32_t>(text.size()));
        stream_.WriteString(bytesOf(text));
    }

    TBinStream stream_;
};

class Reader {
  public:
    // Only a view is kept, and name() returns views into it, so the bytes must outlive the reader.
    explicit Reader(ByteView data) : data_(data) {}

    void expect(ByteView bytes) {
        if (!std::ranges::equal(take(bytes.size()), bytes)) fail("not a settings file");
    }
    void expectName(std::string_view text) {
        if (name() != text) fail("unknown object");
    }
    void skip(std::size_t count) { take(count); }

    std::string_view name() { return charactersOf(take(number(1))); }
    // Whether another object follows. Its name and the end of a list are told apart by the length.
    bool more() {
        // Looks without taking, so the caller still has to read the name or skip the 0.
        if (data_.empty()) fail("cut short");
        return data_[0] != 0;
    }

    // The values of one object, in whatever order, up to the byte that ends them.
    template <class Each>
    void values(Each each) {
        while (more()) {
            const std::string_view property = name();
            bool isKnown = false;
            // Called for every value the object can have; the one with the right name is read by
            // the overload for its field's type. A name that comes twice leaves the later value,
            // one that is absent leaves the field as it was.
            each([&](std::string_view known, auto& value) {
                if (known != property) return;
                read(value);
                isKnown = true;
            });
            if (!isKnown) fail(fmt::format("unknown value {}", property));
        }
        skip(1);
    }

  private:
    [[noreturn]] static void fail(std::string_view why) {
        throw std::runtime_error(fmt::format("CashControl.cfg: {}", why));
    }

    ByteView take(std::size_t count) {
        if (count > data_.size()) fail("cut short");
        const ByteView taken = data_.first(count);
        data_ = data_.subspan(count);
        return taken;
    }
    std::size_t number(int size) {
        return static_cast<std::size_t>(TBinStream(toBytes(take(size))).ReadInt(size));
    }
    static Bytes toBytes(ByteView data) { return {data.begin(), data.end()}; }

    void read(std::int32_t& value) {
        switch (number(1)) {
            case Int8:
                // The casts restore the sign: the byte 0xFF is -1, the word 0xFF38 is -200. A
                // field takes its number in whichever width it was stored.
                value = static_cast<std::int8_t>(number(1));
                break;
            case Int16:
                value = static_cast<std::int16_t>(number(2));
                break;
            case Int32:
                value = static_cast<std::int32_t>(number(4));
                break;
            default:
                fail("a number was expected");
        }
    }
    void read(std::uint32_t& value) {
        std::int32_t number = 0;
        read(number);
        value = static_cast<std::uint32_t>(number);
    }
    void read(bool& value) {
        const std::size_t type = number(1);
        if (type != False && type != True) fail("a truth value was expected");
        value = type == True;
    }
    template <class Enum>
    void readOneOf(std::span<const std::string_view> names, Enum& value) {
        if (number(1) != Identifier) fail("a name was expected");
        const auto found = std::ranges::find(names, name());
        if (found == names.end()) fail("unknown name");
        value = static_cast<Enum>(found - names.begin());
    }
    void read(TCashControlMode& value) { readOneOf(modes, value); }
    void read(TNetProtocol& value) { readOneOf(netProtocols, value); }

    void read(std::string& value) {
        switch (number(1)) {
            case ShortText:
                value = decode(take(number(1)), AnsiPage);
                break;
            case LongText:
                value = decode(take(number(4)), AnsiPage);
                break;
            case Utf8Text:
                value = charactersOf(take(number(4)));
                break;
            case WideText: {
                std::u16string characters;
                TBinStream units(toBytes(take(2 * number(4))));
                while (units.Left() > 0) characters += static_cast<char16_t>(units.ReadWord());
                value = toUtf8(characters);
                break;
            }
            default:
                fail("a text was expected");
        }
    }

    ByteView data_;
};

}  // namespace

Bytes encodeCashParams(const TCashParams& params) {
    Writer tree;
    // An object is its class name, its own name, its values up to a 0 and its inner objects up to
    // another 0. The sets are the inner objects of the root.
    tree.name(rootClass);
    tree.name("");
    // eachRootValue() takes its callable by value; without std::ref a copy of the Writer would get
    // the values and tree would miss them.
    eachRootValue(params, std::ref(tree));
    tree.end();
    for (const TCashParam& param : params.Items) {
        tree.name(setClass);
        tree.name("");
        eachSetValue(param, std::ref(tree));
        tree.end();
        tree.end();  // it holds no other objects
    }
    tree.end();

    TBinStream file;
    file.WriteByte(headerMark);
    file.WriteWord(resourceType);
    file.WriteString(bytesOf(resourceName));
    file.WriteByte(0);
    file.WriteWord(resourceFlags);
    // The length counts the signature too and needs the finished tree: 600 bytes of tree give 604.
    file.WriteDWORD(static_cast<std::uint32_t>(signature.size() + tree.data().size()));
    file.WriteString(bytesOf(signature));
    file.WriteString(tree.data());
    return file.Data();
}

TCashParams decodeCashParams(ByteView file) {
    Reader reader(file);
    TBinStream start;
    start.WriteByte(headerMark);
    start.WriteWord(resourceType);
    start.WriteString(bytesOf(resourceName));
    start.WriteByte(0);
    // These are 15 bytes: 1 for the mark, 2 for the type, 11 for the name and 1 for the 0. The
    // signature then stands at offset 21, behind flags and length.
    reader.expect(start.Data());
    reader.skip(2 + 4);  // flags and length
    reader.expect(bytesOf(signature));

    TCashParams params;
    // The constructor has filled in the default sets; only those of the file may remain.
    params.Items.clear();
    reader.expectName(rootClass);
    reader.name();  // an object may have one
    reader.values([&](auto use) { eachRootValue(params, use); });
    while (reader.more()) {
        reader.expectName(setClass);
        reader.name();
        // Made anew for each set, so values that the file leaves out have their defaults and not
        // those of the set before.
        TCashParam param;
        reader.values([&](auto use) { eachSetValue(param, use); });
        if (reader.more()) throw std::runtime_error("CashControl.cfg: unknown object");
        reader.skip(1);
        params.Items.push_back(param);
    }
    // FindParam() takes the first set without a check, so an empty list must not get through.
    if (params.Items.empty()) throw std::runtime_error("CashControl.cfg: no settings");
    return params;
}

}  // namespace talvex
