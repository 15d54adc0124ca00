// Sells a whole receipt that the host describes as one JSON text in DeclarativeInput, and tells in
// DeclarativeOutput what became of it. Until the receipt is closed, any failure cancels it; once it
// is closed, nothing makes it a failure, for the host would sell it again.
#pragma once

namespace talvex {

class TFiscalPrinter;

namespace declarative {

int Render(TFiscalPrinter& p);

}  // namespace declarative
}  // namespace talvex
