// The check of marking codes that 1C:Enterprise asks for: its list of codes, and the results that
// it gets back, both as XML documents. Failures are std::runtime_error.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace talvex {

struct TControlMark {
    std::int32_t State = 0;
    std::string GUID;
    std::string MarkingCode;  // as a scanner reads it, with group separators
};

struct TCheckResult {
    std::string Guid;
    bool SaleEnable = false;
    std::int32_t State = 0;
    bool Error = false;
    std::string TextError;
};

std::vector<TControlMark> LoadControlMarks(const std::string& xml);
std::string GetCheckResultsXML(const std::vector<TCheckResult>& results);

}  // namespace talvex
