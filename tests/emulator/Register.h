// A fiscal register to test against: it speaks over real TCP connections and pseudo-terminals,
// answers from a table, writes down every byte, and misbehaves on request.
//
// It shares no encoding code with the driver, so that a mistake cannot cancel itself out. All
// functions may be called while hosts are connected.
#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "emulator/Line.h"

namespace emulator {

enum class Fault {
    None,
    Deaf,        // the command never arrives: no acknowledgement, nothing executed
    LoseAnswer,  // executed and acknowledged, but the answer goes out only when asked for; in plain
                 // transfer ahead of the next one
    Late,        // the answer comes after `amount` milliseconds
    Damage,      // byte `amount` of the answer's frame is changed, or its last one
    Twice,       // the answer goes out twice
    Cut,         // the connection ends after `amount` bytes of the answer's frame
    Misnumber,   // the answer's frame number is `amount` too high, where frames have one
    Restart,     // executed, but the register restarts before it answers
    Vanish,      // executed, and from then on nobody hears anything of the register; with an
                 // `amount` it also refuses connections
    Restarted,   // the register has restarted shortly before, and nobody has noticed
};

enum class Protocol {
    Standard,
    Second,  // 2.0
    Third,   // 3.0
    Babble,  // a device that says 05 all the time
};

struct Mishap {
    Bytes command;
    Fault fault = Fault::None;
    int amount = 0;
    int occurrence = 1;
};

class Register {
  public:
    Register();
    ~Register();

    // How hosts reach it. Several connections may stand at once.
    int listen(int port = 0);    // TCP on 127.0.0.1; gives the port, a free one for 0
    std::string openTerminal();  // the device of a new pseudo-terminal
    void disconnectAll();        // hosts find it gone when this returns
    // A serial line that can be pulled out and plugged in again, under a name of the test's choice.
    void plugIn(const std::string& device);
    void pullOut(const std::string& device);  // with all other connections
    // Terminals hear only hosts with this speed, until one of them sets another; 0 for any.
    void setSpeed(int bitsPerSecond);
    // What a restart (FE F3) leads to on a serial line. The register is back when it returns.
    void restartInto(std::function<void(Line&)> loader);
    void stayInLoader(bool stays) { isInLoader_ = stays; }  // when the next line is plugged in
    bool isInLoader() const { return isInLoader_; }
    void speak(Protocol protocol);  // on the connections that come after

    void setModel(int model, int majorProtocol = 1, int minorProtocol = 14);

    // Commands that begin with `command` are answered with `answer`: code, error byte, payload. The
    // longest entry counts; a command without one gets error 0x37. With `times`, only so many.
    void answer(const std::string& command, const std::string& answer, int times = always);
    static constexpr int always = -1;

    // Carries out the next command that begins so, and then answers this all the same.
    void answerAfterwards(const std::string& command, const std::string& answer);

    // Answers the other commands before the register's own answers do; nothing for one it lacks.
    using Program = std::function<std::optional<Bytes>(const Bytes& command)>;
    void use(Program program);

    // The `occurrence`-th command from now on that begins so goes wrong.
    void misbehave(const std::string& command, Fault fault, int amount = 0, int occurrence = 1);
    void fallSilent(bool silent);  // no reaction to anything
    bool behave();                 // again, in every way; gives whether all mishaps have happened
    void onRestart(std::function<void()> loss);  // what the till behind it forgets then
    void onVanish(std::function<void()> listener);
    // The byte at `position` of all that the host ('H') or the register ('R') says from now on.
    void disturb(char who, int position, Slip slip);

    int executed(const std::string& command) const;
    std::vector<std::string> takeCommands();  // executed since the last call, in hexadecimal

    // "H 05" for what the host sent, "R 15" for what the register sent, a line for each piece.
    std::string transcript() const;
    void clearTranscript();
    void onPiece(std::function<void(const std::string&)> listener);  // called with each such line

    // For the frame protocols: one command's work, and what is to go wrong with it.
    Bytes execute(const Bytes& command);
    // Where frames are numbered: a number that was the last one gets the same answer again, the
    // next one is executed, any other is not. Gives the number that the register has reached.
    std::uint16_t executeOnce(std::uint16_t number, const Bytes& command, Bytes& answer);
    std::uint16_t lastNumber() const;
    void takeNumber(std::uint16_t number);  // as if another host had used it for a command
    Mishap takeMishap(const Bytes& command);
    void restart(Line& line) const;
    bool silent() const;

  private:
    struct Connection {
        Connection(int descriptor, Register& device, Protocol protocol);
        Line line;
        std::jthread thread;
    };

    void accept(int listener);
    void serve(int descriptor);
    void note(char who, const Bytes& bytes);
    Slip slip(char who);
    Bytes perform(const Bytes& command);  // under the lock
    void forget();                        // as a restart does
    Bytes answerTo(const Bytes& command);
    bool hears(int descriptor);

    mutable std::mutex mutex_;
    struct Answer {
        Bytes bytes;
        int times;
    };
    using Answers = std::map<Bytes, Answer>;  // by the start of the command
    static std::optional<Bytes> take(Answers& answers, const Bytes& command);

    Answers answers_;
    Answers falseAnswers_;
    Answers ownAnswers_;  // without a test or a program that know better
    Program program_;
    std::vector<Mishap> mishaps_;
    std::vector<Bytes> executed_;
    std::size_t taken_ = 0;  // of them
    std::string transcript_;
    std::function<void(const std::string&)> listener_;
    bool silent_ = false;
    Protocol protocol_ = Protocol::Standard;
    std::function<void(Line&)> loader_;
    std::atomic<bool> isInLoader_ = false;
    std::function<void()> loss_, vanished_;
    bool restarts_ = false, vanishes_ = false;  // behind the next command
    bool refuses_ = false;                      // connections
    int speed_ = 0, nextSpeed_ = 0;  // the second one from the first byte that comes with it
    std::uint16_t lastNumber_ = 0;
    Bytes lastAnswer_;
    char disturbed_ = 0;  // whose bytes
    int untilSlip_ = 0;
    Slip slip_ = Slip::None;

    std::vector<int> listening_;
    std::vector<int> terminals_;  // the devices' own ends, held open between hosts
    std::vector<std::jthread> acceptors_;
    std::list<Connection> connections_;
};

}  // namespace emulator
