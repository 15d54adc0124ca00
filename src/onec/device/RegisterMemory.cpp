#include "onec/device/RegisterMemory.h"

#include <map>
#include <mutex>

namespace talvex {

namespace {

std::mutex mutex;
std::map<std::string, RegisterMemory> registers;

}  // namespace

RegisterMemory recall(const std::string& serialNumber) {
    const std::lock_guard guard(mutex);
    const auto found = registers.find(serialNumber);
    return found == registers.end() ? RegisterMemory() : found->second;
}

void remember(const std::string& serialNumber, const std::function<void(RegisterMemory&)>& change) {
    const std::lock_guard guard(mutex);
    change(registers[serialNumber]);
}

}  // namespace talvex
