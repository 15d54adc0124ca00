/*
 * Talks to the payment service in JSON over HTTP. The public calls build a request, mostly from
 * begin() with its token and a fresh request number, and pass it to post(), which sends it, logs
 * it with the secrets masked and turns failures into exceptions. AuthorizeSbp has to come first,
 * since it fetches the token that the others send. A 401 answer drops the token, which the caller
 * can see from HasToken(). The free functions make identifiers and mask or read texts of the
 * service.
 */
#include "plugins/sbp/BrisvanClient.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "fiscaldata/cloud/Answers.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "platform/Guid.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

const TLogger logger("TBrisvanClient");

constexpr const char* processingName = "NSPK_SBP_Login";
constexpr std::string_view hidden = "***";
constexpr const char *passwordKey = "Password", *tokenKey = "token";

std::string textOf(const nlohmann::ordered_json& request) {
    // Bytes that are not valid UTF-8 are replaced; by default dump() would throw on them.
    return request.dump(-1, ' ', false, nlohmann::ordered_json::error_handler_t::replace);
}

// Takes the request by value, so the asterisks go into a copy and not into what is sent.
std::string loggedText(nlohmann::ordered_json request) {
    for (const char* key : {passwordKey, tokenKey})
        if (request.contains(key)) request[key] = hidden;
    return textOf(request);
}

}  // namespace

std::string CreateGUID() {
    std::string id = newGuid();
    std::erase_if(id, [](char c) { return c == '{' || c == '-' || c == '}'; });
    return id;
}

std::string CreateUniqueID() {
    constexpr double year2000 = 36526;
    const LocalTime now = localNow();
    // The difference is a fraction of days, which is rarely exact in binary; rounding brings back
    // the whole seconds.
    const auto seconds = std::llround((toDate(now.time).value_or(year2000) - year2000) * 86'400);
    std::random_device source;  // the system's: two tills may ask in the same millisecond
    const int random = std::uniform_int_distribution(0, 998)(source);
    // Three random digits, then the milliseconds since 2000 in thirteen. The start of 2024 is 8766
    // days, or 757382400000 ms, later: with 7 as the random part this gives 0070757382400000.
    return fmt::format("{:03}{:013}", random, seconds * 1000 + now.millisecond);
}

std::string ExtractCashLinkCode(std::string_view link) {
    // The query goes first, because it may hold a slash of its own: "host/AB12?x=1/2" gives
    // "AB12".
    link = link.substr(0, link.find('?'));
    const std::size_t slash = link.rfind('/');
    if (slash == link.npos)
        RaiseError(result::OtherFailure, GetRes("Некорректный формат кассовой ссылки"));
    return std::string(link.substr(slash + 1));
}

// Searches the raw text instead of parsing it, so it also works on an answer that is cut off or is
// not JSON. {"token":"abc"} becomes {"token":"***"}.
std::string withoutSecrets(std::string_view text) {
    const std::string lower = toLower(text);
    if (lower.size() != text.size()) return std::string(hidden);  // the places would differ
    std::string result;
    std::size_t done = 0;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const std::string_view rest = std::string_view(lower).substr(at);
        // The lengths cover the opening quote and the name. The character after them must close
        // the name, so "tokens" is left alone.
        const std::size_t key = rest.starts_with("\"token")      ? 6
                                : rest.starts_with("\"password") ? 9
                                                                 : 0;
        // In a text inside the text the quotes have backslashes.
        if (key == 0 || key == rest.size() || (rest[key] != '"' && rest[key] != '\\')) continue;
        const std::size_t value =
            std::min(text.find_first_not_of("\\\": \t\r\n", at + key), text.size());
        // A quote behind a backslash does not end the value. In a nested text this hides
        // everything up to the next bare quote, rather too much than too little; without such a
        // quote the rest of the text is hidden.
        std::size_t end = value;
        while (end < text.size() && (text[end] != '"' || text[end - 1] == '\\')) ++end;
        result.append(text.substr(done, value - done)).append(hidden);
        done = end;
        at = end;
    }
    return result.append(text.substr(done));
}

template <class Value>
std::optional<Value> optionalValue(const TBrisvanClient::Answer& answer, const char* name) {
    const auto member = answer.find(name);
    // A null would otherwise reach GetValue and count as a value of the wrong type.
    if (member == answer.end() || member->is_null()) return std::nullopt;
    return GetValue<Value>(answer, name);
}
// The template is defined in this file, so other files can use it only for the types listed here.
// A new type needs a line of its own, or linking fails.
template std::optional<bool> optionalValue(const TBrisvanClient::Answer&, const char*);
template std::optional<std::int32_t> optionalValue(const TBrisvanClient::Answer&, const char*);
template std::optional<std::string> optionalValue(const TBrisvanClient::Answer&, const char*);

TBrisvanClient::TBrisvanClient(HttpsClient http) : http_(std::move(http)) {
    http_.allowsPlainToThisComputer = true;
}

TBrisvanClient::Request TBrisvanClient::begin() const {
    // The request number is new for each request, also when the caller repeats a cancel or refund
    // under the same identifier.
    return {{"processingName", processingName}, {"requestId", CreateGUID()}, {tokenKey, token_}};
}

TBrisvanClient::Answer TBrisvanClient::post(std::string_view name, const Request& request,
                                            std::string_view path) {
    // The name serves as the path unless another is given: "Authorize" is posted to
    // AuthorizeByLogin but keeps its name in error texts.
    const std::string url = fmt::format("{}{}api/v1/{}", BaseUrl, BaseUrl.ends_with('/') ? "" : "/",
                                        path.empty() ? name : path);
    logger.Debug("POST: {}", url);
    if (Logger().Enabled()) logger.Debug("POST: {}", loggedText(request));
    const HttpAnswer answer = http_.post(
        url, {"Content-Type: application/json", "User-Agent: KELMOR CLIENT/1.0"}, textOf(request));
    // The masked body is needed for the exception as well as for the log, so it is also made with
    // the log off when the status is not 200.
    const bool isShown = Logger().Enabled() || answer.status != 200;
    const std::string shown = isShown ? withoutSecrets(answer.body) : "";
    logger.Debug("Resp status code: {}", answer.status);
    logger.Debug("Resp status text: {}", answer.statusText());
    logger.Debug("Resp JSON: {}", shown);
    // Must precede the raise below: the caller recognises an expired token by HasToken() having
    // turned false.
    if (answer.status == 401) token_.clear();  // it has expired, and the next call gets another
    if (answer.status != 200)
        RaiseError(result::OtherFailure, fmt::format("{} error:{}, {}; {}", name, answer.status,
                                                     answer.statusText(), shown));

    Answer parsed = ParseAnswer(answer.body);
    // The service can refuse with status 200 too. A code that is missing, null or 0 means success.
    if (const std::int32_t code = optionalValue<std::int32_t>(parsed, "errorCode").value_or(0)) {
        const bool endsLine = name == "Cancel" || name == "Refund";
        std::string message = optionalValue<std::string>(parsed, "errorMessage").value_or("");
        const std::string text =
            fmt::format("{} error: {}, {}{}", name, code, message, endsLine ? "\r\n" : "");
        // The exception carries the composed text for the driver's error, and the bare code and
        // message for the host to read separately.
        throw ESbpError(text, code, std::move(message));
    }
    return parsed;
}

void TBrisvanClient::AuthorizeSbp(const TSbpAuthorize& account) {
    logger.Debug("AuthorizeSbp");
    // Cleared first, so a failed login does not leave the token of an earlier account in use.
    token_.clear();
    const Answer answer = post("Authorize",
                               {{"processingName", processingName},
                                {"Login", account.Login},
                                {passwordKey, account.Password},
                                {"INN", account.INN}},
                               "AuthorizeByLogin");
    token_ = optionalValue<std::string>(answer, tokenKey).value_or("");
}

TBrisvanClient::Answer TBrisvanClient::CreatePayData(const std::string& clientPaymentId,
                                                     std::int64_t amount,
                                                     std::string_view cashLink) {
    Request request = begin();
    request["clientPaymentId"] = clientPaymentId;
    request["amount"] = amount;
    // Without a link the code stays empty and neither of the two members below is sent.
    const std::string code = cashLink.empty() ? "" : ExtractCashLinkCode(cashLink);
    if (!code.empty()) {
        request["qrcId"] = code;
        request["useStaticCode"] = true;
    }
    return post("CreatePayData", request);
}

TBrisvanClient::Answer TBrisvanClient::GetPayStatus(const std::string& clientPaymentId) {
    Request request = begin();
    request["clientPaymentId"] = clientPaymentId;
    return post("GetPayStatus", request);
}

TBrisvanClient::Answer TBrisvanClient::Cancel(const std::string& clientPaymentId,
                                              const std::string& cancelClientPaymentId) {
    Request request = begin();
    request["clientPaymentId"] = clientPaymentId;
    request["cancelClientPaymentId"] = cancelClientPaymentId;
    return post("Cancel", request);
}

TBrisvanClient::Answer TBrisvanClient::Refund(const std::string& serverPaymentId,
                                              std::int64_t amount,
                                              const std::string& refundPaymentClientId) {
    Request request = begin();
    request["serverPaymentId"] = serverPaymentId;
    request["refundPaymentClientId"] = refundPaymentClientId;
    request["amountToRefund"] = amount;
    return post("Refund", request);
}

TBrisvanClient::Answer TBrisvanClient::CreateCashRegisterCode() {
    return post("CreateCashRegisterCode", begin());
}

}  // namespace talvex
