// Sends and receives a gigabyte over TLS, with a server on this machine. It should take at most 1.2 times as long as
// with curl, and less than 50 MB of memory.
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include "corelib/os/process.h"
#include "net/http/client.h"

namespace {

namespace fs = std::filesystem;

// A GiB and a MiB. kBytes must be a multiple of kBlock, or the loop that writes the video would
// make it longer than kBytes.
constexpr uint64_t kBytes = 1 << 30, kBlock = 1 << 20;

// A server with a certificate that it has signed itself.
class Server {
public:
    // Prepares the replies, the file to upload and the certificate, then starts the server and
    // waits for its port. All of this happens before a benchmark's loop and isn't timed.
    Server() {
        // Replaces the X's in folder_ with a unique name, so it must come before the first use of
        // Path().
        mkdtemp(folder_);
        fs::create_directories(Path("replies"));
        fs::create_directories(Path("requests"));
        // The body is written as the marker `<zeros 1073741824>`, not as a gigabyte of real data.
        std::ofstream(Path("replies/file"))
            << "HTTP/1.1 200 OK\r\nContent-Length: " << kBytes << "\r\n\r\n<zeros " << kBytes << ">";
        std::ofstream(Path("replies/taken")) << "HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n";
        std::ofstream video(Path("video"));
        for (uint64_t at = 0; at < kBytes; at += kBlock) video << std::string(kBlock, 'f');

        LPlainTaskContext task;
        // The address has to be in the certificate, because clients compare it with the host in
        // Url().
        RunProgram(task, {"openssl", "req", "-x509", "-newkey", "rsa:2048", "-nodes", "-keyout", Path("key"), "-out",
                          Path("certificate"), "-subj", "/CN=Server", "-addext", "subjectAltName=IP:127.0.0.1"});
        // OpenSSL reads its default certificates from this file, so our client can accept the
        // server. It must be set before the client's first connection, and it replaces the value
        // of an earlier Server.
        setenv("SSL_CERT_FILE", Path("certificate").c_str(), 1);
        process_.Start({"/usr/bin/python3", SERVERS "/raw_server.py", folder_, Path("certificate"), Path("key")});
        LWaitSet printed;
        printed.Add(process_.OutputDescriptor());
        // The port may arrive in pieces, so this reads until the line is complete. It gives up
        // when nothing comes in time or the output ends.
        while (!port_.ends_with('\n') && printed.Poll(10'000) && process_.ReadOutput(port_)) {
        }
        // Removes the line break. The check is needed because pop_back on an empty string is
        // undefined.
        if (!port_.empty()) port_.pop_back();
    }
    // The folder goes first, as members such as process_ are destroyed after this body.
    ~Server() { fs::remove_all(folder_); }

    std::string Path(const std::string& name) const { return std::string(folder_) + "/" + name; }
    std::string Url(const std::string& path) const { return "https://127.0.0.1:" + port_ + path; }

private:
    // An array and not a string constant, because mkdtemp writes into it.
    char folder_[32] = "/tmp/morvane-bench-XXXXXX";
    LProcess process_;
    std::string port_;
};

void Measure(benchmark::State& state, const std::function<bool(LTaskContext& task)>& transfer) {
    LPlainTaskContext task;
    for (auto _ : state) {
        if (!transfer(task)) state.SkipWithError("failed");
    }
    state.SetBytesProcessed(static_cast<int64_t>(kBytes) * state.iterations());
    rusage used;
    // Linux reports KiB, hence the division. Child processes such as curl and the server aren't
    // included, so the counter says nothing about curl's memory. The peak never falls again, so
    // run a benchmark alone to get its own figure.
    getrusage(RUSAGE_SELF, &used);
    state.counters["MB"] = static_cast<double>(used.ru_maxrss) / 1024;  // the peak of the whole run
}

void Download(benchmark::State& state) {
    const Server server;
    Measure(state, [&](LTaskContext& task) {
        LHttpReply reply;
        return LHttpClient().Download(task, {.url = server.Url("/file")}, server.Path("got"), reply) == LResult::Done;
    });
}

// Curl writes to a file like our client, and gets the certificate as an option.
void DownloadWithCurl(benchmark::State& state) {
    const Server server;
    Measure(state, [&](LTaskContext& task) {
        return RunProgram(task, {"curl", "-s", "--cacert", server.Path("certificate"), "-o", server.Path("got"),
                                 server.Url("/file")})
            .Succeeded();
    });
}

void Upload(benchmark::State& state) {
    const Server server;
    Measure(state, [&](LTaskContext& task) {
        LHttpReply reply;
        // The file is given by its path, so the benchmark itself doesn't load the gigabyte into
        // memory.
        const LHttpRequest request{.method = "PUT", .url = server.Url("/taken"), .file = {server.Path("video")}};
        return LHttpClient().Send(task, request, reply) == LResult::Done;
    });
}

void UploadWithCurl(benchmark::State& state) {
    const Server server;
    Measure(state, [&](LTaskContext& task) {
        // `-T` sends a PUT like ours. The empty `Expect:` keeps curl from asking for a 100
        // Continue and waiting for it before it sends the body.
        return RunProgram(task, {"curl", "-s", "--cacert", server.Path("certificate"), "-H", "Expect:", "-T",
                                 server.Path("video"), server.Url("/taken")})
            .Succeeded();
    });
}

// Real time is needed here because curl and the server work in other processes, and a transfer
// also spends time waiting.
BENCHMARK(Download)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(DownloadWithCurl)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Upload)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(UploadWithCurl)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
