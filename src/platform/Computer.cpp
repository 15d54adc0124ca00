/*
 * Reads the host name; the zeroed extra byte always ends it.
 */
#include "platform/Computer.h"

#include <unistd.h>

#include <climits>

namespace talvex {

std::string computerName() {
    char name[HOST_NAME_MAX + 1] = {};
    return gethostname(name, HOST_NAME_MAX) == 0 ? name : "";
}

}  // namespace talvex
