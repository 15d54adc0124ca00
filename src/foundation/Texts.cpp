/*
 * Fetches the translation of a text from the active catalogue as a string of its own.
 */
#include "foundation/Texts.h"

#include "foundation/Catalogue.h"

namespace talvex {

std::string GetRes(std::string_view source) {
    return std::string(ActiveCatalogue().translate(source));
}

}  // namespace talvex
