#include "foundation/AuthKey.h"

#include <fmt/format.h>

#include "foundation/AES.h"
#include "foundation/BinUtils.h"
#include "foundation/Log.h"
#include "foundation/Secrets.h"

namespace talvex {

Path GetAuthKeyFileName() { return userDataFolder() / "Bin" / "ak.dat"; }

void SaveAuthKey(ByteView key) {
    const Path file = GetAuthKeyFileName();
    std::filesystem::create_directories(file.parent_path());
    replaceFile(file, AESEncrypt(key, ReadStoredKey(StoredKey::AuthorizationFile)),
                Access::OwnerOnly);
}

Bytes ReadAuthKey() {
    const Path file = GetAuthKeyFileName();
    if (!std::filesystem::exists(file)) return {};
    const Bytes data = readFile(file);
    const auto log = [](const std::string& text) {
        Logger().Write(LogLevel::Debug, fmt::format("Read: {}", text));
    };
    log(StrToHex(data));
    Bytes key = AESDecrypt(data, ReadStoredKey(StoredKey::AuthorizationFile));
    log(std::string(key.size(), '*'));
    return key;
}

}  // namespace talvex
