// Newer registers take commands that make fiscal documents only with a proof that the driver holds
// their key: a challenge is answered with a checksum over it and the command, made with the key.

#include "commands/authorization/Authorization.h"

#include <fmt/format.h>

#include "commands/FiscalPrinter.h"
#include "foundation/AES.h"
#include "foundation/BinUtils.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Secrets.h"
#include "foundation/StorageRoot.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr std::size_t blockSize = 16;

const TLogger logger("TAuthKeys");

// The register has done its part whatever becomes of the files. Until they say so too, the new key
// is tried as well.
void keepAccepted(TFiscalPrinter& p, const Bytes& key) try {
    p.AuthKeys().Accepted(key);
} catch (const std::exception& error) {
    logger.Error("{}", error.what());
}

Bytes proofOf(ByteView challenge, ByteView command, ByteView key) {
    Bytes message(challenge.begin(), challenge.end());
    message.push_back(static_cast<std::uint8_t>(command.size()));
    message.insert(message.end(), command.begin(), command.end());
    const Bytes cipher = AESEncrypt(PKCS7Padding(message), key);
    return {cipher.end() - blockSize, cipher.end()};
}

}  // namespace

int TFiscalPrinter::SendAuth(const Command& command) try {
    // Without a key nothing goes out: a plug-in would take the customer's money first.
    if (!command.failure() && !updateIsRunning() && GetPrinterModel().GetCapAuthorization())
        authKeys_.Candidates();
    return whenPrinted([&] { return send(command, true); });
} catch (const std::exception& error) {
    return HandleException(error);
}

// While nobody knows which of several keys the register has, it is asked with each until it takes
// the command. One that it refuses was not executed.
void TFiscalPrinter::exchangeAuthorized(TCommandRec& record) {
    if (!GetPrinterModel().GetCapAuthorization()) return exchange(record);
    const std::vector<Bytes> keys = authKeys_.Candidates();
    for (const Bytes& key : keys) try {
            authorize(record.Command, key);
            exchange(record);
            const bool isRefused = errorIn(record.Answer) != 0;
            if (isRefused && key != keys.back()) continue;
            if (!isRefused) keepAccepted(*this, key);
            return;
        } catch (const EDriverError& error) {
            if (error.ErrorCode() < 0 || key == keys.back()) throw;
        }
}

// The next command must be this one.
void TFiscalPrinter::authorize(ByteView command, ByteView key) {
    const Bytes challenge = Execute(Cmd(0xFF65).Password());
    CheckMinLength(challenge, blockSize);
    const Bytes proof = proofOf(ByteView(challenge).first(blockSize), command, key);
    Execute(Cmd(0xFF66).Password().Data(proof));
}

namespace authorization {

namespace {

// The next command learns anew what the register can do and wants.
void forgetModel(TFiscalPrinter& p) { p.Known() = {}; }

// The register's unique number, which goes with every key.
Bytes readUIN(TFiscalPrinter& p) {
    const auto number = textToInteger(p.ReadTableStr(table::Keys, 1, 11));
    if (!number) RaiseError(result::OtherFailure, GetRes(text::BadUIN));
    return IntToBin(*number, 8);
}

// A refused key is forgotten. One whose answer is missing stays among the candidates.
int writeKey(TFiscalPrinter& p, const Bytes& key, const Bytes& data) {
    p.AuthKeys().Sending(key);
    const int code = p.Send(p.Cmd(0xFEE9).Data(data));
    if (code > 0) {
        const auto outcome = std::pair(code, p.ResultCodeDescription);
        p.AuthKeys().Refused(key);
        return p.setResult(outcome.first, outcome.second);
    }
    if (code == result::Success) {
        keepAccepted(p, key);
        forgetModel(p);
    }
    return code;
}

// The code with which the maker's service takes a key out of a register.
Bytes resetCode() {
    constexpr std::string_view name = "ResetAuthKey";
    const SettingsKey settings = readSettings(GetRegRootKey(GetStorageType()));
    const SettingsKey* keys = settings.find(keysPlace);
    const Bytes code = HexToStr(keys ? keys->get<std::string>(name).value_or("") : "");
    if (code.size() != 4)
        throw std::runtime_error(fmt::format("{}\\{} is not a code of 4 bytes", keysPlace, name));
    return code;
}

}  // namespace

int WriteAuthKey(TFiscalPrinter& p) try {
    const Bytes key = TAuthKeys::decode(p.AuthKey, "AuthKey");
    Bytes data = key;
    const Bytes uin = readUIN(p);
    data.insert(data.end(), uin.begin(), uin.end());
    data.resize(data.size() + 8);
    return writeKey(p, key, data);
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int RewriteAuthKey(TFiscalPrinter& p) try {
    const bool isInProperty = p.AuthKeyStorageType == 0;
    const Bytes key = isInProperty ? TAuthKeys::decode(p.NewAuthKey, "NewAuthKey")
                                   : TAuthKeys::decode(p.AuthKey, "AuthKey");
    const std::vector<Bytes> known = p.AuthKeys().Candidates();
    Bytes data = key;
    const Bytes uin = readUIN(p);
    data.insert(data.end(), uin.begin(), uin.end());
    int code = result::Success;
    for (const Bytes& current : known) {
        code = writeKey(p, key, AESEncrypt(PKCS7Padding(data), current));
        if (code <= 0) break;
    }
    return code;
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int ResetAuthKey(TFiscalPrinter& p) try {
    const int code = p.Send(p.Cmd(0xFEE8).Data(resetCode()));
    if (code == result::Success) forgetModel(p);
    return code;
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int SaveAuthKey(TFiscalPrinter& p) {
    return p.guarded([&] {
        p.AuthKeys().Save(TAuthKeys::decode(p.AuthKey, "AuthKey"));
        p.AuthKey.clear();
    });
}

int DeleteAuthKey(TFiscalPrinter& p) { return p.ClearResult(); }

}  // namespace authorization
}  // namespace talvex
