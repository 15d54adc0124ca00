#include "foundation/AuthKey.h"

#include <fmt/format.h>

#include "foundation/AES.h"
#include "foundation/BinUtils.h"
#include "foundation/Log.h"
#include "foundation/Secrets.h"
#include "foundation/StorageRoot.h"

namespace talvex {

Path GetAuthKeyFileName() {
    return (GetStorageType() == 0 ? commonDataFolder() : userDataFolder()) / "Bin" / "ak.dat";
}

void SaveAuthKey(ByteView key) {
    const Path file = GetAuthKeyFileName();
    const Access access = GetStorageType() == 0 ? Access::FolderGroup : Access::OwnerOnly;
    createFolder(file.parent_path(), access);
    replaceFile(file, AESEncrypt(key, MakeStoredKey(StoredKey::AuthorizationFile)), access);
}

Bytes ReadAuthKey() {
    const auto data = readFileIfAny(GetAuthKeyFileName());
    if (!data) return {};
    const auto log = [](const std::string& text) {
        Logger().Write(LogLevel::Debug, fmt::format("Read: {}", text));
    };
    log(StrToHex(*data));
    Bytes key = AESDecrypt(*data, ReadStoredKey(StoredKey::AuthorizationFile));
    log(std::string(key.size(), '*'));
    return key;
}

}  // namespace talvex
