/*
 * Sends the commands of online payment, built from the OP properties and Summ1 and without a
 * password. The answer to GetLastStatus writes into the same properties that Pay sends, so they
 * must be set anew before another payment.
 */
#include "commands/payments/Payments.h"

#include "commands/FiscalPrinter.h"
#include "foundation/CodePage.h"
#include "foundation/Text.h"

namespace talvex::payments {

int Pay(TFiscalPrinter& p) {
    // The identifier is cut to this length before it is encoded.
    constexpr std::size_t longestId = 255;
    return p.Send(p.Cmd(0xFF50)
                      .Byte(p.OPSystem)
                      .Byte(p.OPTransactionType)
                      .Byte(p.OPBarcodeInputType)
                      .Money(p.Summ1)
                      .Data(encode(left(p.OPIdPayment, longestId), AnsiPage))
                      .Number(0, 1));
}

int GetLastStatus(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFF51)); }
int GetLastRequisite(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFF52).Byte(p.OPRequisiteNumber)); }

int GenerateMonoToken(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFF53)); }

}  // namespace talvex::payments
