// The texts that people read. The Russian source text is the key under which a translation is
// found, so every text is fetched through GetRes when it is shown. Those with % are for Format.
#pragma once

#include <string>
#include <string_view>

namespace talvex {

// The views below are keys, not finished texts: one that is shown without this call appears in the
// language of its source. A change to a key, even to a blank or a full stop in it, parts it from
// its translation until the catalogue has the new key too.
std::string GetRes(std::string_view source);

namespace text {
inline constexpr std::string_view NoErrors = "Ошибок нет";
inline constexpr std::string_view NoConnection = "Нет связи";
inline constexpr std::string_view PortUnavailable = "СOM порт недоступен";
inline constexpr std::string_view PortBusy = "СOM порт занят другим приложением";
inline constexpr std::string_view AnswerLength = "Неверная длина ответа";
inline constexpr std::string_view InvalidProperty = "Неверное значение свойства %s.";
// Takes the property's name as text, then the least and the greatest length as numbers: Name, 1
// and 12 give "Name. Допустимая длина: 1..12".
inline constexpr std::string_view InvalidPropertyLength =
    "Неверное значение свойства %s. Допустимая длина: %d..%d";
inline constexpr std::string_view InvalidFieldValue = "Неверное значение поля";
inline constexpr std::string_view AllowedValues = "Допустимые значения";
// This key is English, so a Russian wording, too, can come only from the catalogue. The quotation
// marks belong to the text; the value is put in without any.
inline constexpr std::string_view NotAnInteger = "'%s' is not a valid integer value";
inline constexpr std::string_view NotSupported = "Не поддерживается в данной версии драйвера";
inline constexpr std::string_view NoDialogs =
    "Окно не может быть показано: программа окон драйвера не установлена";
inline constexpr std::string_view NoScreen =
    "Окно не может быть показано: нет экрана или пакета libqt6widgets6";
inline constexpr std::string_view WindowLost = "Окно драйвера закрылось из-за ошибки";
inline constexpr std::string_view RemoteFailure = "Ошибка подключения";
inline constexpr std::string_view ResetFailed = "Не удалось сбросить ККМ";
inline constexpr std::string_view ItemIsInReceipt = "Товар уже в чеке. %s";
// What is put in opens the message and must read as a sentence without its full stop, which
// follows here. The same holds for the next two texts and for FieldRefused.
inline constexpr std::string_view DocumentUnsettled = "%s. Неизвестно, сделан ли документ";
// For a payment that is known to have been made, whereas CardUnsettled is for one whose outcome is
// unknown. Both take the opening sentence first and the amount second; as both are %s, the types
// would not show that they were swapped.
inline constexpr std::string_view PaidByCard =
    "%s. Картой оплачено %s: повторите чек или верните деньги на терминале";
inline constexpr std::string_view CardUnsettled =
    "%s. Неизвестно, списано ли с карты %s: повторите чек или проверьте на терминале";
inline constexpr std::string_view MoneyUnitsChanged =
    "ККТ считает деньги в других единицах, чем раньше. Повторите операцию";
inline constexpr std::string_view UnknownTag = "Неизвестный тег";
// The tag goes in as text, unlike the numbers of FieldRefused.
inline constexpr std::string_view TagNotFound = "Тег %s не найден";
inline constexpr std::string_view NoFieldsInFile = "В файле нет полей таблиц ККТ. %s";
// After the opening sentence come table, row and field, in that order: 1, 2 and 3 give "Таблица 1,
// ряд 2, поле 3".
inline constexpr std::string_view FieldRefused = "%s. Таблица %d, ряд %d, поле %d";
inline constexpr std::string_view FileNotFound = "Файл не найден";
inline constexpr std::string_view DocumentNotFound = "Документ не найден";
inline constexpr std::string_view TLVTooLong = "Длина данных TLV структуры превышает допустимую";
inline constexpr std::string_view UpdateRunning =
    "Идет обновление прошивки ККТ. Не отключайте питание и не закрывайте приложение";
inline constexpr std::string_view BadUIN = "Некорректный uin";
inline constexpr std::string_view BadFirmware = "Файл прошивки поврежден";
inline constexpr std::string_view DFUNotSupported = "Режим DFU не поддерживается моделью";
inline constexpr std::string_view ClocksDiffer =
    "Дата и время в ПК и ККТ расходятся более, чем на сутки";
inline constexpr std::string_view DocumentsNotSent =
    "Перерегистрация на ФФД 1.2 не может быть произведена. Есть неотправленные в ОФД документы";
inline constexpr std::string_view PictureTooWide = "Ширина картинки превышает допустимую";
inline constexpr std::string_view PictureTooHigh = "Высота картинки превышает допустимую";
inline constexpr std::string_view BarcodeTooWide = "Ширина штрихкода превышает ширину печати";
inline constexpr std::string_view UnknownBarcodeType = "Неверный тип штрихкода";
inline constexpr std::string_view InvalidBarWidth = "Недопустимое значение ширины штрихкода";
inline constexpr std::string_view UnknownAlignment = "Неизвестный тип выравнивания";
// Begins with a small letter, so it suits the middle of a line rather than its start.
inline constexpr std::string_view NotInBarcode = "неверный символ для штрихкода";
inline constexpr std::string_view Product = "Talvex";
inline constexpr std::string_view Unavailable = "недоступна";
// Has neither a placeholder nor a blank at its end, so a number that is appended stands close to
// the sign: "Устройство №3".
inline constexpr std::string_view DeviceNumber = "Устройство №";
// The colon and the blank at the end are for a reason that is appended, and the blank is part of
// the key. ErrorTextFailed below has no such ending and stands alone.
inline constexpr std::string_view ReadParamsFailed = "Ошибка чтения параметров: ";
inline constexpr std::string_view WriteParamsFailed = "Ошибка записи параметров: ";
inline constexpr std::string_view ReadDevicesFailed = "Ошибка чтения устройств из реестра: ";
inline constexpr std::string_view ErrorTextFailed = "Ошибка запроса описания ошибки";
inline constexpr std::string_view CloudSendFailed = "Ошибка отправки документа: ";
inline constexpr std::string_view ConnectionNotSupported = "Не  поддерживается";
inline constexpr std::string_view Searching = "идет поиск...";
inline constexpr std::string_view NothingFound = "не найдено";
inline constexpr std::string_view Command = "Команда";
inline constexpr std::string_view NoExportParams = "Параметры не найдены";
// The limit is written out in the text, so a change of the limit has to be made here and in the
// translations as well.
inline constexpr std::string_view TooManyDevices =
    "Количество логических устройств не может быть больше 256.";
}  // namespace text

}  // namespace talvex
