// Marked goods: codes are checked, accepted or declined, and bound to the items sold; the storage
// then notifies the marking server. And it encrypts for the server's service.

#include <openssl/evp.h>

#include <algorithm>
#include <memory>

#include "emulator/Protocols.h"
#include "emulator/till/Documents.h"

namespace emulator {

namespace {

constexpr int passed = 0x0F;  // all that the server checks

void check(State& state, Fields& fields, Bytes& answer) {
    // One code is handled at a time: it waits from here until decide accepts, declines or clears
    // it.
    if (state.marking.awaiting) throw Refusal::Parameters;
    fields.take(2);  // what the host expects of the piece, and how it wants the check
    const std::size_t codeLength = fields.number(1), tagsLength = fields.number(1);
    const Bytes code = fields.take(codeLength);
    // The tags must fill the rest of the command exactly, and a code of no bytes is refused.
    if (code.empty() || fields.left() != tagsLength) throw Refusal::Parameters;
    // The tags are parsed but not kept. This happens before the code is set to wait, so if it
    // throws, no code is left waiting.
    tagsIn(fields.take(tagsLength));
    state.marking.awaiting = code;
    append(answer, fromHex("03 00 05 07 00 0F 3D 08 01 00 01"));
}

void decide(State& state, Fields& fields, Bytes& answer) {
    enum { Decline, Accept, Clear };
    const std::uint64_t decision = fields.number(1);
    // Starts again with a fresh state: the waiting code, the accepted ones and a begun reading are
    // gone. Notifications are carried over, because they belong to documents already signed.
    if (decision == Clear) state.marking = {.notifications = state.marking.notifications};
    if (decision == Clear) return;
    if (!state.marking.awaiting) throw Refusal::Parameters;
    // Only acceptance is remembered, for bind to find. After any other decision the code is simply
    // forgotten.
    if (decision == Accept) state.marking.accepted.insert(*state.marking.awaiting);
    state.marking.awaiting.reset();
    append(answer, passed, 1);
}

// The code stands in the command or has been loaded before.
void bind(State& state, Fields& fields, Bytes& answer) {
    Bytes& tags = state.tagsOfItem();
    const std::size_t length = fields.number(1);
    // If nothing follows the length, the code is taken from the loaded blocks.
    const Bytes code = fields.left() ? fields.take(length) : state.loaded[tagBlocks];
    // Matters for loaded blocks above all, whose size the command can only announce.
    if (code.size() != length) throw Refusal::Parameters;
    appendTag(tags, 2000, code);
    // Erasing tells whether the code was accepted and uses the acceptance up, so a second item
    // with the same code gets no result of the check. A code that was not accepted is still bound,
    // but without tag 2106.
    if (state.marking.accepted.erase(code)) appendWhole(tags, 2106, passed, 1);
    append(answer, fromHex("44 4D 01"));  // a code that GS1 describes
}

void workStatus(State& state, Fields&, Bytes& answer) {
    const Marking& marking = state.marking;
    append(answer, marking.awaiting ? 1 : 0, 1);
    append(answer, marking.reading ? 1 : 0, 1);
    append(answer, 0, 1);
    append(answer, marking.accepted.size(), 1);
    append(answer, 0, 2);
    append(answer, marking.notifications.size(), 2);
}

void serverExchange(State& state, Fields&, Bytes& answer) {
    const auto& waiting = state.marking.notifications;
    append(answer, 0, 1);
    append(answer, waiting.size(), 2);
    // The first waiting notification stands for the queue. With none waiting, its number and time
    // are sent as zeros, so the answer keeps its shape.
    append(answer, waiting.empty() ? 0 : waiting.begin()->first, 4);
    append(answer, waiting.empty() ? Bytes(5) : storageTimeBytes(state.clock));
    append(answer, 100, 1);
}

void beginNotifications(State& state, Fields&, Bytes& answer) {
    const auto& waiting = state.marking.notifications;
    if (waiting.empty()) throw Refusal::NoDocument;
    // Begins at the first byte. Repeating the command starts the same notification over, since
    // nothing is removed before it is confirmed.
    state.marking.reading = 0;
    append(answer, waiting.size(), 2);
    append(answer, waiting.begin()->first, 4);
    append(answer, waiting.begin()->second.size(), 2);
}

void readNotification(State& state, Fields&, Bytes& answer) {
    constexpr std::size_t block = 32;
    std::optional<std::size_t>& from = state.marking.reading;
    if (!from) throw Refusal::Parameters;
    // There is a first entry whenever reading is set: beginNotifications refuses an empty queue,
    // and confirming, the only removal here, ends the reading.
    const auto& [number, text] = *state.marking.notifications.begin();
    // A text of 70 bytes is sent as 32, 32 and 6. A further call answers a size of zero and leaves
    // the position where it is.
    const std::size_t size = std::min(block, text.size() - *from);
    append(answer, number, 4);
    append(answer, text.size(), 2);
    append(answer, *from, 2);
    append(answer, size, 2);
    const auto start = text.begin() + static_cast<std::ptrdiff_t>(*from);
    append(answer, Bytes(start, start + static_cast<std::ptrdiff_t>(size)));
    *from += size;
}

void confirmNotification(State& state, Fields& fields, Bytes&) {
    auto& waiting = state.marking.notifications;
    const std::uint64_t number = fields.number(4), sum = fields.number(2);
    // The empty queue is tested first, since there would be no entry to look at. Number and
    // checksum must both fit the first notification before it is given up.
    if (waiting.empty() || waiting.begin()->first != number ||
        crc16(waiting.begin()->second, 0x1021) != sum)
        throw Refusal::Parameters;
    waiting.erase(waiting.begin());
    // The position belonged to the removed text, so the next one has to be begun anew.
    state.marking.reading.reset();
}

// AES-128 in CBC mode, in either direction. Key and vector are runs of rising bytes, so their
// first byte describes them: 0x10 stands for 10 to 1F.
Bytes transform(const Bytes& data, std::uint8_t firstOfKey, std::uint8_t firstOfVector,
                bool encrypts) {
    Bytes key(16), vector(16), result(data.size());
    for (int i = 0; i < 16; ++i) {
        key[i] = static_cast<std::uint8_t>(firstOfKey + i);
        vector[i] = static_cast<std::uint8_t>(firstOfVector + i);
    }
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(
        EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int length = 0;
    EVP_CipherInit_ex(context.get(), EVP_aes_128_cbc(), nullptr, key.data(), vector.data(),
                      encrypts);
    // The data is whole blocks already, so the result is as long as the input. It also lets the
    // single update deliver everything: with padding, decryption would hold back the last block
    // for a final call.
    EVP_CIPHER_CTX_set_padding(context.get(), 0);
    EVP_CipherUpdate(context.get(), result.data(), &length, data.data(),
                     static_cast<int>(data.size()));
    return result;
}

// On its way to the register the data is encrypted with a key that the driver knows: 00 to 0F and
// the vector 10 to 1F. That of the storage itself begins with 40 or 41.
Bytes takeBlocks(Fields& fields, std::uint8_t& key, std::size_t& length) {
    // The number in the command chooses the key: 1 gives 0x40 and 2 gives 0x41.
    key = static_cast<std::uint8_t>(0x3F + fields.number(1));
    length = fields.number(2);
    // The length is that of the data without its filling, so it may be smaller than the blocks: 20
    // bytes arrive as 32. Fewer bytes than announced are refused.
    if (fields.left() % 16 || fields.left() < length) throw Refusal::Parameters;
    return fields.take(fields.left());
}

void encrypt(State&, Fields& fields, Bytes& answer) {
    std::uint8_t key = 0;
    std::size_t length = 0;
    // First the layer for the way to the register comes off, then the plain blocks get the key of
    // the storage. The filling stays in them.
    const Bytes plain = transform(takeBlocks(fields, key, length), 0x00, 0x10, false);
    append(answer, transform(plain, key, 0x80, true));
}

void decrypt(State&, Fields& fields, Bytes& answer) {
    std::uint8_t key = 0;
    std::size_t length = 0;
    // A separate statement, because takeBlocks sets the key that the next call reads. Within one
    // call the key could be read before it is set.
    const Bytes data = takeBlocks(fields, key, length);
    append(answer, transform(data, key, 0x80, false));
}

constexpr Command commands[] = {
    {0xFF61, 5, any, Anybody, check},
    {0xFF67, 1, any, OpenReceipt, bind},
    {0xFF68, 0, 0, Question, serverExchange},
    {0xFF69, 1, 1, Anybody, decide},
    {0xFF70, 0, 0, Question, workStatus},
    {0xFF71, 0, 0, Anybody, beginNotifications},
    {0xFF72, 0, 0, Anybody, readNotification},
    {0xFF73, 6, 6, Anybody, confirmNotification},
    {0xFFF0, 3, any, OpenShift | NoReceipt, encrypt},
    {0xFFF1, 3, any, OpenShift | NoReceipt, decrypt},
};

}  // namespace

std::span<const Command> markingCommands() { return commands; }

// Gathers the codes that bind left in the tags of the items, in the order of sale. A receipt
// without such codes leaves no notification. The number of the document is the key that the host
// later confirms.
void notifyOfCodes(State& state, const Signed& document, const std::vector<Item>& items) {
    Bytes codes;
    for (const Item& item : items)
        for (const Tag& tag : tagsIn(item.tags))
            if (tag.number == 2000) appendTag(codes, tag.number, tag.value);
    if (!codes.empty()) state.marking.notifications.emplace(document.number, codes);
}

}  // namespace emulator
