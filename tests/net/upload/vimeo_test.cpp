/*
 * Signs in to a simulated Vimeo, uploads four videos with different titles and privacy, and reads
 * back from the server what it stored. Some titles make the server misbehave. The sign-in outlasts
 * the calls that use it, so the fixture signs out at the end.
 */
#include "net/upload/vimeo.h"

#include <gmock/gmock.h>

#include "corelib/parsers/json.h"
#include "corelib/settings/settings.h"
#include "tests/net/service_test.h"

using testing::HasSubstr;

namespace {

class VimeoTest : public ServiceTest {
protected:
    VimeoTest() : ServiceTest("vimeo_server.py", {"VimeoApi", "VimeoSignIn"}) {}
    ~VimeoTest() override { VimeoSignOut(); }

    const LHttpClient web_;
    std::string page_;
};

}  // namespace

TEST_F(VimeoTest, BringsVideos) {
    std::string trouble;
    EXPECT_EQ(VimeoVerifyToken(task_, web_, trouble), LResult::Failed);
    // The empty text tells a missing sign-in from a failed connection, which fails with a text at
    // the end of this test.
    EXPECT_EQ(trouble, "") << "nobody is signed in";
    ASSERT_EQ(VimeoSignIn(task_, web_), LResult::Done) << task_.told;
    EXPECT_EQ(VimeoVerifyToken(task_, web_, trouble), LResult::Done);
    EXPECT_TRUE(IsSignedInToVimeo());

    const std::string video = MakeBytes(1'000'000), path = MakeFile(video);
    // The second request asks for a password but has none, so the video becomes visible to
    // anybody. The third is stored, but its page stays unknown, which still counts as success. The
    // last file is empty.
    const LVimeoUploadRequest requests[] = {
        {.path = path,
         .title = "lost",
         .description = "\"Лето\"\n",
         .privacy = VimeoPrivacy::Password,
         .password = "a\\b"},
        {.path = path, .privacy = VimeoPrivacy::Password},
        {.path = path, .title = "nameless", .privacy = VimeoPrivacy::Contacts},
        {.path = MakeFile("")},
    };
    const char* pages[] = {"https://vimeo.com/1", "https://vimeo.com/2", "", "https://vimeo.com/4"};
    for (size_t i = 0; i < std::size(requests); ++i) {
        SCOPED_TRACE(i);
        EXPECT_EQ(VimeoUploadFile(task_, web_, requests[i], page_), LResult::Done) << task_.told;
        EXPECT_EQ(page_, pages[i]);
    }

    LJsonValue videos;
    ASSERT_EQ(videos.Parse(task_, server_.Get("/videos")), LResult::Done);
    EXPECT_TRUE(server_.Get("/files/0") == video) << "it goes on where the connection broke";
    EXPECT_EQ(videos[size_t(0)]["password"].Text(), "a\\b");
    EXPECT_EQ(videos[size_t(0)]["description"].Text(), "\"Лето\"\n");
    const auto view = [&](size_t number) { return videos[number]["privacy"]["view"].Text(); };
    EXPECT_EQ(view(0) + " " + view(1) + " " + view(2), "password anybody contacts");
    // Fields that weren't given are left out, not sent empty.
    EXPECT_FALSE(videos[1]["name"].Exists() || videos[1]["password"].Exists());

    EXPECT_EQ(VimeoUploadFile(task_, web_, {.path = path, .title = "too large"}, page_), LResult::Failed);
    EXPECT_THAT(task_.told, HasSubstr("Your quota is full."));
    EXPECT_EQ(VimeoUploadFile(task_, web_, {.path = "/no/such/video"}, page_), LResult::Failed);

    // Nothing is expected to listen on port 1. This stays last, since later calls to the service
    // would fail too.
    WriteSetting("ServiceHosts", "VimeoApi", "127.0.0.1:1");
    EXPECT_EQ(VimeoVerifyToken(task_, web_, trouble), LResult::Failed);
    EXPECT_NE(trouble, "") << "there is no connection";
}
