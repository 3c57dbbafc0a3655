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

class TellingTask : public LPlainTaskContext {
public:
    void SetStatus(const std::string& text) override { told += text; }
    std::string told;
};

class ServiceTest : public testing::Test {
protected:
    // All these hosts are the one server. The user says yes whenever a service asks.
    ServiceTest(const std::string& server, std::initializer_list<const char*> hosts);
    ~ServiceTest() override;

    static std::string MakeFile(const std::string& bytes, const std::string& name = "file");
    static std::string MakeText(size_t bytes);  // no part of it is like another

    const Server server_;
    TellingTask task_;
    std::string grant_ = "good";  // the code or token that the service gives out
};
