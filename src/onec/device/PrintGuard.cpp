/*
 * Sets the register's table field for printing through changes_, so that FieldChanges can put the
 * former value back later.
 */
#include "onec/device/PrintGuard.h"

#include "foundation/DeviceValues.h"
#include "foundation/PrinterModel.h"

namespace talvex {

// Some registers have no such setting.
PrintGuard::PrintGuard(TDevice1C& device, Paper paper) : changes_(device) {
    constexpr int field = 7, printed = 0, notPrinted = 1, neverPrinted = 2;
    if (paper == Paper::AsSet || IsModelType2(device.GetModelID())) return;
    device.SetAdminPassword();
    if (paper == Paper::Wanted) {
        changes_.Write(table::Regional, 1, field, printed);
    } else if (device.ReadTableInt(table::Regional, 1, field) != neverPrinted) {
        // Reached only when the field is not 2: that value spares the paper already and stays
        // untouched.
        changes_.Write(table::Regional, 1, field, notPrinted);
    }
}

}  // namespace talvex
