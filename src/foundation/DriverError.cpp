/*
 * Makes the driver's exceptions and puts caught ones into words. RaiseError throws at once, while
 * the two InvalidProperty functions return an exception, already filled from a GetRes text, for
 * the caller to throw. reasonOf goes the other way, from an exception to text.
 */
#include "foundation/DriverError.h"

#include <system_error>
#include <utility>

#include "foundation/Format.h"
#include "foundation/Texts.h"

namespace talvex {

void RaiseError(int code, std::string_view text) { throw EDriverError(code, std::string(text)); }

EDriverError InvalidProperty(std::string_view name) {
    return {result::InvalidProperty, Format(GetRes(text::InvalidProperty), name)};
}

EDriverError InvalidPropertyLength(std::string_view name, int least, int most) {
    return {result::InvalidProperty,
            Format(GetRes(text::InvalidPropertyLength), name, least, most)};
}

std::string reasonOf(const std::exception& error) {
    static constexpr std::pair<std::errc, std::string_view> reasons[] = {
        {std::errc::address_in_use, "Адрес занят"},
        {std::errc::address_not_available, "Нет такого адреса"},
        {std::errc::broken_pipe, "Соединение разорвано"},
        {std::errc::connection_refused, "В соединении отказано"},
        {std::errc::connection_reset, "Соединение разорвано"},
        {std::errc::host_unreachable, "Узел недоступен"},
        {std::errc::network_unreachable, "Сеть недоступна"},
        {std::errc::no_space_on_device, "Нет места на диске"},
        {std::errc::no_such_device, "Нет такого устройства"},
        {std::errc::no_such_file_or_directory, "Нет такого файла или устройства"},
        {std::errc::permission_denied, "Нет прав"},
        {std::errc::timed_out, "Время ожидания истекло"},
    };
    // The message of a system_error usually ends with the text of its code, so just that tail is
    // exchanged: "open: Broken pipe" keeps its "open: ". An exception of another class, or with
    // another ending, comes back unchanged.
    std::string text = error.what();
    const auto* failure = dynamic_cast<const std::system_error*>(&error);
    const std::string own = failure ? failure->code().message() : "";
    // Comparing with std::errc goes by equivalence, so a system's own code matches where its
    // category maps it.
    for (const auto& [reason, translated] : reasons)
        if (failure && failure->code() == reason && text.ends_with(own))
            return text.replace(text.size() - own.size(), own.size(), GetRes(translated));
    return text;
}

}  // namespace talvex
