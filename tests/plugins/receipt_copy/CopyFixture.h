// Databases of copies as shops look at them: through the program sqlite3.
#pragma once

#include <cstdio>
#include <string>

#include "platform/Files.h"

inline std::string query(const talvex::Path& database, const std::string& sql) {
    FILE* program =
        popen(("sqlite3 '" + database.string() + "' \"" + sql + "\" 2>&1").c_str(), "r");
    std::string answer;
    for (int c; (c = fgetc(program)) != EOF;) answer += static_cast<char>(c);
    pclose(program);
    return answer;
}
