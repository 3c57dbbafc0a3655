// What tests of web services share: the service on this machine, a user who signs in, and what they are told.
//
//   class DropboxTest : public ServiceTest {
//       DropboxTest() : ServiceTest("dropbox_server.py", {"DropboxApi", "DropboxSignIn"}) {}
//   };
#pragma once

#include <initializer_list>
#include <string>

#include <gtest/gtest.h>

#include "tests/net/server.h"

// As long as it lives, all these hosts are the one server, and the user says yes whenever it asks.
class Service : public Server {
public:
    Service(const std::string& file, std::initializer_list<const char*> hosts);
    ~Service();

    std::string Get(const std::string& path) const;  // what a signed-in user gets

    std::string grant = "good";  // the code or token that it gives out
};

class TellingTask : public LPlainTaskContext {
public:
    void SetStatus(const std::string& text) override { told += text; }
    std::string told;
};

class ServiceTest : public testing::Test {
protected:
    ServiceTest(const std::string& file, std::initializer_list<const char*> hosts) : server_(file, hosts) {}

    Service server_;
    TellingTask task_;
};

std::string MakeFile(const std::string& bytes, const std::string& name = "file");
std::string MakeBytes(size_t size);  // of all values; no part is like another
