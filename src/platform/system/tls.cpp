/*
 * Runs the client side of a TLS connection over a socket that the caller has opened, without ever
 * waiting for the network. start() sets up the session and the host that the certificate must
 * match; then come handshake(), and read() and write(). When the socket isn't ready, these return
 * WantRead or WantWrite, and the caller repeats the call once it is. OpenSSL reaches the socket
 * through a BIO of our own, whose retry flags failure() later sees as those two values.
 */
#include "platform/tls.h"

#include <cerrno>
#include <utility>

#include <arpa/inet.h>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>

namespace platform {

namespace {

// The function is part of the type, so the pointers below needn't store it.
template <class T, void (*release)(T*)>
struct Releaser {
    void operator()(T* object) const { release(object); }
};
using Context = std::unique_ptr<SSL_CTX, Releaser<SSL_CTX, SSL_CTX_free>>;
using Session = std::unique_ptr<SSL, Releaser<SSL, SSL_free>>;

// Reports the result of a transfer to OpenSSL. We read and write the socket ourselves, since OpenSSL would wait if the
// socket is blocking, and the signal SIGPIPE would end the program if the connection was closed.
int transferred(BIO* bio, ssize_t count, int retry) {
    // Flags left from an earlier attempt would make a real error look like a reason to retry.
    BIO_clear_retry_flags(bio);
    if (count == 0 && retry == BIO_FLAGS_READ) BIO_set_flags(bio, BIO_FLAGS_IN_EOF);
    // For example, recv() fails with EAGAIN: the flags say "read" and "retry", SSL_get_error()
    // gives SSL_ERROR_WANT_READ, and the caller gets WantRead. Other errors set no flag and end as
    // Failed.
    if (count < 0 && (errno == EAGAIN || errno == EINTR)) BIO_set_flags(bio, retry | BIO_FLAGS_SHOULD_RETRY);
    return static_cast<int>(count);
}

// The pointer itself holds the number, so there is nothing to release, and freeing the BIO leaves
// the socket open.
int descriptorOf(BIO* bio) { return static_cast<int>(reinterpret_cast<intptr_t>(BIO_get_data(bio))); }

const BIO_METHOD* socketMethod() {
    static BIO_METHOD* const method = [] {
        BIO_METHOD* made = BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "socket that never waits");
        BIO_meth_set_read(made, [](BIO* bio, char* to, int size) {
            return transferred(bio, recv(descriptorOf(bio), to, static_cast<size_t>(size), MSG_DONTWAIT),
                               BIO_FLAGS_READ);
        });
        BIO_meth_set_write(made, [](BIO* bio, const char* from, int size) {
            return transferred(bio,
                               send(descriptorOf(bio), from, static_cast<size_t>(size), MSG_DONTWAIT | MSG_NOSIGNAL),
                               BIO_FLAGS_WRITE);
        });
        BIO_meth_set_ctrl(made, [](BIO* bio, int command, long, void*) -> long {
            // Flushing succeeds at once, since we buffer nothing; OpenSSL would take 0 for a
            // failure. Other commands aren't supported and give 0.
            return command == BIO_CTRL_FLUSH || (command == BIO_CTRL_EOF && BIO_test_flags(bio, BIO_FLAGS_IN_EOF));
        });
        return made;
    }();
    return method;
}

Context makeContext() {
    Context context(SSL_CTX_new(TLS_client_method()));
    if (!context || !SSL_CTX_set_min_proto_version(context.get(), TLS1_2_VERSION) ||
        !SSL_CTX_set_default_verify_paths(context.get()))
        return nullptr;
    // The handshake fails unless the certificate leads to an authority that the system's store
    // contains.
    SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, nullptr);
    // Many servers close the connection without the closing message. Callers know from the length whether everything
    // has arrived.
    SSL_CTX_set_options(context.get(), SSL_OP_IGNORE_UNEXPECTED_EOF | SSL_OP_NO_RENEGOTIATION);
    // write() may therefore send only a part, and a repeated call may pass the same bytes from
    // another address.
    SSL_CTX_set_mode(context.get(), SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
    return context;
}

bool expectHost(SSL* session, const std::string& host) {
    // For OpenSSL, an empty name means any host, and a name that begins with a dot means all hosts below it.
    if (host.empty() || host.front() == '.' || host.find('\0') != std::string::npos) return false;
    in6_addr address;
    // Only whether the text parses matters here. Certificates list IP addresses apart from names,
    // and the server name extension below is for names only.
    if (inet_pton(AF_INET, host.c_str(), &address) == 1 || inet_pton(AF_INET6, host.c_str(), &address) == 1)
        return X509_VERIFY_PARAM_set1_ip_asc(SSL_get0_param(session), host.c_str());
    SSL_set_hostflags(session, X509_CHECK_FLAG_NO_PARTIAL_WILDCARDS);
    // The first call sets the name to check in the certificate, the second tells the server which
    // host we want, so that it can choose its certificate.
    return SSL_set1_host(session, host.c_str()) && SSL_set_tlsext_host_name(session, host.c_str());
}

}  // namespace

struct TlsClient::Impl {
    Session session;
    std::string error;

    // Converts the error of the last call to one of our values. `count` is the result of that call, 0 or less.
    int failure(int count) {
        // Also looks at the thread's error queue, which is why each caller empties the queue
        // before its operation.
        const int reason = SSL_get_error(session.get(), count);
        if (reason == SSL_ERROR_WANT_READ) return WantRead;
        if (reason == SSL_ERROR_WANT_WRITE) return WantWrite;

        const long refused = SSL_get_verify_result(session.get());
        const char* detail = ERR_reason_error_string(ERR_peek_last_error());
        // A rejected certificate has the most precise reason, so it goes first.
        error = refused != X509_V_OK ? X509_verify_cert_error_string(refused) : detail ? detail : "connection lost";
        SSL_set_quiet_shutdown(session.get(), 1);  // no closing message, since the session is broken
        return Failed;
    }
};

TlsClient::TlsClient() : impl_(std::make_unique<Impl>()) {}
TlsClient::~TlsClient() = default;

bool TlsClient::start(int descriptor, const std::string& host) {
    impl_->error.clear();
    impl_->session.reset();
    // The session holds its own reference to the context, so ours may end with this function.
    const Context context = makeContext();
    Session session(context ? SSL_new(context.get()) : nullptr);
    BIO* socket = session ? BIO_new(socketMethod()) : nullptr;
    if (!socket || !expectHost(session.get(), host)) {
        // Until SSL_set_bio(), the BIO still belongs to us. Null is allowed.
        BIO_free(socket);
        impl_->error = "can't start a secure connection to \"" + host + "\"";
        return false;
    }
    BIO_set_data(socket, reinterpret_cast<void*>(intptr_t{descriptor}));
    BIO_set_init(socket, 1);
    // Takes over the BIO. As it serves both directions, this uses up just one reference.
    SSL_set_bio(session.get(), socket, socket);
    SSL_set_connect_state(session.get());
    impl_->session = std::move(session);
    return true;
}

int TlsClient::handshake() {
    if (!impl_->session) return Failed;
    ERR_clear_error();
    const int done = SSL_do_handshake(impl_->session.get());
    return done == 1 ? 0 : impl_->failure(done);
}

int TlsClient::read(void* to, int count) {
    if (!impl_->session) return Failed;
    ERR_clear_error();
    const int got = SSL_read(impl_->session.get(), to, count);
    if (got > 0) return got;
    // 0 is the end of the data: a closing message or, because of the option in makeContext(), a
    // plain end of the connection.
    return SSL_get_error(impl_->session.get(), got) == SSL_ERROR_ZERO_RETURN ? 0 : impl_->failure(got);
}

int TlsClient::write(const void* data, int count) {
    if (!impl_->session) return Failed;
    // SSL_write() has no defined result for an empty buffer.
    if (count <= 0) return 0;
    ERR_clear_error();
    const int sent = SSL_write(impl_->session.get(), data, count);
    return sent > 0 ? sent : impl_->failure(sent);
}

// These bytes have already left the socket, so waiting for the socket wouldn't report them.
int TlsClient::pending() const { return impl_->session ? SSL_pending(impl_->session.get()) : 0; }

void TlsClient::close() {
    // Sends the closing message without waiting for the server's. Before the handshake is
    // complete, SSL_shutdown() would only fail.
    if (impl_->session && SSL_is_init_finished(impl_->session.get())) SSL_shutdown(impl_->session.get());
    impl_->session.reset();
    ERR_clear_error();
}

std::string TlsClient::error() const { return impl_->error; }

}  // namespace platform
