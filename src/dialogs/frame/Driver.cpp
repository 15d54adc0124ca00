#include "dialogs/frame/Driver.h"

#include "foundation/DriverError.h"
#include "foundation/Format.h"

namespace talvex {

Driver::Driver(MessageSocket line) : line_(std::move(line)) { Run({}); }

Driver::~Driver() {
    try {
        sayGoodbye(line_);
    } catch (const std::exception&) {
        // A host that is gone needs none.
    }
}

ObjectAnswer Driver::Run(const ObjectCalls& calls) {
    const std::lock_guard guard(mutex_);
    ObjectAnswer answer = callObject(line_, calls);
    if (!answer.refusal.empty()) throw std::runtime_error(answer.refusal);
    return answer;
}

ObjectAnswer Driver::Do(const ObjectCalls& calls) {
    ObjectAnswer answer = Run(calls);
    if (answer.code != 0) RaiseError(answer.code, Format("(%d) %s", answer.code, answer.text));
    return answer;
}

ObjectAnswer Driver::Check(const ObjectCalls& calls) {
    ObjectAnswer answer = Run(calls);
    if (answer.code != 0) RaiseError(answer.code, answer.text);
    return answer;
}

}  // namespace talvex
