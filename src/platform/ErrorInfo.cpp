/*
 * Keeps one error text and its source per thread. SetErrorInfo replaces them and GetErrorInfo
 * takes them away, so a second call without a new error returns S_FALSE.
 */
#include <utility>

#include <talvex/client.h>

namespace talvex {

namespace {

struct ErrorInfo {
    String source;
    String description;
    bool present = false;
};

// A program's global objects are destroyed after this, and may still call.
thread_local bool isGone = false;
thread_local struct {
    ErrorInfo error;
    struct End {
        // Declared after the error and so destroyed before it: the flag is up by the time the
        // strings go.
        ~End() { isGone = true; }
    } end;
} last;

}  // namespace

HRESULT SetErrorInfo(const char16_t* source, const char16_t* description) {
    if (isGone) return S_OK;
    last.error = {String(std::u16string_view(source ? source : u"")),
                  String(std::u16string_view(description ? description : u"")), true};
    return S_OK;
}

HRESULT GetErrorInfo(BSTR* source, BSTR* description) {
    ErrorInfo taken;
    if (!isGone) std::swap(taken, last.error);
    if (source) *source = taken.source.release();
    if (description) *description = taken.description.release();
    return taken.present ? S_OK : S_FALSE;
}

}  // namespace talvex
