#include "maintenance/firmware/QuomClient.h"

#include <fmt/format.h>

#include <cmath>
#include <stdexcept>

#include "fiscaldata/FormatTLV.h"
#include "foundation/AES.h"
#include "foundation/BinStream.h"
#include "foundation/BinUtils.h"
#include "foundation/Log.h"
#include "foundation/Secrets.h"
#include "foundation/Text.h"
#include "platform/ByteStream.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

const TLogger logger("TQuomClient");

std::string MakeUIN(const TUpdatedRegister& device) {
    constexpr int digits = 16;
    return (device.WithKeys ? "3" : "4") + AddLeadingZeros(device.Serial, digits);
}

Bytes GetKey(const std::string& serial) {
    constexpr std::size_t keyLength = 16;
    Bytes key = AESEncrypt_Kelmor(bytesOf(serial), ReadStoredKey(StoredKey::UpdateServiceKey));
    key.resize(keyLength);
    return key;
}

Bytes GetContainer(std::int64_t part, DATE now) {
    const Bytes time = UnixTime2ValueTLV(now);
    TBinStream entries;
    const auto add = [&](int tag, ByteView value) {
        entries.WriteWord(tag);
        entries.WriteWord(value.size());
        entries.WriteString(value);
    };
    add(7000, time);
    add(8219, IntToBin(0, 4));
    add(8220, IntToBin(part, 4));
    TBinStream container;
    container.WriteWord(8003);
    container.WriteWord(entries.Data().size());
    container.WriteString(entries.Data());
    return container.Data();
}

[[noreturn]] void refuse(const char* what) {
    throw std::runtime_error(fmt::format("The answer of the Quom server has no {}", what));
}

void requireSuccess(const TQuomAnswerRec& answer) {
    if (answer.ErrorCode != 0)
        throw std::runtime_error(fmt::format("Quom server error: {}, {}", answer.ErrorCode,
                                             QuomErrorToStr(answer.ErrorCode)));
}

// What contradicts the first answer belongs to another firmware.
template <class Value>
bool fits(const std::optional<Value>& said, const std::optional<Value>& expected) {
    return !said || said == expected;
}

}  // namespace

Bytes GetPacket(const TUpdatedRegister& device, std::int64_t part, DATE now) {
    constexpr int uinLength = 20;
    const std::string uin = MakeUIN(device);
    const auto number = textToInteger(uin);
    if (device.Serial.empty() || !number)
        throw std::runtime_error(fmt::format("'{}' is no serial number", device.Serial));
    const Bytes body =
        AESEncrypt_Kelmor(PKCS7Padding(GetContainer(part, now)), GetKey(device.Serial));
    TBinStream packet;
    packet.WriteString(Bytes{0x06, 0xDF, 0x09, 0x42});
    packet.WriteString(bytesOf(padLeft(uin, uinLength)));
    packet.WriteString(bytesOf("01010101"));
    packet.WriteWord(body.size());
    packet.WriteInt(*number, 8);
    packet.WriteString(Bytes{0x00, 0x28, 0x00, 0x00});
    packet.WriteString(body);
    logger.Debug("GetPacket: {} {} {}", device.Serial, uin, part);
    logger.Debug("{}", StrToHex(packet.Data()));
    return packet.Data();
}

TQuomClient::TQuomClient(std::string host, int port, std::stop_token stop)
    : host_(std::move(host)), port_(port), stop_(std::move(stop)) {}

TQuomAnswerRec TQuomClient::CheckForUpdate(const TUpdatedRegister& device) const {
    logger.Debug("CheckForUpdate({}:{}): {} {} {}", host_, port_, device.Serial,
                 BoolToStr(device.WithKeys), ShortDate(device.FirmwareDate));
    return readFirst(device);
}

TQuomFirmware TQuomClient::GetFirmware(const TUpdatedRegister& device) const {
    const std::string source = fmt::format("{}:{}", host_, port_);
    logger.Debug("GetFirmware({}): {} {} {}", source, device.Serial, BoolToStr(device.WithKeys),
                 ShortDate(device.FirmwareDate));
    const TQuomAnswerRec first = readFirst(device);
    requireSuccess(first);
    const DATE offered = *first.FirmwareVersion;
    logger.Debug("QUOM FW version available: {}", ShortDate(offered));
    if (std::floor(offered) == std::floor(device.FirmwareDate)) {
        logger.Debug("No update needed. Current version is {}", ShortDate(device.FirmwareDate));
        return {offered, {}};
    }
    if (offered < device.FirmwareDate) logger.Debug("Downgrade update");

    const Path file = FilePath / DateFolderName(offered) / FirmwareFileName(device.WithKeys);
    const bool isFetched = FetchFirmware(file, {source, device.Serial}, stop_,
                                         [&](IncomingFile& to) { fetch(device, first, to); });
    if (!isFetched) logger.Debug("Firmware file already exists: {}", file.string());
    return {offered, file};
}

void TQuomClient::fetch(const TUpdatedRegister& device, const TQuomAnswerRec& first,
                        IncomingFile& file) const {
    logger.Debug("writing firmware to {}", file.unfinished().string());
    file.append(first.FirmwareData);
    std::size_t size = first.FirmwareData.size();
    for (std::int64_t part = 2; part <= *first.PartCount; ++part) {
        logger.Debug("FW read part {}/{}", part, *first.PartCount);
        const TQuomAnswerRec answer = ReadPart(device, part);
        requireSuccess(answer);
        if (answer.FirmwareData.empty()) refuse("data");
        if (!fits(answer.PartNumber, std::optional(part)) ||
            !fits(answer.PartCount, first.PartCount) ||
            !fits(answer.FirmwareVersion, first.FirmwareVersion))
            throw std::runtime_error("The Quom server has sent a part of something else");
        size += answer.FirmwareData.size();
        if (size > LargestFirmware) throw std::runtime_error("The firmware is too long");
        file.append(answer.FirmwareData);
    }
}

// An answer under another key can be anything, but hardly all that is needed here.
TQuomAnswerRec TQuomClient::readFirst(const TUpdatedRegister& device) const {
    TQuomAnswerRec answer = ReadPart(device, 1);
    if (answer.ErrorCode != 0) return answer;
    if (!answer.FirmwareVersion) refuse("date");
    if (answer.PartCount.value_or(0) < 1) refuse("number of parts");
    if (answer.FirmwareData.empty()) refuse("data");
    return answer;
}

TQuomAnswerRec TQuomClient::ReadPart(const TUpdatedRegister& device, std::int64_t part) const {
    if (host_.empty()) throw std::runtime_error("The address of the Quom server is missing");
    const Bytes request = GetPacket(device, part, toDate(localNow().time).value_or(0));
    return ParseQuomTLV(AESDecrypt_Kelmor(exchange(request), GetKey(device.Serial)));
}

Bytes TQuomClient::exchange(ByteView request) const {
    using namespace std::chrono_literals;
    CheckAborted(stop_);
    ByteStream stream(connectTcp(host_, port_, AddressFamily::Any, 20s, stop_));
    stream.write(request, AnswerLimit);
    const auto read = [&](std::size_t count) {
        Bytes data(count);
        auto heard = std::chrono::steady_clock::now();
        for (std::size_t done = 0; done < count;) {
            CheckAborted(stop_);
            const std::size_t arrived = stream.readSome(std::span(data).subspan(done), 10ms);
            done += arrived;
            const auto now = std::chrono::steady_clock::now();
            if (arrived) heard = now;
            if (now - heard > AnswerLimit) throw std::runtime_error("No answer from server");
        }
        return data;
    };
    constexpr std::size_t head = 32, lengthSize = 2, unknown = 12;
    read(head);
    const std::int64_t length = BinToInt(read(lengthSize), 0, lengthSize);
    read(unknown);
    return read(length);
}

}  // namespace talvex
