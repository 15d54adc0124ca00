// A whole receipt that a point-of-sale program describes as one JSON text, and the answer that it
// gets. The text is read and checked as a whole, so that nothing of a wrong one reaches the
// register.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include <talvex/automation.h>

#include "fiscaldata/TLVTag.h"
#include "foundation/Currency.h"

namespace talvex {

struct TCheckItemRec {
    std::string name;
    Currency price;
    double quantity = 0;
    int Tax = 0;  // as the driver numbers them
    int payment_method_type = 4;
    int payment_attribute_type = 1;
    std::optional<Currency> total, vat_total;  // the register computes the others
    TTLVTags Tags;                             // in the order in which they go out
    std::vector<Bytes> MarkingCodes;
};

struct TCheckParamsRec {
    int OpenCheckType = 0;  // and what its items are
    int OperationType = 0;
    int tax_system_type = 0;
    int rounding = 0;
    Currency total_cash, total_cashless, total_prepay, total_postpay, total_counter_grant;
    std::array<Currency, 6> vat_sums;
    TTLVTags Tags;
    std::vector<TCheckItemRec> items;
    std::optional<bool> print_document;
};

// What cannot be read raises, with a text that names the member.
TCheckParamsRec LoadCheckParams(const std::string& json);

struct TDeclarativeAnswer {
    int error_code = 0;
    std::string error_description;
    std::uint32_t document_number = 0;
    std::string fp;
    DATE document_datetime = 0;
    Currency change;
    int session_number = 0;
    int check_number_in_session = 0;
    std::string serial_number, inn, rnm, fs_serial_number, ofd_inn, tax_office_url;

    std::string ToJSON() const;
};

}  // namespace talvex
