// Whether the next document comes out on paper. The register's own setting is put back afterwards;
// see FieldChanges.
//
//     const PrintGuard guard(device, Paper::Spared);
//     report.Make(&ITalvex49::OpenSession);
#pragma once

#include "onec/device/FieldChanges.h"

namespace talvex {

enum class Paper { AsSet, Wanted, Spared };

class PrintGuard {
  public:
    PrintGuard(TDevice1C& device, Paper paper);

  private:
    FieldChanges changes_;
};

}  // namespace talvex
