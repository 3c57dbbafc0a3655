/*
 * Uploads videos to a simulated YouTube and follows them until they are processed. The description
 * of a video doubles as a script: it holds a JSON list of the answers that the server gives when
 * asked for the state. Uploads run with a task that doesn't sleep, sign-ins with the one of the
 * base class, so their messages are kept apart. Settings and URL opener are shared by the whole
 * program, so each test must leave them as they were.
 */
#include "net/upload/youtube.h"

#include <gmock/gmock.h>

#include "corelib/parsers/json.h"
#include "corelib/settings/settings.h"
#include "platform/desktop.h"
#include "tests/net/service_test.h"

using testing::HasSubstr;

namespace {

// Doesn't wait between two questions, and keeps how far the service said that it was.
class HastyTask : public TellingTask {
public:
    // The result false lets the polling go on, true ends it as if the user had lost patience.
    bool Sleep(uint32_t) override { return !isPatient; }
    bool isPatient = true;
    void SetProgress(double fraction) override { progress.push_back(fraction); }
    std::vector<double> progress;
};

class YouTubeTest : public ServiceTest {
protected:
    YouTubeTest() : ServiceTest("youtube_server.py", {"GoogleApi", "GoogleSignIn", "GoogleHelp"}) {}
    ~YouTubeTest() override { YouTubeSignOut(); }

    LResult Upload(const YouTubeUploadRequest& request) {
        // Otherwise the page of an earlier upload could pass for that of this one.
        page_.clear();
        return YouTubeUploadVideo(hasty_, web_, request, page_);
    }

    const LHttpClient web_;
    HastyTask hasty_;
    std::string page_;
};

// A script with a single answer: processing has succeeded, so an upload with this description ends
// at the first question.
constexpr char kProcessed[] =
    R"([{"processingDetails":{"processingStatus":"succeeded"},"status":{"uploadStatus":"processed"}}])";

}  // namespace

TEST_F(YouTubeTest, BringsVideosToTheUsersChannel) {
    std::string trouble;
    EXPECT_EQ(YouTubeRefreshToken(task_, web_, trouble), LResult::Failed);
    EXPECT_EQ(trouble, "") << "nobody is signed in";
    ASSERT_EQ(YouTubeSignIn(task_, web_), LResult::Done) << task_.told;
    EXPECT_THAT(task_.shown, HasSubstr("Ожидание переадресации от веб-браузера\nНажмите Отмена"));
    ASSERT_EQ(YouTubeRefreshToken(task_, web_, trouble), LResult::Done);
    const std::string video = MakeBytes(1'000'000), path = MakeFile(video);
    ASSERT_EQ(Upload({.path = path,
                      .title = "Лето & \"море\"",
                      .description = kProcessed,
                      .tags = "a,\"b, c\", д ",
                      .privacy = YouTubePrivacy::Unlisted}),
              LResult::Done)
        << hasty_.told;
    EXPECT_EQ(page_, "https://www.youtube.com/watch?v=video0");
    ASSERT_EQ(Upload({.path = path, .title = "lost", .description = kProcessed, .categoryId = "1"}), LResult::Done)
        << hasty_.told;

    LJsonValue videos;
    videos.ParseQuietly(server_.Get("/videos"));
    const LJsonValue first = videos["video0"]["snippet"];
    EXPECT_TRUE(server_.Get("/files/video0") == video);
    EXPECT_TRUE(server_.Get("/files/video1") == video) << "it goes on where the connection broke";
    // The title is sent with "&" and quotation marks as HTML entities.
    EXPECT_EQ(first["title"].Text(), "Лето &amp; &quot;море&quot;");
    // Commas separate tags, except within quotation marks, so the text gives three tags and not
    // four.
    EXPECT_EQ(first["tags"][size_t(1)].Text(), "b, c");
    EXPECT_EQ(first["tags"].Size(), 3u);
    EXPECT_EQ(videos["video0"]["status"]["privacyStatus"].Text(), "unlisted");
    // The second request names no privacy, and the default is public.
    EXPECT_EQ(videos["video1"]["status"]["privacyStatus"].Text(), "public");

    EXPECT_EQ(Upload({.path = path, .title = "too many", .description = kProcessed}), LResult::Failed);
    // The exact text also shows that the two successful uploads reported nothing.
    EXPECT_EQ(hasty_.told, "Не удалось начать загрузку на YouTube.\n\nКод ошибки: quotaExceeded");
    EXPECT_EQ(Upload({.path = path, .title = "nameless", .description = kProcessed}), LResult::Failed);
    EXPECT_EQ(Upload({.path = "/no/such/video"}), LResult::Failed);
    // The length is in bytes after escaping: two for the Cyrillic letter in UTF-8, then "&amp;",
    // "&lt;" and "&quot;", 17 in all.
    EXPECT_EQ(YouTubeEscapedLength("ж&<\""), 2u + 5 + 4 + 6);

    std::vector<YouTubeCategory> categories;
    ASSERT_EQ(ListYouTubeCategories(task_, web_, categories), LResult::Done);
    ASSERT_EQ(categories.size(), 1u);
    EXPECT_EQ(categories[0].title, "Фильмы");

    WriteSetting("ServiceHosts", "GoogleSignIn", "127.0.0.1:1");
    EXPECT_EQ(YouTubeRefreshToken(task_, web_, trouble), LResult::Failed);
    // As nobody has signed out, the failure must now have a text, unlike the one at the start.
    EXPECT_NE(trouble, "") << "there is no connection";
}

TEST_F(YouTubeTest, WaitsForTheEndOfProcessing) {
    ASSERT_EQ(YouTubeSignIn(task_, web_), LResult::Done) << task_.told;
    const std::string path = MakeFile("video");
    // Three of four parts are done, which must be reported as a progress of 0.75.
    const std::string working = R"({"processingDetails":{"processingStatus":"processing","processingProgress":)"
                                R"({"partsProcessed":"3","partsTotal":"4"}}})";
    const auto ended = [](const std::string& processing, const std::string& status) {
        return R"({"processingDetails":{"processingStatus":")" + processing + R"("},"status":)" + status + "}";
    };
    // Once processing has succeeded, "uploaded" is as good as "processed".
    const std::string done = ended("succeeded", R"({"uploadStatus":"uploaded"})");
    const char* const noStatus = "Не удалось получить статус обработки от YouTube.";
    // Missing answers are forgiven at first: "null" or "503" alone still ends well, because the
    // video has been sent. After a state was seen, as in the last case, its disappearance is a
    // failure.
    const struct {
        std::string states;
        LResult result;
        const char* told;
    } cases[] = {
        {"null, 503," + working + "," + done, LResult::Done, ""},
        {ended("succeeded", R"({"uploadStatus":"rejected","rejectionReason":"duplicate"})"), LResult::Failed,
         "Видео было отвергнуто со стороны YouTube. Причина отказа: duplicate"},
        {ended("failed", R"({"uploadStatus":"failed","failureReason":"codec"})"), LResult::Failed,
         "Загрузка видео не сработала. Причина сбоя: codec"},
        {ended("terminated", R"({"uploadStatus":"uploaded"})"), LResult::Failed, noStatus},
        {ended("succeeded", R"({"uploadStatus":"deleted"})"), LResult::Failed, noStatus},
        {"{}", LResult::Done, ""},  // the service has the video, although it doesn't tell its state
        {"null", LResult::Done, ""},
        {"503", LResult::Done, ""},
        {working + ",null", LResult::Failed, "Обработка YouTube не удалась. Пожалуйста, проверьте страницу видео"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.states);
        hasty_.told.clear();
        EXPECT_EQ(Upload({.path = path, .title = "video", .description = "[" + c.states + "]"}), c.result);
        EXPECT_THAT(hasty_.told, testing::StartsWith(c.told));
        // Needed besides the line above, since every text starts with an empty one. A success must
        // report nothing, a failure something.
        EXPECT_EQ(hasty_.told.empty(), !*c.told);
    }
    EXPECT_THAT(hasty_.progress, testing::Contains(0.75));

    // The service would stay at work, so only the end of patience stops the questions. The video
    // is there by then, so this is a success with a known page.
    hasty_.isPatient = false;
    EXPECT_EQ(Upload({.path = path, .title = "video", .description = "[" + working + "]"}), LResult::Done);
    EXPECT_NE(page_, "");
}

// Does without the fixture, because the server needs an argument of its own. A stored token takes
// the place of the sign-in, and its expiry in the farthest future keeps it valid.
TEST(YouTube, NeedsAChannel) {
    const Server server("youtube_server.py", {"nochannel"});
    const char* const section = "YouTubeAuthCache";
    WriteSetting("ServiceHosts", "GoogleApi", server.Host());
    WriteEncipheredSetting(section, "AccessToken", "good");
    WriteSettingNumber(section, "AccessTokenExpires", INT64_MAX);
    LPlainTaskContext task;
    std::string error, help;
    // The opener keeps references to local variables, so it must be removed before the test
    // returns.
    platform::setUrlOpener([&](const std::string& page) {
        help = page;
        return true;
    });
    EXPECT_EQ(YouTubeCheckChannel(task, {}, error), LResult::Failed);
    EXPECT_THAT(error, HasSubstr("нет каналов"));
    EXPECT_THAT(help, HasSubstr("/youtube/answer/1646861"));
    // Without a connection the answer is unknown, so the message must not claim that the channel
    // is missing.
    WriteSetting("ServiceHosts", "GoogleApi", "127.0.0.1:1");
    EXPECT_EQ(YouTubeCheckChannel(task, {}, error), LResult::Failed);
    EXPECT_THAT(error, testing::Not(HasSubstr("нет каналов"))) << "nobody knows";
    // No fixture cleans up here: the token, the opener and the hosts have to go by hand.
    YouTubeSignOut();
    platform::setUrlOpener({});
    DeleteSettingSection("ServiceHosts");
}
