// Where the operators of fiscal data have the servers that check marking codes.
#pragma once

#include <string>
#include <string_view>

namespace talvex {

struct MarkingServer {
    std::string Host;  // empty when the operator has none or its address was not entered
    int Port = 0;
};

// By the operator's taxpayer number. Ports are known; hosts are values of the driver's settings
// under SOFTWARE\Veltaria\Talvex\MarkingServers, named by that number.
MarkingServer GetServerKMParams(std::string_view inn);

}  // namespace talvex
