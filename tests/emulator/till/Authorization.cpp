/*
 * Guards fiscal documents with an AES key. The commands load or drop the key, hand out a challenge
 * and store a proof in the shared state, and admits then judges each command against that state.
 * With a key loaded, a document needs a proof made over the last challenge and the command itself.
 * The order is challenge, proof, document, with nothing between the last two, because each call of
 * admits uses the proof up.
 */
#include "emulator/till/Authorization.h"

#include <openssl/evp.h>

#include <algorithm>
#include <utility>

#include "emulator/till/State.h"

namespace emulator {

namespace {

constexpr std::size_t keySize = 16;

// AES-128 in CBC mode from a vector of zeros, padded as PKCS #7 has it. Nothing for what was not
// encrypted with this key.
Bytes crypt(const Bytes& data, const Bytes& key, bool encrypts) {
    const Bytes vector(keySize);
    // Padding adds 1 to 16 bytes, so 32 bytes going in give 48 coming out, and one spare block is
    // enough.
    Bytes result(data.size() + keySize);
    int size = 0, rest = 0;
    EVP_CIPHER_CTX* context = EVP_CIPHER_CTX_new();
    const bool done = EVP_CipherInit_ex(context, EVP_aes_128_cbc(), nullptr, key.data(),
                                        vector.data(), encrypts) &&
                      EVP_CipherUpdate(context, result.data(), &size, data.data(),
                                       static_cast<int>(data.size())) &&
                      EVP_CipherFinal_ex(context, result.data() + size, &rest);
    EVP_CIPHER_CTX_free(context);
    result.resize(done ? static_cast<std::size_t>(size + rest) : 0);
    return result;
}

bool makesDocument(const Bytes& command) {
    constexpr int codes[] = {0x41,   0x85,   0x8E,   0xE0,   0xFF06, 0xFF34, 0xFF36, 0xFF3E,
                             0xFF45, 0xFF4A, 0xFF76, 0xFF77, 0xFF78, 0xFF79, 0xFF43};
    // Reads command[0] unasked, so the command must not be empty.
    const int code = command[0] == 0xFF && command.size() > 1 ? 0xFF00 | command[1] : command[0];
    return std::ranges::find(codes, code) != std::end(codes);
}

void challenge(State& state, Fields&, Bytes& answer) {
    state.authorization.challenge = fromHex("000102030405060708090A0B0C0D0E0F");
    append(answer, state.authorization.challenge);
}

void proof(State& state, Fields& fields, Bytes&) { state.authorization.proof = fields.take(16); }

// The first key comes as it is, others under the one before.
void takeKey(State& state, Fields& fields, Bytes&) {
    Authorization& own = state.authorization;
    const Bytes data = fields.take(fields.left());
    const Bytes plain = own.key.empty() ? data : crypt(data, own.key, false);
    // A key of 16 bytes and a number of 8 make 24, which padding brings to the 32 that arrive. A
    // failed decryption is empty and is refused here too.
    if (plain.size() < keySize + 8) throw Refusal::Parameters;
    const auto end = plain.begin() + keySize;
    if (numberIn({end, end + 8}) != Authorization::uniqueNumber) throw Refusal::Parameters;
    // Replaced only after both checks, so a refused key leaves the old one in force.
    own.key.assign(plain.begin(), end);
}

void dropKey(State& state, Fields& fields, Bytes&) {
    if (fields.take(4) != fromHex("11 22 33 44")) throw Refusal::Parameters;
    state.authorization.key.clear();
}

constexpr unsigned service = NoPassword | NoOperator;

constexpr Command commands[] = {
    {0xFEE8, 4, 4, service, dropKey},
    {0xFEE9, 32, 32, service, takeKey},
    {0xFF65, 0, 0, Question, challenge},
    {0xFF66, 16, 16, Question, proof},
};

}  // namespace

bool Authorization::admits(const Bytes& command) {
    const Bytes given = std::exchange(proof, {});
    if (command[0] == 0xFF && command.size() > 1 && command[1] == 0x66) return true;
    if (key.empty() || !makesDocument(command)) return true;
    if (given.empty() || challenge.empty()) return false;
    // The challenge goes with the attempt, right or wrong, so the next document needs a new one.
    Bytes message = std::exchange(challenge, {});
    message.push_back(static_cast<std::uint8_t>(command.size()));
    append(message, command);
    const Bytes sealed = crypt(message, key, true);
    // The last CBC block depends on all the blocks before it, so it vouches for challenge, length
    // and command together.
    return std::equal(given.begin(), given.end(), sealed.end() - keySize, sealed.end());
}

std::span<const Command> keyCommands() { return commands; }

}  // namespace emulator
