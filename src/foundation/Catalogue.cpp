#include "foundation/Catalogue.h"

#include <atomic>
#include <stdexcept>

#include "foundation/Folders.h"
#include "foundation/Format.h"
#include "foundation/Language.h"
#include "foundation/Log.h"

namespace talvex {

namespace {

constexpr std::uint32_t magic = 0x950412DE;

// Numbers are little-endian. A text is described by its length and the place where it begins.
class Reader {
  public:
    explicit Reader(ByteView data) : data_(data) {}

    std::uint32_t number(std::uint64_t offset) const {
        const ByteView bytes = part(offset, 4);
        return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | std::uint32_t{bytes[3]} << 24;
    }
    std::string_view text(std::uint64_t offset) const {
        // Of a text with plural forms the first one: what follows is behind a zero byte.
        const auto whole = charactersOf(part(number(offset + 4), number(offset)));
        return whole.substr(0, whole.find('\0'));
    }

  private:
    ByteView part(std::uint64_t offset, std::uint64_t length) const {
        if (offset > data_.size() || length > data_.size() - offset)
            throw std::runtime_error("damaged message catalogue");
        return data_.subspan(offset, length);
    }

    ByteView data_;
};

Catalogue load(const char* folder) try {
    const Path file = GetModulePath() / "locale" / folder / "LC_MESSAGES" / "Talvex.mo";
    if (!std::filesystem::exists(file)) return {};
    return Catalogue(readFile(file));
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error, error.what());
    return {};
}

// Never destroyed, since texts point into them.
const Catalogue& catalogueOf(std::string_view language) {
    if (language == "EN") {
        static const auto& english = *new Catalogue(load("en"));
        return english;
    }
    static const auto& russian = *new Catalogue(load("ru"));
    return russian;
}

std::atomic<const Catalogue*>& active() {
    static std::atomic<const Catalogue*> catalogue = &catalogueOf(GetLanguage());
    return catalogue;
}

}  // namespace

Catalogue::Catalogue(Bytes data) : data_(std::move(data)) {
    const Reader reader(data_);
    if (reader.number(0) != magic) throw std::runtime_error("not a message catalogue");
    const std::uint32_t count = reader.number(8);
    const std::uint64_t sources = reader.number(12), translations = reader.number(16);
    for (std::uint64_t i = 0; i < count; ++i) {
        const std::string_view source = reader.text(sources + 8 * i);
        const std::string_view translation = reader.text(translations + 8 * i);
        // The catalogue describes itself under the empty text. A format text with other values than
        // its source's would show the wrong ones.
        if (!source.empty() && !translation.empty() && sameConversions(source, translation))
            texts_.emplace(source, translation);
    }
}

std::string_view Catalogue::translate(std::string_view source) const {
    const auto found = texts_.find(source);
    return found == texts_.end() ? source : found->second;
}

const Catalogue& ActiveCatalogue() { return *active().load(); }

void SetCustomTranslationLanguage(std::string_view language) { active() = &catalogueOf(language); }

}  // namespace talvex
