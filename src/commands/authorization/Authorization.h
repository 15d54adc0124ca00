// The key that newer registers want before they make fiscal documents: writing it into the register
// and keeping it for the driver. Without the key nobody can sell with the register any more.
#pragma once

namespace talvex {

class TFiscalPrinter;

namespace authorization {

int WriteAuthKey(TFiscalPrinter& p);    // AuthKey, as a register's first
int RewriteAuthKey(TFiscalPrinter& p);  // NewAuthKey in place of AuthKey, or AuthKey in place of
                                        // the one in the key file
int ResetAuthKey(TFiscalPrinter& p);
int SaveAuthKey(TFiscalPrinter& p);    // AuthKey into the key file; the register isn't asked
int DeleteAuthKey(TFiscalPrinter& p);  // deletes nothing: the register may still want the key

}  // namespace authorization
}  // namespace talvex
