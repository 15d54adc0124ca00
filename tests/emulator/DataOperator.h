// The server of a fiscal data operator: takes messages, each on a connection of its own, and
// answers with thirty bytes and a body. All functions may be called while hosts are connected.
#pragma once

#include <atomic>
#include <mutex>
#include <thread>
#include <vector>

#include "emulator/Line.h"

namespace emulator {

enum class Manner {
    Answers,
    Silent,
    Slow,      // half a second before the body
    Dribbles,  // ten bytes at a time, which takes nearly three seconds
    Cut,       // hangs up within the answer
    Long,      // a body of 65000 bytes
    TooLong,   // of 65535 bytes, which the register has no place for
};

class DataOperator {
  public:
    DataOperator();
    ~DataOperator();

    int port() const { return port_; }
    void behave(Manner manner) { manner_ = manner; }
    std::vector<Bytes> messages() const;  // that have arrived

  private:
    void accept();
    void serve(int host);
    bool keep(int host);  // for the end

    int port_ = 0;
    int listener_;
    std::atomic<Manner> manner_ = Manner::Answers;
    mutable std::mutex mutex_;
    bool ending_ = false;
    int host_ = -1;
    std::vector<Bytes> messages_;
    std::thread acceptor_;
};

}  // namespace emulator
