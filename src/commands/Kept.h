// Puts values back when the block ends, whatever ends it.
#pragma once

#include <tuple>
#include <utility>

namespace talvex {

template <class... Values>
class Kept {
  public:
    explicit Kept(Values&... values) : places_(values...), kept_(values...) {}
    ~Kept() { places_ = std::move(kept_); }
    Kept(const Kept&) = delete;
    Kept& operator=(const Kept&) = delete;

  private:
    std::tuple<Values&...> places_;
    std::tuple<Values...> kept_;
};

}  // namespace talvex
