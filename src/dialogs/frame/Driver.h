// The automation object of the host, as its windows see it. Any thread may call; whatever talks to
// a register, a network or a service is called beside the window's thread (Window::work).
#pragma once

#include <mutex>

#include "automation/ObjectCalls.h"

namespace talvex {

class Driver {
  public:
    explicit Driver(MessageSocket line);  // calls once, so that the host knows of us
    ~Driver();                            // tells the host that the window is closed
    Driver(const Driver&) = delete;
    Driver& operator=(const Driver&) = delete;

    template <class Value>
    Value Get(std::string_view property) {
        return Run({talvex::Get(property)}).template value<Value>(0);
    }
    template <class Value>
    void Set(std::string_view property, const Value& value) {
        Run({talvex::Set(property, value)});
    }
    int Call(std::string_view method) { return Run({talvex::Call(method)}).code; }

    // Calls that belong together: nobody else's come between them, and the first method that fails
    // ends them. A member that cannot be called at all is an exception.
    //
    //     driver.Run({Keep("Password"), Set("Password", 30), Call("ReadTable"),
    //                 Get("ValueOfFieldString")})
    ObjectAnswer Run(const ObjectCalls& calls);

    // The same, but a method that fails is an exception with its code and text.
    ObjectAnswer Do(const ObjectCalls& calls);
    ObjectAnswer Check(const ObjectCalls& calls);  // with its text alone

  private:
    std::mutex mutex_;
    MessageSocket line_;
};

}  // namespace talvex
