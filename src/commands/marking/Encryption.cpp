// The fiscal storage encrypts and decrypts for the marking-code device service, with keys that only
// these two know. Plain data stays out of the log.

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/marking/Marking.h"
#include "commands/marking/MarkingState.h"
#include "foundation/AES.h"
#include "foundation/Base64.h"
#include "foundation/DeviceValues.h"
#include "foundation/PrinterError.h"
#include "foundation/Text.h"
#include "link/CommandMask.h"

namespace talvex::marking {

namespace {

constexpr int thirdProtocol = 2;

// Gives the result that a register in the wrong mode would give, without sending the command.
int refuse(TFiscalPrinter& p) {
    constexpr int wrongMode = 0x73;
    return p.setResult(wrongMode, GetErrorDescription(wrongMode, true));
}

// `encode` is what the data goes through on its way.
int transform(TFiscalPrinter& p, std::uint16_t operation, const std::string& input,
              std::string_view property, Bytes (*encode)(ByteView)) try {
    // The length is sent in two bytes, which sets the upper limit.
    constexpr std::size_t blockSize = 16, longest = 0xFFFF;
    // The status comes first because the decision below rests on FECRMode.
    if (const int code = p.GetECRStatus()) return code;
    p.Log().Debug("ECRMode = {}", p.FECRMode);
    const bool isBusy = p.FECRMode == mode::ShiftTooLong || p.FECRMode == mode::ShiftClosed ||
                        p.FECRMode == mode::ReceiptOpen;
    if (isBusy || p.ConnectionParams().ProtocolType != thirdProtocol) return refuse(p);
    // Set by a successful marking-code check and cleared once the code is accepted or declined.
    if (p.Marking().checkAwaitsDecision) {
        p.Log().Info("ФН находится в процедуре проверки КМ.");
        return refuse(p);
    }
    // Must stand before Set_Password, which replaces the password that is held here.
    const Kept password(p.FPassword, p.FPassw);
    if (p.needsServicePassword()) p.Set_Password(p.ServicePassword);

    // The first character is no data: "1" chooses the value 1 in the command and anything else 2.
    // The Base64 text starts behind it.
    Bytes data = DecodeLooseBase64(middle(input, 1));
    if (data.size() > longest) throw InvalidProperty(property);
    // Taken before the padding, so the command tells how many bytes count: 20 bytes are filled
    // with zeros to 32 but sent with the length 20.
    const auto length = std::ssize(data);
    data.resize((data.size() + blockSize - 1) / blockSize * blockSize);
    const Command command = p.Cmd(operation)
                                .Password()
                                .Number(input.starts_with('1') ? 1 : 2, 1)
                                .Number(length, 2)
                                .Data(encode(data));
    const LoggedFrame logged = withoutSecrets(command.bytes(), 0, command.bytes().size());
    p.Log().WriteData("DATA:", logged.shown, logged.hidden);
    return p.Send(command);
} catch (const std::exception& error) {
    return p.HandleException(error);
}

}  // namespace

int Encrypt(TFiscalPrinter& p) {
    p.Log().Debug("ENCRYPT enter.");
    // Cleared before anything can fail, so a host never takes an earlier result for this one.
    p.FEncryptedData.clear();
    return transform(p, 0xFFF0, p.FEncryptData, "EncryptData", aes256::Encode);
}

int Decrypt(TFiscalPrinter& p) {
    p.Log().Info("DECRYPT enter.");
    p.FDecryptedData.clear();
    // The input is already encrypted, so it goes out without another pass through AES, though
    // still padded to whole blocks.
    const auto asItIs = [](ByteView data) { return Bytes(data.begin(), data.end()); };
    return transform(p, 0xFFF1, p.FDecryptData, "DecryptData", asItIs);
}

}  // namespace talvex::marking
