// The paper: what has been printed, as text of 32 columns and as dots, and how printing goes on.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace emulator {

std::string amount(std::int64_t kopecks);  // "15.75"

class Tape {
  public:
    static constexpr std::size_t width = 32;

    void line(const std::string& text);  // what is too long goes on in the next line
    void middle(const std::string& text);
    void ends(const std::string& left, const std::string& right);
    void feed(int lines);
    void picture(const std::vector<std::vector<bool>>& lines);

    // A document begins after the last cut. A silent one leaves no trace.
    void begin(bool silent);
    void cut();
    bool repeat();  // the last document; false when there is none

    // Each thing printed lasts for so many polls: questions for the status and refused commands.
    void takes(int polls) { polls_ = polls; }
    void start();  // after a command that prints
    void poll();
    bool busy() const { return left_ > 0; }

    // The paper ends while the next thing is printed. New paper waits for the command to go on.
    enum class Paper { There, Ended, Replaced };
    void runOut() { runsOut_ = true; }
    void load();
    void goOn();
    Paper paper() const { return paper_; }

    const std::string& text() const { return text_; }
    std::string picture() const;  // a PGM file, where lines of text are white
    void clear();

  private:
    static constexpr std::size_t widthInDots = 384, textHeight = 24;

    std::string text_;
    std::string dots_;  // a byte for each
    std::string document_, last_;
    bool silent_ = false;
    int polls_ = 0, left_ = 0;
    bool runsOut_ = false;
    Paper paper_ = Paper::There;
};

}  // namespace emulator
