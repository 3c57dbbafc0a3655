#include "net/http/client.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <optional>
#include <utility>

#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "corelib/threads/task_context.h"
#include "net/http/reply_reader.h"
#include "net/http/url.h"
#include "net/transport/secure_socket.h"

namespace {

constexpr int kMostRedirects = 2;          // successive redirects
constexpr size_t kSendBlock = 64 << 10;    // the progress is shown after each block
constexpr uint64_t kSmallFile = 64 << 10;  // sent too fast to show numbers

// The progress after sending the body. The rest is for the reply, or everything if there is no body. Connecting has no
// share: the time left of a long upload is estimated from its progress, and would be far too short at first.
constexpr double kSent = 0.99;

bool HasBody(const LHttpRequest& request) { return request.method != "GET" && request.method != "HEAD"; }

bool IsOneLine(std::string_view text) { return text.find_first_of(std::string_view("\r\n\0", 3)) == text.npos; }

// Returns nothing if a header contains a line break, which could add further headers.
std::optional<std::string> BuildHead(const LHttpRequest& request, const LUrl& url, bool withHeaders,
                                     uint64_t bodySize) {
    std::string head = FormatString("%s %s HTTP/1.1\r\nHost: %s\r\nConnection: close\r\n", request.method, url.target,
                                    url.HostWithPort());
    for (const LHttpHeader& header : request.headers) {
        if (!IsOneLine(header.name) || !IsOneLine(header.value)) return {};
        if (withHeaders) AppendFormat(head, "%s: %s\r\n", header.name, header.value);
    }
    if (HasBody(request) || bodySize > 0) AppendFormat(head, "Content-Length: %d\r\n", bodySize);
    return head + "\r\n";
}

// The body of a request. It consists of a text, a part of a file, and another text.
class Body {
public:
    explicit Body(const LHttpRequest& request) : begin_(request.body), end_(request.bodyEnd) {
        const LHttpFilePart& part = request.file;
        if (part.path.empty()) return;
        isReadable_ = file_.Open(part.path, LFile::Read) && file_.Seek(part.offset);
        position_ = part.offset;
        const uint64_t behind = isReadable_ ? file_.Size() - std::min(file_.Size(), part.offset) : 0;
        fileSize_ = part.size == LHttpFilePart::kToEnd ? behind : part.size;
        isReadable_ = isReadable_ && fileSize_ <= behind;
    }

    bool IsReadable() const { return isReadable_; }
    uint64_t Size() const { return begin_.size() + fileSize_ + end_.size(); }
    // True if the next block comes from the file.
    bool IsAtFile() const { return begin_.empty() && fileSize_ > 0; }
    // The numbers are for the whole file, even if only a part is sent.
    std::string DescribeFile(const char* format) const {
        if (!format) format = file_.Size() > kSmallFile ? "Загрузка файла... [%d из %d кб]" : "Загрузка файла...";
        return FormatString(format, position_ / 1024, file_.Size() / 1024);
    }

    // Returns the next piece. It is empty if the file is shorter than expected.
    std::string_view Next() {
        if (!begin_.empty()) return TakeBlock(begin_);
        if (fileSize_ == 0) return TakeBlock(end_);
        block_.resize(static_cast<size_t>(std::min<uint64_t>(fileSize_, kSendBlock)));
        fileSize_ -= block_.size();
        position_ += block_.size();
        return file_.ReadBytes(block_.data(), block_.size()) == block_.size() ? block_ : std::string_view();
    }

private:
    static std::string_view TakeBlock(std::string_view& text) {
        const std::string_view block = text.substr(0, kSendBlock);
        text.remove_prefix(block.size());
        return block;
    }

    std::string_view begin_, end_;
    LFile file_;
    uint64_t position_ = 0, fileSize_ = 0;  // the position in the file, and the number of bytes left to send
    std::string block_;
    bool isReadable_ = true;
};

bool IsRedirect(const LHttpRequest& request, const LHttpReply& reply) {
    constexpr int kRedirects[] = {301, 302, 303, 307, 308};
    return !HasBody(request) && std::ranges::count(kRedirects, reply.status);
}

bool IsSameServer(const LUrl& a, const LUrl& b) { return a.scheme == b.scheme && a.host == b.host && a.port == b.port; }

// For reading the reply. If the user cancels an upload when the reply has already arrived, the upload has ended: the
// reply is still read, for a moment, and counts.
class ReplyTask : public LShareTaskContext {
public:
    ReplyTask(LTaskContext& inner, bool isUpload)
        : LShareTaskContext(inner, isUpload ? kSent : 0, isUpload ? 1 - kSent : 1), moment_(isUpload ? 500 : 0) {}

    bool ShouldStop() override { return inner_.ShouldStop() && !IsStillReading(); }
    LWait WaitAny(const LWaitSet& set, int timeoutMs) override {
        const LWait wait = inner_.WaitAny(set, timeoutMs);
        return wait == LWait::Stopped && IsStillReading() && set.Poll(0) ? LWait::Ready : wait;
    }

private:
    using Clock = std::chrono::steady_clock;

    bool IsStillReading() {
        if (!end_) end_ = Clock::now() + moment_;
        return Clock::now() < *end_;
    }

    const std::chrono::milliseconds moment_;
    std::optional<Clock::time_point> end_;  // set when the user has cancelled
};

// Sends one request over a new connection, and reads the reply.
class Exchange {
public:
    Exchange(const LHttpClient& client, LTaskContext& task, const LHttpRequest& request, LHttpReply& reply)
        : client_(client),
          request_(request),
          reply_(reply),
          task_(task),
          replyTask_(task, HasBody(request)),
          reader_(replyTask_, socket_, reply),
          body_(request) {}

    // `take` receives the body only if the request has succeeded.
    LResult Run(const LUrl& url, bool sendsHeaders, const LReplyReader::Take& take) {
        reply_ = {};
        if (!body_.IsReadable()) return FailToRead();
        LResult result = Connect(url);
        if (result == LResult::Done) result = SendRequest(url, sendsHeaders);
        if (result == LResult::Done) Begin(LHttpStep::Receiving, request_.lines.receiving);
        socket_.SetTimeout(request_.replyTimeoutMs);
        if (result == LResult::Done && !reader_.IsFinal()) result = reader_.ReadFinalHead();
        socket_.SetTimeout(client_.stallTimeout);
        if (result == LResult::Done && !IsRedirect(request_, reply_)) result = ReadBody(take);
        if (result == LResult::Failed && reply_.error.empty()) reply_.error = socket_.Error();
        return result;
    }

private:
    void Begin(LHttpStep step, const char* text) {
        reply_.step = step;
        if (text) task_.SetStatusLine(text, 1);
    }

    LResult Connect(const LUrl& url) {
        Begin(LHttpStep::Connecting, request_.lines.connecting);
        const LResult result = socket_.Connect(task_, url.host, url.port, client_.connectTimeout);
        return result == LResult::Done && url.IsSecure() ? socket_.StartTls(task_, client_.connectTimeout) : result;
    }

    LResult SendRequest(const LUrl& url, bool sendsHeaders) {
        const std::optional<std::string> head = BuildHead(request_, url, sendsHeaders, body_.Size());
        if (!head) return Fail("Неверный запрос.");
        Begin(LHttpStep::Sending, request_.lines.sending);
        socket_.SetTimeout(client_.stallTimeout);
        const LResult result = socket_.SendAll(task_, *head);
        return result == LResult::Done ? SendBody() : result;
    }

    // The server may refuse the request before receiving the whole body. Sending stops as soon as the reply arrives.
    LResult SendBody() {
        const uint64_t size = body_.Size();
        for (uint64_t sent = 0; sent < size;) {
            const bool isFile = body_.IsAtFile();
            if (isFile) reply_.step = LHttpStep::SendingFile;
            const std::string_view block = body_.Next();
            if (block.empty()) return FailToRead();
            LResult result = socket_.SendAll(task_, block);
            if (result == LResult::Cancelled) return result;
            if (result == LResult::Done) sent += block.size();
            if (sent < size && socket_.HasArrived()) {
                result = reader_.ReadHead();
                if (reader_.IsFinal() && reply_.Succeeded()) return Fail("Сервер принял не все данные.");
            }
            if (result != LResult::Done || reader_.IsFinal()) return result;
            if (!isFile) continue;  // the rest is sent at once, but the reply may take long
            task_.SetStatusLine(body_.DescribeFile(request_.lines.file), request_.lines.fileLine);
            task_.SetProgress(kSent * static_cast<double>(sent) / static_cast<double>(size));
        }
        return LResult::Done;
    }

    LResult ReadBody(const LReplyReader::Take& take) {
        const bool isRefusal = !reply_.Succeeded();
        uint64_t room = request_.largestReply;
        const auto passOn = [&](std::string_view piece) {
            const bool fits = piece.size() <= room;
            if (!fits) piece = piece.substr(0, static_cast<size_t>(room));
            room -= piece.size();
            if (take && !isRefusal) {
                if (!take(piece)) return false;
            } else {
                reply_.body += piece;
            }
            if (!fits) reply_.error = "Ответ сервера слишком велик.";
            return fits;
        };
        const LResult result = reader_.ReadBody(request_.method == "HEAD", passOn);
        if (result != LResult::Done || !isRefusal) return result;
        return Fail(FormatString("Сервер отклонил запрос (код %d).", reply_.status));
    }

    LResult FailToRead() { return Fail(FormatString("Не удалось прочитать файл \"%s\".", request_.file.path)); }

    LResult Fail(std::string reason) {
        reply_.error = std::move(reason);
        return LResult::Failed;
    }

    const LHttpClient& client_;
    const LHttpRequest& request_;
    LHttpReply& reply_;
    LTaskContext& task_;
    ReplyTask replyTask_;
    LSecureSocket socket_;
    LReplyReader reader_;
    Body body_;
};

// Follows redirects, except from HTTPS to HTTP.
LResult Run(const LHttpClient& client, LTaskContext& task, const LHttpRequest& request, LHttpReply& reply,
            const LReplyReader::Take& take) {
    task.SetProgress(0);
    std::optional<LUrl> url = LUrl::Parse(request.url);
    bool sendsHeaders = true;
    for (int redirects = 0; url; ++redirects) {
        const LResult result = Exchange(client, task, request, reply).Run(*url, sendsHeaders, take);
        if (result != LResult::Done || !IsRedirect(request, reply)) return result;
        std::optional<LUrl> next = url->Resolve(reply.Header("Location"));
        if (redirects == kMostRedirects || !next || (url->IsSecure() && !next->IsSecure())) {
            reply.error = "Сервер перенаправил запрос по недопустимому адресу.";
            return LResult::Failed;
        }
        // Headers may contain a token, which must not be sent to other servers.
        sendsHeaders = sendsHeaders && IsSameServer(*url, *next);
        url = std::move(next);
    }
    reply = {.error = FormatString("Неверный адрес: \"%s\".", request.url)};
    return LResult::Failed;
}

}  // namespace

bool LHttpReply::MaySucceedLater() const {
    constexpr int kTimeout = 408, kTooMany = 429, kServerError = 500;
    return status == 0 || status == kTimeout || status == kTooMany || status >= kServerError;
}

std::string LHttpReply::Header(std::string_view name) const {
    for (const LHttpHeader& header : headers) {
        if (EqualNoCase(header.name, name)) return header.value;
    }
    return {};
}

std::string BuildForm(const std::vector<LHttpHeader>& fields) {
    std::string form;
    for (const auto& [name, value] : fields) AppendFormat(form, form.empty() ? "%U=%U" : "&%U=%U", name, value);
    return form;
}

LResult LHttpClient::Send(LTaskContext& task, const LHttpRequest& request, LHttpReply& reply) const {
    return Run(*this, task, request, reply, {});
}

LResult LHttpClient::Download(LTaskContext& task, const LHttpRequest& request, const std::string& path,
                              LHttpReply& reply) const {
    LSaveFile file;
    const auto isStored = [&](bool stored) {
        if (!stored) reply.error = FormatString("Не удалось записать файл \"%s\": %s.", path, strerror(errno));
        return stored;
    };
    const auto store = [&](std::string_view piece) {
        return isStored((file.File().IsOpen() || file.Open(path)) && file.Write(piece));
    };
    const LResult result = Run(*this, task, request, reply, store);
    if (result != LResult::Done) return result;
    // Doesn't flush the file to the disk, which may take seconds. After a power failure, the file can be downloaded
    // again.
    return store({}) && isStored(file.Commit(false)) ? LResult::Done : LResult::Failed;
}
