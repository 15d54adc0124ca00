/*
 * Emulates a cash register that hosts reach over TCP or a pseudo-terminal. Each connection has a
 * thread that speaks the chosen frame protocol and passes commands on to be executed; every
 * command is recorded, answered from prepared answers or a program, and may suffer a planned
 * mishap. Tests steer all this from their own thread, so the state is shared under one mutex.
 * Program and listeners are called with that mutex held and must not wait for a thread that needs
 * it.
 */
#include "emulator/Register.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <stdlib.h>
#include <sys/socket.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <stdexcept>
#include <utility>

#include "emulator/Protocols.h"

namespace emulator {

namespace {

// An empty start fits every command.
bool beginsWith(const Bytes& bytes, const Bytes& start) {
    return bytes.size() >= start.size() && std::equal(start.begin(), start.end(), bytes.begin());
}

constexpr int speeds[] = {2400, 4800, 9600, 19200, 38400, 57600, 115200};

// Both tables must keep the same order, as the place in one is used in the other. The speed has to
// be one of those listed.
speed_t speedOf(int bitsPerSecond) {
    constexpr speed_t codes[] = {B2400, B4800, B9600, B19200, B38400, B57600, B115200};
    return codes[std::ranges::find(speeds, bitsPerSecond) - std::begin(speeds)];
}

}  // namespace

Register::Register() {
    answer("13", "13 00 1E");
    answer("14", "14 00");
    answer("FE 04", "FE 00");
    answer("FE 05", "FE 00");
    answer("FE EC", "FE 00 01 02 03 04");
    answer("FE ED", "FE 00");
    answer("FE F3", "FE 00");
    // A register with fiscal storage that speaks protocol 1.14 and counts money in hundredths.
    answer("FC", "FC 00 00 00 01 0E FA 00 DD EC F3 EB FF F2 EE F0");
    answer("F7 01",
           "F7 00 FF 01 01 0C 10 28 00 00 0C 18 01 0C 10 10 "
           "00 1E 00 00 00 1E 00 00 00 00 11 FF 00 28");
    answer("10", "10 00 1E D3 03 04 00 00 A8 D8 00 00 00 00 00 00");
    answer("11",
           "11 00 1E 31 30 26 02 01 02 17 01 05 00 D3 03 04 00 00 "
           "31 30 01 00 01 02 17 19 0C 1A 0C 00 00 01 4E 61 "
           "BC 00 07 00 00 08 01 05 87 83 07 CB 01 00");
    // The answers above become the register's own, which are asked last, and the list that tests
    // fill starts out empty.
    ownAnswers_.swap(answers_);
}

Register::~Register() {
    // Only wakes the accepting threads; each closes its own listener when its loop ends.
    for (const int listener : listening_) shutdown(listener, SHUT_RDWR);
    acceptors_.clear();  // waits for them, so that no connection is added any more
    disconnectAll();
    // Comes after the connections have ended, because reading a master fails once no one holds the
    // other end.
    for (const int terminal : terminals_) close(terminal);
}

Register::Connection::Connection(int descriptor, Register& device, Protocol protocol)
    : line(
          descriptor, [&device](char who, const Bytes& bytes) { device.note(who, bytes); },
          [&device, descriptor](char who) {
              // A byte sent at the wrong speed is lost without asking slip(), so it does not count
              // towards a planned disturbance. The register's own bytes are not checked for speed.
              return who == 'R' || device.hears(descriptor) ? device.slip(who) : Slip::Missing;
          }),
      thread([this, &device, protocol] {
          // The order must follow the values of Protocol, which serve as the index.
          constexpr auto protocols =
              std::array{speakStandardProtocol, speakSecondProtocol, speakThirdProtocol, babble};
          protocols.at(static_cast<std::size_t>(protocol))(line, device);
          line.hangUp();
      }) {}

// Returns the port really used, which listenLocally fills in when 0 was given.
int Register::listen(int port) {
    const int listener = listenLocally(port);
    listening_.push_back(listener);
    acceptors_.emplace_back([this, listener] { accept(listener); });
    return port;
}

void Register::accept(int listener) {
    for (;;) {
        const int connection = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
        if (connection < 0) break;
        const int on = 1;
        // Small pieces leave at once. Otherwise the system could hold them back until earlier ones
        // are acknowledged and blur the timing that tests plan.
        setsockopt(connection, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        serve(connection);
    }
    close(listener);
}

std::string Register::openTerminal() {
    const int master = posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC);
    char name[128];
    if (master < 0 || grantpt(master) < 0 || unlockpt(master) < 0 ||
        ptsname_r(master, name, sizeof name) != 0)
        throw std::runtime_error("cannot open a pseudo-terminal");
    // While no host has the device open, reading the master would fail; this end keeps it alive.
    terminals_.push_back(open(name, O_RDWR | O_NOCTTY | O_CLOEXEC));
    serve(master);
    return name;
}

// The link gives the host a fixed name, whatever name the system chose for the terminal.
void Register::plugIn(const std::string& device) {
    std::filesystem::create_symlink(openTerminal(), device);
}

// The link goes first, so that a host cannot find the device again meanwhile. Every connection is
// ended, not only the one behind this name.
void Register::pullOut(const std::string& device) {
    std::filesystem::remove(device);
    disconnectAll();
}

void Register::serve(int descriptor) {
    const std::lock_guard guard(mutex_);
    if (refuses_) return void(close(descriptor));
    // Built in place in a list, because the connection's thread keeps a pointer to it and it must
    // never move.
    connections_.emplace_back(descriptor, *this, protocol_);
}

// The connections are taken out under the mutex but ended without it: their threads need it for
// notes and slips, and waiting for them while holding it would block both sides. All are cut
// before the first is waited for, so they end together.
void Register::disconnectAll() {
    std::list<Connection> ending;
    {
        const std::lock_guard guard(mutex_);
        ending.swap(connections_);
    }
    for (Connection& connection : ending) connection.line.cut();
}  // waits until each has hung up

// Sets both speeds, so no change is left pending. With 0 the speed is not checked at all.
void Register::setSpeed(int bitsPerSecond) {
    const std::lock_guard guard(mutex_);
    speed_ = nextSpeed_ = bitsPerSecond;
}

// A pseudo-terminal has one set of settings for both ends.
bool Register::hears(int descriptor) {
    const std::lock_guard guard(mutex_);
    termios line = {};
    // On a socket tcgetattr fails, so hosts on TCP are heard at any speed.
    if (speed_ == 0 || tcgetattr(descriptor, &line) < 0) return true;
    const speed_t host = cfgetospeed(&line);
    // A new speed holds from the first byte that the host sends with it. While a change from 4800
    // to 9600 is pending both are heard; after a byte at 9600 the old speed is lost.
    if (host == speedOf(nextSpeed_)) speed_ = nextSpeed_;
    return host == speedOf(speed_);
}

void Register::restartInto(std::function<void(Line&)> loader) {
    const std::lock_guard guard(mutex_);
    loader_ = std::move(loader);
}

void Register::restart(Line& line) const {
    std::unique_lock guard(mutex_);
    // Copied so that the loader runs without the mutex, which its reading and writing on the line
    // need again and again.
    const auto loader = loader_;
    guard.unlock();
    if (loader) loader(line);
}

// Applies to connections made from now on; those that exist keep their protocol.
void Register::speak(Protocol protocol) {
    const std::lock_guard guard(mutex_);
    protocol_ = protocol;
}

void Register::setModel(int model, int majorProtocol, int minorProtocol) {
    const std::lock_guard guard(mutex_);
    // Edits the register's own answer in place. Bytes 4 to 6 start as 01 0E FA, which is protocol
    // 1.14 and model 250.
    Bytes& metrics = ownAnswers_.at(fromHex("FC")).bytes;
    metrics.at(4) = static_cast<std::uint8_t>(majorProtocol);
    metrics.at(5) = static_cast<std::uint8_t>(minorProtocol);
    metrics.at(6) = static_cast<std::uint8_t>(model);
}

// The answer serves every command that begins with `command`, unless a longer entry fits, and goes
// after `times` uses. With 0 an earlier entry is withdrawn.
void Register::answer(const std::string& command, const std::string& answer, int times) {
    const std::lock_guard guard(mutex_);
    answers_[fromHex(command)] = {fromHex(answer), times};
    if (times == 0) answers_.erase(fromHex(command));
}

// The command is carried out as usual, but its result is replaced once by this answer.
void Register::answerAfterwards(const std::string& command, const std::string& answer) {
    const std::lock_guard guard(mutex_);
    falseAnswers_[fromHex(command)] = {fromHex(answer), 1};
}

// The longest fitting start wins: FE 04 is preferred to FE for the command FE 04. The answer is
// copied before its last use erases the entry.
std::optional<Bytes> Register::take(Answers& answers, const Bytes& command) {
    auto best = answers.end();
    for (auto entry = answers.begin(); entry != answers.end(); ++entry) {
        const Bytes& start = entry->first;
        if (!beginsWith(command, start)) continue;
        if (best == answers.end() || start.size() >= best->first.size()) best = entry;
    }
    if (best == answers.end()) return std::nullopt;
    const Bytes answer = best->second.bytes;
    if (best->second.times != always && --best->second.times == 0) answers.erase(best);
    return answer;
}

void Register::use(Program program) {
    const std::lock_guard guard(mutex_);
    program_ = std::move(program);
}

// An occurrence of 1 strikes the next command that begins with `command`, 2 the one after it.
void Register::misbehave(const std::string& command, Fault fault, int amount, int occurrence) {
    const std::lock_guard guard(mutex_);
    mishaps_.push_back({fromHex(command), fault, amount, occurrence});
}

void Register::fallSilent(bool silent) {
    const std::lock_guard guard(mutex_);
    silent_ = silent;
}

void Register::disturb(char who, int position, Slip slip) {
    const std::lock_guard guard(mutex_);
    disturbed_ = who;
    untilSlip_ = position;
    slip_ = slip;
}

Slip Register::slip(char who) {
    const std::lock_guard guard(mutex_);
    // The order of the tests matters: only bytes of the disturbed side are counted down. With
    // position 2 two of them pass and the third gets the slip, which is then used up.
    if (slip_ == Slip::None || who != disturbed_ || untilSlip_-- > 0) return Slip::None;
    return std::exchange(slip_, Slip::None);
}

bool Register::silent() const {
    const std::lock_guard guard(mutex_);
    return silent_;
}

int Register::executed(const std::string& command) const {
    const std::lock_guard guard(mutex_);
    const Bytes start = fromHex(command);
    return static_cast<int>(std::count_if(executed_.begin(), executed_.end(),
                                          [&](const Bytes& c) { return beginsWith(c, start); }));
}

std::vector<std::string> Register::takeCommands() {
    const std::lock_guard guard(mutex_);
    std::vector<std::string> commands;
    // Gives only what came since the last call. The commands stay in the list, so executed() still
    // counts them.
    for (; taken_ < executed_.size(); ++taken_) commands.push_back(toHex(executed_[taken_]));
    return commands;
}

std::string Register::transcript() const {
    const std::lock_guard guard(mutex_);
    return transcript_;
}

void Register::clearTranscript() {
    const std::lock_guard guard(mutex_);
    transcript_.clear();
}

void Register::onPiece(std::function<void(const std::string&)> listener) {
    const std::lock_guard guard(mutex_);
    listener_ = std::move(listener);
}

void Register::note(char who, const Bytes& bytes) {
    const std::lock_guard guard(mutex_);
    const std::string piece = std::string(1, who) + " " + toHex(bytes);
    transcript_ += piece + "\n";
    if (listener_) listener_(piece);
}

Bytes Register::execute(const Bytes& command) {
    const std::lock_guard guard(mutex_);
    return perform(command);
}

// Expects the mutex to be held, as do answerTo(), take() and forget(). Mishaps take effect after
// the command has been carried out, so the host may lose the answer to something that was done.
Bytes Register::perform(const Bytes& command) {
    executed_.push_back(command);
    const bool setsSpeed = command[0] == 0x14 && command.size() > 6 && command[5] == 0;
    // Byte 6 is an index, so 6 means 115200. Only the pending speed changes here; hears() adopts
    // it when the host switches.
    if (setsSpeed && speed_ != 0) nextSpeed_ = speeds[command[6]];
    const Bytes answer = answerTo(command);
    if (std::exchange(restarts_, false)) forget();
    if (std::exchange(vanishes_, false)) {
        silent_ = true;
        if (vanished_) vanished_();
    }
    // Comes last, so that a false answer hides neither the effects of the command nor those of a
    // mishap.
    return take(falseAnswers_, command).value_or(answer);
}

void Register::forget() {
    // From here executeOnce() expects the number 1 next.
    lastNumber_ = 0;
    lastAnswer_.clear();
    if (loss_) loss_();
}

void Register::onVanish(std::function<void()> listener) {
    const std::lock_guard guard(mutex_);
    vanished_ = std::move(listener);
}

// Ends silence and refusals and drops the mishaps still planned. True means that none were left
// over, so a test can tell whether all of them struck.
bool Register::behave() {
    const std::lock_guard guard(mutex_);
    silent_ = restarts_ = vanishes_ = refuses_ = false;
    return std::exchange(mishaps_, {}).empty();
}

void Register::onRestart(std::function<void()> loss) {
    const std::lock_guard guard(mutex_);
    loss_ = std::move(loss);
}

Bytes Register::answerTo(const Bytes& command) {
    // What a test has set goes before the program, and both go before the register's own answers.
    if (const auto given = take(answers_, command)) return *given;
    if (program_)
        if (const auto made = program_(command)) return *made;
    if (const auto own = take(ownAnswers_, command)) return *own;
    // The refusal repeats the command's code, which has two bytes after FF: FF 45 is refused with
    // FF 45 37.
    Bytes refusal = {command[0]};
    if (command[0] == 0xFF && command.size() > 1) refusal.push_back(command[1]);
    refusal.push_back(0x37);
    return refusal;
}

std::uint16_t Register::lastNumber() const {
    const std::lock_guard guard(mutex_);
    return lastNumber_;
}

// Makes the number count as used although nothing was executed. A repeat of it gets the answer set
// here, and the next command needs the number after it.
void Register::takeNumber(std::uint16_t number) {
    const std::lock_guard guard(mutex_);
    lastNumber_ = number;
    lastAnswer_ = fromHex("13 00 63");
}

// Carries out a command only under the number that follows the last one. After 7, number 8
// executes, a second 8 gets the stored answer again, and 10 leaves `answer` untouched; the
// returned number shows the caller where the register stands.
std::uint16_t Register::executeOnce(std::uint16_t number, const Bytes& command, Bytes& answer) {
    const std::lock_guard guard(mutex_);
    // The cast makes 0 follow 65535; the sum alone would be 65536 and match no number.
    if (number == static_cast<std::uint16_t>(lastNumber_ + 1)) {
        lastNumber_ = number;
        lastAnswer_ = perform(command);
    }
    if (number == lastNumber_) answer = lastAnswer_;
    return lastNumber_;
}

Mishap Register::takeMishap(const Bytes& command) {
    const std::lock_guard guard(mutex_);
    for (auto mishap = mishaps_.begin(); mishap != mishaps_.end(); ++mishap) {
        // Each fitting entry passed on the way is counted down, but those behind the one that
        // strikes are not.
        if (!beginsWith(command, mishap->command) || --mishap->occurrence > 0) continue;
        const Mishap taken = *mishap;
        mishaps_.erase(mishap);
        // The next perform() uses up these two marks, while refusing new connections starts at
        // once and lasts until behave() or another mishap.
        restarts_ = taken.fault == Fault::Restart;
        vanishes_ = taken.fault == Fault::Vanish;
        refuses_ = vanishes_ && taken.amount != 0;
        // Here the memory is lost before the command is executed, whereas Restart loses it
        // afterwards in perform().
        if (taken.fault == Fault::Restarted) forget();
        return taken;
    }
    return {};
}

}  // namespace emulator
