#include "onec/standards/Driver1Cst11.h"

#include <fmt/format.h>

#include "onec/device/Printing1C.h"
#include "onec/receipts/Receipts1C.h"

namespace talvex {

// Device 1 is never connected: programs know 2 as their first one.
TDriver1Cst11::TDriver1Cst11() : TSettingsDriver1C("TDriver1Cst11", Standard11, {}) {
    devices_.Add();
}

// The next device begins with settings of its own.
bool TDriver1Cst11::Close(const std::string& deviceID) {
    values_ = {};
    return TDriver1C::Close(deviceID);
}

bool TDriver1Cst11::CloseCheck(const std::string& deviceID, double Cash, double PayByCard,
                               double PayByCredit, double PayByCertificate) {
    return Operate(deviceID, [&](TDevice1C& device) {
        receipts::CloseCheck(device, Cash, PayByCard, PayByCredit, PayByCertificate, 0);
    });
}

// The log shows which characters 1C has sent, since many look alike.
bool TDriver1Cst11::PrintNonFiscalString(const std::string& deviceID,
                                         const std::string& TextString) {
    const bool printed = Operate(
        deviceID, [&](TDevice1C& device) { printing::PrintNonFiscalString(device, TextString); });
    std::string codes;
    for (const char16_t unit : toUtf16(TextString))
        codes += fmt::format("{:04X} ", static_cast<unsigned>(unit));
    logger_.Debug("PrintText2 {}", codes);
    return printed;
}

bool TDriver1Cst11::PrintBarCode(const std::string& deviceID, const std::string& BarcodeType,
                                 const std::string& BarCode) {
    return Guard(deviceID,
                 [&](TDevice1C& device) { printing::PrintBarCode(device, BarcodeType, BarCode); });
}

// It has the settings of the device before it, not its receipt.
void TDriver1Cst11::OpenDevice(TDevice1C& device) {
    device.FIsOpenedCheck = device.FPayProgrammed = false;
    device.Open2();
}

// UserPassword, CloseSession, BufferStrings, BarcodeFirstLine, QRCodeHeight and EnableLog are only
// offered: nothing depends on them, but a UserPassword must be a number.
std::vector<SettingsPage1C> TDriver1Cst11::Settings() {
    SettingsGroup1C device = {
        "Параметры связи",
        {
            {"UserPassword", "Пароль пользователя", "Number", "1"},
            {"AdminPassword", "Пароль администратора", "Number", DefaultAdminPassword},
            {"CloseSession", "Закрывать смену", "Boolean", "False"},
            {"BufferStrings", "Буферизировать строки", "Boolean", "True"},
            {"BarcodeFirstLine", "Номер линии для загрузки QR Code", "Number", "1"},
            {"QRCodeHeight", "Высота QR Code, точек", "Number", "200"},
        }};
    return {
        ConnectionPage({.Timeout = 1000, .TCPPort = 211}),
        {"Параметры устройства", {std::move(device)}},
        Page1C("Налоговые ставки и типы оплат",
               {
                   {"Tax1", "Ставка 1", "Number", "0"},
                   {"Tax2", "Ставка 2", "Number", "0"},
                   {"Tax3", "Ставка 3", "Number", "0"},
                   {"Tax4", "Ставка 4", "Number", "0"},
                   {"PayName1", "Тип безнал. оплаты 1", "String", "ПЛАТ.КАРТОЙ"},
                   {"PayName2", "Тип безнал. оплаты 2", "String", "КРЕДИТОМ"},
                   {"PayName3", "Тип безнал. оплаты 3", "String", "СЕРТИФИКАТОМ"},
               }),
        Page1C("Настройка лога", {{"EnableLog", "Вести лог", "Boolean", "False"}}),
    };
}

}  // namespace talvex
