#include "maintenance/firmware/FWUpdater.h"

#include <fmt/format.h>

#include "commands/BridgeEvents.h"
#include "commands/FiscalPrinter.h"
#include "commands/storage/FormatChange.h"
#include "foundation/DriverError.h"
#include "maintenance/firmware/FWUpdateDFU.h"
#include "maintenance/firmware/FWUpdateXModem.h"
#include "platform/Date.h"

namespace talvex {

namespace {

const TLogger logger("TFWUpdater");

// Beside the host's own, which answers nobody while an update runs, but with all its settings.
std::unique_ptr<TFiscalPrinter> driverLike(TFiscalPrinter& host) {
    auto driver = std::make_unique<TFiscalPrinter>();
    static_cast<TDriverState&>(*driver) = host;
    driver->ConnectionParams() = host.ConnectionParams();
    driver->SetTimeoutsUsing(host.GetTimeoutsUsing());
    driver->ModelIndex = host.ModelIndex;
    driver->PluginsEnabled = false;
    driver->OFDExchangeSuspended = true;
    driver->DisconnectOnIdle = false;
    driver->Set_Password(driver->SysAdminPassword);
    driver->Disconnect();  // and forget what the host's has learnt
    return driver;
}

std::string describe(const std::exception& error) {
    const auto* known = dynamic_cast<const EDriverError*>(&error);
    if (!known || known->ErrorCode() == result::OtherFailure) return error.what();
    return fmt::format("{}, {}", known->ErrorCode(), error.what());
}

void tellBridge(IBridgeEvents* bridge, void (IBridgeEvents::*event)()) try {
    if (bridge) (bridge->*event)();
} catch (const std::exception& error) {
    logger.Error("{}", error.what());
}

}  // namespace

// All parts of the firmware, one after another.
class TFWUpdater::Run {
  public:
    Run(TFWUpdater& owner, TFiscalPrinter& host)
        : owner_(owner),
          parts_(ReadFirmware(host.FileName, host.FWUpdateSaveTables)),
          pauses_(owner.Pauses) {
        if (!parts_.empty()) driver_ = driverLike(host);
    }

    bool IsEmpty() const { return parts_.empty(); }

    void Execute(std::stop_token stop) {
        const TFWUpdate::Order order = {
            .Driver = *driver_,
            .HostConnection = driver_->ConnectionType,
            .HostLink = driver_->ConnectionParams(),
            .Stop = stop,
            .ShowStatus = [this](const std::string& text) { owner_.show(text); },
            .Pauses = pauses_,
        };
        bool wantsFormat = true;
        {
            const std::lock_guard call(driver_->CallLock());
            for (const TFirmwarePart& part : parts_) wantsFormat = update(part, order);
            announce();
        }
        if (wantsFormat) changeFormat(stop);
    }

  private:
    // False when the register's fiscal part did not answer.
    bool update(const TFirmwarePart& part, const TFWUpdate::Order& order) {
        constexpr int overSerialLine = 1;
        std::unique_ptr<TFWUpdate> update;
        if (driver_->UpdateFirmwareMethod == overSerialLine) {
            update = std::make_unique<TFWUpdateXModem>(order);
        } else {
            update = std::make_unique<TFWUpdateDFU>(order);
        }
        try {
            update->Execute(part);
        } catch (const std::exception& error) {
            if (!update->IsWritten()) throw;
            throw std::runtime_error(describe(error) + written);
        }
        return !update->IsError123();
    }

    void announce() {
        const bool isAnswered = driver_->GetECRStatus() == result::Success;
        if (!driver_->FWUpdPrintStatus) return;
        driver_->PrintText("ОБНОВЛЕНИЕ ПРОШИВКИ ПРОШЛО УСПЕШНО", true);
        if (isAnswered)
            driver_->PrintText(
                fmt::format("ТЕКУЩАЯ ВЕРСИЯ: {} {}", dateToText(driver_->FECRSoftDate).value_or(""),
                            driver_->FECRSoftVersion),
                true);
        driver_->Feed(14);
    }

    // Nobody holds the driver object's call lock here: while this waits until the operator has all
    // documents, the object's own exchange has to send them.
    void changeFormat(std::stop_token stop) {
        driver_->OFDExchangeSuspended = false;
        owner_.show("Проверка версии ФФД");
        try {
            FormatChange change(*driver_);
            if (!change.NeedToChangeToFFD12()) return;
            owner_.show("Перерегистрация ККТ на ФФД 1.2");
            change.ChangeToFFD12(stop);
        } catch (const std::exception& error) {
            constexpr int allowed = 1;
            if (driver_->FWUpdateFFDParams & allowed)
                throw std::runtime_error(describe(error) + written);
            logger.Error("{}", error.what());
        }
    }

    static constexpr const char* written = " (новая прошивка записана)";

    TFWUpdater& owner_;
    std::vector<TFirmwarePart> parts_;
    TUpdatePauses pauses_;
    std::unique_ptr<TFiscalPrinter> driver_;
};

void TFWUpdater::Start(TFiscalPrinter& host) {
    auto run = std::make_shared<Run>(*this, host);
    if (run->IsEmpty()) return;
    IBridgeEvents* const bridge = host.BridgeEvents();
    tellBridge(bridge, &IBridgeEvents::UpdateStarts);
    worker_ = {};
    show("Идет обновление прошивки");
    status_ = Running;
    worker_ = AsyncAwait([this, run = std::move(run), bridge](std::stop_token stop) mutable {
        UpdateStatus outcome = Finished;
        std::string message = "Обновление прошло успешно";
        try {
            run->Execute(stop);
        } catch (const std::exception& error) {
            logger.Error("{}", error.what());
            outcome = Failed;
            message = "Ошибка обновления: " + describe(error);
        }
        run.reset();  // lets go of the port, which the host may want at once
        show(message);
        status_ = outcome;
        tellBridge(bridge, &IBridgeEvents::UpdateEnded);
    });
}

void TFWUpdater::Stop() {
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
