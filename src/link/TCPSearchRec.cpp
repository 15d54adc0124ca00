#include "link/TCPSearchRec.h"

#include <algorithm>

#include "foundation/CodePage.h"
#include "foundation/Text.h"
#include "platform/Files.h"

namespace talvex {

namespace {

constexpr std::size_t prefix = 3;

// 0 for what is no port.
std::int32_t portOf(std::string_view text) {
    const auto port = textToInteger(text).value_or(0);
    return port >= 1 && port <= 65535 ? static_cast<std::int32_t>(port) : 0;
}

// Takes the next item off the front. One in double quotes may hold semicolons, and quotes written
// twice; what stands behind its closing quote is the next item.
std::string takeItem(std::string_view& text) {
    std::string item;
    if (!text.starts_with('"')) {
        const std::size_t end = std::min(text.find(';'), text.size());
        item = text.substr(0, end);
        text.remove_prefix(end);
    } else {
        text.remove_prefix(1);
        while (!text.empty()) {
            const char c = text.front();
            text.remove_prefix(1);
            if (c == '"') {
                if (!text.starts_with('"')) break;
                text.remove_prefix(1);
            }
            item += c;
        }
    }
    if (text.starts_with(';')) text.remove_prefix(1);
    return item;
}

}  // namespace

// "XXX; SN 0123; IP 192.168.1.10; port 7778"
std::optional<TTCPSearchRec> TTCPSearchRec::Parse(ByteView datagram) {
    std::string_view text = charactersOf(datagram);
    text.remove_prefix(std::min(prefix, text.size()));
    text = text.substr(0, text.find('\0'));

    TTCPSearchRec found;
    while (!text.empty()) {
        const std::string item = takeItem(text);
        const std::size_t blank = item.find(' ', 1);
        if (blank == std::string::npos) continue;
        const std::string_view key = std::string_view(item).substr(1, blank - 1);
        const std::string value = decode(bytesOf(item).subspan(blank + 1), AnsiPage);
        if (key == "SN") found.SN = value;
        if (key == "IP") found.IP = value;
        if (key == "IPV6LL") found.IPV6LL = value;
        if (key == "IPV6A") found.IPV6A = value;
        if (key == "port") found.port = portOf(value);
    }
    const bool hasAddress = !found.IP.empty() || !found.IPV6LL.empty() || !found.IPV6A.empty();
    if (found.SN.empty() || !hasAddress || found.port == 0) return std::nullopt;
    return found;
}

}  // namespace talvex
