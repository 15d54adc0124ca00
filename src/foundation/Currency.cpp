#include "foundation/Currency.h"

#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "platform/Numbers.h"

namespace talvex {

std::string CurrencyToStr(Currency amount) { return Format("%.2f", amount); }

Currency StrToCurrency(std::string_view text) {
    // A comma may part thousands as well as decimals: refused rather than guessed.
    const auto amount = text.find(',') == text.npos ? textToCurrency(text) : std::nullopt;
    if (!amount) RaiseError(result::OtherFailure, Format("'%s' is not an amount", text));
    return {amount->int64};
}

Currency DoubleToCurrency(double value) {
    return {numberToCurrency(value).value_or(CURRENCY{}).int64};
}

}  // namespace talvex
