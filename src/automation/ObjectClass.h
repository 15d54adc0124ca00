// What the type-library source says of a class of objects; the build writes one for each. It lives
// as long as the program, and any thread may use it. The descriptions for late-bound calls and for
// 1C:Enterprise are made when somebody first asks.
#pragma once

#include <mutex>
#include <span>

#include <talvex/automation.h>

#include "automation/DispItem.h"
#include "platform/TypeInfo.h"

namespace talvex {

class ObjectClass {
  public:
    // `name` is the second half of the ProgID. One pointer serves all the `interfaces`, since each
    // only adds to the one before it.
    constexpr ObjectClass(const char* name, std::span<const IID> interfaces,
                          std::span<const Member> members)
        : name_(name), interfaces_(interfaces), members_(members) {}

    const char* name() const { return name_; }
    bool serves(const IID& iid) const;
    TypeInfo& typeInfo() const;
    const TDispMembers& members() const;

  private:
    const char* name_;
    std::span<const IID> interfaces_;
    std::span<const Member> members_;
    mutable std::once_flag described_, listed_;
    mutable TypeInfo* typeInfo_ = nullptr;
    mutable const TDispMembers* items_ = nullptr;
};

}  // namespace talvex
