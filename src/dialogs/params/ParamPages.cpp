#include "dialogs/params/ParamPages.h"

#include <type_traits>

namespace talvex {

// Each stands in a file of its name, in the folder of its family.
using Builder = std::remove_pointer_t<PageBuilder>;
Builder TfmLogParams, TfmCashParams, TfmLockParams, TfmTimeouts, TfmCommandRetry, TfmCutParams,
    TfmWaitConnectionParams, TfmStatusCommandPage, TfmSaveSettingsParams, TfmReportParams,
    TfmTranslation, TfmBarcode, TfmLanguageParams, TfmSearchParams, TfmErrorDescriptionParams,
    TfmDBReceiptFile, TfmOFDParams, TfmDastrelParams, TfmFirmwareUpdate, TfmAuthKey, TfmPinpadOrvik,
    TfmOFDYaSlip, TfmPPP, TfmZnakIDParams, TfmBrisvanParams;

namespace {

// Name the function to put a page in.
constexpr ParamPage pages[] = {
    {1, "Лог", TfmLogParams},
    {2, "Cash Control", TfmCashParams},
    {3, "Блокировка", TfmLockParams},
    {4, "Таймауты", TfmTimeouts},
    {5, "Повтор команд", TfmCommandRetry},
    {6, "Печать и отрезка", TfmCutParams},
    {7, "Подключение", TfmWaitConnectionParams},
    {8, "Запрос состояния", TfmStatusCommandPage},
    {9, "Сохранение настроек", TfmSaveSettingsParams},
    {10, "Отчеты", TfmReportParams},
    {11, "Перевод сообщений", TfmTranslation},
    {12, "Штрихкод", TfmBarcode},
    {13, "Язык", TfmLanguageParams},
    {14, "Поиск", TfmSearchParams},
    {15, "Описание ошибок", TfmErrorDescriptionParams},
    {16, "БД чеков", TfmDBReceiptFile},
    {17, "Тестов. передача в ОФД", TfmOFDParams},
    {18, "Dastrel", TfmDastrelParams},
    {19, "Обновление прошивки", TfmFirmwareUpdate},
    {20, "Ключ авторизации", TfmAuthKey},
    {21, "Пинпад Orvik", TfmPinpadOrvik},
    {22, "ОФД-Я", TfmOFDYaSlip},
    {23, "PPP", TfmPPP},
    {24, "Знак ID", TfmZnakIDParams},
    {25, "СБП", TfmBrisvanParams},
};

}  // namespace

std::span<const ParamPage> paramPages() { return pages; }

}  // namespace talvex
