// The firmware updates of one driver object, one at a time, each on a thread of its own. Whoever
// starts or stops one holds the object's call lock; the other functions may be called at any time.
#pragma once

#include <atomic>
#include <mutex>
#include <string>

#include "commands/firmware/IFirmwareUpdate.h"
#include "foundation/NotifyThread.h"
#include "maintenance/firmware/FWUpdate.h"

namespace talvex {

bool IsUpdatable(int model);

class TFWUpdater final : public IFirmwareUpdate {
  public:
    ~TFWUpdater() override { Stop(); }

    TUpdatePauses Pauses;  // for the updates that start from now on

    bool IsRunning() const override { return status_ == Running; }
    void Start(TFiscalPrinter& host) override;
    void Stop() override;
    int Status() const override { return status_; }
    std::string StatusMessage() const override;

  private:
    enum UpdateStatus { Finished, Running, Failed };
    class Run;

    bool isInLoader(TFiscalPrinter& host) const;
    void show(const std::string& message);

    std::atomic<int> status_ = Finished;
    mutable std::mutex mutex_;
    std::string message_;
    TNotifyThread worker_;
};

}  // namespace talvex
