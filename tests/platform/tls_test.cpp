/*
 * Runs TlsClient against an OpenSSL server in a thread, joined by a socket pair, so no network is
 * needed. Certificates writes the key files with the openssl tool and EchoServer reads them from
 * that folder, so a test creates the certificates first and lets them outlive the server. What the
 * client trusts comes from SSL_CERT_FILE, which a test sets before calling start. Handshakes with
 * this server go through finish, which polls the socket and tries again. The last test plays a
 * server without TLS itself.
 */
#include "platform/tls.h"

#include <csignal>
#include <cstdlib>
#include <thread>

#include <gmock/gmock.h>
#include <openssl/ssl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include "tests/support/scratch.h"

using platform::TlsClient;

namespace {

// Creates a certificate authority, and a certificate from it for example.test and 10.0.0.1.
class Certificates {
public:
    Certificates() {
        const std::string make =
            "cd " + folder + " && openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes";
        RunTool(make + " -keyout ca.key -out ca.pem -subj /CN=Authority 2>/dev/null");
        RunTool(make + " -keyout key.pem -out cert.pem -subj /CN=Server -CA ca.pem -CAkey ca.key" +
                " -addext subjectAltName=DNS:example.test,IP:10.0.0.1 2>/dev/null");
    }
    const std::string folder = ScratchFolder();
};

// The server at the other end of a socket pair. It sends back what it gets, then closes the connection without a
// message.
class EchoServer {
public:
    explicit EchoServer(const Certificates& certificates) {
        int ends[2];
        EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
        client = ends[0];
        // The thread keeps a reference to the certificates but copies its descriptor, since ends
        // is gone once the constructor returns.
        thread_ = std::thread([&certificates, end = ends[1]] {
            sigset_t pipe;  // a client that refuses the certificate closes the socket while we are still writing
            sigemptyset(&pipe);
            sigaddset(&pipe, SIGPIPE);
            // The mask holds for this thread alone; the client's side has to cope with SIGPIPE
            // itself.
            pthread_sigmask(SIG_BLOCK, &pipe, nullptr);
            SSL_CTX* context = SSL_CTX_new(TLS_server_method());
            SSL_CTX_use_certificate_file(context, (certificates.folder + "/cert.pem").c_str(), SSL_FILETYPE_PEM);
            SSL_CTX_use_PrivateKey_file(context, (certificates.folder + "/key.pem").c_str(), SSL_FILETYPE_PEM);
            SSL* session = SSL_new(context);
            SSL_set_fd(session, end);
            SSL_set_accept_state(session);
            char block[20000];
            // A block that starts with '.' ends the loop without an echo, as do the end of the
            // stream and an error.
            for (int got; (got = SSL_read(session, block, sizeof block)) > 0 && block[0] != '.';)
                SSL_write(session, block, got);
            // No SSL_shutdown comes before this, so the client meets a bare end of stream.
            SSL_free(session);
            SSL_CTX_free(context);
            close(end);
        });
    }
    ~EchoServer() {
        // Closing comes first: it ends a blocked SSL_read in the thread, for which join would
        // otherwise wait forever.
        close(client);
        thread_.join();
    }

    int client;

private:
    std::thread thread_;
};

// Repeats the operation as long as it wants to read or write. Fails the test if the other end doesn't react for five
// seconds.
template <class Operation>
int finish(int descriptor, Operation operation) {
    while (true) {
        const int result = operation();
        if (result != TlsClient::WantRead && result != TlsClient::WantWrite) return result;
        pollfd item{descriptor, static_cast<short>(result == TlsClient::WantRead ? POLLIN : POLLOUT), 0};
        // The result is also 1 if the other end hung up; the next call of operation then reports
        // that. After five silent seconds it is 0.
        if (poll(&item, 1, 5000) != 1) {
            ADD_FAILURE() << "no answer";
            return TlsClient::Failed;
        }
    }
}

}  // namespace

TEST(Tls, ChecksWhoAnswers) {
    const Certificates certificates;
    const struct {
        const char* host;
        bool trusted;
        const char* error;  // null if the certificate is accepted
    } cases[] = {
        {"example.test", true, nullptr},
        {"10.0.0.1", true, nullptr},
        {"other.test", true, "ostname mismatch"},
        {"10.0.0.2", true, "IP address mismatch"},
        {"example.test", false, "unable to get local issuer certificate"},
        {"", true, "can't start"},
        {".test", true, "can't start"},
    };
    for (const auto& c : cases) {
        // Certificates never creates none.pem, so the client knows no authority and refuses even a
        // certificate with the right name.
        setenv("SSL_CERT_FILE", (certificates.folder + (c.trusted ? "/ca.pem" : "/none.pem")).c_str(), 1);
        EchoServer server(certificates);
        TlsClient client;
        const bool accepted =
            client.start(server.client, c.host) && finish(server.client, [&] { return client.handshake(); }) == 0;
        EXPECT_EQ(accepted, c.error == nullptr) << c.host;
        EXPECT_THAT(client.error(), testing::HasSubstr(c.error ? c.error : "")) << c.host;
        // After a refused handshake the data must not go out.
        EXPECT_EQ(client.write("secret", 6), accepted ? 6 : TlsClient::Failed);
    }
    unsetenv("SSL_CERT_FILE");
}

TEST(Tls, CarriesDataAndNeverWaits) {
    const Certificates certificates;
    setenv("SSL_CERT_FILE", (certificates.folder + "/ca.pem").c_str(), 1);
    EchoServer server(certificates);
    TlsClient client;
    ASSERT_TRUE(client.start(server.client, "example.test"));
    ASSERT_EQ(finish(server.client, [&] { return client.handshake(); }), 0) << client.error();

    char byte;
    EXPECT_EQ(client.read(&byte, 1), TlsClient::WantRead);

    std::string sent(1 << 20, '\0'), got;
    // The values run from 65 to 125, so no block starts with '.' (46), which would stop the
    // server. The pattern repeats after 61 bytes, so most lost or swapped pieces show.
    for (size_t i = 0; i < sent.size(); ++i) sent[i] = static_cast<char>('A' + i * 7 % 61);
    char block[5000];
    // Writing and reading take turns because a megabyte may not fit in the socket buffers: if
    // nobody read the echo, the server would block in SSL_write and stop reading. After WantWrite,
    // at stays put, so the same bytes are offered again.
    for (size_t at = 0; got.size() < sent.size();) {
        if (at < sent.size()) {
            const int count = client.write(sent.data() + at, static_cast<int>(sent.size() - at));
            if (count > 0) at += static_cast<size_t>(count);
        }
        const int count = client.read(block, sizeof block);
        if (count > 0) got.append(block, static_cast<size_t>(count));
        ASSERT_NE(count, TlsClient::Failed) << client.error();
    }
    EXPECT_EQ(got, sent);

    EXPECT_EQ(client.write(".", 1), 1);
    EXPECT_EQ(finish(server.client, [&] { return client.read(&byte, 1); }), 0) << "hung up";
    client.write(sent.data(), 1000);  // the connection is closed; writing must not end the program
    client.close();
    EXPECT_EQ(client.read(&byte, 1), TlsClient::Failed);
    unsetenv("SSL_CERT_FILE");
}

// The server doesn't speak TLS, or closes the connection at once.
TEST(Tls, ReportsABrokenServer) {
    for (const std::string answer : {"HTTP/1.0 400 Bad Request\r\n\r\n", ""}) {
        int ends[2];
        ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
        TlsClient client;
        ASSERT_TRUE(client.start(ends[0], "example.test"));
        EXPECT_EQ(client.handshake(), TlsClient::WantRead);
        ASSERT_EQ(write(ends[1], answer.data(), answer.size()), static_cast<ssize_t>(answer.size()));
        close(ends[1]);
        // Answer and hang-up are already in the socket, so a single call must settle it without
        // waiting.
        EXPECT_EQ(client.handshake(), TlsClient::Failed);
        EXPECT_NE(client.error(), "");
        close(ends[0]);
    }
}
