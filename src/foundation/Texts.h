// The texts that people read. The Russian source text is the key under which a translation is
// found, so every text is fetched through GetRes when it is shown.
#pragma once

#include <string>
#include <string_view>

namespace talvex {

std::string GetRes(std::string_view source);

namespace text {
inline constexpr std::string_view NoErrors = "Ошибок нет";
inline constexpr std::string_view NoConnection = "Нет связи";
inline constexpr std::string_view PortUnavailable = "СOM порт недоступен";
inline constexpr std::string_view PortBusy = "СOM порт занят другим приложением";
inline constexpr std::string_view AnswerLength = "Неверная длина ответа";
inline constexpr std::string_view InvalidProperty = "Неверное значение свойства";
inline constexpr std::string_view NotSupported = "Не поддерживается в данной версии драйвера";
inline constexpr std::string_view Command = "Команда";
inline constexpr std::string_view DeviceName = "Устройство №";
inline constexpr std::string_view TooManyDevices =
    "Количество логических устройств не может быть больше 256.";
}  // namespace text

}  // namespace talvex
