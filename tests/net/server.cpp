/*
 * Starts Python servers for tests and gives them certificates. The first server with TLS has
 * openssl create an authority and four certificates, and later ones in the same process reuse that
 * folder. Server passes everything on the command line and waits until the script prints its port.
 * RawServer exchanges files with its script: Reply writes what to answer, and Request reads what
 * came in.
 */
#include "tests/net/server.h"

#include <cstdlib>
#include <filesystem>

#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "tests/support/scratch.h"

namespace {

// A certificate authority that this program trusts, and certificates for 127.0.0.1 from it and from others.
const std::string& CertificateFolder() {
    static const std::string folder = [] {
        const std::string made = ScratchFolder();
        EXPECT_TRUE(WriteWholeFile(
            made + "/ca.conf",
            "[ca]\ndefault_ca=a\n[a]\ndatabase=index\nserial=serial\nnew_certs_dir=.\ndefault_md=sha256\n"
            "policy=p\nunique_subject=no\n[p]\ncommonName=supplied\n[here]\nsubjectAltName=IP:127.0.0.1\n"
            "[there]\nsubjectAltName=DNS:example.org\n"));
        // openssl ca keeps its list of issued certificates and the next number in these two files,
        // and expects to find them.
        EXPECT_TRUE(WriteWholeFile(made + "/index", ""));
        EXPECT_TRUE(WriteWholeFile(made + "/serial", "01"));
        const std::string begin = "cd " + made + " && openssl ";
        const std::string key = "-newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes ";
        RunTool(begin + "req -x509 " + key + "-keyout ca.key -out ca.pem -subj /CN=Authority 2>&1");
        RunTool(begin + "req -new " + key + "-keyout key.pem -out request.pem -subj /CN=Server 2>&1");
        // One request is signed three times under the same name, which unique_subject=no permits.
        // The second result differs from the good one only in its host, the third only in its
        // period, so a test can tell which check refused it.
        const std::string sign = begin + "ca -batch -config ca.conf -cert ca.pem -keyfile ca.key -in request.pem ";
        RunTool(sign + "-extensions here -days 30 -out good.pem 2>&1");
        RunTool(sign + "-extensions there -days 30 -out otherhost.pem 2>&1");
        RunTool(sign + "-extensions here -startdate 20200101000000Z -enddate 20200201000000Z -out expired.pem 2>&1");
        RunTool(begin +
                "req -x509 -key key.pem -out selfsigned.pem -subj /CN=Server -addext subjectAltName=IP:127.0.0.1");
        // OpenSSL reads this variable when it loads its default authorities, so a server with TLS
        // must be created before a client does that.
        setenv("SSL_CERT_FILE", (made + "/ca.pem").c_str(), 1);
        return made;
    }();
    return folder;
}

std::vector<std::string> CertificateArguments(Identity identity) {
    if (identity == Identity::Plain) return {};
    // Indexed by the value of Identity, so the order must match the enum: Expired is 3 and gives
    // /expired.pem. Plain has returned above and leaves index 0 unused.
    constexpr const char* kNames[] = {"", "/good.pem", "/otherhost.pem", "/expired.pem", "/selfsigned.pem"};
    return {CertificateFolder() + kNames[static_cast<int>(identity)], CertificateFolder() + "/key.pem"};
}

}  // namespace

Server::Server(const std::string& file, const std::vector<std::string>& arguments, Identity identity)
    : isPlain_(identity == Identity::Plain) {
    LCommand command = {"/usr/bin/python3", std::string(SERVERS) + "/" + file};
    command.insert(command.end(), arguments.begin(), arguments.end());
    const std::vector<std::string> certificate = CertificateArguments(identity);
    command.insert(command.end(), certificate.begin(), certificate.end());
    EXPECT_TRUE(process_.Start(command));
    LWaitSet printed;
    printed.Add(process_.OutputDescriptor());
    // The port may come in pieces, so this reads on until the newline. The time limit holds for
    // each wait, not for all of them together.
    while (!port_.ends_with('\n') && printed.Poll(20'000) && process_.ReadOutput(port_)) {
    }
    EXPECT_TRUE(port_.ends_with('\n')) << file << " doesn't start";
    port_.resize(port_.find('\n'));
}

RawServer::RawServer(Identity identity) : folder_(ScratchFolder()), server_("raw_server.py", {folder_}, identity) {
    // The script is already running, but no test can ask for its address before this constructor
    // returns.
    std::filesystem::create_directory(folder_ + "/requests");
    std::filesystem::create_directory(folder_ + "/replies");
}

void RawServer::Reply(const std::string& path, const std::string& bytes) const {
    // "/a/b" becomes a_b, so it shares a file with "/a_b". The path must begin with a slash,
    // because the first character is cut off.
    std::string name = path.substr(1);
    for (char& c : name) c = c == '/' ? '_' : c;
    ASSERT_TRUE(WriteWholeFile(folder_ + "/replies/" + name, bytes));
}

std::string RawServer::Request(int number) const {
    return ReadWholeFile(folder_ + "/requests/" + std::to_string(number)).value_or("");
}
