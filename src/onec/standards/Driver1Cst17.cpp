/*
 * Builds the pages of settings that the drivers of standards 1.7 and 2.2 offer to 1C. An entry
 * consists of a name, a caption, a type and, for most, a default written as text whatever the
 * type. The list for 2.2 is that of 1.7 with pages added at its end, so a change to the shared
 * list shows in both. The log file's path is read once, at construction, and serves as a default.
 */
#include "onec/standards/Driver1Cst17.h"

#include "fiscaldata/cloud/Exchange.h"

namespace talvex {

// Both standards are constructed through here. devices_ belongs to a base class and therefore
// exists before logFile_ is read from its main object.
TDriver1Cst17::TDriver1Cst17(const char* name, Standard1C standard, int BPOVersion)
    : TSettingsDriver1C(name, standard, ReportActions),
      logFile_(devices_.Driver().get(&ITalvex49::Get_ComLogFile)) {
    // 21 for standard 1.7 and 22 for 2.2.
    devices_.BPOVersion = BPOVersion;
}

std::vector<SettingsPage1C> TDriver1Cst17::Settings() {
    return {
        ConnectionPage({.Timeout = 3000, .TCPPort = 211}),
        Page1C("Параметры устройства",
               {
                   {"AdminPassword", "Пароль администратора", "Number", DefaultAdminPassword},
                   {"QRCodeDotWidth", "Толщина точки QR Code (3-8)", "Number", "5"},
               }),
        Page1C("Налоговые ставки и типы оплат",
               {
                   {"CloseSession",
                    "Закрывать смену для программирования налоговых ставок (в случае некорректных "
                    "значений)",
                    "Boolean", "True"},
                   {"PayName1", "Тип безнал. оплаты 1", "String", "ПЛАТ.КАРТОЙ"},
                   {"PayName2", "Тип безнал. оплаты 2", "String", "КРЕДИТОМ"},
                   {"PayName3", "Тип безнал. оплаты 3", "String", "СЕРТИФИКАТОМ"},
               }),
        Page1C("Настройка лога",
               {
                   {"EnableLog", "Вести лог", "Boolean", "False"},
                   {"LogFileName", "Путь к файлу лога", "String", logFile_},
               }),
    };
}

// Four pages come from 1.7, and the receipt format and the cloud service make six.
std::vector<SettingsPage1C> TDriver1Cst22::Settings() {
    // The class name in the call is needed: a plain Settings() would be virtual and call this
    // method again without end. The result is a list of its own, free to be extended.
    std::vector<SettingsPage1C> pages = TDriver1Cst17::Settings();
    pages.push_back(
        Page1C("Формат чека",
               {
                   {"EnablePaymentSignPrint", "Печатать признак и способ расчета (ФФД 1.05)",
                    "Boolean", "True"},
                   {"ItemNameLength",
                    "Кол-во используемых символов наименования товара (0 - использовать целиком)",
                    "Number", "0"},
                   {"CheckFontNumber", "Номер шрифта тела чека", "Number", "1"},
               }));
    // Sending to the service is off by default. The entries with three values have no default, so
    // the taxpayer number, the group and the key files have to be filled in by the user. By their
    // captions, the last two mean 10 attempts 2 seconds apart, about 18 seconds of waiting in all.
    SettingsGroup1C service = {
        "Orange Data",
        {
            {"ODEnabled", "Включить передачу данных в Orange Data", "Boolean", "False"},
            {"ODServerURL", "URL сервера", "String", DefaultODServerURL},
            {"ODINN", "ИНН", "String"},
            {"ODGroup", "Группа", "String"},
            {"ODCertFileName", "Путь к файлу клиентского сертификата (.crt)", "String"},
            {"ODKeyFileName", "Путь к файлу клиентского ключа (.key)", "String"},
            {"ODSignKeyFileName", "Путь к файлу ключа для подписи запросов (.pem)", "String"},
            {"ODKeyName", "Название ключа для проверки подписи (опционально)", "String"},
            {"ODRetryCount", "Количество попыток подтверждения документа", "Number", "10"},
            {"ODRetryTimeout", "Время между попытками подтверждения документа, сек.", "Number",
             "2"},
        }};
    // Separate switches rather than one choice, so several can be on together. Only ODTaxOSN
    // starts as True.
    SettingsGroup1C taxes = {"Системы налогообложения",
                             {
                                 {"ODTaxOSN", "ОСН", "Boolean", "True"},
                                 {"ODTaxUSND", "УСН доход", "Boolean", "False"},
                                 {"ODTaxUSNDMR", "УСН доход минус расход", "Boolean", "False"},
                                 {"ODTaxENVD", "ЕНВД", "Boolean", "False"},
                                 {"ODTaxESN", "ЕСН", "Boolean", "False"},
                                 {"ODTaxPSN", "ПСН", "Boolean", "False"},
                             }};
    // This page is put together by hand because it holds two groups, while Page1C is given a
    // single list of entries. Both groups are moved from here and must not be used afterwards.
    pages.push_back({"Orange Data", {std::move(service), std::move(taxes)}});
    return pages;
}

}  // namespace talvex
