/*
 * Collects a document by sending one request and then the same next-block command until the
 * register reports that nothing is left or the announced length is reached. When the link is lost,
 * whileLost drops what was gathered and runs the work again. Everything passes through exchange,
 * which either goes by way of the host's properties or leaves them alone, depending on the
 * constructor used.
 */
#include "commands/storage/DocumentReader.h"

#include "commands/FiscalPrinter.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"
#include "link/SerialPort.h"

namespace talvex {

namespace {

constexpr std::uint16_t nextBlockCode = 0xFF3B;

// A driver error is judged by its code alone, and any ECommError counts as a lost link. Other
// exceptions are not worth another attempt.
bool isLostLink(const std::exception& error) {
    const auto* known = dynamic_cast<const EDriverError*>(&error);
    if (known) return known->ErrorCode() == result::NoConnection;
    return dynamic_cast<const ECommError*>(&error) != nullptr;
}

}  // namespace

DocumentReader::DocumentReader(TFiscalPrinter& printer)
    : printer_(printer), isHosts_(true), next_(printer.Cmd(nextBlockCode).Password()) {}

DocumentReader::DocumentReader(TFiscalPrinter& printer, std::uint32_t password)
    : printer_(printer), isHosts_(false), next_(printer.Cmd(nextBlockCode).Number(password, 4)) {}

// The request lies inside the repeated work, so each new attempt starts again with the first
// block.
Bytes DocumentReader::read(const Command& request) {
    return whileLost([&] {
        begin(request);
        return readBlocks();
    });
}

void DocumentReader::ask(const Command& question) {
    whileLost([&] { return exchange(question); });
}

void DocumentReader::readAway() {
    whileLost([this] { return readBlocks(); });
}

void DocumentReader::begin(const Command& request) try {
    const Bytes answer = exchange(request);
    // It stays set through later attempts. If the link breaks among the blocks and the repeated
    // request is then refused, refused_ remains false.
    begun_ = true;
    constexpr std::uint8_t wholeDocument[] = {0xFF, 0x3A};
    if (!std::ranges::equal(ByteView(request.bytes()).first(2), wholeDocument)) return;
    // The host's exchange leaves the length in DataLength; otherwise it is taken from the third
    // and fourth bytes of the answer. A shorter answer gives 0, and the reading then goes on until
    // the register says NoDocument.
    announced_ = isHosts_             ? printer_.DataLength
                 : answer.size() >= 4 ? numberOf(ByteView(answer).subspan(2, 2))
                                      : 0;
} catch (const EDriverError& error) {
    refused_ = !begun_ && error.ErrorCode() > 0;
    throw;
}

Bytes DocumentReader::whileLost(FunctionRef<Bytes()> work) {
    constexpr int attempts = 3;
    for (int attempt = 1;; ++attempt) try {
            return work();
        } catch (const std::exception& error) {
            // The third loss is raised to the caller, and any other error at once.
            if (attempt == attempts || !isLostLink(error)) throw;
        }
}

Bytes DocumentReader::readBlocks() {
    constexpr std::size_t longest = 0xFFFF;
    Bytes document;
    for (Bytes block = nextBlock(); !block.empty(); block = nextBlock()) {
        document.insert(document.end(), block.begin(), block.end());
        if (document.size() > longest) RaiseError(result::AnswerLength, GetRes(text::AnswerLength));
        // With 300 bytes announced and blocks of 128, 128 and 44, the sizes 128 and 256 go on and
        // 300 ends the loop. An unknown length of 0 never matches, because a block that gets here
        // is not empty.
        if (document.size() != announced_) continue;
        hearTheEnd();
        break;
    }
    return document;
}

// Some registers refuse all else until they have said that there is no more. The document is there,
// whatever comes of this.
void DocumentReader::hearTheEnd() try {
    constexpr std::chrono::seconds most{2};
    // This bypasses exchange, so TLVData still holds the last block for the host.
    printer_.Execute(next_, most);
} catch (const std::exception& error) {
    printer_.Log().Debug("Behind the document: {}", error.what());
}

Bytes DocumentReader::nextBlock() try {
    return exchange(next_);
} catch (const EDriverError& error) {
    // This refusal is the regular end of a document, so the host must not find it as an error in
    // its results.
    if (error.ErrorCode() != refusal::NoDocument) throw;
    if (isHosts_) printer_.ClearResult();
    return {};
}

Bytes DocumentReader::exchange(const Command& command) {
    if (!isHosts_) return printer_.Execute(command);
    printer_.Check(printer_.Send(command));
    return printer_.TLVData;
}

}  // namespace talvex
