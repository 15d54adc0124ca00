// The message catalogue: a compiled GNU gettext file with the translations of the driver's texts.
// Read whole once and unchanging after that, so any thread may look up.
#pragma once

#include <string_view>
#include <unordered_map>

#include "platform/Bytes.h"

namespace talvex {

class Catalogue {
  public:
    Catalogue() = default;
    explicit Catalogue(Bytes data);  // throws std::runtime_error for a damaged file
    Catalogue(const Catalogue&) = delete;
    Catalogue(Catalogue&&) = default;

    // The source text itself when it has no translation.
    std::string_view translate(std::string_view source) const;

  private:
    Bytes data_;
    std::unordered_map<std::string_view, std::string_view> texts_;  // they point into data_
};

// That of the language in which this process speaks; empty when there is none.
const Catalogue& ActiveCatalogue();
void SetCustomTranslationLanguage(std::string_view language);  // "EN" or "RU", from now on

}  // namespace talvex
