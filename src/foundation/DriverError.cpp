#include "foundation/DriverError.h"

#include "foundation/Format.h"
#include "foundation/Texts.h"

namespace talvex {

void RaiseError(int code, std::string_view text) { throw EDriverError(code, std::string(text)); }

EDriverError InvalidProperty(std::string_view name) {
    return {result::InvalidProperty, Format(GetRes(text::InvalidProperty), name)};
}

EDriverError InvalidPropertyLength(std::string_view name, int least, int most) {
    return {result::InvalidProperty,
            Format(GetRes(text::InvalidPropertyLength), name, least, most)};
}

}  // namespace talvex
