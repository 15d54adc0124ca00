#include "emulator/till/Till.h"

#include <algorithm>

namespace emulator {

namespace {

void beep(State&, Fields&, Bytes&) {}

constexpr Command ownCommands[] = {{0x13, 0, 0, Anybody, beep}};

const Command* find(int code) {
    for (const auto& family : {std::span<const Command>(ownCommands), tableCommands()}) {
        const auto found = std::ranges::find(family, code, &Command::code);
        if (found != family.end()) return &*found;
    }
    return nullptr;
}

}  // namespace

Till::Till(Register& device) : device_(device) {
    device_.use([this](const Bytes& command) { return answer(command); });
}

Till::~Till() { device_.use(nullptr); }

std::string Till::setting(int table, int row, int field) const {
    const std::lock_guard guard(mutex_);
    return state_.tables.text(table, row, field);
}

void Till::set(int table, int row, int field, const std::string& value) {
    const std::lock_guard guard(mutex_);
    state_.tables.set(table, row, field, value);
}

std::optional<Bytes> Till::answer(const Bytes& command) {
    const std::lock_guard guard(mutex_);
    const std::size_t codeSize = command[0] == 0xFF && command.size() > 1 ? 2 : 1;
    const Command* known = find(codeSize == 2 ? 0xFF00 + command[1] : command[0]);
    if (!known) return std::nullopt;
    Bytes answer(command.begin(), command.begin() + static_cast<std::ptrdiff_t>(codeSize));
    answer.push_back(0);
    try {
        Fields fields({command.begin() + static_cast<std::ptrdiff_t>(codeSize), command.end()});
        carryOut(*known, fields, answer);
    } catch (const Refusal refusal) {
        answer.resize(codeSize);
        answer.push_back(static_cast<std::uint8_t>(refusal));
    }
    return answer;
}

void Till::carryOut(const Command& command, Fields& fields, Bytes& answer) {
    state_.operatorNumber = state_.tables.operatorWith(fields.number(4));
    if (command.rules & Administrator && state_.operatorNumber < Tables::administrator)
        throw Refusal::WrongPassword;
    if (fields.left() < command.least || fields.left() > command.most) throw Refusal::Parameters;
    if (!(command.rules & NoOperator) && command.code < 0x100)
        answer.push_back(static_cast<std::uint8_t>(state_.operatorNumber));
    command.run(state_, fields, answer);
}

}  // namespace emulator
