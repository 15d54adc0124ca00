/*
 * Runs a firmware update in the background while the host's driver object stays free for status
 * questions. Start checks the register through the host's object, lets go of the port, and hands a
 * Run with its own driver object to a worker thread. That thread writes the parts in order, prints
 * a notice if this is wanted, and may then move the register to another fiscal format. The two
 * sides share only the atomic status_ and message_, which mutex_ guards. Stop asks the worker to
 * end and waits for it.
 */
#include "maintenance/firmware/FWUpdater.h"

#include <fmt/format.h>

#include <utility>

#include "commands/BridgeEvents.h"
#include "commands/FiscalPrinter.h"
#include "commands/paper/Paper.h"
#include "commands/storage/FormatChange.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"
#include "maintenance/firmware/Aside.h"
#include "maintenance/firmware/FWUpdateDFU.h"
#include "maintenance/firmware/FWUpdateXModem.h"
#include "maintenance/firmware/UnderWay.h"
#include "maintenance/firmware/XModem.h"
#include "platform/Date.h"

namespace talvex {

namespace {

const TLogger logger("TFWUpdater");

constexpr int overSerialLine = 1;

// Beside the host's own, which answers nobody while an update runs, but with all its settings.
std::unique_ptr<TFiscalPrinter> driverLike(TFiscalPrinter& host) {
    auto driver = std::make_unique<TFiscalPrinter>();
    // Assigns the TDriverState part alone. The lines below carry over what else the update needs
    // from the host, and change what must differ from it.
    static_cast<TDriverState&>(*driver) = host;
    driver->ConnectionParams() = host.ConnectionParams();
    driver->Catalogue().TimeoutsUsing = host.Catalogue().TimeoutsUsing;
    driver->ModelIndex = host.ModelIndex;
    driver->PluginsEnabled = false;
    driver->OFDExchangeSuspended = true;
    driver->DisconnectOnIdle = false;
    driver->Set_Password(driver->SysAdminPassword);
    driver->Disconnect();  // and forget what the host's has learnt
    return driver;
}

// Puts the code in front of the text, so that code 7 with the text "abc" becomes "7, abc".
// OtherFailure and exceptions of other types have no telling code and give the text alone.
std::string describe(const std::exception& error) {
    const auto* known = dynamic_cast<const EDriverError*>(&error);
    if (!known || known->ErrorCode() == result::OtherFailure) return GetRes(error.what());
    return fmt::format("{}, {}", known->ErrorCode(), error.what());
}

// Does nothing without a bridge. A bridge that fails is logged and must neither keep an update
// from starting nor turn its outcome into a failure.
void tellBridge(IBridgeEvents* bridge, void (IBridgeEvents::*event)()) try {
    if (bridge) (bridge->*event)();
} catch (const std::exception& error) {
    logger.Error("{}", error.what());
}

// By hand in the middle of a receipt. What the register doesn't tell now the update asks once more.
void refuseInDocument(TFiscalPrinter& host) try {
    host.keepHostValues([&] { RequireQuiet(host); });
} catch (const EDriverError& error) {
    // Of the driver's errors only OtherFailure stops the start. Any other code is dropped here.
    if (error.ErrorCode() == result::OtherFailure) throw;
}

}  // namespace

// All parts of the firmware, one after another.
class TFWUpdater::Run {
  public:
    Run(TFWUpdater& owner, TFiscalPrinter& host, bool isInLoader)
        : owner_(owner),
          isInLoader_(isInLoader),
          parts_(read(host.FileName, host.FWUpdateSaveTables)),
          pauses_(owner.Pauses) {
        // An empty list gets no driver. Start asks IsEmpty first and returns, so Execute does not
        // come to dereference a null driver_.
        if (!parts_->empty()) driver_ = driverLike(host);
    }

    bool IsEmpty() const { return parts_->empty(); }
    const std::string& GivenUp() const { return givenUp_; }

    // The port is free when this returns: the host may want it at once, or end.
    void Execute(std::stop_token stop) {
        // Both move from the members into locals, which are destroyed on return and on an
        // exception, the driver before the parts. The Run itself may live longer, since the
        // worker's closure shares it. For the same reason a Run can be executed only once.
        const std::shared_ptr<const Parts> parts = std::move(parts_);
        const std::unique_ptr<TFiscalPrinter> own = std::move(driver_);
        execute(*own, parts, stop);
    }

  private:
    using Parts = std::vector<TFirmwarePart>;

    static std::shared_ptr<const Parts> read(const std::string& file, bool savesTables) {
        return readAside(
            [=] { return std::make_shared<const Parts>(ReadFirmware(file, savesTables)); }, [] {});
    }

    void execute(TFiscalPrinter& driver, const std::shared_ptr<const Parts>& parts,
                 std::stop_token stop) {
        const TFWUpdate::Order order = {
            .Driver = driver,
            .HostConnection = driver.ConnectionType,
            .HostLink = driver.ConnectionParams(),
            .Stop = stop,
            .ShowStatus = [this](const std::string& text) { owner_.show(text); },
            .Pauses = pauses_,
            .GivenUp = givenUp_,
        };
        const std::lock_guard call(driver.CallLock());
        bool hasStorage = true;
        // The pair of parts and &part makes a shared_ptr that points to one part but keeps the
        // whole list alive. Each round overwrites hasStorage and refused_, so what counts below is
        // the state after the last part.
        for (const TFirmwarePart& part : *parts)
            hasStorage = update({parts, &part}, &part == &parts->back(), order);
        // Settings that were refused make the run fail before anything is announced or the format
        // is changed, and the suffix tells the operator that the firmware itself is in place.
        if (!refused_.empty()) throw std::runtime_error(refused_ + GetRes(written));
        announce(driver);
        if (hasStorage) changeFormat(driver, stop);
    }

    // False when the register's fiscal part did not answer.
    bool update(std::shared_ptr<const TFirmwarePart> part, bool isLast,
                const TFWUpdate::Order& order) {
        std::unique_ptr<TFWUpdate> update;
        // Only the first part can meet a register that was already waiting in its loader, so the
        // flag is cleared as it is passed on.
        if (order.Driver.UpdateFirmwareMethod == overSerialLine) {
            update = std::make_unique<TFWUpdateXModem>(order, std::exchange(isInLoader_, false));
        } else {
            update = std::make_unique<TFWUpdateDFU>(order);
        }
        try {
            update->Execute(std::move(part), isLast);
        } catch (const std::exception& error) {
            // Before anything is written the error goes on as it is. Afterwards it becomes a plain
            // runtime_error with the code already in its text, so the describe in the worker adds
            // no second one.
            if (!update->IsWritten()) throw;
            throw std::runtime_error(describe(error) + GetRes(written));
        }
        refused_ = update->Refused();
        return !update->IsError123();
    }

    void announce(TFiscalPrinter& driver) {
        const bool isAnswered = driver.GetECRStatus() == result::Success;
        if (!driver.FWUpdPrintStatus) return;
        paper::PrintText(driver, "ОБНОВЛЕНИЕ ПРОШИВКИ ПРОШЛО УСПЕШНО", true);
        // Date and version come from the status answer. Without one, only the line about success
        // is printed.
        if (isAnswered)
            paper::PrintText(
                driver,
                fmt::format("ТЕКУЩАЯ ВЕРСИЯ: {} {}", dateToText(driver.FECRSoftDate).value_or(""),
                            driver.FECRSoftVersion),
                true);
        paper::Feed(driver, 14);
    }

    // First the operator must have all documents, and nobody else sends them now.
    void changeFormat(TFiscalPrinter& driver, std::stop_token stop) {
        // driverLike had suspended the exchange for the time of the writing.
        driver.OFDExchangeSuspended = false;
        owner_.show("Проверка версии ФФД");
        try {
            FormatChange change(driver);
            if (!change.NeedToChangeToFFD12()) return;
            owner_.show("Перерегистрация ККТ на ФФД 1.2");
            change.ChangeToFFD12(stop);
        } catch (const std::exception& error) {
            constexpr int allowed = 1;
            // The lowest bit decides what a failed change of format means. With 3, 3 & 1 is 1 and
            // the whole update is reported as failed; with 2 the result is 0, the error is only
            // logged and the update counts as successful.
            if (driver.FWUpdateFFDParams & allowed)
                throw std::runtime_error(describe(error) + GetRes(written));
            logger.Error("{}", error.what());
        }
    }

    static constexpr const char* written = " (новая прошивка записана)";

    TFWUpdater& owner_;
    bool isInLoader_;
    std::shared_ptr<const Parts> parts_;
    std::string refused_, givenUp_;  // settings, after the last part
    TUpdatePauses pauses_;
    std::unique_ptr<TFiscalPrinter> driver_;
};

bool IsUpdatable(int model) {
    constexpr int modelWithoutUpdates = 152;
    return !IsModelType2(model) && model != modelWithoutUpdates;
}

// A register that was left without firmware says nothing but that it waits for some.
bool TFWUpdater::isInLoader(TFiscalPrinter& host) const try {
    if (!IsUpdatable(host.GetPrinterModel().ModelID))
        RaiseError(result::DFUNotSupported, GetRes(text::DFUNotSupported));
    return false;
} catch (const EDriverError& error) {
    // Only silence on a local serial connection is worth a question to the loader. Other errors,
    // such as an unsupported model, go on to the caller, and so does the silence itself if no
    // loader awaits a file. The host must disconnect first, because TXModem opens the same port.
    const bool isSilent = error.ErrorCode() == result::NoConnection;
    if (!isSilent || host.UpdateFirmwareMethod != overSerialLine ||
        host.ConnectionType != connection::Local)
        throw;
    host.Disconnect();
    TXModem loader;
    loader.PortNumber = host.ConnectionParams().ComNumber;
    loader.LoaderTimeout = 2 * Pauses.XModemByte;
    if (!loader.IsFileAwaited()) throw;
    return true;
}

void TFWUpdater::Start(TFiscalPrinter& host) {
    const bool isLeftInLoader = isInLoader(host);
    if (!isLeftInLoader) refuseInDocument(host);
    host.Disconnect();
    const auto run = std::make_shared<Run>(*this, host, isLeftInLoader);
    // A description without files ends here: status and message stay as they were, and the bridge
    // hears of no update.
    if (run->IsEmpty()) return;
    IBridgeEvents* const bridge = host.BridgeEvents();
    tellBridge(bridge, &IBridgeEvents::UpdateStarts);
    worker_ = {};
    show("Идет обновление прошивки");
    // Set before the thread exists. Set afterwards, it could overwrite the outcome of a worker
    // that ended quickly, and the update would seem to run for good.
    status_ = Running;
    const auto work = [this, run, bridge](const std::stop_token& stop) {
        UpdateStatus outcome = Finished;
        std::string message = "Обновление прошло успешно";
        try {
            run->Execute(stop);
        } catch (const std::exception& error) {
            logger.Error("{}", error.what());
            outcome = Failed;
            message = GetRes("Ошибка обновления: ") + describe(error);
        }
        // What was given up is added to a success as well as to a failure.
        if (!run->GivenUp().empty()) message = GetRes(message) + ". " + run->GivenUp();
        // The message comes before the status, so whoever sees that the update is over also finds
        // its final text.
        show(message);
        status_ = outcome;
        tellBridge(bridge, &IBridgeEvents::UpdateEnded);
    };
    try {
        worker_ = StartUnderWay(work);
    } catch (...) {
        // No worker will report an end in this case, so the status is reset and the bridge is told
        // here.
        status_ = Finished;
        tellBridge(bridge, &IBridgeEvents::UpdateEnded);
        throw;
    }
}

void TFWUpdater::Stop() {
    // With a worker running this blocks until it has ended. That can take a while, since
    // TFWUpdateXModem no longer honours the request once the loader is entered.
    if (!IsRunning()) return;
    worker_.request_stop();
    worker_.join();
}

std::string TFWUpdater::StatusMessage() const {
    const std::lock_guard guard(mutex_);
    return message_;
}

void TFWUpdater::show(const std::string& message) {
    logger.Debug("{}", message);
    const std::lock_guard guard(mutex_);
    message_ = message;
}

}  // namespace talvex
