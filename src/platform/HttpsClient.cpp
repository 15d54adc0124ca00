#include "platform/HttpsClient.h"

#include <curl/curl.h>
#include <dlfcn.h>
#include <fmt/format.h>
#include <netinet/in.h>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <sys/socket.h>

#include <algorithm>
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
    TALVEX_CURL(easy_strerror);
    TALVEX_CURL(multi_init);
    TALVEX_CURL(multi_cleanup);
    TALVEX_CURL(multi_add_handle);
    TALVEX_CURL(multi_remove_handle);
    TALVEX_CURL(multi_perform);
    TALVEX_CURL(multi_poll);
    TALVEX_CURL(multi_wakeup);
    TALVEX_CURL(multi_info_read);
    TALVEX_CURL(strnequal);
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

struct FreeMulti {
    void operator()(CURLM* transfers) const { curl().multi_cleanup(transfers); }
};

struct Incoming {
    HttpAnswer answer;
    std::size_t longest;
    bool tooLong = false;
};

// Whatever the letter case.
bool beginsWith(std::string_view text, std::string_view start) {
    return text.size() >= start.size() && curl().strnequal(text.data(), start.data(), start.size());
}

std::size_t takeHeader(const char* data, std::size_t, std::size_t size, void* incoming) {
    std::string_view line(data, size);
    HttpAnswer& answer = static_cast<Incoming*>(incoming)->answer;
    // The last one counts: provisional answers come before it.
    if (line.starts_with("HTTP/")) {
        answer.statusLine = line.substr(0, line.find_last_not_of("\r\n ") + 1);
        answer.announcesEnd = false;
    }
    if (beginsWith(line, "content-length:") || beginsWith(line, "transfer-encoding:"))
        answer.announcesEnd = true;
    return size;
}

std::size_t takeBody(const char* data, std::size_t, std::size_t size, void* incoming) {
    auto& [answer, longest, tooLong] = *static_cast<Incoming*>(incoming);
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

// Of this computer, or of a network that no stranger is in.
bool isPrivate(const sockaddr& address) {
    const auto isPrivate4 = [](const std::uint8_t* ip) {
        return ip[0] == 127 || ip[0] == 10 || (ip[0] == 172 && ip[1] >> 4 == 1) ||
               (ip[0] == 192 && ip[1] == 168) || (ip[0] == 169 && ip[1] == 254);
    };
    if (address.sa_family == AF_INET)
        return isPrivate4(reinterpret_cast<const std::uint8_t*>(
            &reinterpret_cast<const sockaddr_in&>(address).sin_addr));
    if (address.sa_family != AF_INET6) return false;
    const in6_addr& ip = reinterpret_cast<const sockaddr_in6&>(address).sin6_addr;
    if (IN6_IS_ADDR_V4MAPPED(&ip)) return isPrivate4(ip.s6_addr + 12);
    return IN6_IS_ADDR_LOOPBACK(&ip) || IN6_IS_ADDR_LINKLOCAL(&ip) ||
           (ip.s6_addr[0] & 0xFE) == 0xFC;
}

// Asked with the address that the connection will have, which no name can pretend.
curl_socket_t openPrivately(void* refused, curlsocktype, curl_sockaddr* address) {
    if (isPrivate(address->addr))
        return socket(address->family, address->socktype | SOCK_CLOEXEC, address->protocol);
    *static_cast<bool*>(refused) = true;
    return CURL_SOCKET_BAD;
}

CURLcode perform(CURL* request, const std::stop_token& stop) {
    const std::unique_ptr<CURLM, FreeMulti> transfers(curl().multi_init());
    if (!transfers || curl().multi_add_handle(transfers.get(), request) != CURLM_OK)
        throw std::bad_alloc();
    CURLcode result = CURLE_ABORTED_BY_CALLBACK;
    {
        const std::stop_callback wake(stop, [&] { curl().multi_wakeup(transfers.get()); });
        for (int running = 1; running && !stop.stop_requested();) {
            constexpr int longestPoll = 1000;  // ms; libcurl knows when it has to be sooner
            if (curl().multi_perform(transfers.get(), &running) != CURLM_OK) break;
            if (running) curl().multi_poll(transfers.get(), nullptr, 0, longestPoll, nullptr);
        }
    }
    int left;
    if (const CURLMsg* end = curl().multi_info_read(transfers.get(), &left))
        result = end->data.result;
    curl().multi_remove_handle(transfers.get(), request);
    return result;
}

}  // namespace

std::string_view HttpAnswer::statusText() const {
    std::string_view text = statusLine;
    for (int word = 0; word < 2; ++word)
        text.remove_prefix(std::min(text.find(' '), text.size() - 1) + 1);
    return text;
}

HttpAnswer HttpsClient::get(const std::string& url, const Headers& headers,
                            std::stop_token stop) const {
    return exchange(url, headers, std::nullopt, stop);
}

HttpAnswer HttpsClient::post(const std::string& url, const Headers& headers, std::string_view body,
                             std::stop_token stop) const {
    return exchange(url, headers, body, stop);
}

HttpAnswer HttpsClient::exchange(std::string url, const Headers& headers,
                                 std::optional<std::string_view> body,
                                 const std::stop_token& stop) const {
    bool mayBePlain = true;
    for (int redirects = 0;; ++redirects) {
        HttpAnswer answer = exchangeOnce(url, headers, body, mayBePlain, stop);
        if (answer.redirect.empty() || redirects == mostRedirects) return answer;
        mayBePlain = !answer.isSecure;
        url = std::move(answer.redirect);
    }
}

HttpAnswer HttpsClient::exchangeOnce(const std::string& url, const Headers& headers,
                                     std::optional<std::string_view> body, bool mayBePlain,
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
    const bool isPlainToNetwork = allowsPlainToPrivateNetwork && beginsWith(url, "http:");
    const bool isPlain = mayBePlain && (isPlainToNetwork ||
                                        (allowsPlainToThisComputer && isPlainToThisComputer(url)));
    bool isRefused = false;
    if (isPlainToNetwork) {
        set(CURLOPT_OPENSOCKETFUNCTION, openPrivately);
        set(CURLOPT_OPENSOCKETDATA, &isRefused);
    }
    set(CURLOPT_PROTOCOLS_STR, isPlain ? "http" : "https");
    set(CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));
    set(CURLOPT_PROXY, "");
    set(CURLOPT_ACCEPT_ENCODING, "identity");  // what comes compressed all the same is decoded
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
    if (silenceLimit.count() > 0) {
        set(CURLOPT_LOW_SPEED_LIMIT, 1L);
        set(CURLOPT_LOW_SPEED_TIME, static_cast<long>(silenceLimit.count()));
    }

    Incoming incoming{.longest = longestAnswer};
    set(CURLOPT_HEADERFUNCTION, takeHeader);
    set(CURLOPT_HEADERDATA, &incoming);
    set(CURLOPT_WRITEFUNCTION, takeBody);
    set(CURLOPT_WRITEDATA, &incoming);
    char reason[CURL_ERROR_SIZE] = "";
    set(CURLOPT_ERRORBUFFER, reason);

    const CURLcode result = perform(request.get(), stop);
    ERR_clear_error();  // what is left would confuse the host's own connections
    if (result != CURLE_OK) {
        curl_off_t readyAfter = 0;  // microseconds; 0 when it never was
        curl().easy_getinfo(request.get(),
                            isPlain ? CURLINFO_CONNECT_TIME_T : CURLINFO_APPCONNECT_TIME_T,
                            &readyAfter);
        if (isRefused)
            throw HttpError("http: leads out of the private network, where only https: is safe",
                            false);
        if (incoming.tooLong)
            throw HttpError(fmt::format("The answer is longer than {} bytes", longestAnswer), true);
        throw HttpError(*reason ? reason : curl().easy_strerror(result), readyAfter > 0);
    }
    long status = 0;
    curl().easy_getinfo(request.get(), CURLINFO_RESPONSE_CODE, &status);
    incoming.answer.status = static_cast<int>(status);
    incoming.answer.isSecure = !isPlain;
    const char* redirect = nullptr;
    curl().easy_getinfo(request.get(), CURLINFO_REDIRECT_URL, &redirect);
    if (redirect) incoming.answer.redirect = redirect;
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
