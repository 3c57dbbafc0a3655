/*
 * Plugs HTTP into two callbacks of lower layers: one fetches library files, the other uploads
 * crash logs as a multipart form. ConnectWebClient must run before either is needed.
 */
#include "app/program/web_client.h"

#include "app/program/crash_report.h"
#include "corelib/os/library_files.h"
#include "corelib/text/format.h"
#include "net/auth/services.h"
#include "net/http/client.h"
#include "net/http/multipart.h"

namespace {

// Used only if the host in the settings has no port of its own: "host" becomes "host:120", and
// "host:8443" stays.
constexpr char kCrashPort[] = ":120";

LResult DownloadLibraryFile(LTaskContext& task, const std::string& url, const std::string& path) {
    LHttpReply reply;
    return LHttpClient().Download(task, {.url = url}, path, reply);
}

LResult SendCrashLog(const std::string& host, LTaskContext& task, const std::string& path, const std::string& name) {
    LHttpRequest request{.method = "POST", .url = FormatString("https://%s/minidumpupload", host)};
    SetMultipartBody(request, {}, {.field = "file", .path = path, .name = name});
    LHttpReply reply;
    const LResult result = LHttpClient().Send(task, request, reply);
    // A cancelled upload sets no status, since only a failure has an error to show.
    if (result == LResult::Failed) task.SetStatus(reply.error);
    return result;
}

}  // namespace

void ConnectWebClient() {
    SetLibraryDownloader(DownloadLibraryFile);
    std::string host = ReadServiceHost("MakerCrashReports");
    if (host.empty()) return;
    if (host.find(':') == host.npos) host += kCrashPort;
    // The sender keeps its own copy of the host, because it is called after this function has
    // returned.
    SetCrashLogSender([host](LTaskContext& task, const std::string& path, const std::string& name) {
        return SendCrashLog(host, task, path, name);
    });
}
