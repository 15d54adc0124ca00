// Reads documents of the fiscal storage. One command asks for a document, and the register then
// gives it out block by block:
//
//     const Command request = p.Cmd(0xFF3A).Password().Long(p.DocumentNumber);
//     const Bytes document = DocumentReader(p).read(request);
//
// An answer that was lost may have taken its block with it, so the reading starts over: a document
// with a hole in it must not pass for a whole one. Whatever else fails is raised.
#pragma once

#include <cstdint>

#include "commands/Command.h"
#include "platform/Bytes.h"
#include "platform/FunctionRef.h"

namespace talvex {

class TFiscalPrinter;

class DocumentReader {
  public:
    // In the host's name: its results follow, and TLVData holds the last block.
    explicit DocumentReader(TFiscalPrinter& printer);
    // On the driver's own account: the host notices nothing. For background threads, within
    // TFiscalPrinter::betweenCalls.
    DocumentReader(TFiscalPrinter& printer, std::uint32_t password);

    Bytes read(const Command& request);
    bool wasRefused() const { return refused_; }  // at once; what fails later has broken off
    void ask(const Command& question);            // for what one answer holds
    void readAway();  // what is left of a document that somebody asked for

  private:
    Bytes whileLost(FunctionRef<Bytes()> work);
    void begin(const Command& request);
    Bytes readBlocks();
    Bytes nextBlock();  // empty behind the last one
    void hearTheEnd();
    Bytes exchange(const Command& command);

    TFiscalPrinter& printer_;
    const bool isHosts_;
    const Command next_;
    bool begun_ = false, refused_ = false;
    std::size_t announced_ = 0;  // bytes of the document; 0 when the register has not told
};

}  // namespace talvex
