// A companion service as its settings page sees it: what state it is in, and buttons to start and
// stop it.
#pragma once

#include "dialogs/frame/Page.h"

namespace talvex {

struct CompanionService {
    std::string name;
    bool isInstalled = false, isRunning = false;

    // After its settings have changed. One that was stopped stays so.
    void restart() const;
};

// `show` is told of every look at the service.
void addServiceControls(
    Page& page, CompanionService& service, std::function<void()> show = [] {});

}  // namespace talvex
