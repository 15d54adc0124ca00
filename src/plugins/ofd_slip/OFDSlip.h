// A text that was printed behind a fiscal document, such as the slip of a card payment, and how the
// operator OFD-Ya gets it.
#pragma once

#include <cstdint>
#include <string>

#include <talvex/automation.h>

#include "platform/Bytes.h"

namespace talvex {

struct TFiscalDocument {
    std::int32_t Number = 0;
    DATE Date = 0;
    std::int32_t SessionNumber = 0;
    std::string FNNumber;  // of the fiscal storage
    std::string RNM;       // under which the register is registered
    std::string INN;
    std::int32_t FFD = 0;  // version of its format
};

struct TOFDSlipItem {
    TFiscalDocument Document;
    std::string Text;  // lines that each end with CR LF
};

// The whole message. A text that is too long for it is cut.
Bytes EncodeSlip(const TOFDSlipItem& item);

}  // namespace talvex
