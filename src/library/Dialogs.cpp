// The program that has the driver's windows. The driver starts it with the name of a window and a
// line to the object that the window belongs to, and it ends with either.

#include <thread>

#include "dialogs/Application.h"

int main(int argc, char** argv) {
    using namespace talvex;
    MessageSocket line = MessageSocket::inherited();
    std::thread([end = line.descriptor()] {
        MessageSocket::waitForEnd(end);
        std::_Exit(0);
    }).detach();
    Application application(argc, argv);
    if (argc < 2) return 2;
    runWindow(argv[1], std::move(line));
    std::_Exit(0);
}
