// The program itself, in processes of its own, with a home that this test has to itself.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "corelib/os/descriptor.h"

class ProgramTest : public testing::Test {
protected:
    ProgramTest();
    ~ProgramTest() override;

    class Program {
    public:
        explicit Program(const std::vector<std::string>& arguments = {});
        Program(const Program&) = delete;
        ~Program();

        // A command for its driver, as "key Return" or "tree", and the answer. After a crash the process that asks
        // about it is the one to answer.
        std::string Do(const std::string& command) const;
        void Tell(const std::string& command) const;  // one that ends it, so that no answer may come
        void Send(int signal) const;
        int Wait();  // for its end: the exit code, or the signal that ended it as a negative number
        bool IsRunning();

    private:
        int id_ = -1;
        std::optional<int> exit_;
        std::string drive_;
        LDescriptor commands_, answers_;
    };

    static std::string MakeProject(const std::string& path);
    std::string ReadSettings() const;

    const std::string home_;

private:
    const std::string usualHome_, usualRuntime_;
};
