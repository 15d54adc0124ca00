#include "dialogs/connection/DeviceName.h"

#include "foundation/Format.h"

namespace talvex {

std::string GetDeviceName(std::string_view name, int number) {
    return Format(number < 10 ? "№ %d %s" : "№%d %s", number, name);
}

}  // namespace talvex
