#include "dialogs/connection/Answers.h"

#include "foundation/DriverError.h"

namespace talvex {

bool IsRefused(int code) { return code > 0 || code == result::InvalidProperty; }

bool AnswersAt(Driver& driver, const char* property, int value) {
    constexpr int attempts = 2;  // the first one may find the remains of another speed
    bool answers = false;
    for (int i = 0; i < attempts && !answers; ++i) {
        driver.Run({Call("Disconnect"), Set(property, value)});
        answers = driver.Call("GetECRStatus") >= 0;
    }
    driver.Call("Disconnect");
    return answers;
}

}  // namespace talvex
