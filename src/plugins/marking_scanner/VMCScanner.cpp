#include "plugins/marking_scanner/VMCScanner.h"

#include <fmt/format.h>

#include <optional>
#include <vector>

#include "foundation/BinUtils.h"
#include "foundation/CodedText.h"
#include "foundation/DriverError.h"
#include "foundation/NotifyThread.h"
#include "foundation/Texts.h"
#include "link/Frames.h"
#include "link/SerialPort.h"

namespace talvex {

namespace {

constexpr CodedText devices[] = {
    {100, "scanbat"},
    {150, "burstscan_2"},
    {151, "burstscan_hd"},
    {152, "burstscan_2"},
    {153, "burstscan_lite"},
    {154, "burstscan_v"},
    {155, "burstscan_lite_v2"},
    {156, "burstscan_x_l"},
    {157, "burstscan_x_vb"},
    {158, "BurstScanX_HD"},
    {159, "BurstScanX_BTA"},
    {200, "ironscan"},
    {201, "ironscan_plus"},
    {202, "microscan"},
    {203, "ironscan_transport"},
    {204, "ironscan_plus_v2"},
    {205, "rv_scan"},
    {206, "vko_scan"},
    {207, "IronScan_plus_v3"},
    {208, "MCC"},
};

constexpr CodedText errors[] = {
    {0, "Ошибок нет"},
    {2, "Сканер занят"},
    {4, "Некорректные параметры в команде"},
    {8, "Команда не поддерживается  данным устройством"},
    {115, "Несоответствия режима команде или параметрам"},
    {144, "Неверный размер блока данных"},
    {145, "Выход за диапазон адресов"},
    {146, "Неверное выравнивание блока данных в адресном пространстве"},
    {148, "Ошибка TWI интерфейса"},
    {194, "Ошибка проверки hash кода маркировки"},
    {196, "Имитовставка не прошла проверку"},
    {198, "Не установлен ключ AES-128 CMAC для включения индикатора Честный ЗНАК"},
};

static_assert(ascending(devices) && ascending(errors));

std::string_view textOf(std::span<const CodedText> names, int code, std::string_view other) {
    const std::string_view text = findText(names, code);
    return text.empty() ? other : text;
}

Bytes exchange(int comNumber, ByteView request) {
    constexpr std::uint32_t timeout = 2000;  // ms
    TSerialPort port(timeout, timeout);
    port.SetPortName(fmt::format("\\\\.\\COM{}", comNumber));
    port.Open();
    port.Purge();
    port.WriteBuffer(encodeFrame(request));

    if (port.ReadByte() != FrameStart) throw std::runtime_error("Connect error: NO STX");
    const Bytes data = port.ReadBytes(port.ReadByte());
    if (port.ReadByte() != checksum(data)) throw std::runtime_error("CRC error");
    if (data.size() < 2) throw std::runtime_error("answer length error");
    if (const std::uint8_t status = data[1])
        throw std::runtime_error(fmt::format("Error: 0x{:02X}, {}", status,
                                             GetRes(textOf(errors, status, "Неизвестная ошибка"))));
    return {data.begin() + 2, data.end()};
}

void CheckAnswerLength(ByteView payload, std::size_t least) {
    if (payload.size() < least)
        RaiseError(result::ScannerFailure, "VMC Scanner: wrong answer length");
}

}  // namespace

std::string_view TVMCDeviceInfoRec::DeviceName() const {
    return textOf(devices, DeviceType, "Неизвестная модель");
}

Bytes TVMCScanner::SendCommand(ByteView request) const try {
    return exchange(comNumber_, request);
} catch (const std::exception& error) {
    RaiseError(result::ScannerFailure, fmt::format("VMC Scanner Error: {}", error.what()));
}

TVMCDeviceInfoRec TVMCScanner::GetDeviceInfo() const {
    const Bytes answer = SendCommand(Bytes{0x9E, 0x01});
    CheckAnswerLength(answer, 5);
    return {static_cast<std::uint16_t>(BinToInt(answer, 0, 2)),
            static_cast<std::uint16_t>(BinToInt(answer, 2, 2)), answer[4]};
}

Bytes TVMCScanner::ReadKey() const {
    Bytes key = SendCommand(Bytes{0xAB, 0x00});
    CheckAnswerLength(key, 16);
    return key;
}

void TVMCScanner::SendMCStatus(ByteView status) const {
    Bytes request = {0xAA, 0x01};
    if (status.size() > LongestCommand - request.size())
        throw InvalidProperty("MCScannerStatusHex");
    request.insert(request.end(), status.begin(), status.end());
    SendCommand(request);
}

bool TSearchScanner::Search() {
    struct Probe {
        int comNumber;
        std::optional<TVMCDeviceInfoRec> found = {};
    };
    std::vector<Probe> probes;
    for (const SerialPort& port : serialPorts()) probes.push_back({port.comNumber});
    {
        std::vector<TNotifyThread> workers;  // their end is waited for
        for (Probe& probe : probes)
            workers.push_back(AsyncAwait([&probe](std::stop_token) {
                try {
                    probe.found = TVMCScanner(probe.comNumber).GetDeviceInfo();
                } catch (const EDriverError&) {
                    // Another device, or none.
                }
            }));
    }
    for (const Probe& probe : probes) {
        if (!probe.found) continue;
        ComNumber = probe.comNumber;
        DeviceInfo = *probe.found;
        return true;
    }
    return false;
}

}  // namespace talvex
