#include "onec/device/MainObject.h"

#include "link/TalvexCreate.h"

namespace talvex {

TMainObject::TMainObject() : object_(Talvex_create()) {}

// A register that is being restarted refuses connections, which is a failure like many others.
bool TMainObject::isLost(int code) {
    return code == result::NoConnection || code == result::PortUnavailable ||
           code == result::AnswerLength || code == result::OtherFailure;
}

}  // namespace talvex
