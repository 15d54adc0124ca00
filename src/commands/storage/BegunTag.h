#pragma once

#include <utility>

#include "fiscaldata/TagTree.h"

namespace talvex::storage {

// The structure that the host builds.
struct BegunTag {
    TTagTree tree;
    bool isBegun = false;

    // The next receipt is another customer's. A finished structure stays, since nobody sends it by
    // mistake.
    void drop() {
        if (std::exchange(isBegun, false)) tree = TTagTree();
    }
};

}  // namespace talvex::storage
