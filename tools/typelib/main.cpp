// Turns the type-library source into C++:
//   talvex.h          the public header
//   TypeLibrary.inc   a row for each entry of the interface table
//   PropertyNames.inc the field behind each property
//   Declarations.inc  the members of the automation object's class
//   Wrappers.cpp      their one-line definitions

#include <fstream>
#include <iostream>
#include <map>
#include <set>
#include <sstream>
#include <stdexcept>

#include "TypeLibrary.h"

namespace {

std::string cppType(const std::string& type) {
    static const std::map<std::string, std::string> names = {
        {"long", "LONG"}, {"int", "LONG"}, {"ulong", "ULONG"}};
    const auto found = names.find(type);
    return found == names.end() ? type : found->second;
}

std::string variantType(const std::string& type) {
    static const std::map<std::string, std::string> names = {
        {"long", "VT_I4"},           {"int", "VT_INT"},     {"ulong", "VT_UI4"},
        {"BSTR", "VT_BSTR"},         {"CURRENCY", "VT_CY"}, {"DATE", "VT_DATE"},
        {"VARIANT_BOOL", "VT_BOOL"}, {"double", "VT_R8"},   {"VARIANT", "VT_VARIANT"}};
    const auto found = names.find(type);
    return found == names.end() ? "VT_I4" : found->second;  // an enumeration
}

// "{1384565F-1EF3-41C4-8E11-33C450417C44}" as an initialiser.
std::string guid(const std::string& id) {
    if (id.size() != 38) throw std::runtime_error("not an ID: " + id);
    const auto part = [&id](std::size_t at, std::size_t count) {
        return "0x" + id.substr(at, count);
    };
    std::string out = "{" + part(1, 8) + ", " + part(10, 4) + ", " + part(15, 4) + ", {";
    for (const std::size_t at : {20, 22, 25, 27, 29, 31, 33, 35})
        out += part(at, 2) + (at == 35 ? "}}" : ", ");
    return out;
}

// One entry of the interface table.
struct Entry {
    const Member& member;
    std::string name;
    std::string parameter;  // "LONG* value"
    std::string kind;
    std::string signature;
    bool isWrite;
};

std::vector<Entry> entriesOf(const Member& m) {
    const std::string type = cppType(m.type);
    const std::string result = "signature<Result<" + variantType(m.type) + ">>";
    if (m.kind == Member::Kind::Method) {
        if (m.argument.empty())
            return {{m, m.name, type + "* result", "DISPATCH_METHOD", result, false}};
        return {{m, m.name, cppType(m.argument) + " value", "DISPATCH_METHOD",
                 "signature<In<" + variantType(m.argument) + ">>", true}};
    }
    std::vector<Entry> entries = {
        {m, "Get_" + m.name, type + "* value", "DISPATCH_PROPERTYGET", result, false}};
    if (m.writable)
        entries.push_back({m, "Set_" + m.name, type + " value", "DISPATCH_PROPERTYPUT",
                           "signature<In<" + variantType(m.type) + ">>", true});
    return entries;
}

void writeEnum(std::ostream& out, const Enum& e) {
    out << "\n";
    if (!e.help.empty()) out << "// " << e.help << "\n";
    out << "typedef enum " << e.name << " TALVEX_TYPED(LONG) {\n";
    for (const EnumValue& v : e.values)
        out << "    " << v.name << " = " << v.value << ","
            << (v.help.empty() ? "" : "  // " + v.help) << "\n";
    out << "} " << e.name << ";\n";
}

void writeClass(std::ostream& out, const Interface& i) {
    out << "\nstruct " << i.name << " : " << i.parent << " {\n";
    for (const Member& m : i.members)
        for (const Entry& e : entriesOf(m))
            out << "    virtual HRESULT " << e.name << "(" << e.parameter << ") = 0;\n";
    out << "};\n";
}

// C has no inheritance, so the newest interface gets the entries of all.
void writeTable(std::ostream& out, const std::vector<Interface>& chain) {
    const std::string& name = chain.back().name;
    out << "\ntypedef struct " << name << " " << name << ";\nstruct " << name
        << "Vtbl {\n    TALVEX_DISPATCH(" << name << ")\n";
    for (const Interface& i : chain)
        for (const Member& m : i.members)
            for (const Entry& e : entriesOf(m))
                out << "    HRESULT (*" << e.name << ")(" << name << "* self, " << e.parameter
                    << ");\n";
    out << "};\nstruct " << name << " {\n    const struct " << name << "Vtbl* lpVtbl;\n};\n";
}

std::string header(const TypeLibrary& library) {
    std::ostringstream out;
    out << "// " << library.help << " " << library.version
        << ": the automation interface of the driver, for C++ and C.\n"
           "// Written by the build from the type-library source; changes belong there.\n"
           "#pragma once\n\n#include <talvex/automation.h>\n\n"
           "#ifdef __cplusplus\nnamespace talvex {\n#endif\n\n";
    for (const Coclass& c : library.coclasses)
        out << "TALVEX_CONSTANT CLSID CLSID_" << c.name << " = " << guid(c.id) << ";\n";
    for (const Interface& i : library.interfaces)
        out << "TALVEX_CONSTANT IID IID_" << i.name << " = " << guid(i.id) << ";\n";
    for (const Enum& e : library.enums) writeEnum(out, e);
    out << "\n#ifdef __cplusplus\n";
    for (const Interface& i : library.interfaces) writeClass(out, i);
    out << "\n}  // namespace talvex\n#else\n";
    writeTable(out, library.interfaces);
    out << "#endif\n";
    return out.str();
}

std::string rows(const TypeLibrary& library) {
    std::ostringstream out;
    std::size_t slot = 7;  // behind the operations of IUnknown and IDispatch
    for (const Interface& i : library.interfaces)
        for (const Member& m : i.members)
            for (const Entry& e : entriesOf(m))
                out << "{" << m.id << ", " << e.kind << ", " << slot++ << ", \"" << m.name
                    << "\", \"" << m.secondName << "\", &" << e.signature << "},\n";
    return out.str();
}

// Of a family of commands: "acceptor::Status".
bool isFunction(const std::string& target) { return target.find("::") != std::string::npos; }

// "link.Timeout" names a member of the link settings, a plain name one of the driver object.
std::string memberPointer(const std::string& target) {
    static const std::map<std::string, std::string> owners = {{"link", "TConnectionParams"},
                                                              {"device", "TLogicDevices"},
                                                              {"object", "TVXTalvex"},
                                                              {"export", "TCashControl"},
                                                              {"exportset", "TCashParam"},
                                                              {"sbp", "TSbp"}};
    if (isFunction(target)) return "&" + target;
    const std::size_t dot = target.find('.');
    if (dot == std::string::npos) return "&TFiscalPrinter::" + target;
    return "&" + owners.at(target.substr(0, dot)) + "::" + target.substr(dot + 1);
}

// Which fields the properties have, for messages that name a property.
std::string propertyNames(const TypeLibrary& library) {
    std::ostringstream out;
    for (const Interface& i : library.interfaces)
        for (const Member& m : i.members)
            if (m.kind == Member::Kind::Property && !m.pending)
                for (const std::string& target : std::set{m.read, m.writable ? m.write : m.read})
                    if (target.find('.') == std::string::npos && !isFunction(target))
                        out << "add(\"" << m.name << "\", " << memberPointer(target) << ");\n";
    return out.str();
}

std::string declarations(const TypeLibrary& library) {
    std::ostringstream out;
    for (const Interface& i : library.interfaces)
        for (const Member& m : i.members)
            for (const Entry& e : entriesOf(m))
                out << "HRESULT " << e.name << "(" << e.parameter << ") override;\n";
    return out.str();
}

std::string wrapper(const Entry& e) {
    const Member& m = e.member;
    if (m.pending) return "pending(\"" + e.name + "\")";
    const bool isCall = m.kind == Member::Kind::Method && !e.isWrite;
    const std::string function = isCall      ? (m.window ? "callWindow" : "call")
                                 : e.isWrite ? "set"
                                             : "get";
    static const std::map<std::string, std::string> ways = {{"secret", "Secret"},
                                                            {"nameonly", "NameOnly"},
                                                            {"unsigned", "Unsigned"},
                                                            {"nolog", "Nothing"}};
    const std::string shown = !m.shown.empty() ? ways.at(m.shown) : m.type == "DATE" ? "Date" : "";
    return function + "(\"" + e.name + "\", " + memberPointer(e.isWrite ? m.write : m.read) +
           (isCall ? ", result" : ", value") + (shown.empty() ? "" : ", Shown::" + shown) + ")";
}

std::string wrappers(const TypeLibrary& library) {
    std::ostringstream out;
    out << "#include \"automation/Families.h\"\n#include \"automation/Member.h\"\n\nnamespace "
           "talvex {\n\n";
    for (const Interface& i : library.interfaces)
        for (const Member& m : i.members)
            for (const Entry& e : entriesOf(m)) {
                // A pending member does not look at its parameter.
                const std::string parameter =
                    m.pending ? e.parameter.substr(0, e.parameter.find(' ')) : e.parameter;
                out << "HRESULT TVXTalvex::" << e.name << "(" << parameter << ") { return "
                    << wrapper(e) << "; }\n";
            }
    out << "\n}  // namespace talvex\n";
    return out.str();
}

// An unchanged file keeps its time, so that nothing is compiled again for it.
void write(const std::string& file, const std::string& content) {
    std::ifstream old(file, std::ios::binary);
    std::ostringstream present;
    present << old.rdbuf();
    if (old && present.str() == content) return;
    std::ofstream out(file, std::ios::binary);
    out << content;
    if (!out.flush()) throw std::runtime_error("cannot write " + file);
}

}  // namespace

int main(int count, char** arguments) try {
    if (count != 4) throw std::runtime_error("usage: typelib SOURCE HEADER-FOLDER CODE-FOLDER");
    const TypeLibrary library = readTypeLibrary(arguments[1]);
    const std::string headers = arguments[2], code = arguments[3];
    write(headers + "/talvex.h", header(library));
    write(code + "/TypeLibrary.inc", rows(library));
    write(code + "/Declarations.inc", declarations(library));
    write(code + "/PropertyNames.inc", propertyNames(library));
    write(code + "/Wrappers.cpp", wrappers(library));
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
