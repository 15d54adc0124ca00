#include "commands/tables/PutBackFields.h"

#include <mutex>

#include "commands/FiscalPrinter.h"
#include "commands/documents/RegisterMemory.h"
#include "foundation/DeviceValues.h"

namespace talvex::tables {

namespace {

void write(TFiscalPrinter& p, const TableField& to) {
    if (const auto* number = std::get_if<int>(&to.value)) {
        p.WriteTableInt(to.table, to.row, to.field, *number);
    } else {
        p.WriteTableStr(to.table, to.row, to.field, std::get<std::string>(to.value));
    }
}

}  // namespace

void PutBackFields(TFiscalPrinter& p) try {
    const std::string serialNumber = p.KnownSerialNumber();
    if (recall(serialNumber).fields.empty()) return;
    NamedLock lock = lockOfFields(serialNumber);
    if (!lock.lockFor(std::chrono::milliseconds(0))) return;
    const std::unique_lock held(lock, std::adopt_lock);
    if (lock.isNested()) return;  // the document is made on this thread
    p.keepHostValues([&] {
        // The last change first.
        for (auto fields = recall(serialNumber).fields; !fields.empty();) {
            try {
                write(p, fields.back());
            } catch (const std::exception&) {
                p.Set_Password(p.SysAdminPassword);  // a cashier may not write there
                write(p, fields.back());
            }
            fields.pop_back();
            remember(serialNumber, [&](RegisterMemory& memory) { memory.fields = fields; });
        }
    });
} catch (const std::exception& error) {
    p.Log().Error("A field keeps a value that was meant for one document: {}", error.what());
}

}  // namespace talvex::tables
