// What the program of the driver's windows is, apart from its main function; tests run it in a
// process of their own.
#pragma once

#include <QApplication>
#include <string_view>

#include "platform/MessageSocket.h"

namespace talvex {

class Application final : public QApplication {
  public:
    Application(int& argc, char** argv);  // ends the process when there is no screen
};

// Shows the window over a line to the object that it belongs to, and returns when it is closed.
void runWindow(std::string_view name, MessageSocket line);

}  // namespace talvex
