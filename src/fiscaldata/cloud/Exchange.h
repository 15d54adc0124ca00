// What both clients of the cloud fiscal service do alike: they post a signed document and read its
// status until it is fiscalised. A document that the service may have is never posted again.
#pragma once

#include <chrono>
#include <string>
#include <string_view>
#include <utility>

#include "fiscaldata/cloud/Answers.h"
#include "foundation/DriverError.h"
#include "foundation/Log.h"
#include "platform/HttpsClient.h"

namespace talvex {

// Leads nowhere: which service a shop uses is for its settings to say.
inline constexpr const char* DefaultODServerURL = "https://cloud-fiscal.invalid:2443/api/v2/";

struct TODSettings {
    std::string Server = DefaultODServerURL;
    std::string Inn;           // the seller's
    std::string Group;         // of the service's registers
    std::string CertFileName;  // shown to the service, with its key; all files are PEM
    std::string KeyFileName;
    std::string SignKeyFileName;  // signs every document
    std::string KeyName;          // the signing key's name at the service, if it has one
    int RetryCount = 10;          // how often a status is read at most
    int RetryTimeout = 2;         // seconds between two reads
};

// Kinds of documents, as they stand in addresses.
namespace odkind {
inline constexpr std::string_view Receipt = "documents/";
inline constexpr std::string_view Correction = "corrections/";     // format 1.05
inline constexpr std::string_view Correction12 = "correction12/";  // format 1.2
inline constexpr std::string_view MarkingCheck = "itemcode/";
}  // namespace odkind

// The service has the document or may have it, and what became of it is not known. Before the same
// sale is sent again, ReadDocumentStatus must be asked, and then it is sent under the same id.
class EDocumentOpen : public EDriverError {
  public:
    EDocumentOpen(const std::string& text, std::string id)
        : EDriverError(result::OtherFailure, text), id_(std::move(id)) {}
    const std::string& Id() const { return id_; }

  private:
    std::string id_;
};

// The base of the clients. One thread at a time. An object serves one call of a host, which lasts
// until the service has decided, all reads are used up or CallLimit has passed since the object was
// created. Failures are EDriverError, and HttpError when the service was not reached.
class TODExchange {
  public:
    // What became of a document that was sent earlier. EDocumentOpen when that is still not known;
    // after any other error the service does not have it.
    TODDocStatus ReadDocumentStatus(std::string_view kind, const std::string& id) const;

    TODSettings Settings;
    std::chrono::milliseconds CallLimit = std::chrono::minutes(1);

  protected:
    TODExchange(const char* name, TODGeneration generation, HttpsClient http)
        : logger_(name), generation_(generation), http_(std::move(http)) {}

    TODDocStatus sendDocument(std::string_view kind, const std::string& id,
                              const std::string& json) const;
    // The same for any kind: what the status answer says.
    std::string send(std::string_view kind, const std::string& id, const std::string& json) const;

  private:
    enum class Known { No, Perhaps, Yes };  // whether the service has the document

    std::string waitForStatus(std::string_view kind, const std::string& id, Known known,
                              const std::string& sendFailure) const;
    TODDocStatus parse(const std::string& body, const std::string& id) const;
    HttpAnswer post(const std::string& url, const std::string& json) const;
    HttpAnswer readStatus(const std::string& url) const;
    HttpsClient client() const;
    std::chrono::milliseconds timeLeft() const;
    std::string address(std::string_view kind) const;
    std::string failureOf(const HttpAnswer& answer, std::string_view separator) const;

    TLogger logger_;
    TODGeneration generation_;
    HttpsClient http_;
    const std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

}  // namespace talvex
