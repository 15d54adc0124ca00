#include "emulator/till/Tape.h"

#include <cstdlib>
#include <utility>

#include "emulator/till/Letters.h"

namespace emulator {

std::string amount(std::int64_t kopecks) {
    const std::string cents = std::to_string(std::abs(kopecks) % 100);
    return (kopecks < 0 ? "-" : "") + std::to_string(std::abs(kopecks) / 100) +
           (cents.size() < 2 ? ".0" : ".") + cents;
}

void Tape::line(const std::string& text) {
    if (silent_) return;
    std::string printed;
    std::size_t column = 0;
    for (const char c : text) {
        const bool begins = (c & 0xC0) != 0x80;
        if (begins && column++ == width) {
            printed += '\n';
            column = 1;
        }
        printed += c;
    }
    document_ += printed + "\n";
    text_ += printed + "\n";
    dots_.append(textHeight * widthInDots, '\xFF');
}

// What does not fit on the paper is lost.
void Tape::picture(const std::vector<std::vector<bool>>& lines) {
    line("[" + std::to_string(lines.size()) + "]");
    for (const std::vector<bool>& dots : lines)
        for (std::size_t x = 0; x < widthInDots; ++x)
            dots_ += x < dots.size() && dots[x] ? '\0' : '\xFF';
}

std::string Tape::picture() const {
    const std::size_t height = dots_.size() / widthInDots + textHeight;
    return "P5 " + std::to_string(widthInDots) + " " + std::to_string(height) + " 255\n" + dots_ +
           std::string(textHeight * widthInDots, '\xFF');
}

void Tape::clear() {
    text_.clear();
    dots_.clear();
}

void Tape::middle(const std::string& text) {
    const std::size_t letters = letterCount(text);
    line(std::string(letters < width ? (width - letters) / 2 : 0, ' ') + text);
}

void Tape::ends(const std::string& left, const std::string& right) {
    const bool fits = letterCount(left) + letterCount(right) < width;
    if (!fits) line(left);
    const std::string start = fits ? left : "";
    const std::size_t letters = letterCount(start) + letterCount(right);
    line(start + std::string(letters < width ? width - letters : 0, ' ') + right);
}

void Tape::feed(int lines) {
    for (; lines > 0; --lines) line("");
}

void Tape::begin(bool silent) {
    silent_ = silent;
    document_.clear();
}

void Tape::cut() {
    line("- - - - - - - - - - - - - - - -");
    silent_ = false;
    if (!document_.empty()) last_ = std::exchange(document_, {});
}

bool Tape::repeat() {
    text_ += last_;
    return !last_.empty();
}

void Tape::start() {
    left_ = polls_;
    if (std::exchange(runsOut_, false)) paper_ = Paper::Ended;
}

void Tape::poll() {
    if (left_ > 0) --left_;
}

void Tape::load() {
    if (paper_ == Paper::Ended) paper_ = Paper::Replaced;
}

void Tape::goOn() {
    if (paper_ == Paper::Replaced) paper_ = Paper::There;
}

}  // namespace emulator
