// What 1C:Enterprise's own reader would say to a document.
#pragma once

#include <gtest/gtest.h>

#include <fstream>

#include "TestFolder.h"
#include "platform/Programs.h"

inline void expectXml(const std::string& document, const TestFolder& folder) {
    const auto file = folder.path() / "document.xml";
    std::ofstream(file) << document;
    EXPECT_EQ(talvex::runProgram({"xmllint", "--noout", file.string()}).exitCode, 0) << document;
}
