// The marking-code scanner on a pseudo-terminal: it expects one request, and answers it from a
// thread of its own.
#pragma once

#include <gmock/gmock.h>

#include <chrono>
#include <thread>

#include "DeviceEnd.h"
#include "foundation/BinUtils.h"

class Scanner : public LastingTerminal {
  public:
    using LastingTerminal::LastingTerminal;

    void answer(const std::string& request, const std::string& reply,
                std::chrono::milliseconds delay = {}) {
        worker_ = std::jthread([=, this, expected = talvex::HexToStr(request)] {
            EXPECT_EQ(talvex::StrToHex(receive(expected.size())), request);
            std::this_thread::sleep_for(delay);
            send(talvex::HexToStr(reply));
        });
    }

    static constexpr auto askForDevice = "02 02 9E 01 9D";
    static constexpr auto ironScanPlus = "02 07 9E 00 02 01 03 00 C9 50";
    static constexpr auto askForKey = "02 02 AB 00 A9";
    static constexpr auto key = "02 12 AB 00 01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F 10 A9";

  private:
    std::jthread worker_;
};
