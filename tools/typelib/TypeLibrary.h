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
    std::string id;
    std::string help;
    std::vector<EnumValue> values;
};

struct Member {
    enum class Kind { Method, Property };

    Kind kind = Kind::Property;
    int id = 0;
    std::string name;
    std::string secondName;
    std::string type;      // of the value or the result; "" for a method that returns nothing
    std::string argument;  // type of a method's one argument
    bool writable = false;
    std::string read;  // what the driver offers for it; for a method, what is called
    std::string write;
    bool pending = false;
    bool window = false;
    std::string shown;  // how the log shows the value; "" is plainly
};

struct Interface {
    std::string name;
    std::string id;
    std::string parent;
    std::string version;
    std::string help;
    std::vector<Member> members;
};

struct Coclass {
    std::string name;
    std::string id;
    std::string version;
    std::string defaultInterface;
    std::string help;
};

struct TypeLibrary {
    std::string name;
    std::string id;
    std::string version;
    std::string help;
    std::vector<Enum> enums;
    std::vector<Interface> interfaces;  // each extends the one before it
    std::vector<Coclass> coclasses;
};

// Throws std::runtime_error with file, line and reason.
TypeLibrary readTypeLibrary(const std::string& file);
