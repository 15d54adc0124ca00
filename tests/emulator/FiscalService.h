// The cloud fiscal service: it takes documents, fiscalises them at once and tells what became of
// them. Tests tell it what to answer instead.
#pragma once

#include <deque>
#include <string>
#include <vector>

#include "emulator/HttpsServer.h"

namespace emulator {

class FiscalService {
  public:
    explicit FiscalService(const HttpsServer::Identity& identity)
        : server(identity, [this](const HttpRequest& request) { return answerTo(request); }) {}

    // Set before the first request. The next requests get these answers, as HttpsServer sends them;
    // a document is taken all the same, unless it is refused with a 400.
    std::deque<std::string> answers;
    std::string receipt = "{}";  // told of every document that was taken

    // Read after the last answer.
    std::vector<std::string> journal;  // the ids of the documents that were taken

    HttpsServer server;

  private:
    std::string answerTo(const HttpRequest& request);
};

}  // namespace emulator
