#include <utility>

#include <talvex/client.h>

namespace talvex {

namespace {

struct ErrorInfo {
    String source;
    String description;
    bool present = false;
};

thread_local ErrorInfo lastError;

}  // namespace

HRESULT SetErrorInfo(const char16_t* source, const char16_t* description) {
    lastError = {String(std::u16string_view(source ? source : u"")),
                 String(std::u16string_view(description ? description : u"")), true};
    return S_OK;
}

HRESULT GetErrorInfo(BSTR* source, BSTR* description) {
    ErrorInfo taken = std::exchange(lastError, {});
    if (source) *source = taken.source.release();
    if (description) *description = taken.description.release();
    return taken.present ? S_OK : S_FALSE;
}

}  // namespace talvex
