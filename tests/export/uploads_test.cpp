/*
 * Sends one small video file through a single upload service to six destinations in turn, with a
 * local server script started for each. The fixture's Upload() makes a fresh job from the shared
 * settings, runs it and keeps the link. The test then checks the result, the progress text and,
 * for some services, what the server received. Settings, task and service live through the whole
 * test, so a later block sees what an earlier one left.
 */
#include "export/run/uploads.h"

#include <gmock/gmock.h>

#include "corelib/parsers/json.h"
#include "corelib/settings/settings.h"
#include "tests/net/service_test.h"

using testing::HasSubstr;

namespace {

// Each service gets the video with the title and account from the settings.
class UploadsTest : public testing::Test {
protected:
    // The test writes sign-in data as real settings, so these sections are removed, or a later
    // test would start signed in.
    ~UploadsTest() override {
        for (const char* section :
             {"DropboxV2", "GoogleDriveAuthCache", "MicrosoftAuth", "VimeoAuth", "YouTubeAuthCache"})
            DeleteSettingSection(section);
    }

    // The job ends with this call, so its link is copied for the checks. Clearing the shown text
    // first keeps the progress of one upload from satisfying the check of the next.
    LResult Upload(MVDestination destination) {
        task.shown.clear();
        settings.destination = destination;
        MVExportJob job({}, cache, settings);
        job.path = path;
        const LResult result = service->Upload(task, job);
        link = job.link;
        return result;
    }

    // The path is made from the bytes of video, so video must be declared first. 100,000 bytes are
    // 97.66 kB of 1024 bytes, which the progress texts show as 97.
    const std::string video = MakeBytes(100'000), path = MakeFile(video, "temporary.mp4");
    MVManagerFileCache cache;
    MVExportSettings settings;
    TellingTask task;
    std::string link;
    const std::shared_ptr<MVUploadService> service = MakeUploadService({});
};

}  // namespace

TEST_F(UploadsTest, GoWhereTheUserWantsAndTellHowFarTheyAre) {
    constexpr char kSent[] = "\nЗагрузка файла... [97 из 97 кб]\n";
    settings.dropbox.title = settings.googleDrive.title = settings.oneDrive.title = "Лето.mp4";
    {
        // The server lives until the end of its block. This name hides the fixture's service here,
        // but Upload() still uses the fixture's.
        const Service service("dropbox_server.py", {"DropboxApi", "DropboxContent", "DropboxSignIn"});
        EXPECT_EQ(Upload(MVDestination::Dropbox), LResult::Done) << task.told;
        EXPECT_THAT(task.shown, HasSubstr(kSent));
    }
    {
        const Service service("drive_server.py", {"GoogleApi", "GoogleSignIn"});
        EXPECT_EQ(Upload(MVDestination::GoogleDrive), LResult::Done) << task.told;
        EXPECT_THAT(task.shown, HasSubstr(kSent));
        EXPECT_THAT(link, testing::StartsWith("https://drive.example.org/"));
    }
    {
        const Service service("one_drive_server.py", {"MicrosoftGraph", "MicrosoftSignIn"});
        EXPECT_EQ(Upload(MVDestination::OneDrive), LResult::Done) << task.told;
        EXPECT_THAT(task.shown, HasSubstr(kSent));
        // The path holds the title "Лето.mp4", percent-encoded as UTF-8.
        EXPECT_EQ(service.Get("/signed/Morvane/%D0%9B%D0%B5%D1%82%D0%BE.mp4"), video);
    }
    {
        const Service service("vimeo_server.py", {"VimeoApi", "VimeoSignIn"});
        EXPECT_EQ(Upload(MVDestination::Vimeo), LResult::Failed);
        EXPECT_EQ(task.told, "Пользователь не авторизован на Vimeo");
        // The same service object must find the token written here after it has failed without
        // one.
        WriteEncipheredSetting("VimeoAuth", "AccessToken", "good");
        settings.vimeo = {.title = "Лето", .privacy = 3, .password = "secret"};
        EXPECT_EQ(Upload(MVDestination::Vimeo), LResult::Done) << task.told;
        EXPECT_EQ(link, "https://vimeo.com/1");
        EXPECT_THAT(task.shown, HasSubstr("Процесс загрузки: 97 кб из 97 кб\n"));
        EXPECT_THAT(service.Get("/videos"), HasSubstr("\"password\": \"secret\""));
    }
    {
        const Service service("flickr_server.py", {"FlickrSite", "FlickrUpload"});
        settings.flickr = {.token = "good", .tokenSecret = "good&secret", .userId = "1", .title = "98"};
        EXPECT_EQ(Upload(MVDestination::Flickr), LResult::Failed);
        settings.LoadRemembered("");
        EXPECT_EQ(settings.flickr.token, "") << "the next export asks for a new one";
        // LoadRemembered() has emptied the token, so the whole group is set again.
        settings.flickr = {.token = "good", .tokenSecret = "good&secret", .userId = "1", .forFriends = false};
        EXPECT_EQ(Upload(MVDestination::Flickr), LResult::Done) << task.told;
        EXPECT_THAT(task.shown, HasSubstr("\nИдет загрузка...\n"));
        EXPECT_THAT(service.Get("/uploads"), HasSubstr("\"is_friend\": \"0\""));
    }
    {
        // The name differs from the other blocks because CanUpload() below needs the fixture's
        // service.
        const Service youTube("youtube_server.py", {"GoogleApi", "GoogleSignIn"});
        WriteEncipheredSetting("YouTubeAuthCache", "AccessToken", "good");
        settings.destination = MVDestination::YouTube;
        MVExportJob job({}, cache, settings);
        EXPECT_TRUE(service->CanUpload(task, job)) << job.error;
        settings.youtube = {
            .title = "Лето",
            .description =
                R"([{"processingDetails":{"processingStatus":"succeeded"},"status":{"uploadStatus":"processed"}}])",
            .privacy = 1};
        EXPECT_EQ(Upload(MVDestination::YouTube), LResult::Done) << task.told;
        EXPECT_THAT(task.shown, HasSubstr(kSent));
        EXPECT_THAT(youTube.Get("/videos"), HasSubstr("\"privacyStatus\": \"private\""));
    }
    EXPECT_FALSE(service->Serves(MVDestination::DvdData));
}
