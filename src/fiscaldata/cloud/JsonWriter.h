// Writes JSON in the two forms that the cloud service has always received. A document is a text
// that is signed, so every character of it counts.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/Currency.h"
#include "platform/Bytes.h"

namespace talvex {

class JsonWriter {
  public:
    enum class Form {
        Spaced,  // a blank behind the colon, sums with two decimals
        Ascii,   // no blanks, only ASCII, the shortest numbers
    };
    explicit JsonWriter(Form form) : form_(form) {}

    // Elements of an array and the document itself have no name.
    void BeginObject(std::string_view name = {}) { begin(name, '{', '}'); }
    void BeginArray(std::string_view name) { begin(name, '[', ']'); }
    void End();

    void Add(std::string_view name, std::string_view value);
    void Add(std::string_view name, std::int32_t value);
    void Add(std::string_view name, double sum);
    void Add(std::string_view name, Currency sum);
    void AddNumber(std::string_view name, std::string_view digits);

    // Nothing for an empty value.
    void AddStr(std::string_view name, std::string_view value);
    void AddStr(std::string_view name, const Bytes& code);  // a character for each byte
    void AddStrAsList(std::string_view name, std::string_view value);

    std::string Finish();  // ends what is still open

  private:
    void begin(std::string_view name, char open, char close);
    void startMember(std::string_view name);
    void quote(std::string_view value);

    Form form_;
    std::string text_;
    std::string open_;  // the brackets that will close what is open
};

}  // namespace talvex
