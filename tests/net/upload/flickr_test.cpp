/*
 * Signs in to a simulated Flickr and uploads files, then asks the server what arrived. The fixture
 * answers the authorization page itself, and the account that this fills is passed to each upload.
 * The second test drives the failures: the grant decides how the sign-in ends, and the title of a
 * video selects the server's answer.
 */
#include "net/upload/flickr.h"

#include <gmock/gmock.h>

#include "corelib/parsers/json.h"
#include "corelib/settings/settings.h"
#include "corelib/text/param_map.h"
#include "net/auth/redirect.h"
#include "platform/desktop.h"
#include "tests/net/service_test.h"

using testing::HasSubstr;

namespace {

class FlickrTest : public ServiceTest {
protected:
    FlickrTest() : ServiceTest("flickr_server.py", {"FlickrSite", "FlickrUpload"}) {
        // Replaces the opener that the base class has just set, since this sign-in returns a
        // verifier to an address of its own. The destructor of the server object removes this one
        // as well.
        platform::setUrlOpener([this](const std::string& page) {
            EXPECT_THAT(page, HasSubstr("/services/oauth/authorize?oauth_token=request&perms=write"));
            // A redirect with a foreign token comes first. It must not end the wait, or the
            // sign-in would go on with the wrong verifier.
            DeliverRedirect("tessaly.morvane:flickrauth?oauth_token=stranger&oauth_verifier=stranger");
            DeliverRedirect("tessaly.morvane:flickrauth?oauth_token=request&oauth_verifier=" + server_.grant);
            return true;
        });
    }

    const LHttpClient web_;
    LFlickrAuth account_;
    std::string page_;
};

}  // namespace

TEST_F(FlickrTest, BringsVideosToTheUsersPage) {
    ASSERT_EQ(account_.Authorize(task_, web_), LResult::Done) << task_.told;
    EXPECT_EQ(account_.userId, "12@N00");
    // The line break at the end shows whether the upload keeps the last bytes of a file, and the
    // title below whether "%21" arrives as it is and not as "!".
    const std::string video = MakeBytes(1'000'000) + "\r\n";
    ASSERT_EQ(FlickrUpload(task_, web_, account_,
                           {.path = MakeFile(video, "Лето \"1\".mp4"),
                            .title = "Ура!~ *'()+&=%21",
                            .description = "two\nlines",
                            .safety = 2,
                            .forFamily = false,
                            .hidden = true},
                           page_),
              LResult::Done)
        << task_.told;
    EXPECT_EQ(page_, server_.Url("/photos/12%40N00/1"));
    ASSERT_EQ(FlickrUpload(task_, web_, account_, {.path = MakeFile("png", "a.PNG")}, page_), LResult::Done);

    LJsonValue uploads;
    ASSERT_EQ(uploads.Parse(task_, server_.Get("/uploads")), LResult::Done);
    const LJsonValue first = uploads[size_t(0)];
    EXPECT_EQ(first["title"].Text(), "Ура!~ *'()+&=%21");
    EXPECT_TRUE(server_.Get("/uploads/0") == video);
    // Three fields in one text: "1" for friends, "0" for family, "2" for hidden.
    EXPECT_EQ(first["is_friend"].Text() + first["is_family"].Text() + first["hidden"].Text(), "102");
    EXPECT_EQ(first["content_type"].Text() + first["safety_level"].Text(), "32");
    // The type is found although the extension is in capitals.
    EXPECT_EQ(uploads[1]["content_type"].Text() + uploads[1]["type"].Text(), "1image/png");
    EXPECT_FALSE(uploads[1]["title"].Exists());
}

TEST_F(FlickrTest, TellsWhatWentWrong) {
    // An empty grant gives a redirect with an empty verifier.
    server_.grant = "";
    EXPECT_EQ(account_.Authorize(task_, web_), LResult::Failed);
    EXPECT_EQ(task_.told, "Не удалось интерпретировать маркер доступа из ответа сервера.");
    server_.grant = "wrong";
    EXPECT_EQ(account_.Authorize(task_, web_), LResult::Failed);
    // The messages add up in the task, so from here on only a part of the text is compared.
    EXPECT_THAT(task_.told, HasSubstr("Не удалось получить токен авторизации."));
    EXPECT_EQ(FlickrUpload(task_, web_, account_, {.path = MakeFile("a")}, page_), LResult::Failed);
    EXPECT_THAT(task_.told, HasSubstr("Неверный маркер авторизации"));

    server_.grant = "good";
    ASSERT_EQ(account_.Authorize(task_, web_), LResult::Done) << task_.told;
    // The order matters: "98" signs the user out and must stay last, because each round begins by
    // checking that the account still works.
    const struct {
        const char *title, *video;
        LResult result;
        const char* told;
    } cases[] = {
        {"quiet", "video", LResult::Done, ""},
        {"unclear", "video", LResult::Failed, "Загрузка не сработала."},
        {"6", "video", LResult::Failed, "Пользователь превысил загрузочный лимит"},
        {"7", "video", LResult::Failed, "Неизвестная ошибка"},
        {"a", "", LResult::Failed, "Неверный файл"},
        {"98", "video", LResult::Failed, "Не удалось войти / неверный маркер авторизации"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.title);
        EXPECT_TRUE(account_.IsSignedIn());
        // Needed for the exact comparison below, as messages are only ever appended.
        task_.told.clear();
        EXPECT_EQ(FlickrUpload(task_, web_, account_, {.path = MakeFile(c.video), .title = c.title}, page_), c.result);
        EXPECT_EQ(task_.told, c.told);
        EXPECT_EQ(page_, "");
    }
    EXPECT_FALSE(account_.IsSignedIn()) << "the service doesn't know the user any more";
}
