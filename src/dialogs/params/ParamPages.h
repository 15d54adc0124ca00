// The pages of the driver's settings dialog, in its order: ParamsPageIndex counts them from 0.
#pragma once

#include <span>
#include <string_view>

#include "dialogs/frame/Page.h"

namespace talvex {

struct ParamPage {
    std::string_view caption;
    PageBuilder build;
};

std::span<const ParamPage> paramPages();

}  // namespace talvex
