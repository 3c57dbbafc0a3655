/*
 * Sends files in parts to a server that has a list of accidents to act out, and compares what
 * arrived with what was sent. The policy shapes the requests and reads the offsets from the
 * replies, while small task classes record what the user would see. A second test compares the
 * progress fraction with the byte count in the status line.
 */
#include "net/upload/resumable_upload.h"

#include <algorithm>
#include <cmath>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "tests/net/server.h"
#include "tests/support/scratch.h"

namespace {

class TestPolicy : public LUploadPolicy {
public:
    // One millisecond between attempts keeps the tests short.
    TestPolicy(std::string url, uint64_t partSize) : url_(std::move(url)), partSize_(partSize) { pauseMs = 1; }

    uint64_t PartSize() const override { return partSize_; }
    LHttpRequest PartRequest(const LUploadPart& part) override {
        return {.method = "PATCH", .url = url_, .headers = {{"Upload-Offset", FormatString("%d", part.offset)}}};
    }
    std::optional<uint64_t> ReceivedBytes(const LHttpReply& reply) override {
        const std::string offset = reply.Header("Upload-Offset");
        // No header means that the reply says nothing about the offset, which is different from an
        // offset of 0.
        return offset.empty() ? std::nullopt : std::optional<uint64_t>(ParseInt64(offset));
    }
    std::optional<LHttpRequest> StateRequest() override {
        // With nothing returned, the uploader has no way to ask the server how much it has.
        return canBeAsked ? std::optional(LHttpRequest{.method = "HEAD", .url = url_}) : std::nullopt;
    }

    bool canBeAsked = true;

private:
    const std::string url_;
    const uint64_t partSize_;
};

class RetryTask : public LPlainTaskContext {
public:
    // Once set it stays set, so a later status line can't hide that a retry was announced.
    void SetStatusLine(const std::string& text, unsigned) override { hasTold |= text.ends_with("попытка..."); }

    bool hasTold = false;
};

}  // namespace

TEST(ResumableUpload, BringsTheWholeFileOrSaysNo) {
    const std::string folder = ScratchFolder(), video = folder + "/video", arrived = folder + "/arrived";
    std::string bytes(1'000'003, '\0');
    // The pattern repeats after 32,768 bytes. Parts begin at multiples of 300,000, which are not
    // multiples of that, so a part stored in the place of another is noticed.
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<char>(i * i >> 8);
    // In parts of 300,000 the file makes four, the last of 100,003 bytes; UINT64_MAX sends it as
    // one. Three answers of 503 in a row are too many, but two are not, and six dropped
    // connections are still survived.
    const struct {
        const char* accidents;
        uint64_t partSize;
        LResult result;
    } cases[] = {
        {"ok", UINT64_MAX, LResult::Done},
        {"ok,503,drop,ok,forget,503,503", 300'000, LResult::Done},
        {"drop,drop,drop,drop,drop,drop", UINT64_MAX, LResult::Done},
        {"ok,ok,ok,forget", 300'000, LResult::Done},  // the last part
        {"ok,stuck,stuck,stuck", 300'000, LResult::Failed},
        {"ok,lose,ok,lose,ok,lose,ok,ok,ok,ok", 300'000, LResult::Failed},
        {"ok,503,503,503", 300'000, LResult::Failed},
        {"403", 300'000, LResult::Failed},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.accidents);
        EXPECT_TRUE(WriteWholeFile(video, bytes));
        const Server server("upload_server.py", {arrived, c.accidents});
        TestPolicy policy(server.Url("/file"), c.partSize);
        RetryTask task;
        LHttpReply reply;
        EXPECT_EQ(UploadInParts(task, LHttpClient(), video, policy, reply), c.result) << reply.error;
        // Works in both directions: neither a success with a damaged file nor a failure with a
        // complete one passes.
        EXPECT_EQ(ReadWholeFile(arrived) == bytes, c.result == LResult::Done);
        EXPECT_EQ(reply.error.empty(), c.result == LResult::Done);
        EXPECT_EQ(task.hasTold, testing::Value(c.accidents, testing::ContainsRegex("503|drop|forget")));
    }

    // An empty file still takes a request, which can fail and be repeated.
    EXPECT_TRUE(WriteWholeFile(video, ""));
    for (const std::string accidents : {"503,503,503", "503,ok"}) {
        const Server server("upload_server.py", {arrived, accidents});
        TestPolicy policy(server.Url("/nowhere"), 300'000);
        policy.canBeAsked = false;
        LPlainTaskContext task;
        LHttpReply reply;
        EXPECT_EQ(UploadInParts(task, LHttpClient(), video, policy, reply) == LResult::Done, accidents.ends_with("ok"));
    }
    // The last position is inclusive: 300 + 100 - 1 = 399.
    EXPECT_EQ((LUploadPart{300, 100, 1000}.ContentRange()), "bytes 300-399/1000");
}

// The estimate of the time left depends on it.
TEST(ResumableUpload, HasTheProgressOfItsBytes) {
    constexpr int kSize = 2'000'000;
    class Task : public LPlainTaskContext {
    public:
        void SetStatusLine(const std::string& text, unsigned) override {
            // The number after "[" counts units of 1024 bytes. At the end it is 1953, and 1953 *
            // 1024 / 2,000,000 = 0.9999, hence the tolerance below.
            sent = ParseInt64(text.substr(text.find('[') + 1)) * 1024.0 / kSize;
        }
        // Measured against the latest status line; 0.02 of the file is 40,000 bytes.
        void SetProgress(double fraction) override { farthestOff = std::max(farthestOff, std::abs(fraction - sent)); }

        double sent = 0, farthestOff = 0;
    };
    const std::string folder = ScratchFolder(), video = folder + "/video";
    EXPECT_TRUE(WriteWholeFile(video, std::string(kSize, 'v')));
    const Server server("upload_server.py", {folder + "/arrived", "ok"});
    TestPolicy policy(server.Url("/file"), UINT64_MAX);
    Task task;
    LHttpReply reply;
    EXPECT_EQ(UploadInParts(task, LHttpClient(), video, policy, reply), LResult::Done) << reply.error;
    EXPECT_NEAR(task.sent, 1, 0.001);
    EXPECT_LT(task.farthestOff, 0.02);
}
