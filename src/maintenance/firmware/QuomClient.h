// Fetches firmware from a Quom update service, which hands it out in parts, each over a connection
// of its own. Requests and answers are enciphered for the register that they are for, with a key
// and a vector that only the maker knows: settings, without which nothing is sent. Nothing is
// signed.
//
// One thread at a time. Failures are exceptions, also a stop.
#pragma once

#include <chrono>
#include <stop_token>
#include <string>

#include "maintenance/firmware/FirmwareStore.h"
#include "maintenance/firmware/QuomAnswer.h"

namespace talvex {

struct TQuomFirmware {
    DATE Version = 0;
    Path FileName;  // empty when the register has this version
};

class TQuomClient {
  public:
    TQuomClient(std::string host, int port, std::stop_token stop = {});

    Path FilePath = GetFirmwarePath();
    std::chrono::milliseconds AnswerLimit{10'000};

    // The answer to the request for part 1, which may also be a refusal.
    TQuomAnswerRec CheckForUpdate(const TUpdatedRegister& device) const;
    TQuomFirmware GetFirmware(const TUpdatedRegister& device) const;

  private:
    TQuomAnswerRec readFirst(const TUpdatedRegister& device) const;
    TQuomAnswerRec ReadPart(const TUpdatedRegister& device, std::int64_t part) const;
    void fetch(const TUpdatedRegister& device, const TQuomAnswerRec& first,
               IncomingFile& file) const;
    Bytes exchange(ByteView request) const;

    const std::string host_;
    const int port_;
    const std::stop_token stop_;
};

// A request as it goes out at this moment of the shop's clock.
Bytes GetPacket(const TUpdatedRegister& device, std::int64_t part, DATE now);

}  // namespace talvex
