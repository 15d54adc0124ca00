// Newer registers take commands that make fiscal documents only with a proof that the driver holds
// their key: a challenge is answered with a checksum over it and the command, made with the key.

#include "commands/FiscalPrinter.h"
#include "foundation/AES.h"
#include "foundation/AuthKey.h"
#include "foundation/BinUtils.h"

namespace talvex {

namespace {

constexpr std::size_t blockSize = 16;

}  // namespace

Bytes TFiscalPrinter::GetAuthKey() {
    if (AuthKeyStorageType == 0) return HexToStr(AuthKey);
    if (savedAuthKey_.empty()) savedAuthKey_ = ReadAuthKey();
    return savedAuthKey_;
}

int TFiscalPrinter::SendAuth(const Command& command) { return send(command, true); }

// The next command must be this one.
void TFiscalPrinter::authorize(ByteView command) {
    if (!GetPrinterModel().GetCapAuthorization()) return;
    Bytes message = Execute(Cmd(0xFF65).Password());
    CheckMinLength(message, blockSize);
    message.resize(blockSize);
    message.push_back(static_cast<std::uint8_t>(command.size()));
    message.insert(message.end(), command.begin(), command.end());
    const Bytes cipher = AESEncrypt(PKCS7Padding(message), GetAuthKey());
    Execute(Cmd(0xFF66).Password().Data(ByteView(cipher).last(blockSize)));
}

}  // namespace talvex
