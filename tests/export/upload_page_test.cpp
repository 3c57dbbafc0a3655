// The pages for web services: which input they accept, and which settings the export gets from them.
#include "export/pages/upload_page.h"

#include "corelib/settings/settings.h"
#include "export/run/uploads.h"
#include "export/wizard.h"
#include "tests/dialogs/dialogs_test.h"
#include "tests/net/service_test.h"

using platform::Driver;
using testing::HasSubstr;

namespace {

constexpr int kFinish = LWizard::kFinish;

class UploadPageTest : public DialogsTest {
protected:
    UploadPageTest() { WriteAllPresets(); }
    ~UploadPageTest() override {
        for (const char* section : {"DropboxV2", "VimeoAuth", "YouTubeAuthCache"}) DeleteSettingSection(section);
    }

    bool Run(MVDestination destination, const std::function<void(Driver&)>& script) {
        settings.destination = destination;
        const MVExportServices services = {.uploads = MakeUploadService([](const MVExportContext& context) {
                                               return std::make_unique<LUploadExportPage>(context);
                                           })};
        bool accepted = false;
        Drive([&] { accepted = RunExportWizard(&owner, {settings, source}, services, false); }, script);
        return accepted;
    }

    // Waits until the wizard is on top again. While a service is asked, a wait dialog covers it.
    static void AwaitWizard(Driver& user) {
        user.settle();
        EXPECT_TRUE(user.waitFor([] {
            const platform::Window* const top = platform::modalWindow();
            return !top || top->title() == "Экспортировать видео";
        }));
        user.settle();
    }

    // Replaces the text of the field, and goes to the next page.
    static void Enter(Driver& user, int field, const std::string& text) {
        AwaitWizard(user);
        user.click({.tag = field});
        user.key("Ctrl+A");
        if (text.empty()) user.key("Backspace");
        if (!text.empty()) user.type(text);
        user.click({.tag = kFinish});
        AwaitWizard(user);
    }

    MVExportSettings settings;
    MVExportSource source{.size = {720, 1280}, .frameRate = 29.97, .duration = 60'000};
};

}  // namespace

TEST_F(UploadPageTest, CloudsGetANewFileOnly) {
    const Service service("dropbox_server.py", {"DropboxApi", "DropboxContent", "DropboxSignIn"});
    constexpr int link = 200, name = 203;
    settings.dropbox.title = "";
    EXPECT_TRUE(Run(MVDestination::Dropbox, [&](Driver& user) {
        Enter(user, name, "");
        EXPECT_THAT(user.tree({}), HasSubstr("Связать с Dropbox..."));
        Enter(user, name, "Лето.avi");  // refused: not signed in yet
        user.click({.tag = link});
        AwaitWizard(user);
        user.click({.tag = kFinish});
    }));
    EXPECT_EQ(settings.dropbox.title, "Лето.mp4");
    EXPECT_TRUE(Run(MVDestination::Dropbox, [&](Driver& user) {
        AwaitWizard(user);
        user.click({.tag = name});
        user.key("Ctrl+A");
        user.type("Урок 1.2");
        user.key("Return");  // ends typing, and doesn't start the export
        AwaitWizard(user);
        EXPECT_EQ(settings.dropbox.title, "Лето.mp4");
        user.click({.tag = kFinish});
    }));
    EXPECT_EQ(settings.dropbox.title, "Урок 1.2.mp4");
}

TEST_F(UploadPageTest, YouTubeGetsWhatItAccepts) {
    const Service service("youtube_server.py", {"GoogleApi", "GoogleSignIn"});
    constexpr int title = 11708, description = 11710, keywords = 11714;
    EXPECT_TRUE(Run(MVDestination::YouTube, [&](Driver& user) {
        Enter(user, title, std::string(101, 'a'));
        Enter(user, title, "Лето");
        Enter(user, keywords, "море, x");
        Enter(user, description, "a  b ");
        EXPECT_EQ(settings.youtube.keywords, "");
        Enter(user, keywords, " море ,,  у   моря");
    }));
    EXPECT_EQ(settings.youtube.title, "Лето");
    EXPECT_EQ(settings.youtube.description, "a b");
    EXPECT_EQ(settings.youtube.keywords, "море,у моря");
    EXPECT_EQ(settings.youtube.category, "1");
}

TEST_F(UploadPageTest, VimeoFollowsTheVideo) {
    const Service service("vimeo_server.py", {"VimeoApi", "VimeoSignIn"});
    constexpr int password = 3013;
    settings.vimeo.privacy = 3;
    EXPECT_TRUE(Run(MVDestination::Vimeo, [&](Driver& user) {
        user.click({.tag = kFinish});
        Enter(user, password, "secret");
    }));
    const MVExportSettings::Vimeo& video = settings.vimeo;
    EXPECT_EQ(video.width, 720);
    EXPECT_EQ(video.videoBitrate, 1024) << "the longer side counts";
    EXPECT_EQ(video.frameRate, 29.97);
    EXPECT_EQ(video.password, "secret");
}

TEST_F(UploadPageTest, FlickrVideosAreForEverybodyOrForSome) {
    settings.flickr = {.token = "good", .tokenSecret = "secret", .userId = "1", .isPublic = true, .forFamily = false};
    constexpr int selected = 11611, friends = 11613;
    EXPECT_TRUE(Run(MVDestination::Flickr, [&](Driver& user) {
        user.click({.tag = selected});
        user.click({.tag = friends});
        user.click({.tag = kFinish});
    }));
    EXPECT_FALSE(settings.flickr.isPublic || settings.flickr.forFriends);
    EXPECT_TRUE(settings.flickr.forFamily);
}
