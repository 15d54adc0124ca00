// An update service that hands out firmware in parts, one for each connection, enciphered for the
// register that asks. It does what its habit makes of an answer.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "emulator/Line.h"

namespace emulator {

class QuomService {
  public:
    struct Request {
        std::string uin;  // "3" or "4" and the serial number in 16 digits
        int part = 0;
    };
    using Answer = std::map<int, Bytes>;  // values by their tags; an empty one is no answer at all

    QuomService(Bytes key, Bytes vector);
    ~QuomService();

    int port() const { return port_; }
    std::vector<Request> requests() const;

    Bytes key;
    std::uint32_t built = 0;  // seconds since 1970
    std::vector<Bytes> parts;
    std::function<void(const Request&, Answer&)> habit;

  private:
    void accept();
    void talk(int client);
    Bytes registerKey(const std::string& uin) const;
    Answer answerTo(const Request& request) const;

    const Bytes vector_;
    int port_ = 0;
    int listener_;
    mutable std::mutex mutex_;
    std::vector<Request> requests_;
    std::jthread acceptor_;
};

}  // namespace emulator
