// The type-library source as data. Reading it checks everything that would otherwise show only in a
// host program: counts, double IDs, clashing names.
#pragma once

#include <string>
#include <vector>

struct EnumValue {
    std::string name;
    std::string value;
    std::string help;
};

struct Enum {
    std::string name;
    std::string help;
    std::vector<EnumValue> values;
};

struct Parameter {
    std::string name;
    std::string type;
    bool isOut = false;
};

struct Member {
    enum class Kind { Method, Property };

    Kind kind = Kind::Property;
    int id = 0;
    std::string name;
    std::string secondName;
    std::string type;  // of the value or the result; "" for a method that returns nothing
    std::vector<Parameter> parameters;  // of a method, without the result
    bool writable = false;
    std::string read;  // what the driver offers for it; for a method, what is called
    std::string write;
    bool window = false;
    std::string shown;             // how the log shows the value; "" is plainly
    std::vector<std::string> log;  // patterns of its own, for the call and for how it went
};

struct Interface {
    std::string name;
    std::string id;
    std::string parent;
    std::vector<Member> members;
};

struct Coclass {
    std::string name;
    std::string id;
    std::string defaultInterface;
    std::string help;
};

struct TypeLibrary {
    std::string version;
    std::string help;
    std::vector<std::string> includes;  // of the members' wrappers
    std::vector<Enum> enums;
    std::vector<Interface> interfaces;  // each family in order: its first one extends IDispatch
    std::vector<Coclass> coclasses;
};

// The interfaces that one pointer serves: the named one behind all that it extends.
std::vector<Interface> chainOf(const TypeLibrary& library, const std::string& interfaceName);

// Throws std::runtime_error with file, line and reason.
TypeLibrary readTypeLibrary(const std::string& file);
