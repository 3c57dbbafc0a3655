// The client side of TLS on a connected socket. No function waits: the caller has to poll the socket. The server's
// certificate and host name are always checked, with the certificates that the system trusts and those in
// SSL_CERT_FILE. Callable from any thread.
#pragma once

#include <memory>
#include <string>

namespace platform {

class TlsClient {
public:
    enum { WantRead = -1, WantWrite = -2, Failed = -3 };

    TlsClient();
    ~TlsClient();
    TlsClient(const TlsClient&) = delete;
    TlsClient& operator=(const TlsClient&) = delete;

    bool start(int descriptor, const std::string& host);  // the caller still owns the descriptor
    int handshake();                                      // 0 when finished, otherwise one of the values above
    int read(void* to, int count);                        // the number of bytes read; 0 if the connection was closed
    int write(const void* data, int count);
    int pending() const;  // the number of bytes that can be read without waiting for the socket
    void close();
    std::string error() const;

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

}  // namespace platform
