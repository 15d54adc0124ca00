/*
 * Answers the requests of the marking-code device service and sends it events, by way of the
 * driver objects that the process has registered. The link hands a request to Serve, which parses
 * it, borrows a registered object through withDriver or builds one through withTemporaryDriver,
 * and lets answer make the reply. refresh fills the cache and the device numbers that later
 * requests rely on, and connect records the subscriptions that permit changes. One mutex guards
 * these lists and maps. It is not recursive, so a method lets go of it before it calls another
 * that locks it.
 */
#include "commands/bridge/BridgeServer.h"

#include <algorithm>
#include <atomic>

#include "commands/DriverBusy.h"
#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/connection/Connection.h"
#include "commands/marking/Marking.h"
#include "foundation/StorageRoot.h"
#include "foundation/Text.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

using namespace std::chrono_literals;

const TLogger logger("Bridge");

constexpr auto patience = 3s;     // with the host's own calls
constexpr auto freshness = 120s;  // of what a register has told

// Works with a host's object between two of its calls. The host finds its values, its last result
// and its connection as they were. False when its own call takes too long.
bool visit(TFiscalPrinter& driver, FunctionRef<void()> work) {
    const auto guest = [&] {
        // transformData overwrites these four fields, so the host's own texts are put back when
        // the guest leaves.
        const Kept texts(driver.FEncryptData, driver.FEncryptedData, driver.FDecryptData,
                         driver.FDecryptedData);
        // A host that has let go of its register may have looked since whether it is connected.
        const bool hadConnection = driver.Get_ServerConnected() && driver.GetConnected();
        // An exception ends here, so that the connection is still put back below and nothing is
        // thrown into the host's object.
        try {
            work();
        } catch (const std::exception& error) {
            logger.Error("{}", error.what());
        }
        // Work may have connected an object that the host had left unconnected; one that was
        // connected stays so.
        if (!hadConnection) driver.ServerDisconnect();
    };
    return driver.betweenCalls([&] { driver.keepHostValues(guest); }, {}, patience);
}

}  // namespace

BridgeServer& BridgeServer::Instance() {
    // A forked child lacks the threads that may hold its parent's lock, and serves its own objects.
    struct Own {
        int process = currentProcessId();
        BridgeServer& server = *new BridgeServer;
    };
    // The object is not deleted, so threads that still run while the process ends can go on using
    // it.
    static std::atomic<Own*> own = new Own;
    Own* known = own;
    if (known->process != currentProcessId()) {
        Own* const fresh = new Own;
        // Two threads of a child may both get here. The exchange lets one win, and the loser finds
        // the winner's object in known, so both use the same server.
        if (own.compare_exchange_strong(known, fresh)) known = fresh;
    }
    return known->server;
}

void BridgeServer::AddDriver(TFiscalPrinter& driver) {
    const std::lock_guard guard(mutex_);
    if (drivers_.empty())
        logger.Debug("HESSUM log path = {}", Logger().FileName().parent_path().string());
    drivers_.push_back({&driver, {}});
    driver.SetBridgeEvents(this);
    link_.Start();
}

void BridgeServer::RemoveDriver(TFiscalPrinter& driver) {
    std::unique_lock lock(mutex_);
    const auto entry = std::ranges::find(drivers_, &driver, &Driver::printer);
    if (entry == drivers_.end()) return;
    // Waiting releases the mutex, which tryDrivers needs to lower the count. The iterator stays
    // valid meanwhile, since other changes to a std::list do not move its entries.
    released_.wait(lock, [&] { return entry->users == 0; });
    drivers_.erase(entry);
    driver.SetBridgeEvents(nullptr);
    if (drivers_.empty()) link_.HessumDisconnect();
}

void BridgeServer::UpdateEnded() {
    const std::lock_guard guard(mutex_);
    if (!drivers_.empty()) link_.Start();
}

std::string BridgeServer::Serve(const std::string& text) {
    const THessumHeader request = ParseRequest(text);
    if (request.request == BridgeRequest::Unknown) return {};
    if (request.request == BridgeRequest::ImcPermission) {
        permit(request);
        return {};
    }
    std::string result;
    const auto work = [&](TFiscalPrinter& driver) { result = answer(request, driver); };
    // A busy driver is answered with an error at once, without waiting for an object.
    int error =
        DriverBusy::IsBusy() ? bridge_error::DriverBusy : withDriver(request.ecrSerial, work);
    // NoDriver, 1026, is what leads to a temporary object. After DriverBusy, 1027, a second object
    // could compete with the host for the same register.
    if (error == bridge_error::NoDriver) error = withTemporaryDriver(request.ecrSerial, work);
    // The error goes out as an event of its own, while the result returned stays empty.
    if (error != 0) link_.Send(ErrorEvent(request.ecrSerial, BridgeError(error)));
    return result;
}

// An object that is in use is not removed meanwhile.
bool BridgeServer::tryDrivers(FunctionRef<bool(const Driver&)> wanted,
                              FunctionRef<bool(Driver&)> use) {
    std::unique_lock lock(mutex_);
    for (Driver& driver : drivers_) {
        if (!wanted(driver)) continue;
        // Counted before the mutex is released, so RemoveDriver cannot erase this entry while use
        // runs. use has to run unlocked: it may take long, and it locks the mutex itself.
        ++driver.users;
        lock.unlock();
        const bool done = use(driver);
        lock.lock();
        --driver.users;
        released_.notify_all();
        if (done) return true;
    }
    return false;
}

int BridgeServer::withDriver(const std::string& serial, Work work) {
    bool isBusy = false;
    const auto use = [&](Driver& driver) {
        bool done = false;
        const auto tryThis = [&] {
            // The object is asked anew, because its host may have turned to another register since
            // the serial number was noted. refresh locks the mutex, so the lock below is taken
            // after it.
            const auto told = refresh(*driver.printer);
            if (told) {
                const std::lock_guard guard(mutex_);
                driver.serial = *told;
            }
            if (!serial.empty() && (driver.serial != serial || !driver.printer->FConnected)) return;
            // Set ahead of the work: if that throws, visit logs it and the request still counts as
            // served, so no other object repeats it.
            done = true;
            work(*driver.printer);
        };
        if (!visit(*driver.printer, tryThis)) isBusy = true;
        // A busy object ends the search too, since it may be the very one that holds the register.
        return done || isBusy;
    };
    // First the one that served this register before: the others are left in peace then.
    const auto isKnown = [&](const Driver& driver) {
        return serial.empty() || driver.serial == serial;
    };
    const auto isOther = [&](const Driver& driver) { return !isKnown(driver); };
    // With an empty serial number isKnown accepts every object, and the second round has none left
    // to try.
    const bool found = tryDrivers(isKnown, use) || tryDrivers(isOther, use);
    return isBusy ? bridge_error::DriverBusy : found ? 0 : bridge_error::NoDriver;
}

// The host has let go of a register that the service has subscribed to.
int BridgeServer::withTemporaryDriver(const std::string& serial, Work work) {
    int device = 0;
    {
        const std::lock_guard guard(mutex_);
        const auto known = devices_.find(serial);
        // Needs both an earlier refresh, which noted the logical device, and a subscription. The
        // lock ends with this block because refresh takes it again.
        if (known == devices_.end() || !subscripts_.contains(serial)) return bridge_error::NoDriver;
        device = known->second;
    }
    TFiscalPrinter driver;
    driver.PluginsEnabled = false;
    driver.AutoOFDExchange = false;
    driver.OFDExchangeSuspended = true;
    driver.Devices().Load(GetRegRootKey(GetStorageType()));
    driver.Devices().FLDNumber = device;
    if (connection::SetActiveLD(driver) != result::Success) return bridge_error::NoDriver;
    // Comes after SetActiveLD, which has just loaded this device's SysAdminPassword.
    driver.Set_Password(driver.SysAdminPassword);
    // The logical device may lead to another register by now, so its serial number is compared
    // before any work. A failed refresh gives no value, which differs as well.
    if (refresh(driver) != serial) return bridge_error::NoDriver;
    work(driver);
    return 0;
}

std::optional<std::string> BridgeServer::refresh(TFiscalPrinter& driver) {
    TEcrInfo info;
    if (!driver.FillEcrInfo(info)) return std::nullopt;
    const std::lock_guard guard(mutex_);
    const auto entry = std::ranges::find(cache_, info.ecrSerial, &TEcrInfo::ecrSerial);
    // Replaces the entry of the same serial number, so the cache holds one for each register.
    entry == cache_.end() ? cache_.push_back(info) : void(*entry = info);
    devices_[info.ecrSerial] = driver.Devices().FActiveLDNumber;
    return info.ecrSerial;
}

std::optional<TEcrInfo> BridgeServer::cached(const std::string& serial) {
    const std::lock_guard guard(mutex_);
    const auto entry = std::ranges::find(cache_, serial, &TEcrInfo::ecrSerial);
    // Gives a copy, which the caller can use after the mutex is released.
    return entry == cache_.end() ? std::nullopt : std::optional(*entry);
}

std::string BridgeServer::answer(const THessumHeader& request, TFiscalPrinter& driver) {
    switch (request.request) {
        case BridgeRequest::GetConnectedEcrList: {
            const std::lock_guard guard(mutex_);
            return EcrListAnswer(cache_);
        }
        case BridgeRequest::Connect:
            return connect(request.ecrSerial);
        case BridgeRequest::GetEcrInfo:
            return getEcrInfo(request.ecrSerial, driver);
        case BridgeRequest::EncryptData:
        case BridgeRequest::DecryptData:
            return transformData(request, driver);
        default:
            return {};
    }
}

std::string BridgeServer::connect(const std::string& serial) {
    // A register has to be in the cache, that is, to have told of itself, before it can be
    // subscribed to.
    if (!cached(serial)) return ConnectAnswer(BridgeError(bridge_error::NotConnected));
    const std::lock_guard guard(mutex_);
    // A repeated connect leaves an existing entry alone, and with it a permission that permit has
    // stored.
    subscripts_.try_emplace(serial);
    return ConnectAnswer({});
}

std::string BridgeServer::getEcrInfo(const std::string& serial, TFiscalPrinter& driver) {
    std::optional<TEcrInfo> info = cached(serial);
    // Data 100 s old is answered from the copy, with its date and time brought forward; at 121 s
    // the register is asked again.
    if (info && TEcrInfo::Clock::now() - info->lastupdate <= freshness) {
        info->UpdateECRDateTime();
        return EcrInfoAnswer(serial, *info);
    }
    if (info) {
        const std::lock_guard guard(mutex_);
        cache_.clear();
    }
    if (!refresh(driver)) logger.Debug("Driver is assigned, FillEcrInfo - error");
    // If the refresh failed after the cache was cleared, the answer carries a blank TEcrInfo.
    return EcrInfoAnswer(serial, cached(serial).value_or(TEcrInfo()));
}

std::string BridgeServer::transformData(const THessumHeader& request, TFiscalPrinter& driver) {
    const bool encrypts = request.request == BridgeRequest::EncryptData;
    logger.Debug("{}", encrypts ? "Encrypt data" : "Decrypt data");
    if (!cached(request.ecrSerial))
        return DataAnswer(request, request.data, BridgeError(bridge_error::NotConnected));
    // The cache tells what was once there. The register itself is asked now, so that the data does
    // not go to another one's storage.
    const bool isThere = driver.ReadSerialNumber() == result::Success &&
                         trim(driver.SerialNumber) == trim(request.ecrSerial);
    if (!isThere) return DataAnswer(request, request.data, BridgeError(bridge_error::Unavailable));

    std::string& input = encrypts ? driver.FEncryptData : driver.FDecryptData;
    const std::string& output = encrypts ? driver.FEncryptedData : driver.FDecryptedData;
    // The first character selects the kind of keys: "AB" becomes "2AB" for the protocol
    // "controlled" and "1AB" for any other.
    input = (request.protocol == "controlled" ? "2" : "1") + request.data;
    logger.Debug("Data: {} characters", request.data.size());
    const int code = encrypts ? marking::Encrypt(driver) : marking::Decrypt(driver);
    // The result has a leading character too, which is cut off. An empty one is kept apart, since
    // substr(1) would throw on it.
    const std::string data = output.empty() ? output : output.substr(1);
    logger.Debug("Result = {}, {} characters", code, data.size());
    if (code == result::Success) return DataAnswer(request, data, {});
    return DataAnswer(request, data, {code, driver.ResultCodeDescription, "???"});
}

void BridgeServer::permit(const THessumHeader& request) {
    const std::lock_guard guard(mutex_);
    const auto subscript = subscripts_.find(request.ecrSerial);
    // A permission for a register without a subscription is dropped; it does not create one.
    if (subscript != subscripts_.end()) subscript->second = {request.boolval, request.data};
}

bool BridgeServer::IsSubscribed(const std::string& serial) {
    const std::lock_guard guard(mutex_);
    return subscripts_.contains(serial);
}

void BridgeServer::CommandFailed(const std::string& serial, int code, const std::string& text) {
    link_.Send(ErrorEvent(serial, {code, text, "Unknown"}));
}

void BridgeServer::CodeSent(const std::string& serial, const TimcDataOnline& code) {
    link_.Send(ImcDataEvent(serial, code));
}

void BridgeServer::ReceiptClosed(const std::string& serial, int document,
                                 const std::vector<TexKi>& codes) {
    link_.Send(ReceiptEvent(serial, document, codes));
}

void BridgeServer::ShiftOpened(const std::string& serial) {
    link_.Send(PlainEvent(serial, "shiftOpenedEvent"));
    // The service replies to this with an ImcPermission request, which Serve passes to permit.
    link_.Send(PlainEvent(serial, "imcPermissionRequest"));
}

void BridgeServer::ShiftClosed(const std::string& serial) {
    link_.Send(PlainEvent(serial, "shiftClosedEvent"));
}

void BridgeServer::CashierNamed(const std::string& serial, const std::string& name) {
    link_.Send(CashierEvent(serial, name));
}

}  // namespace talvex
