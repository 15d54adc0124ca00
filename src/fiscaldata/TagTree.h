// A container that is built tag by tag, by callers who can only hold numbers: each container in it
// has a handle of its own, that of the outermost is 0.
#pragma once

#include <cstdint>
#include <vector>

#include "fiscaldata/TLVTag.h"

namespace talvex {

class TTagTree {
  public:
    void Begin(TTLVTag root);  // forgets what was built before

    // The handle of the new tag when it is a container, otherwise NoContainer. A handle that names
    // no container, or one in which another would lie too deep, is refused: -9 naming TagID.
    std::int32_t AddTag(std::int32_t container, TTLVTag tag);

    const TTLVTag& Root() const { return root_; }

    static constexpr std::int32_t NoContainer = -1;

  private:
    using Path = std::vector<std::size_t>;  // from the root, the place in each container's Items

    TTLVTag root_;
    std::vector<Path> containers_;  // by handle
};

}  // namespace talvex
