// Runs a fuzz target once with every line of a file: an input in hexadecimal.

#include <charconv>
#include <cstdint>
#include <fstream>
#include <iostream>
#include <string>
#include <vector>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size);

int main(int count, char** arguments) {
    std::ifstream file(count == 2 ? arguments[1] : "");
    int inputs = 0;
    for (std::string line; std::getline(file, line); ++inputs) {
        std::vector<std::uint8_t> input(line.size() / 2);
        for (std::size_t i = 0; i < input.size(); ++i)
            std::from_chars(&line[2 * i], &line[2 * i] + 2, input[i], 16);
        std::cout << line << std::endl;  // the last one is the one that failed
        LLVMFuzzerTestOneInput(input.data(), input.size());
    }
    return inputs > 0 ? 0 : 1;
}
