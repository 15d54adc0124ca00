/*
 * Tells which interfaces a class serves and builds its two descriptions on first use, the member
 * lists out of the type info.
 */
#include "automation/ObjectClass.h"

#include <algorithm>

namespace talvex {

bool ObjectClass::serves(const IID& iid) const {
    return std::find(interfaces_.begin(), interfaces_.end(), iid) != interfaces_.end();
}

TypeInfo& ObjectClass::typeInfo() const {
    std::call_once(described_, [this] { typeInfo_ = new TypeInfo(members_); });
    return *typeInfo_;
}

const TDispMembers& ObjectClass::members() const {
    // Needs a flag of its own: typeInfo() runs inside this call_once and would wait forever on the
    // same one.
    std::call_once(listed_, [this] { items_ = new TDispMembers(typeInfo()); });
    return *items_;
}

}  // namespace talvex
