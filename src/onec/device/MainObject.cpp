#include "onec/device/MainObject.h"

#include <fmt/format.h>

#include <stdexcept>

#include "link/TalvexCreate.h"

namespace talvex {

TMainObject::TMainObject() : object_(Talvex_create()) {}

// A register that is being restarted refuses connections, which is a failure like many others.
bool TMainObject::isLost(int code) {
    return code == result::NoConnection || code == result::PortUnavailable ||
           code == result::AnswerLength || code == result::OtherFailure;
}

void TMainObject::expect(HRESULT result) {
    if (SUCCEEDED(result)) return;
    String source, description;
    GetErrorInfo(source.receive(), description.receive());
    const std::string text = description.utf8();
    throw std::runtime_error(
        text.empty() ? fmt::format("0x{:08X}", static_cast<std::uint32_t>(result)) : text);
}

}  // namespace talvex
