// What the compiler writes for hundreds of fields, once for all files that copy a state.
#include "commands/DriverState.h"

namespace talvex {

CopiedState::CopiedState() = default;
CopiedState::CopiedState(const CopiedState&) = default;
CopiedState& CopiedState::operator=(const CopiedState&) = default;
CopiedState::~CopiedState() = default;

KeptState::KeptState() = default;
KeptState::KeptState(const KeptState&) = default;
KeptState& KeptState::operator=(const KeptState&) = default;
KeptState::~KeptState() = default;

}  // namespace talvex
