// Fields of a register's tables that a program has changed for one document, and could not put back
// because it was killed or the register went away. Whoever connects next to the register does it,
// or would sell without paper.
#pragma once

namespace talvex {

class TFiscalPrinter;

namespace tables {

// Leaves alone what a document that is being made still needs. Never raises.
void PutBackFields(TFiscalPrinter& p);

}  // namespace tables
}  // namespace talvex
