// The pages of the driver's settings dialog, in its order.
#pragma once

#include <span>
#include <string_view>

#include "dialogs/frame/Page.h"

namespace talvex {

struct ParamPage {
    int number;  // as the list shows it; ParamsPageIndex is one less
    std::string_view caption;
    PageBuilder build;  // null: not built yet, so not in the list
};

std::span<const ParamPage> paramPages();

}  // namespace talvex
