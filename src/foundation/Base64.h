// Bytes as letters, in the standard alphabet.
#pragma once

#include <string>
#include <string_view>

#include "platform/Bytes.h"

namespace talvex {

std::string EncodeBase64(ByteView data);  // in one line, however long

// Whatever is no letter of the alphabet is skipped, and of a cut last group the whole bytes count.
Bytes DecodeBase64(std::string_view text);

}  // namespace talvex
