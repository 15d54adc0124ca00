#include "platform/Programs.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <limits>
#include <system_error>
#include <thread>

#include "platform/Descriptor.h"

namespace talvex {

namespace {

[[noreturn]] void fail(int error, const std::string& what) {
    throw std::system_error(error, std::generic_category(), what);
}

struct Pipe {
    Descriptor reading, writing;

    Pipe() {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) < 0) fail(errno, "pipe");
        reading = Descriptor(ends[0]);
        writing = Descriptor(ends[1]);
    }
};

// What the program is started with: its output into the pipes, and signals as a program expects
// them, whatever the host has done with its own.
class Preparation {
  public:
    Preparation(const Pipe& output, const Pipe& errors) : Preparation() {
        posix_spawn_file_actions_addopen(&files_, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
        posix_spawn_file_actions_adddup2(&files_, output.writing.get(), STDOUT_FILENO);
        posix_spawn_file_actions_adddup2(&files_, errors.writing.get(), STDERR_FILENO);
    }
    explicit Preparation(const MessageSocket& line) : Preparation() {
        posix_spawn_file_actions_adddup2(&files_, line.descriptor(), STDIN_FILENO);
        posix_spawn_file_actions_addopen(&files_, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    }
    // Without a terminal, and a pipe that nobody reads any more is no reason to end.
    void letOutliveHost() {
        sigset_t pipe;
        sigemptyset(&pipe);
        sigaddset(&pipe, SIGPIPE);
        posix_spawnattr_setsigmask(&attributes_, &pipe);
        posix_spawnattr_setflags(&attributes_, usual | POSIX_SPAWN_SETSID);
    }
    ~Preparation() {
        posix_spawnattr_destroy(&attributes_);
        posix_spawn_file_actions_destroy(&files_);
    }
    Preparation(const Preparation&) = delete;
    Preparation& operator=(const Preparation&) = delete;

    pid_t start(const std::vector<std::string>& words,
                const std::vector<std::string>& variables) const {
        std::vector<char*> arguments = pointers(words), environment = pointers(variables);
        // Of two with the same name the first counts.
        environment.pop_back();
        for (char** variable = environ; *variable; ++variable) environment.push_back(*variable);
        environment.push_back(nullptr);
        pid_t program = 0;
        if (const int error = posix_spawnp(&program, arguments[0], &files_, &attributes_,
                                           arguments.data(), environment.data()))
            fail(error, words.front());
        return program;
    }

  private:
    Preparation() {
        posix_spawn_file_actions_init(&files_);
        sigset_t none, all;
        sigemptyset(&none);
        sigfillset(&all);
        posix_spawnattr_init(&attributes_);
        posix_spawnattr_setsigmask(&attributes_, &none);
        posix_spawnattr_setsigdefault(&attributes_, &all);
        posix_spawnattr_setflags(&attributes_, usual);
    }

    static std::vector<char*> pointers(const std::vector<std::string>& texts) {
        std::vector<char*> list;
        for (const std::string& text : texts) list.push_back(const_cast<char*>(text.c_str()));
        list.push_back(nullptr);
        return list;
    }

    static constexpr short usual = POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF;
    posix_spawn_file_actions_t files_;
    posix_spawnattr_t attributes_;
};

// False at the end of the pipe.
bool readSome(int descriptor, std::string& text) {
    std::array<char, 4096> buffer;
    const ssize_t count = read(descriptor, buffer.data(), buffer.size());
    if (count > 0) text.append(buffer.data(), count);
    return count > 0 || (count < 0 && errno == EINTR);
}

}  // namespace

ProgramResult runProgram(const std::vector<std::string>& words, const ProgramRules& rules) {
    Pipe output, errors;
    Preparation preparation(output, rules.joinsErrors ? output : errors);
    if (rules.outlivesHost) preparation.letOutliveHost();
    const pid_t program = preparation.start(words, rules.environment);
    output.writing.reset();
    errors.writing.reset();

    ProgramResult result;
    pollfd items[] = {{output.reading.get(), POLLIN, 0}, {errors.reading.get(), POLLIN, 0}};
    std::string* const texts[] = {&result.output, &result.errors};
    const auto longest = rules.longestSilence.count();
    const int silence = longest > std::numeric_limits<int>::max() ? -1 : static_cast<int>(longest);
    while (items[0].fd >= 0 || items[1].fd >= 0) {
        const int ready = poll(items, std::size(items), silence);
        if (ready == 0) {
            kill(program, SIGKILL);
            break;  // without what its own children may still say
        }
        if (ready < 0) continue;
        for (std::size_t i = 0; i < std::size(items); ++i)
            if (items[i].revents && !readSome(items[i].fd, *texts[i])) items[i].fd = -1;
    }
    int status = 0;
    while (waitpid(program, &status, 0) < 0) {
        // A host that ignores its children leaves nothing to learn.
        if (errno != EINTR) return result;
    }
    result.exitCode = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
    return result;
}

RunningProgram::RunningProgram(const std::vector<std::string>& words, const MessageSocket& line)
    : process_(Preparation(line).start(words, {})) {}

RunningProgram::~RunningProgram() {
    // It ends by itself when the line does. One that hangs meanwhile has nothing left to say.
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(2);
    int result = 0;
    while ((result = waitpid(process_, nullptr, WNOHANG)) == 0 &&
           std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    if (result != 0) return;
    kill(process_, SIGKILL);
    waitpid(process_, nullptr, 0);
}

Path hostProgram() { return std::filesystem::read_symlink("/proc/self/exe"); }

}  // namespace talvex
