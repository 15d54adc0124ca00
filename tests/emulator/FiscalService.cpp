/*
 * Answers HTTP requests as a service that takes documents and hands out receipts. A POST puts the
 * document's id in the journal, and other requests look ids up there. Prepared answers go first,
 * in order.
 */
#include "emulator/FiscalService.h"

#include <algorithm>

namespace emulator {

namespace {

std::string idIn(const std::string& document) {
    const std::size_t first = document.find("\"id\":");
    // Behind the five characters of "id": the next quote opens the value.
    const std::size_t begin = document.find('"', first + 5) + 1;
    return document.substr(begin, document.find('"', begin) - begin);
}

// The last part of the address, where braces are encoded.
std::string idOf(const std::string& target) {
    std::string id = target.substr(target.rfind('/') + 1);
    // %7Bab%7D becomes {ab}, as the journal has it.
    for (const auto& [code, brace] : {std::pair{"%7B", "{"}, std::pair{"%7D", "}"}})
        if (const std::size_t place = id.find(code); place != id.npos) id.replace(place, 3, brace);
    return id;
}

}  // namespace

std::string FiscalService::answerTo(const HttpRequest& request) {
    const bool isDocument = request.method == "POST";
    std::string answer;
    if (!answers.empty()) {
        answer = answers.front();
        answers.pop_front();
    } else if (isDocument) {
        answer = "201 Created";
    } else {
        const bool known = std::ranges::find(journal, idOf(request.target)) != journal.end();
        answer = known ? "200 OK\n\n" + receipt : "404 Not Found";
    }
    // Any answer but a 400 records the document, even a prepared failure, so it can be found
    // later.
    if (isDocument && !answer.starts_with("400")) journal.push_back(idIn(request.body));
    return answer;
}

}  // namespace emulator
