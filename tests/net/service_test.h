// What tests of web services share: a simulated service on this machine, a simulated sign-in, and a record of messages.
//
//   class DropboxTest : public ServiceTest {
//       DropboxTest() : ServiceTest("dropbox_server.py", {"DropboxApi", "DropboxSignIn"}) {}
//   };
#pragma once

#include <initializer_list>
#include <string>

#include <gtest/gtest.h>

#include "tests/net/server.h"

// While it exists, requests to the named hosts go to this server, and each sign-in page is confirmed at once.
class Service : public Server {
public:
    Service(const std::string& file, std::initializer_list<const char*> hosts);
    ~Service();

    std::string Get(const std::string& path) const;  // the reply's body, for a signed-in user

    std::string grant = "good";  // the code or token that a sign-in returns
};

class TellingTask : public LPlainTaskContext {
public:
    void SetStatus(const std::string& text) override { told += text; }
    void SetStatusLine(const std::string& text, unsigned line) override {
        if (line < 2) shown += text + "\n";  // dialogs have two lines
    }
    std::string told, shown;
};

class ServiceTest : public testing::Test {
protected:
    ServiceTest(const std::string& file, std::initializer_list<const char*> hosts) : server_(file, hosts) {}

    Service server_;
    TellingTask task_;
};

std::string MakeFile(const std::string& bytes, const std::string& name = "file");
std::string MakeBytes(size_t size);  // contains all byte values, and no two parts are equal
