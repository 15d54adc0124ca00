// The signature that the cloud service asks for with every document.
#pragma once

#include <string>

#include "platform/Bytes.h"
#include "platform/Files.h"

namespace talvex {

// Base64 in one line. The file holds the private key in PEM form, without a pass phrase. Failures
// are EDriverError.
std::string SHASign(const Path& keyFile, ByteView data);

}  // namespace talvex
