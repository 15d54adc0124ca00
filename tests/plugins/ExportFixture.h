// A till whose driver reports to a video system. Both clocks stand at the same moment.
#pragma once

#include "commands/PrinterFixture.h"
#include "commands/sales/Sales.h"
#include "commands/shifts/Shifts.h"
#include "emulator/Receiver.h"
#include "emulator/till/Till.h"
#include "plugins/receipt_export/CashControl.h"

// Connects the till emulator, the printer and a TCashControl that reports to a local receiver. The
// shift is opened before the plugin is added, so tests begin with no frames from it. The printer
// owns the plugin, and exporter only points to it. The plugin reads now through a lambda, so a
// test can move the time, but must then move the till's clock as well. prepareItem only sets
// properties; the caller chooses the command.
class ExportFixture : public PrinterFixture {
  protected:
    ExportFixture() {
        using namespace std::chrono;
        till.setClock(sys_days(2024y / March / 31) + 9h + 5min + 7s);
        till.set(18, 1, 1, "1234");
        till.set(2, 1, 2, "Иванова");
        // Model 4, too old to tell of fiscal storage.
        device.answer("FC", "FC 00 00 00 01 04 04 00 41");
        printer.Set_Password(1);
        printer.RequestErrorDescription = false;
        talvex::shifts::OpenSession(printer);
        till.setOperations(152, 41);  // documents
        // Takes away the commands of the setup, so that a test sees just its own.
        sent();

        auto plugin = std::make_unique<talvex::TCashControl>(printer, [this] { return now; });
        exporter = plugin.get();
        printer.Plugins().Add(std::move(plugin));
        param().Port = receiver.port();
        exporter->SetEnabled(true);
        receiver.open();
    }

    talvex::TCashParam& param() { return exporter->Params.Items[0]; }

    void prepareItem(const std::string& name = "Шоколад") {
        printer.StringForPrinting = name;
        printer.Quantity = 2;
        printer.Price = {502'500};
        printer.Department = printer.Tax1 = 1;
    }
    int pay(std::int64_t roubles) {
        printer.StringForPrinting.clear();
        printer.Summ1 = {roubles * 10'000};
        return talvex::sales::CloseCheck(printer);
    }

    emulator::Till till{device};
    emulator::Receiver receiver;
    talvex::TCashControl* exporter = nullptr;
    // 09:05:07 as a part of the day; 86'400.0 keeps the division from being one of integers.
    talvex::DATE now = 45'382 + (9 * 3600 + 5 * 60 + 7) / 86'400.0;
};
