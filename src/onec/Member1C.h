// The templates behind the members of the 1C objects: they turn the values of the interface into
// those of the drivers and back, and write the log lines. Only the members' wrappers include this.
#pragma once

#include <deque>
#include <functional>
#include <tuple>
#include <utility>
#include <vector>

#include "automation/Convert.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "onec/Objects.h"

namespace talvex {

// A parameter between the host and the driver. `shown` is for the log, before and after the call.
template <class Value, class Host>
struct Incoming {
    static constexpr bool isIn = true;
    explicit Incoming(Host given) { fromHost(given, value); }
    const Value& shown(bool /*after*/) const { return value; }
    void giveBack() const {}
    Value value{};
};

template <>
struct Incoming<TValuesArray, IDispatch*> {
    static constexpr bool isIn = true;
    explicit Incoming(IDispatch* array) : value(array) {}
    // The driver writes the register's number into the array.
    std::string shown(bool after) const { return value.ToStr(after); }
    void giveBack() const {}
    TValuesArray value;
};

template <class Value, class Host>
struct Outgoing {
    static constexpr bool isIn = false;
    explicit Outgoing(Host* place) : place(place) {}
    const Value& shown(bool /*after*/) const { return value; }
    void giveBack() const { toHost(value, place); }
    Host* place;
    Value value{};
};

inline auto pass(BSTR text) { return Incoming<std::string, BSTR>(text); }
inline auto pass(VARIANT_BOOL flag) { return Incoming<bool, VARIANT_BOOL>(flag); }
inline auto pass(LONG number) { return Incoming<int, LONG>(number); }
inline auto pass(double number) { return Incoming<double, double>(number); }
inline auto pass(float number) { return Incoming<float, float>(number); }
inline auto pass(const VARIANT& value) { return Incoming<Variant, const VARIANT&>(value); }
inline auto pass(IDispatch* array) { return Incoming<TValuesArray, IDispatch*>(array); }
inline auto pass(BSTR* text) { return Outgoing<std::string, BSTR>(text); }
inline auto pass(VARIANT_BOOL* flag) { return Outgoing<bool, VARIANT_BOOL>(flag); }
inline auto pass(LONG* number) { return Outgoing<int, LONG>(number); }

// Whether the host has said where an answer goes.
template <class Argument>
bool hasPlace(Argument argument) {
    if constexpr (decltype(pass(argument))::isIn) {
        return true;
    } else {
        return argument != nullptr;
    }
}

// The values of a log line, with the texts that they point to.
class LogLine {
  public:
    explicit LogLine(const char* name) : values_{name} {}

    void add(bool value) { values_.emplace_back(BoolToStr(value)); }
    void add(const Variant& value) { add(value.utf8()); }
    void add(std::string value) { values_.emplace_back(texts_.emplace_back(std::move(value))); }
    template <class Number>
    void add(Number value) {
        values_.emplace_back(value);
    }
    std::string in(const char* pattern) const { return formatValues(pattern, values_); }

  private:
    std::deque<std::string> texts_;
    std::vector<FormatValue> values_;
};

// An operation of a device: the host names the device first.
template <class Interface, class Driver>
template <class... Params, class... Values>
bool TObject1C<Interface, Driver>::forward(void (*operation)(TDevice1C&, Params...),
                                           std::string& deviceID, Values&... values) {
    return driver().Operate(deviceID, [&](TDevice1C& device) { operation(device, values...); });
}

template <class Interface, class Driver>
template <class Method, class... Values>
auto TObject1C<Interface, Driver>::forward(Method method, Values&... values) {
    return std::invoke(method, driver(), values...);
}

template <class Interface, class Driver>
template <class Target, class... Arguments>
HRESULT TObject1C<Interface, Driver>::call(const char* name, Target target, const LogPatterns& log,
                                           Arguments... arguments) {
    const bool complete = (hasPlace(arguments) && ...);
    return this->run(name, Shown::Nothing, complete ? this : nullptr, [&](Variant*) {
        std::tuple values{pass(arguments)...};  // the last one is the result
        const auto write = [&](const char* pattern, bool after) {
            if (!Logger().Enabled()) return;
            LogLine line(name);
            const auto add = [&](bool in, const auto& value) {
                if (value.isIn == in) line.add(value.shown(after));
            };
            std::apply(
                [&](const auto&... value) {
                    if (after) (add(false, value), ...);
                    (add(true, value), ...);
                },
                values);
            this->logger_.Debug("{}", line.in(pattern));
        };
        write(log.called, false);
        constexpr std::size_t last = sizeof...(Arguments) - 1;
        [&]<std::size_t... i>(std::index_sequence<i...>) {
            std::get<last>(values).value = forward(target, std::get<i>(values).value...);
        }
        (std::make_index_sequence<last>());
        std::apply([](const auto&... value) { (value.giveBack(), ...); }, values);
        write(log.done, true);
    });
}

template <class Interface, class Driver>
template <class Owner, class Value>
HRESULT TObject1C<Interface, Driver>::get(const char* name, Value Owner::*field,
                                          const LogPatterns& log, Value* value) {
    return this->run(name, Shown::Nothing, value, [&](Variant*) {
        if (*log.called) this->logger_.Debug("{}", Format(log.called, name));
        *value = driver().*field;
        this->logger_.Debug("{}", Format(log.done, name, *value));
    });
}

template <class Interface, class Driver>
template <class Owner, class Value>
HRESULT TObject1C<Interface, Driver>::set(const char* name, Value Owner::*field,
                                          const LogPatterns& log, Value value) {
    return this->run(name, Shown::Nothing, this, [&](Variant*) {
        driver().*field = value;
        this->logger_.Debug("{}", Format(log.done, name, value));
    });
}

}  // namespace talvex
