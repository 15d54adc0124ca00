/*
 * Answers one request per TCP connection, on a single thread that serves clients in turn. A
 * request is a head of 46 bytes and an enciphered body; the head names the register, whose own key
 * then opens the body and seals the answer. The answer is a set of tagged values that the habit
 * may alter or empty before it is packed. Only the list of requests is guarded by the mutex: the
 * parts, the key and the habit are read without it, so they should be set before a client
 * connects.
 */
#include "emulator/QuomService.h"

#include <openssl/evp.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <unistd.h>

namespace emulator {

namespace {

constexpr int noPadding = 0;

// AES-128 in CBC mode, with a key and a vector of 16 bytes each. The data must be whole blocks of
// 16 bytes; the result is as long, and without padding no final step is needed.
Bytes cipher(const Bytes& data, const Bytes& key, const Bytes& vector, bool encrypts) {
    EVP_CIPHER_CTX* context = EVP_CIPHER_CTX_new();
    EVP_CipherInit_ex(context, EVP_aes_128_cbc(), nullptr, key.data(), vector.data(), encrypts);
    EVP_CIPHER_CTX_set_padding(context, noPadding);
    Bytes result(data.size());
    int length = 0;
    EVP_CipherUpdate(context, result.data(), &length, data.data(), static_cast<int>(data.size()));
    EVP_CIPHER_CTX_free(context);
    return result;
}

// Lowest byte first: 8103 is 0x1FA7 and becomes A7 1F.
void add(Bytes& to, std::uint32_t number, int bytes) {
    for (int i = 0; i < bytes; ++i) to.push_back(number >> 8 * i & 0xFF);
}

Bytes number(std::uint32_t value) {
    Bytes bytes;
    add(bytes, value, 4);
    return bytes;
}

// Tag and length take two bytes each, then comes the value. The number 0 under tag 8213 becomes 15
// 20 04 00 00 00 00 00.
void add(Bytes& to, int tag, const Bytes& value) {
    add(to, tag, 2);
    add(to, value.size(), 2);
    to.insert(to.end(), value.begin(), value.end());
}

bool receive(int client, Bytes& data) {
    // MSG_WAITALL waits for the full size, so a shorter count means that the client left or was
    // silent for too long.
    return recv(client, data.data(), data.size(), MSG_WAITALL) == static_cast<ssize_t>(data.size());
}

}  // namespace

QuomService::QuomService(Bytes key, Bytes vector)
    : key(std::move(key)), vector_(std::move(vector)), listener_(listenLocally(port_)) {
    acceptor_ = std::jthread([this] { accept(); });
}

QuomService::~QuomService() {
    shutdown(listener_, SHUT_RDWR);
    acceptor_.join();
    close(listener_);
}

std::vector<QuomService::Request> QuomService::requests() const {
    const std::lock_guard guard(mutex_);
    return requests_;
}

void QuomService::accept() {
    for (int client; (client = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
        const timeval longestSilence = {5, 0};
        setsockopt(client, SOL_SOCKET, SO_RCVTIMEO, &longestSilence, sizeof longestSilence);
        talk(client);
        close(client);
    }
}

// The key of a register is its serial number, enciphered with the key that all share.
Bytes QuomService::registerKey(const std::string& uin) const {
    Bytes serial(uin.begin() + 1, uin.end());
    // Drops the leading zeros; the rest is filled up with zero bytes behind. A serial number of
    // twelve zeros and 1234 becomes the characters "1234" and twelve zero bytes, just one block.
    serial.erase(serial.begin(), serial.begin() + uin.find_first_not_of('0', 1) - 1);
    serial.resize(16);
    return cipher(serial, key, vector_, true);
}

void QuomService::talk(int client) {
    Bytes head(46);
    if (!receive(client, head)) return;
    // The length of the body, low byte first: 40 01 means 320 bytes.
    Bytes body(head[32] | head[33] << 8);
    if (!receive(client, body)) return;
    Request request;
    // The number stands in a field of 20 bytes that is filled up with blanks.
    for (int i = 4; i < 24; ++i)
        if (head[i] != ' ') request.uin += static_cast<char>(head[i]);
    const Bytes registerKey = this->registerKey(request.uin);
    constexpr int partAt = 24;
    request.part = cipher(body, registerKey, vector_, false)[partAt];
    {
        const std::lock_guard guard(mutex_);
        requests_.push_back(request);
    }

    Answer values = answerTo(request);
    // Comes after the request is recorded, so one left without an answer still shows up in
    // requests().
    if (habit) habit(request, values);
    if (values.empty()) return;
    Bytes inner, outer;
    for (const auto& [tag, value] : values) add(inner, tag, value);
    add(outer, 8103, inner);
    // Always 1 to 16 bytes, each holding their count: 20 bytes get twelve of 12, and 32 bytes get
    // sixteen of 16. It is done by hand because cipher() adds none.
    const std::uint8_t padding = 16 - outer.size() % 16;
    outer.insert(outer.end(), padding, padding);
    Bytes answer(32);
    add(answer, outer.size(), 2);
    // Completes a head of 46 bytes with the length at 32, the same layout as in the request.
    answer.resize(answer.size() + 12);
    const Bytes secret = cipher(outer, registerKey, vector_, true);
    answer.insert(answer.end(), secret.begin(), secret.end());
    send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
}

QuomService::Answer QuomService::answerTo(const Request& request) const {
    constexpr std::uint32_t nothingToTell = 11;
    // Parts count from 1. With three parts, request 3 gets parts[2], while 0 and 4 get only the
    // code 11.
    if (request.part < 1 || request.part > static_cast<int>(parts.size()))
        return {{8213, number(nothingToTell)}};
    return {{8213, number(0)},
            {8219, number(built)},
            {8220, number(request.part)},
            {8221, number(parts.size())},
            {8222, parts[request.part - 1]}};
}

}  // namespace emulator
