/*
 * Builds a tree of tags through numeric handles: a handle selects a stored path of positions,
 * which AddTag follows down from the root, so Begin must come first.
 */
#include "fiscaldata/TagTree.h"

#include <utility>

#include "foundation/DriverError.h"

namespace talvex {

void TTagTree::Begin(TTLVTag root) {
    root_ = std::move(root);
    containers_.assign(1, {});
}

std::int32_t TTagTree::AddTag(std::int32_t container, TTLVTag tag) {
    if (container < 0 || container >= std::ssize(containers_)) throw InvalidProperty("TagID");
    // A path stays valid where a pointer would not, since push_back may move the Items it points
    // into.
    Path path = containers_[container];
    TTLVTag* parent = &root_;
    for (const std::size_t place : path) parent = &parent->Items[place];

    const bool isContainer = tag.TagType == TTagType::ttSTLV;
    // The root is level 1 and the parent level path.size() + 1, so a new container lies at
    // path.size() + 2.
    if (isContainer && path.size() + 2 > DeepestTag) throw InvalidProperty("TagID");
    path.push_back(parent->Items.size());
    parent->Items.push_back(std::move(tag));
    if (!isContainer) return NoContainer;
    containers_.push_back(std::move(path));
    return static_cast<std::int32_t>(containers_.size() - 1);
}

}  // namespace talvex
