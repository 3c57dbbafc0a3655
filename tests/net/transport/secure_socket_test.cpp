/*
 * Checks how host names and ports are read, how addresses are resolved and judged, and how a
 * socket treats lines, the switch to TLS, lost connections and time limits. Nearly everything runs
 * against servers on this machine. The tests with a raw server set its reply first, then connect
 * and send the request that fetches it.
 */
#include "net/transport/secure_socket.h"

#include <thread>

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>

#include "tests/net/server.h"

namespace {

in_addr Address(const char* text) {
    in_addr address{};
    EXPECT_EQ(inet_pton(AF_INET, text, &address), 1);
    return address;
}

}  // namespace

TEST(HostAddresses, FindHosts) {
    // Without a colon the default port 443 applies. A port that is present but unusable gives 0
    // instead: 65536 is one more than 16 bits hold, "80a" has a stray letter, and after the last
    // colon there is nothing.
    const struct {
        const char *text, *host;
        uint16_t port;
    } cases[] = {{"example.org:8080", "example.org", 8080},
                 {"example.org", "example.org", 443},
                 {"example.org:65536", "example.org", 0},
                 {"example.org:80a", "example.org", 0},
                 {"example.org:", "example.org", 0}};
    for (const auto& c : cases) {
        const LHostPort parsed = ParseHostPort(c.text, 443);
        EXPECT_EQ(parsed.host, c.host);
        EXPECT_EQ(parsed.port, c.port) << c.text;
    }
    LPlainTaskContext task;
    LHostAddressList addresses;
    EXPECT_EQ(ResolveHostAddresses(task, "localhost", 10'000, addresses), LResult::Done);
    EXPECT_EQ(addresses.at(0).s_addr, Address("127.0.0.1").s_addr);
    // The top-level domain "invalid" is reserved, so this name can't come to exist.
    EXPECT_EQ(ResolveHostAddresses(task, "nothing.invalid", 10'000, addresses), LResult::Failed);

    for (const char* home : {"10.1.2.3", "127.0.0.1", "169.254.1.1", "172.16.0.1", "172.31.255.255", "192.168.9.9"})
        EXPECT_TRUE(IsPrivateIPv4(Address(home))) << home;
    for (const char* other : {"11.0.0.1", "127.1.0.1", "172.15.0.1", "172.32.0.1", "192.169.0.1", "8.8.8.8"})
        EXPECT_FALSE(IsPrivateIPv4(Address(other))) << other;
}

// As with mail servers: lines in plain text first, then TLS on the same connection.
TEST(SecureSocket, ReadsLinesAndForgetsWhatCameInTheClear) {
    const RawServer plain(Identity::Plain);
    // A line ends at LF, and one CR before it is dropped with it, so "three \r\r\n" keeps its
    // first CR. An empty line is a line too, but "last" has no end and must not be delivered as
    // one.
    plain.Reply("/talk", "one\r\ntwo\nthree \r\r\n\r\nlast");
    LPlainTaskContext task;
    LSecureSocket socket;
    ASSERT_EQ(socket.Connect(task, plain.Host(), 25, 10'000), LResult::Done);
    ASSERT_EQ(socket.SendAll(task, "GET /talk \r\n\r\n"), LResult::Done);
    std::string line;
    for (const char* expected : {"one", "two", "three \r", ""}) {
        EXPECT_EQ(socket.ReceiveLine(task, line), LResult::Done);
        EXPECT_EQ(line, expected);
    }
    EXPECT_EQ(socket.ReceiveLine(task, line), LResult::Failed) << "it was cut off";

    plain.Reply("/talk", "ready\r\ninjected\r\n");
    ASSERT_EQ(socket.Connect(task, plain.Host(), 25, 10'000), LResult::Done);
    ASSERT_EQ(socket.SendAll(task, "GET /talk \r\n\r\n"), LResult::Done);
    EXPECT_EQ(socket.ReceiveLine(task, line), LResult::Done);
    // The server speaks no TLS, so the handshake fails. After that, neither the second plain line
    // may be read nor the password be sent.
    EXPECT_EQ(socket.StartTls(task, 1000), LResult::Failed);
    EXPECT_FALSE(socket.IsOpen());
    EXPECT_EQ(socket.ReceiveLine(task, line), LResult::Failed);
    EXPECT_EQ(socket.SendAll(task, "PASS secret"), LResult::Failed);
}

// After the error of a reset was read once, the system reports a normal end. It must still count as a failure.
TEST(SecureSocket, TellsABrokenConnectionFromAClosedOne) {
    for (const bool isBroken : {true, false}) {
        const RawServer server(Identity::Plain);
        server.Reply("/talk", isBroken ? "data<reset>" : "data");
        LPlainTaskContext task;
        LSecureSocket socket;
        ASSERT_EQ(socket.Connect(task, server.Host(), 80, 10'000), LResult::Done);
        ASSERT_EQ(socket.SendAll(task, "GET /talk \r\n\r\n"), LResult::Done);
        task.Sleep(500);  // the data and the end have arrived
        std::string got(100, '\0');
        size_t count = 0, more = 0;
        // Data that came before the end is delivered in both cases. The difference shows in the
        // next call, which brings no bytes either way.
        EXPECT_EQ(socket.ReceiveSome(task, got.data(), got.size(), count), LResult::Done);
        EXPECT_EQ(got.substr(0, count), "data");
        EXPECT_EQ(socket.ReceiveSome(task, got.data(), got.size(), more), isBroken ? LResult::Failed : LResult::Done);
        EXPECT_EQ(more, 0u);
    }
}

// The time limit is extended while the server takes large amounts.
TEST(SecureSocket, HasPatienceWithASlowReader) {
    // 3,000,000 bytes in steps of 150,000 make 20 steps. With 100 ms after each, reading takes
    // about 2 s, twice the time limit set below.
    constexpr size_t kBytes = 3'000'000, kStep = 150'000;
    const LDescriptor listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    sockaddr_in address{};
    socklen_t size = sizeof address;
    address.sin_family = AF_INET;
    address.sin_addr = Address("127.0.0.1");
    constexpr int kSmallBuffer = 32 << 10;
    // Set before listening, so that the accepted connection inherits it. A small buffer makes the
    // sender wait for the reader.
    setsockopt(listener.Get(), SOL_SOCKET, SO_RCVBUF, &kSmallBuffer, sizeof kSmallBuffer);
    ASSERT_EQ(bind(listener.Get(), reinterpret_cast<const sockaddr*>(&address), size), 0);
    ASSERT_EQ(listen(listener.Get(), 1), 0);
    // Port 0 was bound, so the system has chosen one, and this asks which.
    getsockname(listener.Get(), reinterpret_cast<sockaddr*>(&address), &size);
    size_t arrived = 0;
    std::thread reader([&] {
        const LDescriptor client(accept(listener.Get(), nullptr, nullptr));
        std::string piece(kStep, '\0');
        ssize_t got;
        while ((got = recv(client.Get(), piece.data(), piece.size(), MSG_WAITALL)) > 0) {
            arrived += static_cast<size_t>(got);
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
    });
    LPlainTaskContext task;
    LSecureSocket socket;
    // EXPECT instead of ASSERT while the thread runs: an early return would destroy a joinable
    // thread, which ends the program.
    EXPECT_EQ(socket.Connect(task, "127.0.0.1", ntohs(address.sin_port), 10'000), LResult::Done);
    socket.SetTimeout(1000);
    EXPECT_EQ(socket.SendAll(task, std::string(kBytes, 'a')), LResult::Done);
    // The end of the connection lets the reader leave its loop. Its counter isn't atomic, so it
    // may be read only after the join.
    socket.Disconnect();
    reader.join();
    EXPECT_EQ(arrived, kBytes);
}
