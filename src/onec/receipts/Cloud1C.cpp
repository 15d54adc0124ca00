/*
 * Sends receipts and corrections to the cloud service and notes each one in the register memory
 * before it goes out. Both entry points parse the package, then hand SendOnce the document's id by
 * reference and a callback that sends the document. SendOnce may replace that id before it runs
 * the callback, so the callback must read the same object and not a copy taken earlier. The status
 * that comes back is then spread over the output parameters by Answer.
 */
#include "onec/receipts/Cloud1C.h"

#include <algorithm>
#include <ctime>

#include "commands/documents/RegisterMemory.h"
#include "fiscaldata/cloud/ODClient.h"
#include "foundation/StorageRoot.h"
#include "foundation/Text.h"
#include "onec/documents/TaxSystems.h"
#include "onec/receipts/ProcessCheck.h"

namespace talvex::receipts {

namespace {

TODClient ClientOf(const TDevice1C& device) {
    TODClient client(cloudHttps);
    client.Settings = ODSetParams(device.Params);
    return client;
}

// The same sale on another day is another one, and so is one that another till is making.
constexpr std::int64_t oneDay = 24 * 60 * 60;
constexpr std::string_view runningDocuments = "CloudDocuments";

// A text that yields no integer gives 1 instead of an error, since by then the service has already
// answered.
int NumberOr1(const std::string& text) { return static_cast<int>(textToInteger(text).value_or(1)); }

void Answer(const TODDocStatus& status, int& CheckNumber, int& SessionNumber,
            std::string& FiscalSign, std::string& AddressSiteInspections) {
    SessionNumber = NumberOr1(status.shiftNumber);
    FiscalSign = status.fp;
    AddressSiteInspections = status.fnsWebsite;
    CheckNumber = NumberOr1(status.documentNumber);
}

}  // namespace

TODSettings ODSetParams(const TDeviceParams17& params) {
    return {.Server = params.ODServerURL,
            .Inn = params.ODINN,
            .Group = params.ODGroup,
            .CertFileName = params.ODCertFileName,
            .KeyFileName = params.ODKeyFileName,
            .SignKeyFileName = params.ODSignKeyFileName,
            .KeyName = params.ODKeyName,
            .RetryCount = params.ODRetryCount,
            .RetryTimeout = params.ODRetryTimeout};
}

TODDocStatus SendOnce(TDevice1C& device, const TODExchange& client, std::string_view kind,
                      std::string_view package, std::string& id,
                      const std::function<TODDocStatus()>& send) {
    const TODSettings& settings = client.Settings;
    const std::string service = settings.Server + " " + settings.Inn + " " + settings.Group;
    const std::string call = CallOf(kind, package);
    const std::int64_t now = std::time(nullptr);
    // The mark of this device's previous document is let go before the search below, which passes
    // over documents whose mark is set.
    device.FCloudDocument = {};
    MachineMark running;
    std::string note;
    bool wasSent = false;
    // Ahead of the sending, since the program may not live to see the answer.
    remember(service, [&](RegisterMemory& memory) {
        auto& documents = memory.cloudDocuments;
        // Entries older than 86400 seconds go first, so the search cannot take yesterday's equal
        // sale for this one.
        std::erase_if(documents, [&](const auto& d) { return now - d.second.sentAt > oneDay; });
        // The keys are the call followed by the id, so the prefix finds the same package whatever
        // id it had. One that is marked as running belongs to a sale still being made and is no
        // match.
        const auto earlier = std::ranges::find_if(documents, [&](const auto& document) {
            return document.first.starts_with(call) &&
                   !MachineMark::IsSet(locksFolder(), runningDocuments, document.second.id);
        });
        wasSent = earlier != documents.end();
        // This writes into the caller's document, so that a later send() goes out under the old id
        // and not as a second sale.
        if (wasSent) id = earlier->second.id;
        note = wasSent ? earlier->first : call + id;
        running = MachineMark(locksFolder(), runningDocuments, id);
        // For a repeated document this renews the time under its old key, and its day starts
        // again.
        documents[note] = {id, now};
    });
    device.FCalls.emplace_back(service, note);
    try {
        std::optional<TODDocStatus> status;
        // Only a repeated document is asked for first. If the service knows it, its status is the
        // answer and nothing is sent.
        if (wasSent) try {
                status = client.ReadDocumentStatus(kind, id);
            } catch (const EDocumentOpen&) {
                // Must stay ahead of the EDriverError handler: a document whose fate is open must
                // not fall through to send().
                throw;
            } catch (const EDriverError&) {
                // It never got there, or the service is slow to know it.
            }
        if (!status) status = send();
        // After a success the mark moves into the device and outlives this call. On every path
        // that throws, it stays in the local variable and ends with it.
        device.FCloudDocument = std::move(running);
        return *status;
    } catch (const EDocumentOpen&) {
        // The note is kept here, so that the same package finds its old id when it comes again.
        throw;
    } catch (...) {
        // That this one was refused says nothing of the one before.
        if (!wasSent)
            remember(service, [&](RegisterMemory& memory) { memory.cloudDocuments.erase(note); });
        throw;
    }
}

void doProcessCheckOD(TDevice1C& device, std::string_view CheckPackage, int& CheckNumber,
                      int& SessionNumber, std::string& FiscalSign,
                      std::string& AddressSiteInspections) {
    device.Logger().Debug("ProcessCheck (OD): {}", CheckPackage);
    const TODClient client = ClientOf(device);
    TPositions1C receipt = ReadReceipt(device, CheckPackage);
    Answer(SendOnce(device, client, odkind::Receipt, CheckPackage, receipt.Id,
                    [&] { return client.SendDocument1C(receipt); }),
           CheckNumber, SessionNumber, FiscalSign, AddressSiteInspections);
}

void doProcessCheckCorrectionOD(TDevice1C& device, std::string_view CheckCorrectionPackage,
                                int& CheckNumber, int& SessionNumber, std::string& FiscalSign,
                                std::string& AddressSiteInspections) {
    device.Logger().Debug("ProcessCheckCorrection (OD): {}", CheckCorrectionPackage);
    const TODClient client = ClientOf(device);
    TCheckCorrectionParamsRec22 correction = ParseCheckCorrection22(CheckCorrectionPackage);
    Answer(SendOnce(device, client, odkind::Correction, CheckCorrectionPackage, correction.Id,
                    [&] { return client.SendCorrection1C(correction); }),
           CheckNumber, SessionNumber, FiscalSign, AddressSiteInspections);
}

std::string GetODFFDVersion(const TDeviceParams17& params) {
    constexpr int format12 = 4;
    // Setting 4 selects "1.2", and every other value falls back to "1.0.5".
    return params.ODFFDVersion == format12 ? "1.2" : "1.0.5";
}

std::string GetODTaxSystems(const TDeviceParams17& params) {
    // Each system's bit stands at its 1C number: OSN and USNDMR together make 1 | 4 = 5, the bits
    // 0 and 2.
    return GetTaxVariant(params.ODTaxOSN << 0 | params.ODTaxUSND << 1 | params.ODTaxUSNDMR << 2 |
                         params.ODTaxENVD << 3 | params.ODTaxESN << 4 | params.ODTaxPSN << 5);
}

}  // namespace talvex::receipts
