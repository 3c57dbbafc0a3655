/*
 * Checks the OneDrive storage against one_drive_server.py, and in the last test against scripted
 * raw replies. The cases follow a sign-in through renewal, expiry, refusal and cancelling, then
 * move files, including a large one whose parts get lost on the way. What the server grants is
 * chosen through `server_.grant`, while the state of the stored tokens is changed directly in the
 * settings. The order of these changes matters, since each check sees what the earlier ones left.
 */
#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "net/cloud/storage.h"
#include "platform/desktop.h"
#include "tests/net/service_test.h"
#include "tests/support/scratch.h"
#include "tests/support/stopped_task.h"

using testing::HasSubstr;

namespace {

// Holds AccessToken, AccessTokenExpires and RefreshToken, which the tests overwrite or delete to
// stage a state.
constexpr char kSection[] = "MicrosoftAuth";

class OneDriveTest : public ServiceTest {
protected:
    OneDriveTest() : ServiceTest("one_drive_server.py", {"MicrosoftGraph", "MicrosoftSignIn"}) {}
    ~OneDriveTest() override { cloud_->SignOut(); }

    // The storage gets nothing but the path to go by, as the entry doesn't come from a listing.
    std::string Download(const std::string& path) {
        const std::string file = ScratchFolder() + "/file";
        EXPECT_EQ(cloud_->DownloadFile(task_, {"file", path, false, 0, ""}, file), LResult::Done)
            << cloud_->LastError();
        return ReadWholeFile(file).value_or("");
    }

    // Besides returning the access, checks that it agrees with the result: Done goes with Granted,
    // and any other result with a different access. The variable starts as Granted, so a failure
    // that forgets to set it is caught.
    LCloudAccess CheckAccess() {
        LCloudAccess access = LCloudAccess::Granted;
        const LResult result = cloud_->CheckAuthorization(task_, access, LCloudScope::OwnFiles);
        EXPECT_EQ(result == LResult::Done, access == LCloudAccess::Granted);
        return access;
    }

    std::unique_ptr<LCloudStorage> cloud_ = MakeOneDriveStorage();
};

}  // namespace

TEST_F(OneDriveTest, StaysSignedIn) {
    EXPECT_EQ(CheckAccess(), LCloudAccess::SignInNeeded);
    ASSERT_EQ(ConnectCloud(task_, *cloud_), LResult::Done) << cloud_->LastError() << task_.told;
    EXPECT_EQ(CheckAccess(), LCloudAccess::Granted);
    WriteEncipheredSetting(kSection, "AccessToken", "stale");
    // The stale token is refused, so the download succeeds only if a new one is obtained on the
    // way.
    EXPECT_EQ(Download("/don't touch"), "mine");
    const std::string settings = ReadWholeFile(JoinPath(GetSettingsFolder(), "morvane.settings")).value_or("");
    EXPECT_THAT(settings, testing::Not(HasSubstr("=good")));

    // Without a refresh token, the user must sign in again when the access token expires.
    DeleteSecureSetting(kSection, "RefreshToken");
    // Nothing can be renewed now, but the access token that is still good has to be enough.
    EXPECT_EQ(CheckAccess(), LCloudAccess::Granted);
    WriteEncipheredSetting(kSection, "AccessToken", "stale");
    EXPECT_EQ(CheckAccess(), LCloudAccess::SignInNeeded);
    server_.grant = "short";
    ASSERT_EQ(cloud_->Authorize(task_, LCloudScope::OwnFiles), LResult::Done) << cloud_->LastError() << task_.told;
    EXPECT_EQ(CheckAccess(), LCloudAccess::Granted);
    // The refresh token was deleted above and this grant brings no new one, so once the time is
    // over there is nothing left but a new sign-in.
    WriteSettingNumber(kSection, "AccessTokenExpires", 1);
    EXPECT_EQ(CheckAccess(), LCloudAccess::SignInNeeded);
    EXPECT_EQ(task_.told, "");

    server_.grant = "good";
    ASSERT_EQ(cloud_->Authorize(task_, LCloudScope::OwnFiles), LResult::Done) << cloud_->LastError() << task_.told;
    // The access token is fresh, yet the check asks the sign-in host for another, as the expected
    // error shows. No answer there means Refused, since signing in again wouldn't help.
    WriteSetting("ServiceHosts", "MicrosoftSignIn", "127.0.0.1:1");
    EXPECT_EQ(CheckAccess(), LCloudAccess::Refused) << "there is no connection";
    EXPECT_THAT(cloud_->LastError(), HasSubstr("Не удалось запросить маркер доступа."));
}

TEST_F(OneDriveTest, TellsWhyNobodyIsSignedIn) {
    // The texts belong to successive stages: reading the answer to the sign-in, requesting the
    // access token, and finding the token in the reply.
    const struct {
        const char *grant, *told;
    } cases[] = {{"", "Не удалось обработать ответный токен запроса авторизации."},
                 {"refused", "Не удалось запросить маркер доступа."},
                 {"empty", "Не удалось интерпретировать маркер доступа из ответа сервера."}};
    for (const auto& c : cases) {
        server_.grant = c.grant;
        // Makes sure that the text compared below was told in this pass.
        task_.told.clear();
        EXPECT_EQ(cloud_->Authorize(task_, LCloudScope::OwnFiles), LResult::Failed);
        EXPECT_THAT(task_.told, testing::StartsWith(c.told));
    }
}

TEST_F(OneDriveTest, OpensNoBrowserAfterCancelling) {
    ASSERT_EQ(ConnectCloud(task_, *cloud_), LResult::Done) << cloud_->LastError() << task_.told;
    DeleteSecureSetting(kSection, "RefreshToken");
    bool isOpened = false;
    // The assignment yields true, so the opener notes the call and returns false.
    platform::setUrlOpener([&](const std::string&) { return !(isOpened = true); });
    StoppedTask stopped;
    // A check that was cancelled must not be taken for a missing sign-in, which would open the
    // browser.
    EXPECT_EQ(ConnectCloud(stopped, *cloud_), LResult::Cancelled);
    EXPECT_FALSE(isOpened);
}

TEST_F(OneDriveTest, KeepsFiles) {
    ASSERT_EQ(ConnectCloud(task_, *cloud_), LResult::Done) << cloud_->LastError() << task_.told;
    std::string name = "/Morvane/";
    for (int i = 0; i < 100; ++i) name += "ж";
    // An unescaped '#' would end the path of a URL, and "%25" would be decoded to "%", so the
    // percent sign itself has to be escaped.
    name += "' #%25&+😀.mp4";
    bool exists = true;
    EXPECT_EQ(cloud_->RemoteFileExists(task_, name, exists), LResult::Done) << cloud_->LastError();
    EXPECT_FALSE(exists);
    std::string link;
    ASSERT_EQ(cloud_->UploadFile(task_, name, MakeFile("one"), {.link = &link}), LResult::Done)
        << cloud_->LastError() << task_.told;
    EXPECT_THAT(link, HasSubstr("https://one.example.org/Morvane/"));
    EXPECT_EQ(cloud_->UploadFile(task_, name, MakeFile("two"), {}), LResult::Failed);
    // The message is the storage's own sentence, followed on a new line by the code from the
    // server.
    EXPECT_THAT(cloud_->LastError(), HasSubstr("Не удалось инициировать загрузку.\nnameAlreadyExists!"));
    EXPECT_EQ(Download(name), "one");
    EXPECT_EQ(cloud_->RemoteFileExists(task_, name, exists), LResult::Done);
    EXPECT_TRUE(exists);
    EXPECT_EQ(cloud_->RemoteFileExists(task_, "/Morvane", exists), LResult::Done);
    EXPECT_FALSE(exists) << "a folder";

    // Some parts are lost, and so are some replies to parts that arrived.
    const std::string video = MakeBytes(7'000'000);
    for (const std::string accidents : {"", " 503 lost"}) {
        SCOPED_TRACE(accidents);
        // The passes differ in nothing but the file name, so it is the name that tells the server
        // which accidents to stage.
        const std::string path = "/Morvane/video" + accidents;
        EXPECT_EQ(cloud_->UploadFile(task_, path, MakeFile(video), {.overwrites = true}), LResult::Done)
            << cloud_->LastError() << task_.told;
        // A part that arrived but whose reply was lost may be sent again; it must not end up in
        // the file twice.
        EXPECT_TRUE(Download(path) == video);
    }

    std::vector<RemoteEntry> entries;
    ASSERT_EQ(cloud_->ListFolder(task_, "/Много", entries), LResult::Done) << cloud_->LastError() << task_.told;
    ASSERT_EQ(entries.size(), 250u);
    EXPECT_EQ(entries[1].path, "/Много/1.png");
    EXPECT_EQ(entries[1].size, 1u);
    ASSERT_EQ(cloud_->ListFolder(task_, "/", entries), LResult::Done) << cloud_->LastError() << task_.told;
    // The uploads went into one folder, so the root holds "Morvane", "Много" and "don't touch".
    ASSERT_EQ(entries.size(), 3u);
    EXPECT_EQ(entries[0].path, "/Morvane");
    EXPECT_TRUE(entries[0].isFolder);

    EXPECT_EQ(cloud_->ShareFolder(task_, "/Много", "a@example.org", "Привет\n", LFolderAccess::Viewer), LResult::Done);
    EXPECT_EQ(cloud_->ShareFolder(task_, "/Много", "stranger@example.org", "", LFolderAccess::Viewer), LResult::Failed);
    EXPECT_THAT(cloud_->LastError(), HasSubstr("Не удалось поделиться папкой."));
    EXPECT_EQ(cloud_->DeleteFile(task_, name), LResult::Done) << cloud_->LastError();
    EXPECT_EQ(cloud_->DeleteFile(task_, name), LResult::Failed);
    EXPECT_EQ(Download("/don't touch"), "mine");
}

// Has no fixture, so it points both hosts at the raw server and stores a token that doesn't
// expire, which keeps sign-in requests out of the way.
TEST(OneDrive, DoubtsWhatServersSay) {
    const RawServer server;
    for (const char* host : {"MicrosoftGraph", "MicrosoftSignIn"}) WriteSetting("ServiceHosts", host, server.Host());
    WriteEncipheredSetting(kSection, "AccessToken", "good");
    WriteSettingNumber(kSection, "AccessTokenExpires", INT64_MAX);
    // Takes the length from the body, so each reply is complete as HTTP and just its content is in
    // doubt.
    const auto reply = [&](const std::string& path, int status, const std::string& body) {
        server.Reply(path, FormatString("HTTP/1.1 %d X\r\nContent-Length: %d\r\n\r\n%s", status, body.size(), body));
    };
    // A 404 counts as an empty drive only with the code itemNotFound. The other failures are a
    // reply without a list, a next link without a page token, and a token that leads to the same
    // page again and would keep the listing going forever.
    const struct {
        int status;
        const char* list;
        LResult result;
    } cases[] = {
        {404, R"({"error":{"code":"itemNotFound"}})", LResult::Done},  // a drive that was never used
        {404, R"({"error":{"code":"accessDenied"}})", LResult::Failed},
        {200, "{}", LResult::Failed},
        {200, R"({"value":[{"name":"a","size":1}],"@odata.nextLink":"https://example.org/"})", LResult::Failed},
        {200, R"({"value":[],"@odata.nextLink":"https://example.org/?%24skipToken=same"})", LResult::Failed},
    };
    const std::unique_ptr<LCloudStorage> cloud = MakeOneDriveStorage();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.list);
        reply("/v1.0/me/drive/root/children", c.status, c.list);
        LPlainTaskContext task;
        std::vector<RemoteEntry> entries;
        EXPECT_EQ(cloud->ListFolder(task, "/", entries), c.result);
        // Holds for the page with the file "a" too: its next link is bad, so the item already read
        // must be dropped.
        EXPECT_TRUE(entries.empty());
        EXPECT_TRUE(c.result == LResult::Done || !cloud->LastError().empty());
    }
    // The first reply has no address at all; the second has one without TLS, which must be refused
    // just the same.
    for (const char* session : {"{}", R"({"uploadUrl":"http://127.0.0.1/"})"}) {
        reply("/v1.0/me/drive/root:%2Fa:/createUploadSession", 200, session);
        LPlainTaskContext task;
        EXPECT_EQ(cloud->UploadFile(task, "/a", "/etc/hostname", {}), LResult::Failed);
        EXPECT_THAT(cloud->LastError(), HasSubstr("Не удалось интерпретировать URL загрузки."));
    }
    cloud->SignOut();
    DeleteSettingSection("ServiceHosts");
}
