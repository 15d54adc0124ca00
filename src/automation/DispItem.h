// The members of an automation object as hosts look for them: methods and properties apart, each in
// interface-table order, under its name and its second name. Read once from the type information,
// which lives as long as the program; any thread may look up.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include <talvex/automation.h>

namespace talvex {

struct TDispItem {
    DISPID MemId;
    std::string_view EngName;
    std::string_view RusName;  // "" when it has none
    VARTYPE vt;                // of the property's value or the method's result
    std::span<const PARAMDESC> Params;
    bool IsReadable = false;  // of properties
    bool IsWritable = false;
};

class TDispItems {
  public:
    LONG Count() const { return static_cast<LONG>(items_.size()); }
    const TDispItem* Item(LONG index) const;  // null outside the list

    // By either name, whatever the letter case; -1 for none. Of two members the first counts. ""
    // finds one that has no second name.
    LONG IndexByName(std::string_view name) const;

    void Add(const TDispItem& item);
    void MarkWritable(DISPID id);  // the property that was added last with it

  private:
    std::vector<TDispItem> items_;
    std::unordered_map<std::string, LONG> names_;  // in small letters
};

struct TDispMembers {
    explicit TDispMembers(ITypeInfo& info);

    TDispItems Methods;
    TDispItems Props;
};

}  // namespace talvex
