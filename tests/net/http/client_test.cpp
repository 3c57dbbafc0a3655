/*
 * Checks the HTTP client against raw servers that send scripted bytes and record what they
 * receive. A test registers a reply for a path, sends a request or downloads to a file, then looks
 * at the result, the error and the recorded request. Marks such as <stall>, <reset> or <endless>
 * in a reply make the server misbehave at that point. Tests of silence and cancelling also measure
 * time, so their timeouts and limits belong together.
 */
#include "net/http/client.h"

#include <chrono>
#include <filesystem>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "net/http/multipart.h"
#include "tests/net/server.h"
#include "tests/support/scratch.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// Has no blank line at the end, so headers can be added; a reply has to bring its own "\r\n"
// before the body.
constexpr char kOk[] = "HTTP/1.1 200 OK\r\n";

// One value sets both timeouts. The default is long enough not to matter in ordinary tests; those
// that wait for a silent server pass a shorter one.
LHttpClient MakeClient(int stallTimeout = 10'000) {
    LHttpClient web;
    web.connectTimeout = web.stallTimeout = stallTimeout;
    return web;
}

// Uses the steady clock, so a change of the system time can't spoil the result.
int64_t MillisecondsOf(const std::function<void()>& work) {
    const auto begin = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - begin).count();
}

}  // namespace

// Each reply is received into memory and into a file, with the same result; a damaged one replaces no file.
class HttpReplies : public testing::TestWithParam<Identity> {};
// The whole table runs twice, on a server without TLS and on one with Identity::Good, because
// reading and detecting the end differ between them.
INSTANTIATE_TEST_SUITE_P(, HttpReplies, testing::Values(Identity::Plain, Identity::Good));

TEST_P(HttpReplies, AreReadWholeOrNotAtAll) {
    const RawServer server(GetParam());
    const LHttpClient web = MakeClient();
    const std::string ok = kOk;
    // `body` is what the reply holds even after a failure: "short" promises 50 bytes, gets 5 and
    // keeps "hello". A length that makes no sense fails before the body is read. "huge" is 2^64,
    // one more than 64 bits can hold; "almosthuge" is 2^64 - 1, which fits, so its body is read
    // and then found short. The <stall> after a complete reply shows that the client doesn't wait
    // for the connection to close.
    const struct {
        const char* name;
        std::string reply;
        LResult result;
        std::string body;
    } cases[] = {
        {"length", ok + "Content-Length: 5\r\n\r\nhello and more", LResult::Done, "hello"},
        {"lowercase", ok + "content-length:5\r\n\r\nhello", LResult::Done, "hello"},
        {"toend", "HTTP/1.0 200\r\n\r\na\r\n\r\nb", LResult::Done, "a\r\n\r\nb"},
        {"empty", ok + "Content-Length: 0\r\n\r\n", LResult::Done, ""},
        {"nocontent", "HTTP/1.1 204 No Content\r\nContent-Length: 5\r\n\r\n<stall>", LResult::Done, ""},
        {"announced", "HTTP/1.1 100 Continue\r\n\r\n" + ok + "Content-Length: 1\r\n\r\na", LResult::Done, "a"},
        {"chunked",
         ok + "transfer-encoding: Chunked\r\nContent-Length: 3\r\n\r\n<slow>5;x=1\r\nhello\r\n00B\r\n, "
              "world\r\n12\r\n0\r\n"
              "Trailer: x\r\n\r\n<stall>",
         LResult::Done, "hello, world\r\n12"},
        {"refused", "HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\n\r\ngone", LResult::Failed, "gone"},
        {"short", ok + "Content-Length: 50\r\n\r\nhello", LResult::Failed, "hello"},
        {"reset", ok + "\r\nhello<reset>", LResult::Failed, "hello"},
        {"shortchunk", ok + "Transfer-Encoding: chunked\r\n\r\n50\r\nhello", LResult::Failed, "hello"},
        {"badchunk", ok + "Transfer-Encoding: chunked\r\n\r\n5\r\nhello!!\r\n0\r\n\r\n", LResult::Failed, "hello"},
        {"negative", ok + "Content-Length: -1\r\n\r\nhello", LResult::Failed, ""},
        {"huge", ok + "Content-Length: 18446744073709551616\r\n\r\nhello", LResult::Failed, ""},
        {"almosthuge", ok + "Content-Length: 18446744073709551615\r\n\r\nhello", LResult::Failed, "hello"},
        {"twolengths", ok + "Content-Length: 5\r\nContent-Length: 6\r\n\r\nhello!", LResult::Failed, ""},
        {"noise", "SSH-2.0\r\n\r\n", LResult::Failed, ""},
        {"longline", ok + "A: " + std::string(100'000, 'a'), LResult::Failed, ""},
        {"nothing", "", LResult::Failed, ""},
    };
    const std::string folder = ScratchFolder(), file = folder + "/file";
    // In "chunked", Transfer-Encoding overrides the Content-Length of 3. The chunks have 5 and
    // 00B, that is 11, bytes: "hello" and ", world\r\n12". The "12" looks like the size of a next
    // chunk but is data, so the client has to count and not search for line ends.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const std::string path = std::string("/") + c.name;
        server.Reply(path, c.reply);
        LPlainTaskContext task;
        LHttpReply reply;
        EXPECT_EQ(web.Send(task, {.url = server.Url(path)}, reply), c.result);
        EXPECT_EQ(reply.body, c.body);
        // An error text is there exactly when the request failed, also when the server itself
        // refused.
        EXPECT_EQ(reply.error.empty(), c.result == LResult::Done) << reply.error;

        // Gives the download something to replace, so a damaged reply can be seen to leave the old
        // file alone.
        EXPECT_TRUE(WriteWholeFile(file, "old"));
        EXPECT_EQ(web.Download(task, {.url = server.Url(path)}, file, reply), c.result);
        EXPECT_EQ(ReadWholeFile(file), c.result == LResult::Done ? c.body : "old");
        // A temporary file left behind, after success or failure, would make this two.
        EXPECT_EQ(FilesIn(folder).size(), 1u);
    }
}

TEST(HttpClient, SendsWhatItIsGiven) {
    const RawServer server;
    server.Reply("/a", std::string(kOk) + "ETag: \"1\"\r\nContent-Length: 2\r\n\r\nok");
    const std::string file = ScratchFolder() + "/video";
    std::string video(3'000'000, '\0');
    // The bytes vary, but the first 16 are zero, so the body can't be handled as text that ends at
    // a zero.
    for (size_t i = 0; i < video.size(); ++i) video[i] = static_cast<char>(i * i >> 8);
    EXPECT_TRUE(WriteWholeFile(file, video));

    const LHttpClient web = MakeClient();
    LPlainTaskContext task;
    LHttpReply reply;
    ASSERT_EQ(web.Send(task, {.url = server.Url("/a?x=ж y#part"), .headers = {{"Range", "bytes=1-"}}}, reply),
              LResult::Done);
    // Compares the whole request: "ж" becomes its two UTF-8 bytes, the space becomes %20, and the
    // part after '#' isn't sent.
    EXPECT_EQ(server.Request(0), "GET /a?x=%D0%B6%20y HTTP/1.1\r\nHost: " + server.Host() +
                                     "\r\nConnection: close\r\nRange: bytes=1-\r\n\r\n");
    // The server wrote "ETag", so the lookup has to ignore case.
    EXPECT_EQ(reply.Header("etag"), "\"1\"");

    ASSERT_EQ(web.Send(task, {.method = "PUT", .url = server.Url("/a"), .file = {file}}, reply), LResult::Done);
    EXPECT_THAT(server.Request(1), HasSubstr("\r\nContent-Length: 3000000\r\n\r\n"));
    EXPECT_TRUE(server.Request(1).ends_with(video));
    ASSERT_EQ(web.Send(task, {.method = "PATCH", .url = server.Url("/a"), .file = {file, 1000, 50}}, reply),
              LResult::Done)
        << reply.error;
    // The file is given with an offset of 1000 and a length of 50, so bytes 1000 to 1049 are sent
    // and the length covers just them.
    EXPECT_TRUE(server.Request(2).ends_with("\r\nContent-Length: 50\r\n\r\n" + video.substr(1000, 50)));

    LHttpRequest form{.method = "POST", .url = server.Url("/a")};
    // The quote and line break in the field name would break the header of the part, so they are
    // expected as %22%0D%0A.
    SetMultipartBody(form, {{"title", "a\"b"}}, {.field = "photo\"\r\n", .path = file, .name = "ж.bin"});
    ASSERT_EQ(web.Send(task, form, reply), LResult::Done) << reply.error;
    EXPECT_TRUE(WriteWholeFile(file + ".form", server.Request(3)));
    // Lets an independent parser judge the form: the script cuts off the request line and reads
    // the remaining headers and body as a mail message.
    const std::string parsed = RunTool(
        "/usr/bin/python3 -c 'import email, email.policy, sys\n"
        "head, body = open(sys.argv[1], \"rb\").read().split(b\"\\r\\n\", 1)\n"
        "for part in email.message_from_bytes(body, policy=email.policy.HTTP).iter_parts():\n"
        " print(part.get_param(\"name\", header=\"content-disposition\"), part.get_filename(), "
        "len(part.get_payload(decode=True)))' " +
        file + ".form");
    // The title has no file name and a value of 3 bytes, the quote among them unchanged.
    EXPECT_EQ(parsed, "title None 3\nphoto%22%0D%0A ж.bin 3000000\n");

    // These are refused before anything is sent.
    const LHttpRequest refused[] = {
        {.method = "PUT", .url = server.Url("/a"), .file = {file, 2'999'999, 2}},
        {.method = "PUT", .url = server.Url("/a"), .file = {file + "x"}},
        {.url = server.Url("/a"), .headers = {{"Name", "a\r\nOther: b"}}},
        {.url = "ftp://" + server.Host() + "/a"},
        {.url = "https://user@" + server.Host() + "/a"},
        {.url = ""},
    };
    // The range asks for 2 bytes from 2'999'999 and so ends one past the file. The line break in a
    // header value would add a header of its own. The rest are a missing file and URLs with a
    // wrong scheme, a user name or nothing in them.
    for (const LHttpRequest& request : refused) {
        EXPECT_EQ(web.Send(task, request, reply), LResult::Failed);
        EXPECT_NE(reply.error, "");
    }
    // The requests above took numbers 0 to 3, so one that got out would be found at 4.
    EXPECT_EQ(server.Request(4), "");
}

// A server may refuse a large upload before it has received all of it.
TEST(HttpClient, HearsAnEarlyRefusal) {
    const RawServer server;
    server.Reply("/a", "HTTP/1.1 413 Too Large\r\nContent-Length: 5\r\n\r\nlarge<stall>");
    const std::string file = ScratchFolder() + "/video";
    LFile video;
    video.Open(file, LFile::Write);
    // Makes the file 4'294'967'297 bytes long without writing them. A length kept in 32 bits would
    // come out as 1.
    video.Truncate((uint64_t{4} << 30) + 1);
    video.Close();
    LPlainTaskContext task;
    LHttpReply reply;
    const LHttpRequest request{
        .method = "POST", .url = server.Url("/a"), .headers = {{"X-Refuse-Early", "1"}}, .file = {file}};
    // The client has to read while it is still sending. If it finished the upload first, it would
    // run into its timeout and lose the answer. A refusal is Failed, but the status and the body
    // stay in the reply.
    EXPECT_EQ(MakeClient(3000).Send(task, request, reply), LResult::Failed);
    EXPECT_EQ(reply.status, 413);
    EXPECT_EQ(reply.body, "large");
    EXPECT_THAT(server.Request(0), HasSubstr("\r\nContent-Length: 4294967297\r\n"));
}

TEST(HttpClient, TellsNothingToAServerThatIsNotTheRightOne) {
    // Three servers have a certificate that must not be accepted; the last one doesn't speak TLS
    // at all.
    for (const Identity identity : {Identity::OtherHost, Identity::Expired, Identity::SelfSigned, Identity::Plain}) {
        const RawServer server(identity);
        LPlainTaskContext task;
        LHttpReply reply;
        const LHttpRequest request{.url = "https://" + server.Host() + "/", .headers = {{"Authorization", "secret"}}};
        EXPECT_EQ(MakeClient(2000).Send(task, request, reply), LResult::Failed);
        const bool isPlain = identity == Identity::Plain;  // a server without TLS records the handshake as a request
        // The plain server never answers the handshake, so the client ends with its timeout; the
        // others fail while the secure connection is being set up.
        EXPECT_THAT(reply.error, HasSubstr(isPlain ? "не отвечает" : "защищенное соединение"));
        // The header must wait until the identity of the server has been checked.
        EXPECT_THAT(server.Request(0), Not(HasSubstr("secret")));
        EXPECT_EQ(server.Request(0).empty(), !isPlain);
    }
}

TEST(HttpClient, FollowsRedirectsButNeverToAnInsecureServer) {
    const RawServer server, other, plain(Identity::Plain);
    const std::string longPath = "/" + std::string(3000, 'a');
    // Stalls after the headers, so the client has to go on without waiting for a body.
    const auto redirect = [](const std::string& to) {
        return "HTTP/1.1 302 Found\r\nlocation: " + to + "\r\n\r\n<stall>";
    };
    const std::string found = std::string(kOk) + "Content-Length: 5\r\n\r\nfound";
    server.Reply("/dir/found", found);
    server.Reply("/found", found);
    other.Reply("/found", found);
    // The insecure server has the file as well, so following the redirect there would succeed and
    // be noticed.
    plain.Reply("/found", found);
    // From "/dir/above", "../found?a=b" leads to "/found". "/twice" takes two redirects and is
    // followed, while "/three" takes three and isn't. These chains use replies registered in
    // earlier passes of the loop, so the order of the rows matters.
    const struct {
        std::string from, to;
        bool follows;
    } cases[] = {
        {"/dir/relative", "found", true},
        {"/dir/above", "../found?a=b", true},
        {"/absolute", "/found", true},
        {"/elsewhere", other.Url("/found"), true},
        {"/twice", "/absolute", true},
        {"/three", "/twice", false},
        {"/loop", "/loop", false},
        {"/insecure", plain.Url("/found"), false},
        {"/file", "file:///etc/passwd", false},
        {"/nowhere", "", false},
    };
    const std::string file = ScratchFolder() + "/file";
    for (const auto& c : cases) {
        SCOPED_TRACE(c.from);
        server.Reply(c.from, redirect(c.to));
        LPlainTaskContext task;
        LHttpReply reply;
        const LHttpRequest request{.url = server.Url(c.from), .headers = {{"Authorization", "secret"}}};
        EXPECT_EQ(MakeClient().Download(task, request, file, reply), c.follows ? LResult::Done : LResult::Failed);
        // remove() tells whether there was a file, so this checks that a refused redirect left
        // none and clears the way for the next pass.
        EXPECT_EQ(std::filesystem::remove(file), c.follows);
    }
    // The request arrives at the other server, but the Authorization header meant for the first
    // must not go with it.
    EXPECT_THAT(other.Request(0), AllOf(StartsWith("GET /found"), Not(HasSubstr("secret"))));
    EXPECT_EQ(plain.Request(0), "");

    // The other direction is allowed: an insecure server may send the client to a secure one.
    plain.Reply("/secure", redirect(server.Url("/found")));
    LPlainTaskContext task;
    LHttpReply reply;
    EXPECT_EQ(MakeClient().Send(task, {.url = plain.Url("/secure")}, reply), LResult::Done);
    EXPECT_EQ(reply.body, "found");
}

TEST(HttpClient, GivesUpOnASilentServerAndStopsAtOnce) {
    const RawServer server, plain(Identity::Plain);
    server.Reply("/head", "<stall>");
    server.Reply("/line", "HTTP/1.1 200<stall>");
    // Promises 50 bytes and stops after 5, so the silence begins in the middle of the body.
    server.Reply("/body", std::string(kOk) + "Content-Length: 50\r\n\r\nhello<stall>");
    // `plain` doesn't answer the TLS handshake, and nothing answers at the last address.
    for (const std::string& url : {server.Url("/head"), server.Url("/line"), server.Url("/body"),
                                   "https" + plain.Url("/").substr(4), std::string("http://10.255.255.1/")}) {
        SCOPED_TRACE(url);
        LHttpRequest request{.url = url, .replyTimeoutMs = 700};
        LHttpReply reply;
        LPlainTaskContext patient;
        // The timeouts are 700 ms; the limit of 3000 leaves room for a slow machine.
        EXPECT_LT(MillisecondsOf([&] { EXPECT_EQ(MakeClient(700).Send(patient, request, reply), LResult::Failed); }),
                  3000);
        EXPECT_NE(reply.error, "");
        // With a minute for each timeout, nothing but the cancelled task can end the second
        // request in time.
        request.replyTimeoutMs = 60'000;
        ImpatientTask task(400);
        LResult result = LResult::Done;
        const int64_t time = MillisecondsOf([&] { result = MakeClient(60'000).Send(task, request, reply); });
        // At the unused address the system may report a failure before the task is cancelled, so
        // just the time is checked there.
        if (url.find("10.255") == url.npos) EXPECT_EQ(result, LResult::Cancelled);
        EXPECT_LT(time, 400 + 300);
    }
}

TEST(HttpClient, LeavesTheOldFileOnAFullDisk) {
    const RawServer server;
    server.Reply("/large", std::string(kOk) + "Content-Length: 5000000\r\n\r\n<zeros 5000000>");
    const std::string folder = ScratchFolder(), file = folder + "/file";
    EXPECT_TRUE(WriteWholeFile(file, "old"));
    LPlainTaskContext task;
    LHttpReply reply;
    {
        // The limit lasts until the end of the block and is a fifth of the reply, so writing fails
        // in the middle of the download.
        const FullDisk disk(1'000'000);
        EXPECT_EQ(MakeClient().Download(task, {.url = server.Url("/large")}, file, reply), LResult::Failed);
    }
    EXPECT_THAT(reply.error, HasSubstr("Не удалось записать файл"));
    EXPECT_EQ(ReadWholeFile(file), "old");
    // The part that was written has to be removed, and the old file is the one that remains.
    EXPECT_EQ(FilesIn(folder).size(), 1u);
    EXPECT_EQ(MakeClient().Download(task, {.url = server.Url("/large")}, folder + "/no/file", reply), LResult::Failed);
}

// A server can't hold up the program, however much or little it sends.
TEST(HttpClient, EndsWhatTheServerDoesNotEnd) {
    const RawServer server;
    const std::string ok = kOk, chunked = ok + "Transfer-Encoding: chunked\r\n\r\n";
    // The endless replies flood the client in each place where it reads on: interim replies,
    // headers, a body without a length, chunks and trailers. The trickling ones keep sending, so
    // waiting for silence might never end them and the whole reply needs a time limit.
    const std::string replies[] = {"<endless>HTTP/1.1 100 Continue\r\n\r\n",
                                   ok + "<endless>a: b\r\n",
                                   ok + "\r\n<endless>abc",
                                   chunked + "<endless>1\r\na\r\n",
                                   chunked + "0\r\n<endless>a: b\r\n",
                                   "<trickle>HTTP/1.1 100 Continue\r\n\r\n",
                                   ok + "\r\n<trickle>abc",
                                   chunked + "<trickle>1\r\na\r\n"};
    for (const std::string& text : replies) {
        SCOPED_TRACE(text);
        server.Reply("/endless", text);
        const LHttpRequest request{.url = server.Url("/endless"), .replyTimeoutMs = 700, .largestReply = 5'000'000};
        LPlainTaskContext patient;
        LHttpReply reply;
        EXPECT_LT(MillisecondsOf([&] { EXPECT_EQ(MakeClient(700).Send(patient, request, reply), LResult::Failed); }),
                  3000);
        EXPECT_NE(reply.error, "");
        // The limit holds for what is kept too, not just for when the client gives up.
        EXPECT_LE(reply.body.size(), request.largestReply);
    }
    server.Reply("/endless", ok + "\r\n<endless>abc");
    ImpatientTask task(100);
    LHttpReply reply;
    // With the size limit out of the way, cancelling is what must end this, although there is
    // always more data to read.
    EXPECT_EQ(MakeClient().Send(task, {.url = server.Url("/endless"), .largestReply = UINT64_MAX}, reply),
              LResult::Cancelled);
}

// The user may decide to cancel an upload, while the server has already answered.
TEST(HttpClient, TakesAnAnswerThatHasArrivedBeforeCancelling) {
    // Plays a user who cancels while the answer is on its way. The status line "sent" arms it; the
    // next wait sleeps long enough for an answer to arrive, then reports Stopped, and from then on
    // ShouldStop() agrees.
    class Hesitating : public LPlainTaskContext {
    public:
        bool ShouldStop() override { return hasCancelled_; }
        LWait WaitAny(const LWaitSet& set, int timeoutMs) override {
            // Connecting and sending go on as usual until the upload is out.
            if (!waitsForAnswer) return LPlainTaskContext::WaitAny(set, timeoutMs);
            Sleep(500);
            hasCancelled_ = true;
            return LWait::Stopped;
        }
        // "sent" is the text that the request gives for its receiving phase; a different line
        // disarms the task again.
        void SetStatusLine(const std::string& text, unsigned) override { waitsForAnswer = text == "sent"; }
        bool waitsForAnswer = false;

    private:
        bool hasCancelled_ = false;
    };
    const RawServer server;
    server.Reply("/answered", std::string(kOk) + "Content-Length: 2\r\n\r\nid");
    server.Reply("/silent", "<stall>");
    for (const bool isAnswered : {true, false}) {
        Hesitating task;
        LHttpReply reply;
        const LHttpRequest upload{.method = "POST",
                                  .url = server.Url(isAnswered ? "/answered" : "/silent"),
                                  .body = "film",
                                  .lines = {.receiving = "sent"}};
        // An answer that has arrived means the server has done its work, so its "id" must be
        // returned even though the task was cancelled. With nothing received, the result is
        // Cancelled.
        EXPECT_EQ(MakeClient().Send(task, upload, reply), isAnswered ? LResult::Done : LResult::Cancelled);
        EXPECT_EQ(reply.body, isAnswered ? "id" : "");
    }
}
