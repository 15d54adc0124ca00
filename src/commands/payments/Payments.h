// Payments that the register itself takes online, by the code on the customer's telephone, and the
// token by which such a service knows the register.
#pragma once

namespace talvex {

class TFiscalPrinter;

namespace payments {

int Pay(TFiscalPrinter& p);
int GetLastStatus(TFiscalPrinter& p);
int GetLastRequisite(TFiscalPrinter& p);

int GenerateMonoToken(TFiscalPrinter& p);

}  // namespace payments
}  // namespace talvex
