// Collects documents of the fiscal storage, one for each call of the host, and saves them as a
// file. One belongs to each driver object.
#pragma once

#include "fiscaldata/FNReport.h"

namespace talvex {

class TFiscalPrinter;

namespace documents {

class Archive {
  public:
    explicit Archive(TFiscalPrinter& printer) : printer_(printer) {}

    int Begin();  // with the last registration
    // A number without a document is passed over: 0, and ResultCode says so.
    int ReadItem();
    int Save();

  private:
    bool readTicket();

    TFiscalPrinter& printer_;
    TFNDocuments documents_;
    bool readsTickets_ = true;
};

}  // namespace documents
}  // namespace talvex
