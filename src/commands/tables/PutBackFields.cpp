#include "commands/tables/PutBackFields.h"

#include <mutex>

#include "commands/FiscalPrinter.h"
#include "commands/documents/RegisterMemory.h"

namespace talvex::tables {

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
                fields.back().writeTo(p);
            } catch (const std::exception&) {
                p.Set_Password(p.SysAdminPassword);  // a cashier may not write there
                fields.back().writeTo(p);
            }
            fields.pop_back();
            remember(serialNumber, [&](RegisterMemory& memory) { memory.fields = fields; });
        }
    });
} catch (const std::exception& error) {
    p.Log().Error("A field keeps a value that was meant for one document: {}", error.what());
}

}  // namespace talvex::tables
