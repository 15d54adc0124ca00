// A value that any thread may read and write while others do. It is copied like any other, so that
// a struct of settings may hold it.
#pragma once

#include <atomic>

namespace talvex {

template <class Value>
class Shared {
  public:
    Shared(Value value = {}) : value_(value) {}
    Shared(const Shared& other) : Shared(static_cast<Value>(other)) {}
    Shared& operator=(const Shared& other) { return *this = static_cast<Value>(other); }
    Shared& operator=(Value value) {
        value_.store(value, std::memory_order_relaxed);
        return *this;
    }
    operator Value() const { return value_.load(std::memory_order_relaxed); }

  private:
    std::atomic<Value> value_;
};

}  // namespace talvex
