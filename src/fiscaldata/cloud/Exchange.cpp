/*
 * Posts a signed document once, then reads its status until the service answers 200, gives a final
 * answer, or the reads or the time run out. send passes on what the post revealed about the
 * document's whereabouts as Known, and ReadDocumentStatus enters the same loop without posting.
 * Known decides which error ends the loop: a plain one where the service lacks the document,
 * EDocumentOpen where it may have it. All requests and pauses draw on one time budget that starts
 * when the object is created.
 */
#include "fiscaldata/cloud/Exchange.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include "fiscaldata/cloud/SignSHA256.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

HttpsClient::Headers commonHeaders() {
    return {
        "Content-Type: application/json; charset=utf-8",
        "Accept: application/json",
        "Accept-Charset: utf-8",
        "User-Agent: Mozilla/5.0 (Windows; U; Windows NT 5.1; ru; rv:1.9.0.10) Gecko/2009042316 "
        "Firefox/3.0.10",
    };
}

constexpr int ok = 200;
constexpr int created = 201;
constexpr int accepted = 202;
constexpr int badRequest = 400;
constexpr int conflict = 409;  // the service has a document with this id
constexpr int serverError = 500;

// What stands before the service gives these answers in its place; they say nothing of a document.
bool isFromGateway(int status) {
    constexpr int requestTimeout = 408, tooManyRequests = 429;
    return status == requestTimeout || status == tooManyRequests ||
           (status >= 502 && status <= 504);
}

// Whatever else a service answers, it may have the document.
bool isRefusal(int status) {
    // 422 is a refusal, for example. 409 is not, since it means that the document is there, and
    // neither is 500, after which the document may have been stored.
    return status >= badRequest && status < serverError && status != conflict &&
           !isFromGateway(status);
}

}  // namespace

TODDocStatus TODExchange::ReadDocumentStatus(std::string_view kind, const std::string& id) const {
    return parse(waitForStatus(kind, id, Known::No, {}), id);
}

TODDocStatus TODExchange::sendDocument(std::string_view kind, const std::string& id,
                                       const std::string& json) const {
    return parse(send(kind, id, json), id);
}

std::string TODExchange::send(std::string_view kind, const std::string& id,
                              const std::string& json) const {
    // Stays Perhaps for any answer but 201 or a refusal, so 409 and 503 both lead on to reading
    // the status.
    Known known = Known::Perhaps;
    std::string failure;
    try {
        const HttpAnswer answer = post(address(kind), json);
        // Taken even when the post succeeded: waitForStatus reports it if no read yields anything
        // newer.
        failure = failureOf(answer, ":");
        if (answer.status == created) known = Known::Yes;
        if (isRefusal(answer.status)) RaiseError(result::OtherFailure, failure);
    } catch (const HttpError& error) {
        logger_.Error("OD Send <- {}", error.what());
        // Without a connection the service cannot have received the document, so the error leaves
        // as it is. After one, only the status can tell.
        if (!error.connected()) throw;
        failure = error.what();
    }
    return waitForStatus(kind, id, known, failure);
}

std::string TODExchange::waitForStatus(std::string_view kind, const std::string& id, Known known,
                                       const std::string& sendFailure) const {
    const std::string url = fmt::format("{}{}/status/{}", address(kind),
                                        percentEncode(Settings.Inn), percentEncode(id));
    std::string failure = sendFailure;
    // ReadDocumentStatus reads at least once even if RetryCount is 0, as it has nothing else to go
    // by.
    const int reads = std::max(Settings.RetryCount, known == Known::No ? 1 : 0);
    for (int i = 0; i < reads; ++i) {
        try {
            const HttpAnswer answer = readStatus(url);
            if (answer.status == ok) return answer.body;
            failure = failureOf(answer, ": ");
            if (answer.status == accepted) {
                // The service is still working on the document. From now on even a 404 ends in
                // EDocumentOpen, not in an error that would permit sending it anew.
                known = Known::Yes;
            } else if (!isFromGateway(answer.status)) {
                // Only a call from ReadDocumentStatus can arrive here with No. Any status below
                // 500 that was not handled above, such as 404, then means that the service lacks
                // the document.
                if (known == Known::No && answer.status < serverError)
                    RaiseError(result::OtherFailure, failure);
                // While it is uncertain whether the post arrived, its own failure is reported
                // rather than that of the status read.
                throw EDocumentOpen(known == Known::Perhaps ? sendFailure : failure, id);
            }
        } catch (const HttpError& error) {
            logger_.Error("OD Read doc status <- {}", error.what());
            failure = error.what();
        }
        const std::chrono::seconds pause(Settings.RetryTimeout);
        // A pause that would use up the remaining time leaves none for another read, so the loop
        // ends at once.
        if (pause >= timeLeft()) break;
        logger_.Debug("Wait {}s", Settings.RetryTimeout);
        std::this_thread::sleep_for(pause);
    }
    throw EDocumentOpen(failure, id);
}

TODDocStatus TODExchange::parse(const std::string& body, const std::string& id) const try {
    return ParseDocStatus(body, generation_);
} catch (const EDriverError& error) {
    // The receipt exists, whatever is wrong with the answer.
    throw EDocumentOpen(error.what(), id);
}

HttpAnswer TODExchange::post(const std::string& url, const std::string& json) const {
    logger_.Debug("OD Send: {}", url);
    logger_.Debug("OD Send -> {}", json);
    HttpsClient::Headers headers = commonHeaders();
    // The signature covers the very bytes that are posted, so json must not be altered between
    // here and the post.
    headers.push_back("X-Signature: " + SHASign(Settings.SignKeyFileName, bytesOf(json)));
    if (generation_ == TODGeneration::Second) logger_.Debug("OD Send Signature: ");
    HttpAnswer answer = client().post(url, headers, json);
    if (answer.status >= badRequest) {
        logger_.Error("OD Send <- {}", answer.statusLine);
        logger_.Error("OD Send <- {}", answer.body);
    } else {
        logger_.Debug("OD Send <- {}", answer.body);
        logger_.Debug("OD Send <- {}", answer.statusLine);
    }
    return answer;
}

HttpAnswer TODExchange::readStatus(const std::string& url) const {
    logger_.Debug("OD Read doc status: {}", url);
    HttpAnswer answer = client().get(url, commonHeaders());
    if (answer.status >= badRequest) {
        logger_.Error("OD Read doc status <- {}, {}", answer.statusLine, answer.body);
    } else {
        logger_.Debug("OD Read doc status <- {}", answer.statusLine);
        logger_.Debug("OD Read doc status <- {}", answer.body);
    }
    return answer;
}

// Each request gets half of the time that is left, so that there is some for another one.
HttpsClient TODExchange::client() const {
    constexpr std::chrono::milliseconds least{500};
    // With 60 s left the request gets 30 s, of which connecting may take 15 s at most. The lower
    // bound also covers a budget that is already spent, where timeLeft is negative.
    const auto limit = std::max(timeLeft() / 2, least);
    // A copy, so that the limits of http_ stay as configured and do not shrink from request to
    // request.
    HttpsClient client = http_;
    client.connectLimit = std::min(client.connectLimit, limit / 2);
    // Whatever connecting may not use goes to the answer: of 30 s, a connectLimit of 10 s leaves
    // 20 s.
    client.answerLimit = limit - client.connectLimit;
    client.certificate = Settings.CertFileName;
    client.key = Settings.KeyFileName;
    return client;
}

std::chrono::milliseconds TODExchange::timeLeft() const {
    // The steady clock keeps the budget right when the system time is changed during a call.
    const auto passed = std::chrono::steady_clock::now() - start_;
    return CallLimit - std::chrono::duration_cast<std::chrono::milliseconds>(passed);
}

std::string TODExchange::address(std::string_view kind) const {
    // Server may be set with or without its closing slash. The kinds end in one themselves, so the
    // status path can follow directly.
    return fmt::format("{}{}{}", Settings.Server, Settings.Server.ends_with('/') ? "" : "/", kind);
}

std::string TODExchange::failureOf(const HttpAnswer& answer, std::string_view separator) const {
    std::string text = GetRes(text::CloudSendFailed) + answer.statusLine;
    if (generation_ == TODGeneration::Second) text.append(separator).append(answer.body);
    return text;
}

}  // namespace talvex
