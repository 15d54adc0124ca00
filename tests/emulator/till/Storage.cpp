/*
 * Signs documents into an archive, keeps track of which the operator has confirmed, and hands out
 * data in pieces. A document may be begun, gathers tags from the host, and is written, which
 * clears both for the next one. Numbers follow positions in the archive, so nothing may ever be
 * removed from it. Sending works on the first unsent document, both for the message and for the
 * answer that confirms it.
 */
#include "emulator/till/Storage.h"

#include <algorithm>
#include <utility>

namespace emulator {

namespace {

// People take it for a number, so the highest bit is always set.
std::uint32_t signOf(const Bytes& data) {
    // Each byte is mixed in and the product wraps at 32 bits, so equal tags always get equal
    // signs.
    std::uint32_t sign = 2166136261;
    for (const std::uint8_t byte : data) sign = (sign ^ byte) * 16777619;
    return sign | 0x80000000;
}

}  // namespace

void Storage::begin(Begun document) {
    // Stricter than expect(): even the same document cannot be begun twice.
    if (begun_ != Begun::Nothing) throw Refusal::OtherStorageState;
    begun_ = document;
}

void Storage::expect(Begun document, Life wanted) const {
    if (life != wanted || (begun_ != Begun::Nothing && begun_ != document))
        throw Refusal::OtherStorageState;
}

void Storage::cancel() {
    begun_ = Begun::Nothing;
    tags_.clear();
}

void Storage::check(const Bytes& tags) const {
    for (const Tag& tag : tagsIn(tags))
        if (refused_.contains(tag.number)) throw Refusal::Parameters;
}

bool Storage::holds(int tag) const {
    const std::vector<Tag> tags = tagsIn(tags_);
    return std::ranges::find(tags, tag, &Tag::number) != tags.end();
}

void Storage::accept(const Bytes& tags) {
    if (begun_ == Begun::Nothing) throw Refusal::OtherStorageState;
    // Checked before anything is added, so one refused tag turns away the whole batch and leaves
    // the earlier tags alone.
    check(tags);
    append(tags_, tags);
}

const Signed& Storage::write(Form form, Clock time, Bytes tags, const Bytes& outline) {
    const auto next = static_cast<std::uint32_t>(archive_.size() + 1);
    appendWhole(tags, 1040, next, 4);
    appendText(tags, 1041, number);
    appendWhole(tags, 1012, static_cast<std::uint64_t>(time.time_since_epoch().count()), 4);
    append(tags, tags_);
    // The sign covers everything gathered so far, the host's tags included. The tag that carries
    // it is added afterwards, since it cannot cover itself.
    const std::uint32_t sign = signOf(tags);
    Bytes signBytes = {0x21, 0x04};
    // The highest byte goes first: 0x81020304 is stored as 81 02 03 04.
    for (int shift = 24; shift >= 0; shift -= 8)
        signBytes.push_back(static_cast<std::uint8_t>(sign >> shift));
    appendTag(tags, 1077, signBytes);
    archive_.push_back({form, next, sign, time, std::move(tags), outline});
    cancel();
    // The reference holds until the next document is written, when the archive may move in memory.
    // The same goes for the pointers from unsent().
    return archive_.back();
}

const Signed& Storage::find(std::uint64_t wanted) const {
    if (wanted < 1 || wanted > archive_.size()) throw Refusal::NoDocument;
    return archive_[wanted - 1];
}

std::vector<const Signed*> Storage::unsent() const {
    std::vector<const Signed*> waiting;
    for (const Signed& document : archive_)
        if (!document.sent) waiting.push_back(&document);
    return waiting;
}

void Storage::sendAll() {
    for (Signed& document : archive_) document.sent = true;
}

// Thirty bytes that the operator's server begins with, then the document.
Bytes Storage::message() const {
    constexpr std::size_t numberAt = 8, sizeAt = 24;
    const std::vector<const Signed*> waiting = unsent();
    if (waiting.empty()) return {};
    const Bytes& tags = waiting.front()->tags;
    Bytes message = {'T', 'I', 'L', 'L'};
    // Fills up with zeros to the place of the next part. The storage's number has 16 bytes and so
    // ends at 24, where the size follows; a longer one would be cut.
    message.resize(numberAt);
    message.insert(message.end(), number.begin(), number.end());
    message.resize(sizeAt);
    append(message, tags.size(), 2);
    append(message, 0, 4);
    append(message, tags);
    return message;
}

void Storage::beginAnswer(std::size_t length) {
    if (length == 0 || unsent().empty()) throw Refusal::Parameters;
    answerLength_ = length;
    answer_.clear();
}

void Storage::addAnswer(std::size_t offset, const Bytes& piece) {
    // Pieces must follow one another without gaps or overlap. Of an answer of 300 bytes, 200 at
    // offset 0 must be followed by at most 100 at offset 200.
    if (offset != answer_.size() || offset + piece.size() > answerLength_)
        throw Refusal::Parameters;
    append(answer_, piece);
    if (answer_.size() < answerLength_) return;
    // With no length left, further pieces are refused until beginAnswer() is called again.
    answerLength_ = 0;
    std::ranges::find(archive_, false, &Signed::sent)->sent = true;
}

void Storage::startReading(const Bytes& data) {
    unread_ = data;
    owesEmptyPiece_ = endsByEmptyPiece;
    owesEnd_ = isBusyToTheEnd;
}

Bytes Storage::readOn() {
    // The end counts as told with the first call after the last piece, whatever that call returns.
    // 300 bytes in pieces of 128 come as 128, 128 and 44, then perhaps an empty piece, then a
    // refusal.
    if (unread_.empty()) owesEnd_ = false;
    if (unread_.empty() && std::exchange(owesEmptyPiece_, false)) return {};
    if (unread_.empty()) throw Refusal::NoDocument;
    const auto end =
        unread_.begin() + static_cast<std::ptrdiff_t>(std::min(pieceSize, unread_.size()));
    const Bytes piece(unread_.begin(), end);
    unread_.erase(unread_.begin(), end);
    return piece;
}

}  // namespace emulator
