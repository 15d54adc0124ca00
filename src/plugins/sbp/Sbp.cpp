#include "plugins/sbp/Sbp.h"

#include <fmt/format.h>

#include <algorithm>
#include <ctime>

#include "commands/FiscalPrinter.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "platform/Numbers.h"
#include "platform/SettingsStore.h"
#include "plugins/sbp/IkodDisplay.h"

namespace talvex {

namespace {

const TLogger logger("TSbp");

using Json = TBrisvanClient::Answer;

// A member that the service leaves out changes nothing.
template <class Value>
void take(const Json& answer, const char* name, Value& property) {
    if (auto value = optionalValue<Value>(answer, name)) property = std::move(*value);
}

template <class Value>
void take(const Json& answer, const char* name, Value& property, std::string_view title) {
    const auto value = optionalValue<Value>(answer, name);
    if (!value) return;
    logger.Debug("{}: {}", title, *value);
    property = *value;
}

// The dot of a sum is a comma here, whatever the host's locale.
std::string customersSum(Currency sum) {
    std::string text = currencyToText({sum.units});
    std::ranges::replace(text, '.', ',');
    return text + " руб";
}

}  // namespace

template <class Work>
int TSbp::run(const char* name, Work work) {
    return driver_.guarded([&] {
        logger.Debug("{}", name);
        driver_.BrisvanErrorCode = 0;
        driver_.BrisvanErrorMessage.clear();
        try {
            work();
        } catch (const ESbpError& error) {
            driver_.BrisvanErrorCode = error.ServiceCode;
            driver_.BrisvanErrorMessage = error.Message;
            throw;
        }
    });
}

std::string& TSbp::param() {
    if (driver_.BrisvanParamName == "sbp.Login") return driver_.SbpLogin;
    if (driver_.BrisvanParamName == "sbp.Password") return driver_.SbpPassword;
    if (driver_.BrisvanParamName == "sbp.INN") return driver_.SbpINN;
    throw InvalidProperty("BrisvanParamName");
}

// Under a misspelt name, too, the value may be a password.
int TSbp::SetParam() {
    return driver_.guarded([&] {
        logger.Debug("sbp set param: {}: ***", driver_.BrisvanParamName);
        param() = driver_.BrisvanParamValue;
    });
}

int TSbp::ReadParam() {
    return driver_.guarded([&] {
        logger.Debug("sbp read param: {}", driver_.BrisvanParamName);
        driver_.BrisvanParamValue = param();
    });
}

void TSbp::authorize() {
    client_.BaseUrl = driver_.BrisvanServerURL;
    client_.AuthorizeSbp({driver_.SbpLogin, driver_.SbpPassword, driver_.SbpINN});
}

// Half a kopeck goes to the even one.
std::int64_t TSbp::kopecks() const {
    const std::int64_t units = driver_.Summ1.units;
    if (units < 0) throw InvalidProperty("Summ1");
    const std::int64_t whole = units / 100, left = units % 100;
    return whole + (left > 50 || (left == 50 && whole % 2 != 0));
}

// Or the last customer's "paid" would pass for this one's.
void TSbp::forgetPayment() {
    driver_.BrisvanClientPaymentID.clear();
    driver_.BrisvanProcessingPaymentID.clear();
    driver_.BrisvanServerPaymentID.clear();
    driver_.BrisvanProcessingResponse.clear();
    driver_.BrisvanPayStatus = 0;
    driver_.BrisvanIsStatusFinal = 0;
}

void TSbp::takeIds(const Json& answer) {
    take(answer, "processingPaymentId", driver_.BrisvanProcessingPaymentID,
         "BrisvanProcessingPaymentID");
    take(answer, "serverPaymentId", driver_.BrisvanServerPaymentID, "BrisvanServerPaymentID");
    take(answer, "processingResponse", driver_.BrisvanProcessingResponse);
}

void TSbp::takeOutcome(const Json& answer) {
    take(answer, "errorMessage", driver_.BrisvanErrorMessage);
    take(answer, "processingResponse", driver_.BrisvanProcessingResponse);
    take(answer, "status", driver_.BrisvanPayStatus);
}

void TSbp::showCustomer(const std::string& link) {
    if (!driver_.BrisvanUseQRDisplay || link.empty()) return;
    TIkodDisplay display(driver_.QRDisplayPortNumber);
    try {
        display.ShowQr(link);
        display.SetText1(driver_.QRDisplayText);
        display.SetText2(customersSum(driver_.Summ1));
    } catch (const std::exception& error) {
        // Once the customer may see the code he may pay, and another one would be paid as well.
        if (!display.HasWritten()) throw;
        logger.Error("QR display: {}", error.what());
    }
}

int TSbp::CreatePayData() {
    return run("BrisvanCreatePayData", [&] {
        forgetPayment();
        driver_.BarCode.clear();
        const std::int64_t amount = kopecks();
        authorize();
        driver_.BrisvanClientPaymentID = CreateUniqueID();
        const Json answer = client_.CreatePayData(driver_.BrisvanClientPaymentID, amount);
        std::string link;
        take(answer, "payData", link, "PayData");
        driver_.BarCode = link;
        takeIds(answer);
        showCustomer(link);
    });
}

int TSbp::CreatePayDataByCode() {
    return run("BrisvanCreatePayDataByCode", [&] {
        forgetPayment();
        const std::int64_t amount = kopecks();
        authorize();
        driver_.BrisvanClientPaymentID = CreateUniqueID();
        takeIds(client_.CreatePayData(driver_.BrisvanClientPaymentID, amount,
                                      driver_.BrisvanCashRegisterCode));
        showCustomer(driver_.BrisvanCashRegisterCode);
    });
}

int TSbp::GetPayStatus() {
    return run("BrisvanGetPayStatus", [&] {
        authorize();
        const Json answer = client_.GetPayStatus(driver_.BrisvanClientPaymentID);
        take(answer, "status", driver_.BrisvanPayStatus, "BrisvanPayStatus");
        if (const auto isFinal = optionalValue<bool>(answer, "isStatusFinal")) {
            logger.Debug("BrisvanIsStatusFinal: {}", BoolToStr(*isFinal));
            driver_.BrisvanIsStatusFinal = *isFinal ? -1 : 0;
        }
        takeIds(answer);
    });
}

// An act whose answer was lost may have happened. Repeated, it keeps its identifier, by which the
// service knows it again: the customer gets his money once. It is kept on disk with its time, since
// the program may not live to hear the answer. Once the host was told, or when a day later
// everybody knows what the customer has got, the same act is another one.
template <class Send>
void TSbp::once(const std::string& act, Send send) {
    constexpr std::string_view place = "SOFTWARE\\Veltaria\\Talvex\\Sbp\\Unanswered";
    constexpr std::int64_t oneDay = 24 * 60 * 60;
    const auto change = [&](auto work) {
        changeSettings(SettingsRoot::User,
                       [&](SettingsKey& store) { work(store.make(place).values); });
    };
    std::string id = CreateGUID();
    const std::int64_t now = std::time(nullptr);
    change([&](auto& acts) {
        const std::string* earlier = std::get_if<std::string>(&acts[act]);
        if (earlier && earlier->size() >= id.size()) {
            const std::string earlierId = earlier->substr(0, id.size());
            const auto sentAt = textToInteger(earlier->substr(id.size())).value_or(now);
            if (now - sentAt <= oneDay && !told_.contains(earlierId)) id = earlierId;
        }
        acts[act] = id + std::to_string(now);
    });
    // What fails behind the act makes it no failure: repeated, it would find that it is done.
    const auto settled = [&] {
        told_.insert(id);
        try {
            change([&](auto& acts) { acts.erase(act); });
        } catch (const std::exception& error) {
            logger.Error("{}", error.what());
        }
    };
    try {
        takeOutcome(send(id));
    } catch (const ESbpError&) {
        settled();
        throw;
    }
    settled();
}

int TSbp::Cancel() {
    return run("BrisvanCancel", [&] {
        const std::string& payment = driver_.BrisvanClientPaymentID;
        authorize();
        once("cancel " + payment,
             [&](const std::string& id) { return client_.Cancel(payment, id); });
    });
}

int TSbp::Refund() {
    return run("BrisvanRefund", [&] {
        const std::string& payment = driver_.BrisvanServerPaymentID;
        const std::int64_t amount = kopecks();
        if (!client_.HasToken()) authorize();
        const bool hadToken = client_.HasToken();
        const auto refund = [&] {
            once(fmt::format("refund {} {}", payment, amount),
                 [&](const std::string& id) { return client_.Refund(payment, amount, id); });
        };
        try {
            refund();
        } catch (const std::exception&) {
            const bool hasExpired = hadToken && !client_.HasToken();
            if (!hasExpired) throw;
            authorize();
            refund();
        }
    });
}

int TSbp::CreateCashRegisterCode() {
    return run("BrisvanCreateCashRegisterCode", [&] {
        authorize();
        const Json answer = client_.CreateCashRegisterCode();
        take(answer, "processingResponse", driver_.BrisvanProcessingResponse);
        take(answer, "payData", driver_.BrisvanCashRegisterCode);
    });
}

}  // namespace talvex
