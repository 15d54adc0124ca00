// Reads what the cloud fiscal service answers; other services' answers are read in the same way.
// Failures are EDriverError.
#pragma once

#include <cstdint>
#include <nlohmann/json_fwd.hpp>
#include <string>

namespace talvex {

// A document that was fiscalised. Numbers are kept as their digits; what only the second client
// reads is empty for the first, and some members nobody reads.
struct TODDocStatus {
    std::string id;
    std::string deviceSN;
    std::string deviceRN;
    std::string fsNumber;
    std::string ofdName;
    std::string ofdWebsite;
    std::string ofdINN;
    std::string fnsWebsite;
    std::string companyINN;
    std::string companyName;
    std::string documentNumber;
    std::string shiftNumber;
    std::string documentIndex;
    std::string processedAt;
    std::string content;
    double change = 0;
    std::string fp;
};

nlohmann::json ParseAnswer(const std::string& body);  // an object, not deeply nested

// The members that the first client needs, or the second, which needs more.
enum class TODGeneration { First, Second };
TODDocStatus ParseDocStatus(const std::string& body, TODGeneration generation);

// A member that must be there: std::string (also of a number), std::int32_t, bool or an object.
template <class Value>
Value GetValue(const nlohmann::json& object, const char* name);
template <>
std::string GetValue(const nlohmann::json& object, const char* name);
template <>
std::int32_t GetValue(const nlohmann::json& object, const char* name);
template <>
bool GetValue(const nlohmann::json& object, const char* name);
template <>
nlohmann::json GetValue(const nlohmann::json& object, const char* name);

}  // namespace talvex
