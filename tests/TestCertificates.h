// A server's and a client's certificate, each its own authority, in a test's own folder.
#pragma once

#include <stdexcept>

#include "TestFolder.h"
#include "emulator/HttpsServer.h"
#include "platform/HttpsClient.h"
#include "platform/Programs.h"

// Gives what it says, and throws when it fails.
inline std::string openssl(std::vector<std::string> words) {
    words.insert(words.begin(), "openssl");
    const talvex::ProgramResult result = talvex::runProgram(words);
    // The program's own error output becomes the message, so a failed test shows why no
    // certificate was made.
    if (result.exitCode != 0) throw std::runtime_error(result.errors);
    return result.output;
}

class TestCertificates {
  public:
    TestCertificates() {
        for (const char* name : {"server", "client"})
            openssl({"req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256",
                     "-nodes", "-days", "2", "-subj", std::string("/CN=") + name, "-addext",
                     "subjectAltName=IP:127.0.0.1", "-keyout", file(std::string(name) + ".key"),
                     "-out", file(std::string(name) + ".pem")});
    }

    std::string file(const std::string& name) const { return folder_.path() / name; }
    emulator::HttpsServer::Identity server() const {
        return {file("server.pem"), file("server.key"), file("client.pem")};
    }
    talvex::HttpsClient client() const {
        talvex::HttpsClient client;
        client.certificate = file("client.pem");
        client.key = file("client.key");
        client.authority = file("server.pem");
        return client;
    }

  private:
    // It exists before the constructor's body writes into it and is removed with this object, so
    // the paths from server() and client() serve only while the object lives.
    TestFolder folder_;
};
