// A shop whose receipts are made by the cloud fiscal service, over a line that breaks at the worst
// moments.

#include <gmock/gmock.h>

#include <chrono>
#include <thread>

#include "TestCertificates.h"
#include "emulator/FiscalService.h"
#include "fiscaldata/cloud/ODClient.h"
#include "fiscaldata/cloud/ODClient2.h"

using namespace talvex;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

const std::string id = "{6F9619FF-8B86-D011-B42D-00CF4FC964FF}";
const std::string hangUp;
// Mixes numbers and texts on purpose: documentNumber is 12 and shiftNumber "3", but the clients
// give out both as text.
const std::string receiptAnswer =
    R"({"id":"x","fnsWebsite":"nalog.gov.ru","documentNumber":12,"shiftNumber":"3",)"
    R"("documentIndex":7,"processedAt":"2024-05-17T13:45:10","fp":4063516280})";

// Gives each test its own service, keys and two clients with equal settings. A test queues answers
// in service.answers; once they are used up the service answers by itself, first taking the
// document and then giving service.receipt. What it was asked is read from requests(), and what it
// accepted from service.journal.
class Cloud : public testing::Test {
  protected:
    Cloud() {
        openssl({"genrsa", "-out", certificates.file("sign.key"), "2048"});
        service.receipt = receiptAnswer;
        // RetryTimeout counts seconds, and zero keeps the repeating tests fast. RetryCount 3 is
        // the number that the queues of answers below are made for.
        first.Settings = {.Server = service.server.url() + "api",
                          .Inn = "7701234567",
                          .Group = "Main",
                          .CertFileName = certificates.file("client.pem"),
                          .KeyFileName = certificates.file("client.key"),
                          .SignKeyFileName = certificates.file("sign.key"),
                          .RetryCount = 3,
                          .RetryTimeout = 0};
        second.Settings = first.Settings;
    }

    // The text of the failure, and whether it says that the document may be on its way.
    template <class Action>
    std::pair<std::string, bool> failureOf(Action action) {
        // Exactly one outcome is right for each failing call: an open document, which must carry
        // the id that was sent, or a plain error. Success is itself reported as a failure of the
        // test.
        try {
            action();
        } catch (const EDocumentOpen& error) {
            EXPECT_EQ(error.Id(), id);
            return {error.what(), true};
        } catch (const std::runtime_error& error) {
            return {error.what(), false};
        }
        ADD_FAILURE() << "succeeded";
        return {};
    }
    // Returns the call without making it, so that failureOf can run it inside its try block.
    auto sell() {
        return [this] { first.SendDocument1C(receipt); };
    }

    std::vector<std::string> requests() const {
        std::vector<std::string> lines;
        for (const auto& request : service.server.requests())
            lines.push_back(request.method + ' ' + request.target);
        return lines;
    }

    // The order of the fields matters: service and both clients are built from certificates, so it
    // has to come first.
    TestCertificates certificates;
    emulator::FiscalService service{certificates.server()};
    TODClient first{certificates.client()};
    TODClient2 second{certificates.client()};
    const TPositions1C receipt = {.Id = id};
};

// The braces of the id are percent-encoded in the address, as %7B and %7D.
const std::string status =
    "GET /api/documents/7701234567/status/%7B6F9619FF-8B86-D011-B42D-"
    "00CF4FC964FF%7D";

TEST_F(Cloud, SellsAndWaitsForTheReceipt) {
    // One answer is for the POST and two for status queries; the third query finds the queue empty
    // and gets the receipt. Two waits of one second lie between the queries, hence the lower bound
    // of two seconds.
    service.answers = {"201 Created", "202 Accepted", "202 Accepted"};
    first.Settings.RetryTimeout = 1;
    const auto start = std::chrono::steady_clock::now();
    const TODDocStatus made = first.SendDocument1C(receipt);
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));
    EXPECT_EQ(made.documentNumber, "12");
    EXPECT_EQ(made.shiftNumber, "3");
    EXPECT_EQ(made.fp, "4063516280");
    EXPECT_THAT(requests(), ElementsAre("POST /api/documents/", status, status, status));
}

TEST_F(Cloud, SignsWhatItSendsAndNothingElse) {
    // Makes two requests, the document and one status query; only the first may carry a signature.
    second.SendDocument1C({.Id = id, .CashierName = "Иванова"}, false);
    const auto requests = service.server.requests();
    ASSERT_EQ(requests.size(), 2);
    EXPECT_THAT(requests[1].headers, Not(HasSubstr("X-Signature")));

    const std::string& headers = requests[0].headers;
    // 13 is the length of "X-Signature: ".
    const std::size_t begin = headers.find("X-Signature: ") + 13;
    const auto file = [this](const char* name) { return certificates.file(name); };
    // The signature is checked by the openssl program rather than by the client's code: over the
    // body exactly as it arrived, with the public half of the signing key.
    replaceFile(file("body"), bytesOf(requests[0].body));
    replaceFile(file("text"), bytesOf(headers.substr(begin, headers.find('\r', begin) - begin)));
    openssl({"base64", "-d", "-A", "-in", file("text"), "-out", file("signature")});
    openssl({"pkey", "-in", file("sign.key"), "-pubout", "-out", file("public")});
    openssl({"dgst", "-sha256", "-verify", file("public"), "-signature", file("signature"),
             file("body")});

    // A public key cannot sign. The count of requests stays at two, so the failure comes before
    // anything is sent.
    second.Settings.SignKeyFileName = file("public");
    EXPECT_EQ(failureOf([&] { second.SendKMCheck({}); }).first, "Unable to read private key");
    EXPECT_EQ(service.server.requests().size(), 2);
}

TEST_F(Cloud, MakesOneReceiptWhateverTheLineDoes) {
    // Each case is a line of trouble that three retries can outlast, during sending, while
    // waiting, or both. Even a 200 or 204 to the POST does not end the call. The client must
    // finish with the receipt, and the journal must hold the id once, however often the document
    // was sent.
    const std::deque<std::string> cases[] = {
        {hangUp},
        {"502 Bad Gateway"},
        {"500 Internal Server Error"},
        {"200 OK"},
        {"204 No Content"},
        {"408 Request Timeout"},
        {"429 Too Many Requests"},
        {hangUp, "503 Busy", "202 Accepted"},
        {"201 Created", "202 Accepted", hangUp},
        {"201 Created", "504 Gateway Timeout"},
    };
    for (const auto& answers : cases) {
        service.answers = answers;
        service.journal.clear();
        EXPECT_EQ(first.SendDocument1C(receipt).documentNumber, "12");
        EXPECT_THAT(service.journal, ElementsAre(id));
    }
}

TEST_F(Cloud, TellsRefusedDocumentsFromOpenOnes) {
    const std::string failed = "Ошибка отправки документа: HTTP/1.1 ";
    // A 400 to the first request is a refusal, so the document is not open. After a 502 the
    // service may have taken it: the later 404 does not remove that doubt, and the message still
    // names the 502. In the second case 201 is followed by the three status queries that
    // RetryCount allows, and the last answer gives the text.
    const struct {
        std::deque<std::string> answers;
        std::string text;
        bool open;
    } cases[] = {
        {{"400 Bad Request\n\n{\"errors\":[\"x\"]}"},
         "400 Bad Request:{\"errors\":[\"x\"]}",
         false},
        {{"201 Created", "202 Accepted", "202 Accepted", "202 Accepted\n\nsoon"},
         "202 Accepted: soon",
         true},
        {{"502 Bad Gateway", "503 Busy", "404 Not Found"}, "502 Bad Gateway:", true},
        {{"502 Bad Gateway", "202 Accepted", "500 Oops"}, "500 Oops: ", true},
    };
    for (const auto& [answers, text, open] : cases) {
        service.answers = answers;
        EXPECT_THAT(failureOf([&] { second.SendDocument1C({.Id = id}, true); }),
                    testing::Pair(failed + text, open));
        // Proves that the client used every queued answer and did not give up early.
        EXPECT_TRUE(service.answers.empty());
    }
    // The first client leaves the body of a refusal out of its message; the second one adds it, as
    // the first case above shows.
    service.answers = {"400 Bad Request\n\nx"};
    EXPECT_THAT(failureOf(sell()), testing::Pair(failed + "400 Bad Request", false));
    // Without retries no status is asked for, so the 201 itself becomes the error. The document
    // has been accepted and therefore counts as open.
    first.Settings.RetryCount = 0;
    EXPECT_THAT(failureOf(sell()), testing::Pair(failed + "201 Created", true));
}

TEST_F(Cloud, AsksLaterWhatBecameOfADocument) {
    const auto ask = [&] { return first.ReadDocumentStatus(odkind::Receipt, id); };
    // Asking for a document that was not sent gives a plain error. After the broken lines the same
    // question, answered with 500, leaves it open, because that answer settles nothing.
    EXPECT_FALSE(failureOf(ask).second) << "nothing was sent yet";
    service.answers = {hangUp, hangUp, hangUp, hangUp};
    EXPECT_TRUE(failureOf(sell()).second);
    service.answers = {"500 Oops"};
    EXPECT_TRUE(failureOf(ask).second) << "this answer says nothing";
    // A 429 is repeated, and the next answer is the receipt. The journal shows that the service
    // had the document although the sale ended in an error.
    service.answers = {"429 Too Many Requests"};
    EXPECT_EQ(ask().documentNumber, "12");
    EXPECT_THAT(service.journal, ElementsAre(id));
}

TEST_F(Cloud, EndsTheCallWhenTheServiceFallsSilent) {
    using namespace std::chrono_literals;
    // Each request costs two seconds and brings nothing. Ten retries would take about twenty, so
    // only CallLimit can end the call within the six allowed below.
    emulator::HttpsServer silent(certificates.server(), [](const emulator::HttpRequest&) {
        std::this_thread::sleep_for(2s);
        return hangUp;
    });
    TODClient client(certificates.client());
    client.Settings = first.Settings;
    client.Settings.Server = silent.url();
    client.Settings.RetryCount = 10;
    client.CallLimit = 3s;
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(failureOf([&] { client.SendDocument1C(receipt); }).second);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 6s);
}

TEST_F(Cloud, KnowsThatNothingWasSentWithoutAConnection) {
    // Without the test certificates the client does not accept the server, and the connection
    // fails before a request is written. The document therefore cannot be open, and no request
    // reaches the service.
    TODClient stranger;  // trusts whom the system trusts
    stranger.Settings = first.Settings;
    EXPECT_FALSE(failureOf([&] { stranger.SendDocument1C(receipt); }).second);
    EXPECT_THAT(requests(), ElementsAre());
}

TEST_F(Cloud, ReportsAnUnreadableReceiptAsMade) {
    // The service has made the receipt by then, so each failure to read it must still be reported
    // as open; a plain error would invite a second sale. The last text has all but fp, which shows
    // that this field is required.
    const std::pair<std::string, std::string> cases[] = {
        {"", "Empty answer"},
        {"[]", "Json parse error: no object"},
        {"{\"id\":", "Json parse error: no object"},
        {R"({"id":"x","fnsWebsite":"","documentNumber":12,"shiftNumber":3})",
         "Json parse error: no field fp"},
    };
    for (const auto& [answer, text] : cases) {
        service.receipt = answer;
        EXPECT_THAT(failureOf(sell()), testing::Pair(text, true));
    }
}

TEST_F(Cloud, SendsEachKindToItsPlace) {
    // Has no Id, so the status addresses are compared only up to 77, the first digits of the Inn.
    standard3::TCheckCorrectionParamsRec3 correction;
    const TODDocStatus made = second.SendCorrection1C(correction);
    EXPECT_EQ(made.documentIndex, "7");
    EXPECT_EQ(made.processedAt, "2024-05-17T13:45:10");
    second.SendCorrection1C_ffd12({}, true);
    first.SendCorrection1C(correction);
    // Both clients send plain corrections to the same place, and only the one of format 1.2 goes
    // elsewhere.
    EXPECT_THAT(requests(),
                ElementsAre("POST /api/corrections/", HasSubstr("GET /api/corrections/77"),
                            "POST /api/correction12/", HasSubstr("GET /api/correction12/77"),
                            "POST /api/corrections/", HasSubstr("GET /api/corrections/77")));
}

TEST_F(Cloud, ChecksMarkingCodes) {
    // The name checkResult occurs twice: outside it is the object with the findings, inside it is
    // a number.
    service.receipt = R"({"id":"x","checkResult":{"fsCheckStatus":3,"fsCheckStatusCause":0,)"
                      R"("fsItemCodeType":1,"checkResult":15,"oismCheckResultCode":0,)"
                      R"("oismResponse":{"itemId":"0104600000000017"}}})";
    const TKMCheckDocStatus checked = second.SendKMCheck({.GUID = "1C's"});
    // The answer has no GUID; it is carried over from the query, so that the caller can match the
    // two.
    EXPECT_EQ(checked.GUID, "1C's");
    EXPECT_EQ(checked.fsCheckStatus, 3);
    EXPECT_EQ(checked.checkResult, 15);
    ASSERT_TRUE(checked.oismResponse);
    EXPECT_EQ(checked.oismResponse->itemId, "0104600000000017");
    // A field missing in the answer stays unset, which differs from a zero.
    EXPECT_EQ(checked.oismResponse->resultCode, std::nullopt);
    EXPECT_THAT(requests(), ElementsAre("POST /api/itemcode/", HasSubstr("GET /api/itemcode/77")));

    service.receipt = R"({"id":"x","checkResult":{"fsCheckStatus":"?"}})";
    EXPECT_EQ(failureOf([&] { second.SendKMCheck({}); }).first,
              "Json parse error: wrong value of fsCheckStatus");
    // A parser that calls itself for each bracket would run out of stack at 70'000 levels. The
    // depth must end in an ordinary error.
    service.receipt = R"({"id":"x","checkResult":{"a":)" + std::string(70'000, '[') +
                      std::string(70'000, ']') + "}}";
    EXPECT_EQ(failureOf([&] { second.SendKMCheck({}); }).first,
              "Json parse error: too deeply nested");
}

}  // namespace
