// What 1C:Enterprise shows to a cashier. Fetched through GetRes like the texts of
// foundation/Texts.h, unless they go to the register. WrongTaxRate, InvalidPassword and LogoLoaded
// are shown as they stand.
#pragma once

#include <string_view>

namespace talvex::text {

// GetRes is given the Russian text itself and no separate identifier, so a change of wording here
// also changes what GetRes is asked for. The views point to string literals, which live as long as
// the program, so they can be kept and passed on freely.
inline constexpr std::string_view InvalidParameter = "Некорректное значение параметра";
inline constexpr std::string_view MissingElement =
    "Не удается прочитать параметр из массива значений";
inline constexpr std::string_view ElementNotWritten =
    "Не удалось записать в \"МассивЗначений\" значение";
inline constexpr std::string_view InvalidPassword = "Некорректное значение в свойстве \"%s\"";
// CheckReceiptOpened raises this under code 2000, going by the device's own flag and not by a
// question to the register.
inline constexpr std::string_view ReceiptClosed = "Чек закрыт - операция невозможна";
inline constexpr std::string_view ReceiptOpen = "Чек открыт - операция невозможна";
inline constexpr std::string_view ShiftOpen = "Смена уже открыта";
inline constexpr std::string_view NonFiscalOpen = "Открыт нефискальный чек - операция невозможна";
inline constexpr std::string_view NonFiscalDocument = "Нефискальный документ";
inline constexpr std::string_view WrongTaxRate = "Неверная налоговая ставка";
inline constexpr std::string_view ClosingFailed = "Ошибка закрытия чека";
inline constexpr std::string_view UnknownDevice = "Устройство с таким ИДУстройства не подключено";
inline constexpr std::string_view TaxInspectorLock =
    "Принтер заблокирован после ввода неправильного пароля налогового инспектора";
inline constexpr std::string_view TechnicalReset =
    "Принтер находится в режиме технологического обнуления";
inline constexpr std::string_view NotReady = "Таймаут ожидания готовности ФР";
// Takes the place of the driver's own description when the register reports that it is out of
// paper.
inline constexpr std::string_view NoPaper = "Нет бумаги";
// This and the next text answer the same refusal; FUseAdminPassword decides which one is shown.
inline constexpr std::string_view WrongUserPassword = "Неверный пароль пользователя";
inline constexpr std::string_view WrongAdminPassword = "Неверный пароль администратора";
inline constexpr std::string_view InvalidLogoSize = "Недопустимое значение размера логотипа";
inline constexpr std::string_view NoLogos =
    "Печать логотипа не поддерживается данной моделью оборудования";
inline constexpr std::string_view LogoLoaded = "Загрузка выполнена успешно";
inline constexpr std::string_view StillPrinting = "Печать предыдущего документа не завершена";
inline constexpr std::string_view BarcodeFailed = "Ошибка печати штрихкода";
// Printed on the receipt itself by CancelAnyCheck, and so passed on without GetRes.
inline constexpr std::string_view ReceiptCancelled = "Чек аннулирован";

}  // namespace talvex::text
