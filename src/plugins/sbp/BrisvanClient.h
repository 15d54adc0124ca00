// The service that takes SBP payments: the customer pays by a QR code. Each function is one
// request, which is never repeated here. Amounts are kopecks. Failures are exceptions: ESbpError
// when the service has refused, another one when there was no answer that can be trusted.
//
// Neither the log nor the text of an exception holds a password or a token.
#pragma once

#include <cstdint>
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>

#include "foundation/DriverError.h"
#include "platform/HttpsClient.h"

namespace talvex {

struct TSbpAuthorize {
    std::string Login, Password, INN;
};

class ESbpError : public EDriverError {
  public:
    ESbpError(const std::string& text, std::int32_t serviceCode, std::string message)
        : EDriverError(result::OtherFailure, text),
          ServiceCode(serviceCode),
          Message(std::move(message)) {}

    const std::int32_t ServiceCode;
    const std::string Message;
};

class TBrisvanClient {
  public:
    using Answer = nlohmann::json;  // an object

    explicit TBrisvanClient(HttpsClient http = {});

    std::string BaseUrl;
    bool HasToken() const { return !token_.empty(); }

    void AuthorizeSbp(const TSbpAuthorize& account);

    // With a cash link the payment belongs to the code that hangs beside the till.
    Answer CreatePayData(const std::string& clientPaymentId, std::int64_t amount,
                         std::string_view cashLink = {});
    Answer GetPayStatus(const std::string& clientPaymentId);
    // The last identifier is that of the cancel or refund itself. The service makes one only once.
    Answer Cancel(const std::string& clientPaymentId, const std::string& cancelClientPaymentId);
    Answer Refund(const std::string& serverPaymentId, std::int64_t amount,
                  const std::string& refundPaymentClientId);
    Answer CreateCashRegisterCode();

  private:
    using Request = nlohmann::ordered_json;

    Request begin() const;
    Answer post(std::string_view name, const Request& request, std::string_view path = {});

    HttpsClient http_;
    std::string token_;
};

std::string CreateGUID();      // 32 hexadecimal digits
std::string CreateUniqueID();  // 16 decimal digits

// What follows the last "/" of the link, without a query. Raises when there is none.
std::string ExtractCashLinkCode(std::string_view link);

// A text of the service with asterisks in place of passwords and tokens, also where it is damaged.
std::string withoutSecrets(std::string_view text);

// Nothing for a member that is missing or null. Raises for a value of another type.
template <class Value>
std::optional<Value> optionalValue(const TBrisvanClient::Answer& answer, const char* name);

}  // namespace talvex
