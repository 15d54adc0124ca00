// Turns the type-library sources into C++. Each source gives
//   NAME.h                  the public header, named as the source is
// each class of objects, for example VXTalvex,
//   VXTalvexMembers.inc     the declarations of its members
//   VXTalvexMembers.cpp     their one-line definitions, and a row for each entry of the interface
//                           table
// and all of them together
//   Classes.inc             the classes that programs can create
//   PropertyNames.inc       the field behind each property of the driver

#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <set>
#include <sstream>
#include <stdexcept>

#include "TypeLibrary.h"

namespace {

// Types not listed, such as BSTR or the name of an enumeration, are the same in C++ and pass
// through.
std::string cppType(const std::string& type) {
    static const std::map<std::string, std::string> names = {{"long", "LONG"},
                                                             {"int", "LONG"},
                                                             {"ulong", "ULONG"},
                                                             {"single", "float"},
                                                             {"object", "IDispatch*"}};
    const auto found = names.find(type);
    return found == names.end() ? type : found->second;
}

std::string variantType(const std::string& type) {
    // long and int are both LONG in C++ but keep different codes here. A new basic type must be
    // entered in this table, or it is taken for an enumeration.
    static const std::map<std::string, std::string> names = {
        {"long", "VT_I4"},           {"int", "VT_INT"},        {"ulong", "VT_UI4"},
        {"BSTR", "VT_BSTR"},         {"CURRENCY", "VT_CY"},    {"DATE", "VT_DATE"},
        {"VARIANT_BOOL", "VT_BOOL"}, {"double", "VT_R8"},      {"VARIANT", "VT_VARIANT"},
        {"single", "VT_R4"},         {"object", "VT_DISPATCH"}};
    const auto found = names.find(type);
    return found == names.end() ? "VT_I4" : found->second;  // an enumeration
}

// "{1384565F-1EF3-41C4-8E11-33C450417C44}" as an initialiser.
std::string guid(const std::string& id) {
    // 38 is 32 digits, four hyphens and two braces. Only the length is checked, not the digits.
    if (id.size() != 38) throw std::runtime_error("not an ID: " + id);
    const auto part = [&id](std::size_t at, std::size_t count) {
        return "0x" + id.substr(at, count);
    };
    std::string out = "{" + part(1, 8) + ", " + part(10, 4) + ", " + part(15, 4) + ", {";
    // The last eight bytes start at 20; the step from 22 to 25 passes the hyphen at 24. The ID
    // above ends as {0x8E, 0x11, 0x33, 0xC4, 0x50, 0x41, 0x7C, 0x44}}.
    for (const std::size_t at : {20, 22, 25, 27, 29, 31, 33, 35})
        out += part(at, 2) + (at == 35 ? "}}" : ", ");
    return out;
}

// One entry of the interface table.
struct Entry {
    // This is a reference, so an entry must not outlive the interfaces that it was made from.
    const Member& member;
    std::string name;
    std::vector<std::string> types;  // of its parameters: "LONG*"
    std::vector<std::string> names;  // "value"
    std::string kind;
    std::string signature;
    bool isWrite = false;

    void add(const std::string& type, const std::string& parameter, const std::string& way) {
        // Out and Result are pointers through which the value comes back; only In is passed as it
        // is. A long result named value gives "LONG*", "value" and "Result<VT_I4>".
        types.push_back(cppType(type) + (way == "In" ? "" : "*"));
        names.push_back(parameter);
        signature += (signature.empty() ? "" : ", ") + way + "<" + variantType(type) + ">";
    }
    // "LONG* value"
    std::string parameters() const {
        std::string out;
        for (std::size_t i = 0; i < types.size(); ++i)
            out += (i ? ", " : "") + types[i] + " " + names[i];
        return out;
    }
};

// The order of what this returns is the order of the interface table: class, C table and rows are
// all written from it. A change here moves entries in each of them.
std::vector<Entry> entriesOf(const Member& m) {
    if (m.kind == Member::Kind::Method) {
        Entry entry = {m, m.name, {}, {}, "DISPATCH_METHOD"};
        for (const Parameter& p : m.parameters) entry.add(p.type, p.name, p.isOut ? "Out" : "In");
        // The result comes last, behind the declared parameters, as a pointer.
        if (!m.type.empty()) entry.add(m.type, "result", "Result");
        // A method without a result counts as a write, so wrapper passes its arguments to set and
        // takes the write target.
        entry.isWrite = m.type.empty();
        return {entry};
    }
    std::vector<Entry> entries = {{m, "Get_" + m.name, {}, {}, "DISPATCH_PROPERTYGET"}};
    entries[0].add(m.type, "value", "Result");
    if (m.writable) {
        // The write entry follows the read entry directly, so a property that can be written takes
        // two neighbouring slots.
        entries.push_back({m, "Set_" + m.name, {}, {}, "DISPATCH_PROPERTYPUT", "", true});
        entries[1].add(m.type, "value", "In");
    }
    return entries;
}

void writeEnum(std::ostream& out, const Enum& e) {
    out << "\n";
    if (!e.help.empty()) out << "// " << e.help << "\n";
    // The typedef lets C programs use the bare name as C++ programs do.
    out << "typedef enum " << e.name << " TALVEX_TYPED(LONG) {\n";
    for (const EnumValue& v : e.values)
        out << "    " << v.name << " = " << v.value << ","
            << (v.help.empty() ? "" : "  // " + v.help) << "\n";
    out << "} " << e.name << ";\n";
}

void writeClass(std::ostream& out, const Interface& i) {
    out << "\nstruct " << i.name << " : " << i.parent << " {\n";
    // The parent supplies the entries before these. The functions must stay in the order of the
    // source, because that order fixes their places in the table.
    for (const Member& m : i.members)
        for (const Entry& e : entriesOf(m))
            out << "    virtual HRESULT " << e.name << "(" << e.parameters() << ") = 0;\n";
    out << "};\n";
}

// C has no inheritance, so the newest interface of a family gets the entries of all.
void writeTable(std::ostream& out, const std::vector<Interface>& chain) {
    const std::string& name = chain.back().name;
    // The typedef comes first because the functions in the table take a pointer to the interface,
    // which is defined only after them.
    out << "\ntypedef struct " << name << " " << name << ";\nstruct " << name
        << "Vtbl {\n    TALVEX_DISPATCH(" << name << ")\n";
    for (const Interface& i : chain)
        for (const Member& m : i.members)
            for (const Entry& e : entriesOf(m))
                out << "    HRESULT (*" << e.name << ")(" << name << "* self, " << e.parameters()
                    << ");\n";
    out << "};\nstruct " << name << " {\n    const struct " << name << "Vtbl* lpVtbl;\n};\n";
}

// The newest interface of a family is what objects have; an older coclass only names an interface
// that they also serve.
bool isServed(const TypeLibrary& library, const Coclass& coclass) {
    for (const Interface& i : library.interfaces)
        if (i.parent == coclass.defaultInterface) return false;
    return true;
}

std::string header(const TypeLibrary& library) {
    std::ostringstream out;
    out << "// " << library.help << " " << library.version
        << ": the automation interface of the driver, for C++ and C.\n"
           "// Written by the build from the type-library source; changes belong there.\n"
           "#pragma once\n\n#include <talvex/automation.h>\n\n"
           "#ifdef __cplusplus\nnamespace talvex {\n#endif\n\n";
    // A coclass that is not served still gets its CLSID here, though it is left out of the C
    // tables below.
    for (const Coclass& c : library.coclasses)
        out << "TALVEX_CONSTANT CLSID CLSID_" << c.name << " = " << guid(c.id) << ";\n";
    for (const Interface& i : library.interfaces)
        out << "TALVEX_CONSTANT IID IID_" << i.name << " = " << guid(i.id) << ";\n";
    // The enumerations precede the interfaces, whose parameters may use them. The interfaces can
    // go in the order of the source, since Reader accepts a parent only if it came before.
    for (const Enum& e : library.enums) writeEnum(out, e);
    out << "\n#ifdef __cplusplus\n";
    for (const Interface& i : library.interfaces) writeClass(out, i);
    out << "\n}  // namespace talvex\n#else\n";
    for (const Coclass& c : library.coclasses)
        if (isServed(library, c)) writeTable(out, chainOf(library, c.defaultInterface));
    out << "#endif\n";
    return out.str();
}

// Of a family of commands: "acceptor::Status".
bool isFunction(const std::string& target) { return target.find("::") != std::string::npos; }

// "link.Timeout" names a member of the link settings, a plain name one of the driver object.
std::string memberPointer(const std::string& target) {
    static const std::map<std::string, std::string> owners = {
        {"link", "TConnectionParams"}, {"device", "TLogicDevices"},       {"object", "TVXTalvex"},
        {"export", "TCashControl"},    {"exportset", "TCashParam"},       {"sbp", "TSbp"},
        {"copies", "TReceiptCopies"},  {"catalogue", "TPrinterCommands"}, {"log", "TLogFile"}};
    // Three forms are told apart: "acceptor::Status" becomes &acceptor::Status, "link.Timeout"
    // becomes &TConnectionParams::Timeout, and "Password" becomes &TFiscalPrinter::Password.
    if (isFunction(target)) return "&" + target;
    const std::size_t dot = target.find('.');
    if (dot == std::string::npos) return "&TFiscalPrinter::" + target;
    // A prefix that is not in the table makes at throw, which ends the run with an error instead
    // of writing a wrong pointer.
    return "&" + owners.at(target.substr(0, dot)) + "::" + target.substr(dot + 1);
}

// Which fields the properties have, for messages that name a property.
std::string propertyNames(const TypeLibrary& library) {
    std::ostringstream out;
    // The set drops the second target when reading and writing use the same field. A writable
    // Password with read=FPassword gives two rows, one for FPassword and one for Password.
    // Functions and members of other owners are left out.
    for (const Interface& i : library.interfaces)
        for (const Member& m : i.members)
            if (m.kind == Member::Kind::Property)
                for (const std::string& target : std::set{m.read, m.writable ? m.write : m.read})
                    if (target.find('.') == std::string::npos && !isFunction(target))
                        out << "add(\"" << m.name << "\", " << memberPointer(target) << ");\n";
    return out.str();
}

std::string declarations(const std::vector<Interface>& chain) {
    std::ostringstream out;
    // The class for a coclass implements the whole chain, so the entries of the older interfaces
    // are declared as well.
    for (const Interface& i : chain)
        for (const Member& m : i.members)
            for (const Entry& e : entriesOf(m))
                out << "HRESULT " << e.name << "(" << e.parameters() << ") override;\n";
    return out.str();
}

// Writes the one call that forms a member's body. A property Password of type long, marked secret,
// is read by get("Get_Password", &TFiscalPrinter::Password, value, Shown::Secret).
std::string wrapper(const Entry& e) {
    const Member& m = e.member;
    const bool isCall = m.kind == Member::Kind::Method && !e.isWrite;
    // The patterns go between the quotes unchanged, so a backslash in the source acts as an escape
    // in C++. The trailing comma belongs to this piece because it disappears along with it.
    const std::string log =
        m.log.empty() ? "" : "LogPatterns{\"" + m.log[0] + "\", \"" + m.log[1] + "\"}, ";
    std::string arguments;
    for (const std::string& name : e.names) arguments += (arguments.empty() ? "" : ", ") + name;
    // The word window matters only for a method with a result; the other entries become set or get
    // regardless.
    const std::string function = isCall      ? (m.window ? "callWindow" : "call")
                                 : e.isWrite ? "set"
                                             : "get";
    static const std::map<std::string, std::string> ways = {{"secret", "Secret"},
                                                            {"nameonly", "NameOnly"},
                                                            {"unsigned", "Unsigned"},
                                                            {"nolog", "Nothing"}};
    // A word in the source wins over the type, so a DATE marked secret is not shown as a date. The
    // lookup cannot fail, because applyWord admits just these four words.
    const std::string shown = !m.shown.empty() ? ways.at(m.shown) : m.type == "DATE" ? "Date" : "";
    return function + "(\"" + e.name + "\", " + memberPointer(e.isWrite ? m.write : m.read) + ", " +
           log + arguments + (shown.empty() ? "" : ", Shown::" + shown) + ")";
}

std::string members(const TypeLibrary& library, const Coclass& coclass) {
    const std::vector<Interface> chain = chainOf(library, coclass.defaultInterface);
    // Definitions and rows are filled in one pass, so both follow the same order of entries.
    std::ostringstream out, rows;
    for (const std::string& file : library.includes) out << "#include \"" << file << "\"\n";
    out << "\nnamespace talvex {\n\n";
    // Three operations of IUnknown and four of IDispatch take slots 0 to 6. If the first member is
    // a writable property, its read entry gets 7 and its write entry 8.
    std::size_t slot = 7;  // behind the operations of IUnknown and IDispatch
    for (const Interface& i : chain)
        for (const Member& m : i.members)
            for (const Entry& e : entriesOf(m)) {
                out << "HRESULT T" << coclass.name << "::" << e.name << "(" << e.parameters()
                    << ") { return " << wrapper(e) << "; }\n";
                // Both rows of a writable property carry the same ID and names; the kind and the
                // slot tell them apart.
                rows << "    {" << m.id << ", " << e.kind << ", " << slot++ << ", \"" << m.name
                     << "\", \"" << m.secondName << "\", &signature<" << e.signature << ">},\n";
            }
    out << "\nstatic constexpr Member rows[] = {\n" << rows.str() << "};\n";
    out << "static constexpr IID interfaces[] = {\n";
    // The older interfaces of the family are listed too, as the object serves them all.
    for (const Interface& i : chain) out << "    IID_" << i.name << ",\n";
    // constinit makes the compiler refuse a Class that would need code at start-up.
    out << "};\nconstinit const ObjectClass T" << coclass.name << "::Class{\"T" << coclass.name
        << "\", interfaces, rows};\n\n}  // namespace talvex\n";
    return out.str();
}

std::string classes(const TypeLibrary& library) {
    std::ostringstream out;
    // A row refers to the class T with the coclass's name, and members are generated only for
    // served coclasses, so the others must be skipped here too.
    for (const Coclass& c : library.coclasses)
        if (isServed(library, c))
            out << "{CLSID_" << c.name << ", \"" << c.name << "\", \"" << c.help
                << "\", \"Apartment\", &createObject<T" << c.name << ">},\n";
    return out.str();
}

// An unchanged file keeps its time, so that nothing is compiled again for it.
void write(const std::string& file, const std::string& content) {
    std::ifstream old(file, std::ios::binary);
    std::ostringstream present;
    present << old.rdbuf();
    // If the file is missing, old is in a failed state and the content is written, even when it is
    // empty. Both sides are read and written as binary, so the comparison is exact to the byte.
    if (old && present.str() == content) return;
    std::ofstream out(file, std::ios::binary);
    out << content;
    // Flushing here brings out a full disk, which the destructor would pass over in silence. A
    // file that could not be opened fails here as well; missing folders are not created.
    if (!out.flush()) throw std::runtime_error("cannot write " + file);
}

}  // namespace

// The try covers the whole body: any error ends the run with 1, and files written before it stay.
int main(int count, char** arguments) try {
    // The program's name, two folders and at least one source make four.
    if (count < 4) throw std::runtime_error("usage: typelib HEADER-FOLDER CODE-FOLDER SOURCE...");
    const std::string headers = arguments[1], code = arguments[2];
    // Both texts gather the rows of all sources and are written once at the end, so an error in
    // any source leaves the two common files as they were.
    std::string served, properties;
    for (int i = 3; i < count; ++i) {
        const TypeLibrary library = readTypeLibrary(arguments[i]);
        // The source's folder and extension are dropped: defs/Driver.txt gives Driver.h in the
        // header folder.
        write(headers + "/" + std::filesystem::path(arguments[i]).stem().string() + ".h",
              header(library));
        for (const Coclass& c : library.coclasses) {
            // Otherwise an older coclass would get member files of its own for a class that
            // objects are not made from.
            if (!isServed(library, c)) continue;
            const std::string file = code + "/" + c.name + "Members";
            write(file + ".inc", declarations(chainOf(library, c.defaultInterface)));
            write(file + ".cpp", members(library, c));
        }
        served += classes(library);
        properties += propertyNames(library);
    }
    write(code + "/Classes.inc", served);
    write(code + "/PropertyNames.inc", properties);
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
