/*
 * Keeps the authorization key in one encrypted file and a list of new keys in another beside it.
 * Both go through write and read, which do the encryption and the file access. The list is stored
 * as its keys back to back, without count or separator, so it only splits correctly if each key
 * has 16 bytes.
 */
#include "foundation/AuthKey.h"

#include <fmt/format.h>

#include "foundation/AES.h"
#include "foundation/BinUtils.h"
#include "foundation/Log.h"
#include "foundation/Secrets.h"
#include "foundation/StorageRoot.h"

namespace talvex {

namespace {

constexpr std::size_t keySize = 16;

Path newKeysFile() { return GetAuthKeyFileName().replace_extension(".new"); }

void write(const Path& file, ByteView keys) {
    const Access access = settingsAccess();
    createFolder(file.parent_path(), access);
    replaceFile(file, AESEncrypt(keys, MakeStoredKey(StoredKey::AuthorizationFile)), access);
}

Bytes read(const Path& file) {
    const auto data = readFileIfAny(file);
    // A missing file reads as no key, not as an error.
    if (!data) return {};
    const auto log = [](const std::string& text) {
        Logger().Write(LogLevel::Debug, fmt::format("Read: {}", text));
    };
    // Logged before decryption, so the stored content is on record even if that raises. Of the
    // result only the length is shown, as asterisks.
    log(StrToHex(*data));
    Bytes keys = AESDecrypt(*data, ReadStoredKey(StoredKey::AuthorizationFile));
    log(std::string(keys.size(), '*'));
    return keys;
}

}  // namespace

Path GetAuthKeyFileName() { return settingsFolder() / "Bin" / "ak.dat"; }

void SaveAuthKey(ByteView key) { write(GetAuthKeyFileName(), key); }
Bytes ReadAuthKey() { return read(GetAuthKeyFileName()); }

std::vector<Bytes> ReadNewAuthKeys() {
    const Bytes stored = read(newKeysFile());
    std::vector<Bytes> keys;
    // Takes 16 bytes at a time: 48 give three keys, and a shorter rest is dropped.
    for (ByteView left = stored; left.size() >= keySize; left = left.subspan(keySize))
        keys.emplace_back(left.begin(), left.begin() + keySize);
    return keys;
}

void SaveNewAuthKeys(const std::vector<Bytes>& keys) {
    if (keys.empty()) {
        // No file stands for an empty list, as read returns nothing then. Removing one that does
        // not exist is no error.
        std::filesystem::remove(newKeysFile());
        return;
    }
    Bytes joined;
    for (const Bytes& key : keys) joined.insert(joined.end(), key.begin(), key.end());
    write(newKeysFile(), joined);
}

}  // namespace talvex
