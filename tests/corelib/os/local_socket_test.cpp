/*
 * Starts LPipeListenerWithThreads in this very process and connects to it as a client. Echo reads
 * a text to its end before it answers, so a client has to shut down its writing side first;
 * otherwise both sides wait for each other until the 30 seconds in ReadAll are over. The other
 * tests cover a socket file without a listener and the limits on path and name length.
 */
#include "corelib/os/local_socket.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/stat.h>

#include "corelib/files/path.h"
#include "tests/support/scratch.h"

namespace {

// Reads until the other side closes.
std::string ReadAll(LTaskContext& task, int socket) {
    std::string text;
    LWaitSet set;
    set.Add(socket);
    while (task.WaitAny(set, 30000) == LWait::Ready) {
        char block[1000];
        const ssize_t got = read(socket, block, sizeof block);
        if (got <= 0) break;
        text.append(block, static_cast<size_t>(got));
    }
    return text;
}

void Echo(LTaskContext& task, int socket) {
    const std::string text = ReadAll(task, socket);
    // A client that closed at once sent nothing and expects no answer.
    if (text.empty()) return;
    EXPECT_EQ(write(socket, text.data(), text.size()), static_cast<ssize_t>(text.size()));
}

}  // namespace

TEST(LocalSocket, ServesSeveralClientsAtOnce) {
    EXPECT_FALSE(ConnectLocalSocket("Test"));
    LPipeListenerWithThreads listener;
    ASSERT_TRUE(listener.Start("Test", Echo));
    struct stat info;
    ASSERT_EQ(stat(GetLocalSocketPath("Test").c_str(), &info), 0);
    EXPECT_EQ(info.st_mode & 0777, 0600u);

    ConnectLocalSocket("Test").Close();  // a client that disconnects at once
    std::vector<LDescriptor> clients;
    for (int i = 0; i < 20; ++i) {
        clients.push_back(ConnectLocalSocket("Test"));
        ASSERT_TRUE(clients.back()) << i;
    }
    LPlainTaskContext task;
    // The last client is served first while the earlier ones are connected but silent, so a
    // listener that took one client after another would get stuck here.
    for (size_t i = clients.size(); i-- > 0;) {
        const std::string text = "Привет " + std::to_string(i);
        EXPECT_EQ(write(clients[i].Get(), text.data(), text.size()), static_cast<ssize_t>(text.size()));
        // Ends the text for Echo but leaves the other direction open for the answer.
        shutdown(clients[i].Get(), SHUT_WR);
        EXPECT_EQ(ReadAll(task, clients[i].Get()), text);
    }

    const LDescriptor silent = ConnectLocalSocket("Test");
    listener.Stop();  // doesn't wait for the silent client
    EXPECT_FALSE(ConnectLocalSocket("Test"));
    EXPECT_FALSE(FileExists(GetLocalSocketPath("Test")));
}

TEST(LocalSocket, TakesOverFromTheDead) {
    const std::string path = GetLocalSocketPath("Dead");
    // Makes a socket file that nobody listens on, like one whose program died. Start must replace
    // it rather than fail because the path exists.
    ASSERT_EQ(mknod(path.c_str(), S_IFSOCK | 0600, 0), 0);
    EXPECT_FALSE(ConnectLocalSocket("Dead"));
    LPipeListenerWithThreads listener;
    EXPECT_TRUE(listener.Start("Dead", Echo));
    EXPECT_TRUE(ConnectLocalSocket("Dead"));
}

TEST(LocalSocket, WorksInAFolderWithALongPath) {
    // A Unix socket address on Linux has room for 108 bytes of path, which this folder alone
    // exceeds.
    const std::string folder = JoinPath(ScratchFolder(), std::string(200, 'x'));
    ASSERT_EQ(mkdir(folder.c_str(), 0700), 0);
    const std::string before = getenv("XDG_RUNTIME_DIR") ? getenv("XDG_RUNTIME_DIR") : "";
    setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);
    LPipeListenerWithThreads listener;
    EXPECT_TRUE(listener.Start("Far", Echo));
    EXPECT_TRUE(GetLocalSocketPath("Far").starts_with(folder));
    EXPECT_TRUE(ConnectLocalSocket("Far"));
    setenv("XDG_RUNTIME_DIR", before.c_str(), 1);
}

TEST(LocalSocket, RefusesLongNames) {
    LPipeListenerWithThreads listener;
    EXPECT_FALSE(listener.Start(std::string(110, 'x'), Echo));
}
