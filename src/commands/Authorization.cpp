// Newer registers take commands that make fiscal documents only with a proof that the driver holds
// their key: a challenge is answered with a checksum over it and the command, made with the key.

#include <mutex>

#include "commands/FiscalPrinter.h"
#include "foundation/AES.h"
#include "foundation/AuthKey.h"
#include "foundation/BinUtils.h"
#include "foundation/DriverError.h"

namespace talvex {

namespace {

constexpr std::size_t blockSize = 16;

}  // namespace

Bytes TFiscalPrinter::GetAuthKey() {
    if (AuthKeyStorageType == 0) return HexToStr(AuthKey);
    if (savedAuthKey_.empty()) savedAuthKey_ = ReadAuthKey();
    return savedAuthKey_;
}

int TFiscalPrinter::SendAuth(const Command& command) {
    if (command.failure()) return HandleException(*command.failure());
    try {
        if (!GetPrinterModel().GetCapAuthorization()) return Send(command);
        // Nothing may come between the challenge and the command that it is for.
        const std::lock_guard guard(sendLock_);
        if (const int code = Send(Cmd(0xFF65).Password())) return code;
        Bytes message = randomSequence_;
        message.push_back(static_cast<std::uint8_t>(command.bytes().size()));
        message.insert(message.end(), command.bytes().begin(), command.bytes().end());
        const Bytes cipher = AESEncrypt(PKCS7Padding(message), GetAuthKey());
        const ByteView proof = ByteView(cipher).last(blockSize);
        if (const int code = Send(Cmd(0xFF66).Password().Data(proof))) return code;
        return Send(command);
    } catch (const std::exception& error) {
        return HandleException(error);
    }
}

void TFiscalPrinter::KeepRandomSequence(ByteView bytes) {
    randomSequence_.assign(bytes.begin(), bytes.begin() + blockSize);
}

}  // namespace talvex
