#pragma once

#include <string>

#include "platform/Bytes.h"

namespace talvex {

std::string Sha256(ByteView data);  // in hexadecimal

}  // namespace talvex
