// Text and bytes meet here and nowhere else. Every byte has a character and comes back as the same
// byte, but for the Armenian and the Kazakh page, whose registers take fewer letters than they
// give. A character that the page does not have becomes "?", on those two its low byte.
#pragma once

#include <string>
#include <string_view>

#include "platform/Bytes.h"

namespace talvex {

enum class CodePage {  // CodePage.cpp has their tables in this order
    Windows1251,
    Dos866,
    Armenian,
    ArmenianBytes,  // the host's characters stand for the register's bytes
    Kazakh,
    Turkmen,
    FiscalText,  // Dos866 without its lookalikes: documents have "?" for what the page lacks
};

// Texts of the host that stand for raw bytes hold one character of this page for each byte.
inline constexpr CodePage AnsiPage = CodePage::Windows1251;

// The page that the driver's code-page setting means, 0 to 5.
CodePage devicePage(int setting);

Bytes encode(std::string_view text, CodePage page);
std::string decode(ByteView bytes, CodePage page);

}  // namespace talvex
