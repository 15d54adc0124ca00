// What the pages of plug-ins have in common: settings of their own, which the plug-ins read again
// when the driver has saved its settings.
#pragma once

#include "dialogs/frame/Page.h"
#include "foundation/StorageRoot.h"

namespace talvex {

template <class Params>
Params& keepPluginParams(Page& page) {
    auto& params = page.own<Params>();
    const auto read = [&params] {
        readSettings(GetRegRootKey(GetStorageType()));  // throws what Load would only log
        params.Load();
    };
    page.keepIn(read, [&params] { params.Save(); });
    return params;
}

// Milliseconds that people see and type as whole seconds.
inline constexpr int mostSeconds = 2'147'483;

inline Place inSeconds(std::int32_t& milliseconds) {
    return {[&] { return Variant(LONG{milliseconds / 1000}); },
            [&](const Variant& seconds) { milliseconds = valueAs<int>(seconds) * 1000; }};
}

}  // namespace talvex
