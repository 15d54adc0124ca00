// The settings file of the register proxy service.
#pragma once

#include <cstdint>
#include <string>

#include "platform/Files.h"

namespace talvex {

struct TServerParamsRec {
    std::int32_t Port = 0;
    bool Log = false;
    bool LogEx = false;
    std::string LogFileName;

    void Read(const Path& file);  // what the file does not say has its usual value
    void Save(const Path& file) const;
};

}  // namespace talvex
