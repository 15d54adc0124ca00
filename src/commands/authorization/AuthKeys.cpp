/*
 * Keeps the key in use together with a stored list of keys whose change is still unsettled.
 * Sending adds a key to that list, Refused takes it out, and Accepted settles the matter by
 * emptying it. Candidates merges both for trying in turn.
 */
#include "commands/authorization/AuthKeys.h"

#include <algorithm>

#include "commands/FiscalPrinter.h"
#include "foundation/AuthKey.h"
#include "foundation/BinUtils.h"
#include "foundation/DriverError.h"

namespace talvex {

namespace {

constexpr std::size_t keySize = 16;

Bytes checked(Bytes key, std::string_view property) {
    if (key.size() != keySize) throw InvalidProperty(property);
    return key;
}

}  // namespace

Bytes TAuthKeys::decode(std::string_view text, std::string_view property) {
    return checked(HexToStr(text), property);
}

Bytes TAuthKeys::GetAuthKey() {
    if (printer_.AuthKeyStorageType == 0) return decode(printer_.AuthKey, "AuthKey");
    if (saved_.empty()) saved_ = ReadAuthKey();
    return checked(saved_, "AuthKey");
}

std::vector<Bytes> TAuthKeys::Candidates() {
    std::vector<Bytes> keys = ReadNewAuthKeys();
    try {
        const Bytes known = GetAuthKey();
        // Erased first, so that the key in use comes once and ahead of the others.
        std::erase(keys, known);
        keys.insert(keys.begin(), known);
    } catch (const EDriverError&) {
        // A bad key in use is no obstacle while the list still offers others.
        if (keys.empty()) throw;
    }
    return keys;
}

void TAuthKeys::Sending(const Bytes& key) {
    std::vector<Bytes> keys = ReadNewAuthKeys();
    if (std::find(keys.begin(), keys.end(), key) == keys.end()) keys.push_back(key);
    SaveNewAuthKeys(keys);
}

void TAuthKeys::Refused(const Bytes& key) {
    std::vector<Bytes> keys = ReadNewAuthKeys();
    std::erase(keys, key);
    SaveNewAuthKeys(keys);
}

void TAuthKeys::Accepted(const Bytes& key) {
    const std::vector<Bytes> keys = ReadNewAuthKeys();
    if (keys.empty()) return;
    if (std::find(keys.begin(), keys.end(), key) != keys.end()) {
        Save(key);
        if (printer_.AuthKeyStorageType == 0) printer_.AuthKey = StrToHex2(key);
    }
    // Emptied last: if saving the key throws, it stays among the candidates.
    SaveNewAuthKeys({});
}

void TAuthKeys::Save(const Bytes& key) {
    SaveAuthKey(key);
    // The next GetAuthKey then reads the file anew.
    saved_.clear();
}

}  // namespace talvex
