// The electronic journal of older registers, which keeps their documents under control codes, and
// the device that stands in its place on some models, with its activation.
#pragma once

#include <string>

#include <talvex/automation.h>

namespace talvex {

class TFiscalPrinter;

namespace journal {

// The command of this code, with the fields that belong to it.
int Send(TFiscalPrinter& p, int code);
template <int code>
int Send(TFiscalPrinter& p) {
    return Send(p, code);
}

// When the last control code was made; 0 for an impossible date or time. The texts show the
// numbers as the journal tells them.
DATE LastCodeDate(TFiscalPrinter& p);
DATE LastCodeTime(TFiscalPrinter& p);
std::string LastCodeDateText(TFiscalPrinter& p);
std::string LastCodeTimeText(TFiscalPrinter& p);

}  // namespace journal
}  // namespace talvex
