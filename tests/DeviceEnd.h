// The device's end of a line, in the hands of a test.
#pragma once

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <stdlib.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>
#include <vector>

#include "platform/Bytes.h"
#include "platform/Descriptor.h"
#include "platform/SettingsStore.h"

class DeviceEnd {
  public:
    DeviceEnd() = default;
    explicit DeviceEnd(talvex::Descriptor descriptor) : descriptor_(std::move(descriptor)) {}

    void send(const talvex::Bytes& data) {
        for (talvex::ByteView left = data; !left.empty();)
            left = left.subspan(write(descriptor_.get(), left.data(), left.size()));
    }
    // Fewer when they do not come in time.
    talvex::Bytes receive(std::size_t count) {
        talvex::Bytes data(count);
        std::size_t done = 0;
        pollfd item = {descriptor_.get(), POLLIN, 0};
        while (done < count && poll(&item, 1, 5000) > 0) {
            const ssize_t arrived = read(descriptor_.get(), data.data() + done, count - done);
            if (arrived <= 0) break;
            done += arrived;
        }
        data.resize(done);
        return data;
    }
    // Another program speaks for the device, on its standard input and output, until it ends.
    void handTo(const std::vector<std::string>& words) {
        std::vector<char*> arguments;
        for (const std::string& word : words) arguments.push_back(const_cast<char*>(word.c_str()));
        arguments.push_back(nullptr);
        posix_spawn_file_actions_t files;
        posix_spawn_file_actions_init(&files);
        posix_spawn_file_actions_adddup2(&files, descriptor_.get(), STDIN_FILENO);
        posix_spawn_file_actions_adddup2(&files, descriptor_.get(), STDOUT_FILENO);
        pid_t program = 0;
        if (posix_spawn(&program, arguments[0], &files, nullptr, arguments.data(), environ) == 0)
            waitpid(program, nullptr, 0);
        posix_spawn_file_actions_destroy(&files);
    }
    int descriptor() const { return descriptor_.get(); }
    void unplug() { descriptor_.reset(); }

  protected:
    talvex::Descriptor descriptor_;
};

// An entry of the port map.
inline void nameDevice(const std::string& portName, const std::string& path) {
    talvex::changeSettings(talvex::SettingsRoot::User, [&](talvex::SettingsKey& root) {
        root.make("SOFTWARE\\Veltaria\\Talvex\\SerialPorts").values[portName] = path;
    });
}

// The computer that runs the tests has ports of its own, which are none of their business.
inline void hideSystemPorts() {
    talvex::changeSettings(talvex::SettingsRoot::User, [](talvex::SettingsKey& root) {
        auto& map = root.make("SOFTWARE\\Veltaria\\Talvex\\SerialPorts").values;
        for (int i = 1; i <= 256; ++i)
            map.emplace("COM" + std::to_string(i), std::string("/dev/missing"));
    });
}

// A pseudo-terminal as a serial device. It starts in cooked mode, as terminals do.
class Terminal : public DeviceEnd {
  public:
    Terminal() : DeviceEnd(talvex::Descriptor(posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC))) {
        grantpt(descriptor_.get());
        unlockpt(descriptor_.get());
        char name[128];
        ptsname_r(descriptor_.get(), name, sizeof name);
        path_ = name;
    }
    explicit Terminal(const std::string& portName) : Terminal() { nameDevice(portName, path_); }

    const std::string& path() const { return path_; }

  private:
    std::string path_;
};

// One that is still there after the driver has closed it, as a device that hears single commands.
class LastingTerminal : public Terminal {
  public:
    explicit LastingTerminal(const std::string& portName)
        : Terminal(portName), held_(open(path().c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC)) {}

  private:
    talvex::Descriptor held_;
};
