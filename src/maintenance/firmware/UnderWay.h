// Work on firmware that a normal end of the program stops and waits for. The program's threads end
// with it: an update would leave half a firmware in the register, and a search would still use
// OpenSSL while that is taken down. Any thread may start some.
#pragma once

#include "foundation/NotifyThread.h"

namespace talvex {

// Like AsyncAwait, and the end of the program sets the job's stop token too.
TNotifyThread StartUnderWay(std::function<void(std::stop_token)> job);

}  // namespace talvex
