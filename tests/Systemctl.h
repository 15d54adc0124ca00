// A `systemctl` first on the path, which knows one service. What it is told is written into files
// of the folder: its `state`, which is missing while it is not installed, and a `refusal`. It notes
// every order in `orders`. The service's program lies in "my service".
#pragma once

#include <stdlib.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <string>

class Systemctl {
  public:
    explicit Systemctl(const std::filesystem::path& folder)
        : path_(getenv("PATH")), folder_(folder) {
        const auto program = folder / "systemctl";
        std::ofstream(program) << "#!/bin/sh\ncd '" << folder.string() << R"sh('
[ "$1" = --no-ask-password ] && shift
[ -e state ] || { case "$1" in show) echo LoadState=not-found; exit;; esac; exit 5; }
case "$1 $2" in
"show --property=LoadState") echo LoadState=loaded;;
"show --property=ActiveState") echo "ActiveState=$(cat state)";;
"show --property=ExecStart")
    echo "ExecStart={ path=$PWD/my service/ombrith ; argv[]=$PWD/my service/ombrith -q ; pid=0 }";;
*)  echo "$*" >> orders
    [ -e refusal ] && { cat refusal >&2; exit 1; }
    case "$1" in start) echo active > state;; stop) echo inactive > state;; esac;;
esac
)sh";
        chmod(program.c_str(), 0700);
        setenv("PATH", (folder.string() + ":" + path_).c_str(), 1);
        std::filesystem::create_directory(folder / "my service");
    }
    ~Systemctl() { setenv("PATH", path_.c_str(), 1); }
    Systemctl(const Systemctl&) = delete;
    Systemctl& operator=(const Systemctl&) = delete;

    void write(const char* file, const std::string& text) const {
        std::ofstream(folder_ / file) << text;
    }

  private:
    const std::string path_;
    const std::filesystem::path folder_;
};
