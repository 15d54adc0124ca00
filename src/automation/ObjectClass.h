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
    // `typeName` is a T and the second half of the ProgID. One pointer serves all the `interfaces`,
    // since each only adds to the one before it.
    constexpr ObjectClass(const char* typeName, std::span<const IID> interfaces,
                          std::span<const Member> members)
        : typeName_(typeName), interfaces_(interfaces), members_(members) {}

    const char* typeName() const { return typeName_; }
    const char* name() const { return typeName_ + 1; }
    bool serves(const IID& iid) const;
    TypeInfo& typeInfo() const;
    const TDispMembers& members() const;

  private:
    const char* typeName_;
    std::span<const IID> interfaces_;
    std::span<const Member> members_;
    mutable std::once_flag described_, listed_;
    mutable TypeInfo* typeInfo_ = nullptr;
    mutable const TDispMembers* items_ = nullptr;
};

}  // namespace talvex
