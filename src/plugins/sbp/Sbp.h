// SBP payments as the host makes them: its properties go to the service, and the answers come back
// as properties. One belongs to each automation object and lives as long as its driver.
#pragma once

#include <set>
#include <string>

#include "plugins/sbp/BrisvanClient.h"

namespace talvex {

class TFiscalPrinter;

class TSbp {
  public:
    explicit TSbp(TFiscalPrinter& driver, HttpsClient http = {})
        : driver_(driver), client_(std::move(http)) {}

    int SetParam();
    int ReadParam();

    int CreatePayData();        // shows the customer a code of its own
    int CreatePayDataByCode();  // for the code that the till always has
    int GetPayStatus();
    int Cancel();
    int Refund();
    int CreateCashRegisterCode();

  private:
    template <class Work>
    int run(const char* name, Work work);
    std::string& param();
    void authorize();
    std::int64_t kopecks() const;
    void forgetPayment();
    void takeIds(const TBrisvanClient::Answer& answer);
    void takeOutcome(const TBrisvanClient::Answer& answer);
    void showCustomer(const std::string& link);
    template <class Send>
    void once(const std::string& act, Send send);

    TFiscalPrinter& driver_;
    TBrisvanClient client_;
    std::set<std::string> told_;  // identifiers of acts that the host knows the outcome of
};

}  // namespace talvex
