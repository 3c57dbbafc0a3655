// The client's side of TLS on a connected socket. Never waits: the caller polls. The peer's certificate and host name
// are always checked, against the system's trust store and SSL_CERT_FILE. [any]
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

    bool start(int descriptor, const std::string& host);  // the descriptor stays the caller's
    int handshake();                                      // 0: done; else one of the above
    int read(void* to, int count);                        // bytes; 0: closed
    int write(const void* data, int count);
    int pending() const;  // bytes that a read gives without the socket
    void close();
    std::string error() const;

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

}  // namespace platform
