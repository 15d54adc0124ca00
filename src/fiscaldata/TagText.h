// Fiscal documents as text for people: a line for each tag, what a container holds indented under
// it.
#pragma once

#include <string>

#include "fiscaldata/TLVTag.h"

namespace talvex {

struct TTagTextOptions {
    bool ShowTagNumbers = false;
    int Indent = 1;               // blanks for each level
    std::string TaxValue = "20";  // the VAT rate in the names of the tags that hold its sums
};

// Lines end in CR LF. Fails with "Неверная длина FVLN" when a quantity is malformed.
std::string TagsToText(const TTLVTags& tags, const TTagTextOptions& options = {});

std::string GetText(const TTLVTag& tag);  // the value alone

// The full name, as the host asks for it.
std::string TagDescription(const TTagInfo& info, const std::string& taxValue);

}  // namespace talvex
