/*
 * Holds the table that pairs each page's caption with the function that fills the page. The
 * settings dialog walks it once, adding a list entry and a page per row, so both share the row's
 * position. That position is also what the driver remembers, so a page put in the middle moves the
 * remembered number of those after it.
 */
#include "dialogs/params/ParamPages.h"

#include <type_traits>

namespace talvex {

// Each stands in a file of its name, in the folder of its family.
using Builder = std::remove_pointer_t<PageBuilder>;
// These are functions, not variables, because Builder is a function type. A definition with other
// parameters would be a different overload, and the table below would then fail to link.
Builder TfmLogParams, TfmCashParams, TfmLockParams, TfmTimeouts, TfmCommandRetry, TfmCutParams,
    TfmWaitConnectionParams, TfmStatusCommandPage, TfmSaveSettingsParams, TfmReportParams,
    TfmTranslation, TfmBarcode, TfmLanguageParams, TfmSearchParams, TfmErrorDescriptionParams,
    TfmDBReceiptFile, TfmOFDParams, TfmDastrelParams, TfmFirmwareUpdate, TfmAuthKey, TfmPinpadOrvik,
    TfmOFDYaSlip, TfmPPP, TfmZnakIDParams, TfmBrisvanParams;

namespace {

// Name the function to put a page in.
constexpr ParamPage pages[] = {
    {"Лог", TfmLogParams},
    {"Cash Control", TfmCashParams},
    {"Блокировка", TfmLockParams},
    {"Таймауты", TfmTimeouts},
    {"Повтор команд", TfmCommandRetry},
    {"Печать и отрезка", TfmCutParams},
    {"Подключение", TfmWaitConnectionParams},
    {"Запрос состояния", TfmStatusCommandPage},
    {"Сохранение настроек", TfmSaveSettingsParams},
    {"Отчеты", TfmReportParams},
    {"Перевод сообщений", TfmTranslation},
    {"Штрихкод", TfmBarcode},
    {"Язык", TfmLanguageParams},
    {"Поиск", TfmSearchParams},
    {"Описание ошибок", TfmErrorDescriptionParams},
    {"БД чеков", TfmDBReceiptFile},
    {"Тестов. передача в ОФД", TfmOFDParams},
    {"Dastrel", TfmDastrelParams},
    {"Обновление прошивки", TfmFirmwareUpdate},
    {"Ключ авторизации", TfmAuthKey},
    {"Пинпад Orvik", TfmPinpadOrvik},
    {"ОФД-Я", TfmOFDYaSlip},
    {"PPP", TfmPPP},
    {"Знак ID", TfmZnakIDParams},
    {"СБП", TfmBrisvanParams},
};

}  // namespace

// The array lives as long as the program, so the span may be kept.
std::span<const ParamPage> paramPages() { return pages; }

}  // namespace talvex
