#include "foundation/AuthKey.h"

#include <fmt/format.h>

#include "foundation/AES.h"
#include "foundation/BinUtils.h"
#include "foundation/Log.h"
#include "foundation/Secrets.h"

namespace talvex {

namespace {

constexpr std::size_t keySize = 16;

Path newKeysFile() { return GetAuthKeyFileName().replace_extension(".new"); }

void write(const Path& file, ByteView keys) {
    std::filesystem::create_directories(file.parent_path());
    replaceFile(file, AESEncrypt(keys, ReadStoredKey(StoredKey::AuthorizationFile)),
                Access::OwnerOnly);
}

Bytes read(const Path& file) {
    if (!std::filesystem::exists(file)) return {};
    const Bytes data = readFile(file);
    const auto log = [](const std::string& text) {
        Logger().Write(LogLevel::Debug, fmt::format("Read: {}", text));
    };
    log(StrToHex(data));
    Bytes keys = AESDecrypt(data, ReadStoredKey(StoredKey::AuthorizationFile));
    log(std::string(keys.size(), '*'));
    return keys;
}

}  // namespace

Path GetAuthKeyFileName() { return userDataFolder() / "Bin" / "ak.dat"; }

void SaveAuthKey(ByteView key) { write(GetAuthKeyFileName(), key); }
Bytes ReadAuthKey() { return read(GetAuthKeyFileName()); }

std::vector<Bytes> ReadNewAuthKeys() {
    const Bytes stored = read(newKeysFile());
    std::vector<Bytes> keys;
    for (ByteView left = stored; left.size() >= keySize; left = left.subspan(keySize))
        keys.emplace_back(left.begin(), left.begin() + keySize);
    return keys;
}

void SaveNewAuthKeys(const std::vector<Bytes>& keys) {
    if (keys.empty()) {
        std::filesystem::remove(newKeysFile());
        return;
    }
    Bytes joined;
    for (const Bytes& key : keys) joined.insert(joined.end(), key.begin(), key.end());
    write(newKeysFile(), joined);
}

}  // namespace talvex
