/*
 * Parses the text source of a type library into a TypeLibrary and stops at the first error.
 * readTypeLibrary feeds the file line by line through split to Reader, which goes by the first
 * word and, for indented lines, by the block that is open. Member lines pass through parseMember
 * and are then checked against the IDs and names of their family. An interface that is still open
 * is counted when the next interface, a coclass or the end of the file closes it. Interfaces must
 * stand in family order, because chainOf rebuilds a family from that order alone.
 */
#include "TypeLibrary.h"

#include <fstream>
#include <map>
#include <set>
#include <sstream>
#include <stdexcept>

namespace {

struct Word {
    std::string text;
    // Quotes carry meaning after they are cut off: parseMember needs them around the second name
    // and takes later quoted words as log patterns. An empty pair still makes a word.
    bool quoted = false;
};

std::vector<Word> split(const std::string& line) {
    std::vector<Word> words;
    for (std::size_t i = 0; i < line.size();) {
        if (line[i] == ' ' || line[i] == '\t') {
            ++i;
        } else if (line[i] == '"' || line.compare(i, 2, "~\"") == 0) {
            // The search starts at i, so it finds the mark with or without a tilde before it: ~"a
            // b" becomes the word a b, without the tilde. A quoted text cannot contain a quotation
            // mark.
            const std::size_t begin = line.find('"', i) + 1;
            const std::size_t end = line.find('"', begin);
            if (end == std::string::npos) throw std::runtime_error("a quotation mark is missing");
            words.push_back({line.substr(begin, end - begin), true});
            i = end + 1;
        } else {
            // For the last word find_first_of gives npos, the largest value, and min turns it into
            // the end of the line.
            const std::size_t end = std::min(line.find_first_of(" \t", i), line.size());
            words.push_back({line.substr(i, end - i)});
            i = end;
        }
    }
    return words;
}

// Latin and Russian letters; names use no others.
std::string lowerCase(const std::string& text) {
    // Works on UTF-8 bytes. checkMember compares the results, so names that differ only in case
    // clash.
    std::string out;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto c = static_cast<unsigned char>(text[i]);
        const auto next = i + 1 < text.size() ? static_cast<unsigned char>(text[i + 1]) : 0;
        if (c >= 'A' && c <= 'Z') {
            out += static_cast<char>(c + 32);
        } else if (c == 0xD0 && next == 0x81) {  // Ё
            out += "\xD1\x91", ++i;
        } else if (c == 0xD0 && next >= 0x90 && next < 0xA0) {  // А to П
            // Both cases keep to two bytes: А, D0 90, becomes D0 B0. The small letters from р on
            // lie behind D1, so Р, D0 A0, becomes D1 80 below. The extra ++i skips the second
            // byte.
            out += "\xD0", out += static_cast<char>(next + 0x20), ++i;
        } else if (c == 0xD0 && next >= 0xA0 && next < 0xB0) {  // Р to Я
            out += "\xD1", out += static_cast<char>(next - 0x20), ++i;
        } else {
            out += static_cast<char>(c);
        }
    }
    return out;
}

// The value of a word such as "read=FPassword", or nothing.
const char* valueOf(const std::string& word, const std::string& key) {
    // The pointer leads into word, so the callers copy the text while word lives. "read=" gives an
    // empty text, not null.
    return word.compare(0, key.size() + 1, key + "=") == 0 ? word.c_str() + key.size() + 1
                                                           : nullptr;
}

void applyWord(Member& member, const std::string& word) {
    if (const char* both = valueOf(word, "as")) {
        member.read = member.write = both;
    } else if (const char* call = valueOf(word, "call")) {
        member.read = call;
    } else if (const char* read = valueOf(word, "read")) {
        member.read = read;
    } else if (const char* write = valueOf(word, "write")) {
        member.write = write;
    } else if (word == "window") {
        member.window = true;
    } else if (word == "secret" || word == "nameonly" || word == "nolog" || word == "unsigned") {
        member.shown = word;
    } else {
        throw std::runtime_error("unknown word " + word);
    }
    // A target ending in "::" gets the member's name: "as=acceptor::" on Status gives
    // "acceptor::Status" for both. This runs after each word, but a completed target no longer
    // ends in "::" and is left alone.
    for (std::string* target : {&member.read, &member.write})
        if (target->ends_with("::")) *target += member.name;
}

// What stands between the brackets: "DeviceID:BSTR,LineLength:long*", or the type of one value.
std::vector<Parameter> parseParameters(const std::string& text) {
    std::vector<Parameter> parameters;
    std::istringstream input(text);
    for (std::string item; std::getline(input, item, ',');) {
        // "LineLength:long*" gives the name LineLength, the type long and isOut; a lone "long"
        // gets the name "value". An empty text gives no parameters, and an empty item between
        // commas is an error.
        const std::size_t colon = item.find(':');
        Parameter parameter = {colon == std::string::npos ? "value" : item.substr(0, colon),
                               item.substr(colon == std::string::npos ? 0 : colon + 1)};
        parameter.isOut = !parameter.type.empty() && parameter.type.back() == '*';
        if (parameter.isOut) parameter.type.pop_back();
        if (parameter.name.empty() || parameter.type.empty())
            throw std::runtime_error("a parameter is Name:type");
        parameters.push_back(parameter);
    }
    return parameters;
}

Member parseMember(const std::vector<Word>& words) {
    if (words.size() < 4 || !words[2].quoted)
        throw std::runtime_error("expected: ID Name \"second name\" type");
    Member member;
    // Base 0 lets the prefix decide: "0x10" is 16. Text that is no number makes stoi throw, which
    // readTypeLibrary reports like the other errors.
    member.id = std::stoi(words[0].text, nullptr, 0);
    // The member's own name is the target on both sides until applyWord replaces it.
    member.name = member.read = member.write = words[1].text;
    member.secondName = words[2].text;
    std::size_t next = 4;
    std::string type = words[3].text;
    if (type.compare(0, 6, "method") == 0) {
        member.kind = Member::Kind::Method;
        // A bare "method" returns long, while "method()" returns nothing: with its brackets cut
        // out below, no type is left.
        if (type.size() == 6) type += ":long";
        if (type[6] == '(') {
            // Blanks may follow the commas.
            while (type.find(')') == std::string::npos && next < words.size())
                type += words[next++].text;
            const std::size_t end = type.find(')');
            if (end == std::string::npos) throw std::runtime_error("a bracket is missing");
            member.parameters = parseParameters(type.substr(7, end - 7));
            // For "method(A:long):BSTR" end is 13, and erasing 8 characters from 6 on leaves
            // "method:BSTR", from which the type is BSTR.
            type.erase(6, end - 5);
        }
        if (type.size() > 6) member.type = type.substr(7);
    } else {
        member.type = type;
        if (words.size() < 5 || (words[4].text != "r" && words[4].text != "rw"))
            throw std::runtime_error("a property is r or rw");
        member.writable = words[next++].text == "rw";
    }
    // From here on the order is free between quoted and plain words, but a later word overrides an
    // earlier one for the same target.
    for (; next < words.size(); ++next) {
        if (words[next].quoted) {
            member.log.push_back(words[next].text);
        } else {
            applyWord(member, words[next].text);
        }
    }
    // The generator reads the first and second pattern whenever there are any, so a single one
    // must not pass.
    if (!member.log.empty() && member.log.size() != 2)
        throw std::runtime_error("there are two log patterns or none");
    return member;
}

class Reader {
  public:
    TypeLibrary library;

    // The words must not be empty; readTypeLibrary skips blank lines.
    void take(const std::vector<Word>& words, bool indented) {
        const std::string& first = words[0].text;
        const auto word = [&](std::size_t i) {
            if (i >= words.size()) throw std::runtime_error("the line ends too early");
            return words[i].text;
        };
        if (indented && open_ == Open::Enum) {
            library.enums.back().values.push_back(
                {first, word(1), words.size() > 2 ? word(2) : std::string()});
        } else if (indented && open_ == Open::Interface) {
            library.interfaces.back().members.push_back(parseMember(words));
            checkMember(library.interfaces.back().members.back());
        } else if (first == "library") {
            library.version = word(3), library.help = word(4);
        } else if (first == "include") {
            for (std::size_t i = 1; i < words.size(); ++i) library.includes.push_back(word(i));
        } else if (first == "enum") {
            open_ = Open::Enum;
            library.enums.push_back({word(1), word(3), {}});
        } else if (first == "interface") {
            finishInterface();
            open_ = Open::Interface;
            // IDs and names must be unique across a family, since one object serves all of it;
            // another family may use them again.
            if (word(4) == "IDispatch") {  // a new family
                ids_.clear();
                names_.clear();
            } else if (library.interfaces.empty() || word(4) != library.interfaces.back().name) {
                throw std::runtime_error("the parent must be IDispatch or the interface before");
            }
            library.interfaces.push_back({word(1), word(2), word(4), {}});
            entries_ = std::stoul(word(8));
        } else if (first == "coclass") {
            finishInterface();
            library.coclasses.push_back({word(1), word(2), word(4), word(5)});
        } else {
            throw std::runtime_error("unknown line");
        }
    }

    void finishInterface() {
        if (open_ != Open::Interface) return;
        // Closing first makes a further call do nothing, as with a second coclass or at the end of
        // the file.
        open_ = Open::None;
        const Interface& done = library.interfaces.back();
        std::size_t entries = 0;
        // A writable property takes two entries, for reading and for writing: two of them and a
        // method make 5. This must agree with what the generator's entriesOf returns.
        for (const Member& member : done.members) entries += 1 + member.writable;
        if (entries != entries_)
            throw std::runtime_error(done.name + " has " + std::to_string(entries) +
                                     " entries, and its line says " + std::to_string(entries_));
    }

  private:
    enum class Open { None, Enum, Interface };

    void checkMember(const Member& member) {
        if (!ids_.insert(member.id).second)
            throw std::runtime_error("ID " + std::to_string(member.id) + " is in use");
        // Methods and properties are kept apart, so a method may share its name with a property.
        auto& names = names_[member.kind];
        // As a set, a second name that equals the first but for case counts once and does not
        // clash with itself.
        std::set<std::string> own = {lowerCase(member.name)};
        if (!member.secondName.empty()) own.insert(lowerCase(member.secondName));
        for (const std::string& name : own)
            if (!names.insert(name).second)
                throw std::runtime_error("the name " + name + " is in use");
    }

    Open open_ = Open::None;
    std::size_t entries_ = 0;
    std::set<int> ids_;
    std::map<Member::Kind, std::set<std::string>> names_;
};

}  // namespace

std::vector<Interface> chainOf(const TypeLibrary& library, const std::string& interfaceName) {
    std::vector<Interface> chain;
    for (const Interface& i : library.interfaces) {
        // Given A from IDispatch, B from A and C from IDispatch, asking for B returns A and B, and
        // asking for C drops both and returns C alone.
        if (i.parent == "IDispatch") chain.clear();
        chain.push_back(i);
        if (i.name == interfaceName) return chain;
    }
    throw std::runtime_error("no interface " + interfaceName);
}

TypeLibrary readTypeLibrary(const std::string& file) {
    std::ifstream input(file);
    if (!input) throw std::runtime_error("cannot read " + file);
    Reader reader;
    std::string line;
    // Declared outside the try so that the handler can use it. A wrong count found at the end of
    // the file is reported with the last line's number.
    int number = 0;
    try {
        while (std::getline(input, line)) {
            ++number;
            const auto words = split(line);
            // Only a leading space counts as indentation; a tab does not.
            if (!words.empty() && words[0].text[0] != '#') reader.take(words, line[0] == ' ');
        }
        reader.finishInterface();
    } catch (const std::exception& error) {
        throw std::runtime_error(file + ":" + std::to_string(number) + ": " + error.what());
    }
    return reader.library;
}
