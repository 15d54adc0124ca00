#include "platform/HttpsClient.h"

#include <curl/curl.h>
#include <dlfcn.h>
#include <fmt/format.h>
#include <openssl/err.h>
#include <openssl/ssl.h>

#include <memory>

namespace talvex {

namespace {

// libcurl, loaded with the first request: it needs so many other libraries that a till without
// services outside would wait longer for them than for its register.
struct Curl {
    void* library = dlopen("libcurl.so.4", RTLD_NOW | RTLD_LOCAL);

#define TALVEX_CURL(name) decltype(&curl_##name) name = find<decltype(&curl_##name)>("curl_" #name)
    TALVEX_CURL(global_init);
    TALVEX_CURL(easy_init);
    TALVEX_CURL(easy_cleanup);
    TALVEX_CURL(easy_setopt);
    TALVEX_CURL(easy_getinfo);
    TALVEX_CURL(easy_perform);
    TALVEX_CURL(easy_strerror);
    TALVEX_CURL(slist_append);
    TALVEX_CURL(slist_free_all);
#undef TALVEX_CURL

    Curl() {
        // A host that exits must not pull TLS from under a thread that still uses it.
        OPENSSL_init_ssl(OPENSSL_INIT_NO_ATEXIT, nullptr);
        if (global_init(CURL_GLOBAL_DEFAULT) != CURLE_OK) throw HttpError("libcurl fails", false);
    }

  private:
    template <class Function>
    Function find(const char* name) const {
        void* const found = library ? dlsym(library, name) : nullptr;
        if (!found) throw HttpError(dlerror(), false);
        return reinterpret_cast<Function>(found);
    }
};

const Curl& curl() {
    static const Curl* const loaded = new Curl;  // never destroyed: threads may outlive the host
    return *loaded;
}

struct Free {
    void operator()(CURL* request) const { curl().easy_cleanup(request); }
    void operator()(curl_slist* list) const { curl().slist_free_all(list); }
};

struct Incoming {
    HttpAnswer answer;
    std::size_t longest;
    bool tooLong = false;
    std::stop_token stop;
};

std::size_t takeHeader(const char* data, std::size_t, std::size_t size, void* incoming) {
    std::string_view line(data, size);
    // The last one counts: provisional answers come before it.
    if (line.starts_with("HTTP/"))
        static_cast<Incoming*>(incoming)->answer.statusLine =
            line.substr(0, line.find_last_not_of("\r\n ") + 1);
    return size;
}

std::size_t takeBody(const char* data, std::size_t, std::size_t size, void* incoming) {
    auto& [answer, longest, tooLong, stop] = *static_cast<Incoming*>(incoming);
    tooLong = size > longest - answer.body.size();
    if (tooLong) return 0;
    answer.body.append(data, size);
    return size;
}

// Nothing may follow that would make these the beginning of another host's name.
bool isPlainToThisComputer(std::string_view url) {
    for (const std::string_view start : {"http://localhost", "http://127.0.0.1", "http://[::1]"}) {
        if (!url.starts_with(start)) continue;
        std::string_view port = url.substr(start.size());
        port = port.substr(0, port.find('/'));
        return port.empty() ||
               (port[0] == ':' && port.find_first_not_of("0123456789", 1) == port.npos);
    }
    return false;
}

int isStopped(void* incoming, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
    return static_cast<Incoming*>(incoming)->stop.stop_requested();
}

}  // namespace

HttpAnswer HttpsClient::get(const std::string& url, const Headers& headers,
                            std::stop_token stop) const {
    return exchange(url, headers, std::nullopt, stop);
}

HttpAnswer HttpsClient::post(const std::string& url, const Headers& headers, std::string_view body,
                             std::stop_token stop) const {
    return exchange(url, headers, body, stop);
}

HttpAnswer HttpsClient::exchange(const std::string& url, const Headers& headers,
                                 std::optional<std::string_view> body,
                                 const std::stop_token& stop) const {
    const std::unique_ptr<CURL, Free> request(curl().easy_init());
    if (!request) throw std::bad_alloc();
    const auto set = [&](CURLoption option, auto value) {
        const CURLcode result = curl().easy_setopt(request.get(), option, value);
        if (result != CURLE_OK) throw HttpError(curl().easy_strerror(result), false);
    };
    const auto setFile = [&](CURLoption option, const Path& file) {
        if (!file.empty()) set(option, file.c_str());
    };

    // Without this libcurl would use signals and ask the server for leave to send a long body, and
    // might send it again.
    set(CURLOPT_NOSIGNAL, 1L);
    std::unique_ptr<curl_slist, Free> lines(curl().slist_append(nullptr, "Expect:"));
    for (const std::string& header : headers)
        if (!curl().slist_append(lines.get(), header.c_str())) throw std::bad_alloc();
    set(CURLOPT_HTTPHEADER, lines.get());

    set(CURLOPT_URL, url.c_str());
    const bool isPlain = allowsPlainToThisComputer && isPlainToThisComputer(url);
    set(CURLOPT_PROTOCOLS_STR, isPlain ? "http" : "https");
    set(CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));
    set(CURLOPT_PROXY, "");
    if (body) {
        set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body->size()));
        set(CURLOPT_POSTFIELDS, body->data());
    }

    setFile(CURLOPT_SSLCERT, certificate);
    setFile(CURLOPT_SSLKEY, key);
    set(CURLOPT_KEYPASSWD, "");  // or OpenSSL would ask for one on the terminal
    if (!authority.empty()) {
        setFile(CURLOPT_CAINFO, authority);
        set(CURLOPT_CAPATH, static_cast<const char*>(nullptr));
    }

    set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(connectLimit.count()));
    set(CURLOPT_TIMEOUT_MS, static_cast<long>((connectLimit + answerLimit).count()));
    set(CURLOPT_QUICK_EXIT, 1L);  // the limits hold while a name is looked up, too

    Incoming incoming{.longest = longestAnswer, .stop = stop};
    set(CURLOPT_HEADERFUNCTION, takeHeader);
    set(CURLOPT_HEADERDATA, &incoming);
    set(CURLOPT_WRITEFUNCTION, takeBody);
    set(CURLOPT_WRITEDATA, &incoming);
    set(CURLOPT_NOPROGRESS, 0L);
    set(CURLOPT_XFERINFOFUNCTION, isStopped);
    set(CURLOPT_XFERINFODATA, &incoming);
    char reason[CURL_ERROR_SIZE] = "";
    set(CURLOPT_ERRORBUFFER, reason);

    const CURLcode result = curl().easy_perform(request.get());
    ERR_clear_error();  // what is left would confuse the host's own connections
    if (result != CURLE_OK) {
        curl_off_t readyAfter = 0;  // microseconds; 0 when it never was
        curl().easy_getinfo(request.get(),
                            isPlain ? CURLINFO_CONNECT_TIME_T : CURLINFO_APPCONNECT_TIME_T,
                            &readyAfter);
        if (incoming.tooLong)
            throw HttpError(fmt::format("The answer is longer than {} bytes", longestAnswer), true);
        throw HttpError(*reason ? reason : curl().easy_strerror(result), readyAfter > 0);
    }
    long status = 0;
    curl().easy_getinfo(request.get(), CURLINFO_RESPONSE_CODE, &status);
    incoming.answer.status = static_cast<int>(status);
    return std::move(incoming.answer);
}

std::string percentEncode(std::string_view text) {
    constexpr std::string_view plain =
        "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~";
    std::string result;
    for (const char c : text)
        if (plain.find(c) != plain.npos)
            result += c;
        else
            result += fmt::format("%{:02X}", static_cast<unsigned char>(c));
    return result;
}

}  // namespace talvex
