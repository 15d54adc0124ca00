#include "commands/status/EcrInfo.h"

#include <fmt/format.h>

#include "commands/FiscalPrinter.h"
#include "commands/storage/Storage.h"
#include "foundation/DeviceValues.h"
#include "foundation/Text.h"
#include "foundation/Version.h"
#include "platform/Date.h"

namespace talvex {

namespace {

using namespace std::chrono_literals;

constexpr auto freshness = 120s;
constexpr std::string_view company = "Veltaria";

std::string textOf(double date) {
    const DateTime value = fromDate(date).value_or(DateTime{});
    return fmt::format("{:04}-{:02}-{:02} {:02}:{:02}:{:02}", value.year, value.month, value.day,
                       value.hour, value.minute, value.second);
}

std::string_view shiftStateOf(int ecrMode) {
    return ecrMode == mode::ShiftTooLong  ? "expired"
           : ecrMode == mode::ShiftClosed ? "closed"
                                          : "opened";
}

}  // namespace

void TEcrInfo::UpdateECRDateTime() {
    using Days = std::chrono::duration<double, std::ratio<86400>>;
    ecrDateTime = textOf(deviceTime + Days(Clock::now() - lastupdate).count());
}

bool TFiscalPrinter::FillEcrInfo(TEcrInfo& info) {
    std::string_view step = "GetECRStatus";
    try {
        keepHostValues([&] { info = readEcrInfo(step); });
        return true;
    } catch (const std::exception& error) {
        logger_.Error("{} [FillEcrInfo]: {}", step, error.what());
        return false;
    }
}

bool TFiscalPrinter::needsServicePassword() const {
    constexpr int firstBuildWithPassword = 7283;
    return FECRSoftVersion == "T.3" && ECRBuild >= firstBuildWithPassword && ServicePassword != 0;
}

// `step` is what the log names when this raises.
TEcrInfo TFiscalPrinter::readEcrInfo(std::string_view& step) {
    Check(GetECRStatus());
    TEcrInfo info;
    info.deviceTime = FECRDate + FECRTime;
    info.lastupdate = TEcrInfo::Clock::now();
    info.UpdateECRDateTime();
    info.shiftState = shiftStateOf(FECRMode);
    info.ecrFwVersion = FECRSoftVersion;
    info.modelName = UDescription;
    info.hessumVersion = GetFileVersionInfoStr();
    info.developer = info.manufacturer = company;
    if (needsServicePassword()) Set_Password(ServicePassword);

    EcrInfoCache& cache = known_.info;
    const auto readOnce = [&](std::optional<std::string>& text, std::string_view name, int field) {
        if (text) return;
        logger_.Debug("READ {} FROM TABLE", name);
        text = ReadTableStr(table::Storage, 1, field);
        logger_.Debug("{} = {}", name, *text);
    };
    step = "Update serials, except";
    readOnce(cache.serial, "SN", 1);
    readOnce(cache.storageSerial, "FN", 4);
    readOnce(cache.registrationNumber, "RNM", 3);
    if (!cache.expiry) {
        step = "FNGetExpirationTime";
        Check(storage::FNGetExpirationTime(*this));
        cache.expiry = textOf(FECRDate);
    }
    if (!cache.storageVersion) {
        step = "FNGetVersion";
        Check(storage::FNGetVersion(*this));
        cache.storageVersion = FNSoftVersion;
    }
    if (!cache.read || EcrInfoCache::Clock::now() - *cache.read > freshness) {
        cache.read.reset();
        step = "GetECRStatus except";
        cache.inn = trim(ReadTableStr(table::Storage, 1, 2));
        step = "FNGetStatus";
        Check(storage::FNGetStatus(*this));
        cache.documentNumber = DocumentNumber;
        step = "FNGetFreeMemoryResource";
        Check(storage::FNGetFreeMemoryResource(*this));
        cache.fiveYears = FN5YearResource;
        cache.thirtyDays = FN30DayResource;
        cache.read = EcrInfoCache::Clock::now();
    }

    // A plug-in may have disconnected meanwhile; then this raises.
    info.ecrSerial = publishedSerial_ = cache.serial.value();
    known_.isPublished = true;
    info.fnSerial = cache.storageSerial.value();
    info.ecrRegNumber = cache.registrationNumber.value();
    info.fnValidityDate = cache.expiry.value();
    info.fnVersion = cache.storageVersion.value();
    info.ecrInn = cache.inn;
    info.fnFiscalDocumentNumber = cache.documentNumber;
    info.fnFiscalDocumentCount = cache.fiveYears;
    info.fnFreeMemory = cache.thirtyDays;
    return info;
}

}  // namespace talvex
