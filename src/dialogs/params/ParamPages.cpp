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
    {1, "Лог", nullptr},
    {2, "Cash Control", nullptr},
    {3, "Блокировка", nullptr},
    {4, "Таймауты", nullptr},
    {5, "Повтор команд", nullptr},
    {6, "Печать и отрезка", TfmCutParams},
    {7, "Подключение", TfmWaitConnectionParams},
    {8, "Запрос состояния", TfmStatusCommandPage},
    {9, "Сохранение настроек", TfmSaveSettingsParams},
    {10, "Отчеты", TfmReportParams},
    {11, "Перевод сообщений", TfmTranslation},
    {12, "Штрихкод", nullptr},
    {13, "Язык", TfmLanguageParams},
    {14, "Поиск", TfmSearchParams},
    {15, "Описание ошибок", TfmErrorDescriptionParams},
    {16, "БД чеков", nullptr},
    {17, "Тестов. передача в ОФД", nullptr},
    {18, "Dastrel", nullptr},
    {19, "Обновление прошивки", nullptr},
    {20, "Ключ авторизации", nullptr},
    {21, "Пинпад Orvik", nullptr},
    {22, "ОФД-Я", nullptr},
    {23, "PPP", nullptr},
    {24, "Знак ID", nullptr},
    {25, "СБП", nullptr},
};

}  // namespace

std::span<const ParamPage> paramPages() { return pages; }

}  // namespace talvex
