// The till behind an emulated register: with one, the register keeps settings, shifts, receipts and
// money as a real one would. Entries that a test gives to Register::answer still go first.
//
//     emulator::Register device;
//     emulator::Till till(device);
//
// All functions may be called while hosts are connected.
#pragma once

#include <mutex>

#include "emulator/Register.h"
#include "emulator/till/State.h"

namespace emulator {

class Till {
  public:
    explicit Till(Register& device);
    ~Till();
    Till(const Till&) = delete;
    Till& operator=(const Till&) = delete;

    // A field of the settings tables; numbers are in decimal. Writing asks nobody's leave.
    std::string setting(int table, int row, int field) const;
    void set(int table, int row, int field, const std::string& value);

  private:
    std::optional<Bytes> answer(const Bytes& command);
    void carryOut(const Command& command, Fields& fields, Bytes& answer);

    Register& device_;
    mutable std::mutex mutex_;
    State state_;
};

}  // namespace emulator
