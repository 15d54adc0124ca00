// Bytes that travel as text, in the standard alphabet.
#pragma once

#include <string>
#include <string_view>

#include "platform/Bytes.h"

namespace talvex {

std::string EncodeBase64(ByteView data);  // in one line, however long

// Encoders may have cut it into lines. What is no Base64 raises.
Bytes DecodeBase64(std::string_view lines);

// Whatever is no letter of the alphabet is skipped, and of a cut last group the whole bytes count.
Bytes DecodeLooseBase64(std::string_view text);

}  // namespace talvex
