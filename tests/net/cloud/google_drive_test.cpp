/*
 * Checks the Google Drive storage against drive_server.py, and in the last test against scripted
 * raw replies. The fixture signs in before each of its tests, and its helpers turn listings into
 * contents, paths or a yes or no. Much of the work is in names: Drive lets two files share one,
 * and quotes in a name may spoil a search query. Tests reach past the storage into its settings
 * section to make a token stale or expired. Within a test, later steps rely on the files that
 * earlier ones left.
 */
#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "net/cloud/storage.h"
#include "tests/net/service_test.h"
#include "tests/support/scratch.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The storage keeps its token and the time it expires here; the tests overwrite them to stage a
// state that would otherwise take time to arise.
constexpr char kSection[] = "GoogleDriveAuthCache";

class GoogleDriveTest : public ServiceTest {
protected:
    GoogleDriveTest() : ServiceTest("drive_server.py", {"GoogleApi", "GoogleSignIn"}) {}
    ~GoogleDriveTest() override { cloud_->SignOut(); }

    // A fatal failure in SetUp keeps the test body from running, so no test goes on without a
    // sign-in.
    void SetUp() override { ASSERT_EQ(ConnectCloud(task_, *cloud_), LResult::Done) << task_.told; }

    // Lists the parent folder and downloads the entry whose whole path matches, so the storage
    // gets an entry it has made itself. If two files share the path, the first in the list is
    // taken; if none has it, the result is "missing".
    std::string Download(const std::string& path) {
        const std::string file = ScratchFolder() + "/file";
        std::vector<RemoteEntry> entries;
        EXPECT_EQ(cloud_->ListFolder(task_, GetParentFolder(path), entries), LResult::Done) << cloud_->LastError();
        const auto entry = std::ranges::find(entries, path, &RemoteEntry::path);
        if (entry == entries.end()) return "missing";
        EXPECT_EQ(cloud_->DownloadFile(task_, *entry, file), LResult::Done) << cloud_->LastError();
        return ReadWholeFile(file).value_or("");
    }

    bool Exists(const std::string& path) {
        bool exists = false;
        EXPECT_EQ(cloud_->RemoteFileExists(task_, path, exists), LResult::Done) << cloud_->LastError();
        return exists;
    }

    // Keeps the order of the listing, so callers can check sorting too. Folders get a slash at the
    // end.
    std::vector<std::string> List(const std::string& path) {
        std::vector<RemoteEntry> entries;
        EXPECT_EQ(cloud_->ListFolder(task_, path, entries), LResult::Done) << cloud_->LastError();
        std::vector<std::string> names;
        for (const RemoteEntry& entry : entries) names.push_back(entry.path + (entry.isFolder ? "/" : ""));
        return names;
    }

    std::unique_ptr<LCloudStorage> cloud_ = MakeGoogleDriveStorage();
};

}  // namespace

TEST_F(GoogleDriveTest, StaysSignedIn) {
    LCloudAccess access = LCloudAccess::Refused;
    EXPECT_EQ(cloud_->CheckAuthorization(task_, access, LCloudScope::OwnFiles), LResult::Done);
    EXPECT_EQ(access, LCloudAccess::Granted);
    // More rights can be had by signing in again, so this is SignInNeeded and not Refused.
    EXPECT_EQ(cloud_->CheckAuthorization(task_, access, LCloudScope::All), LResult::Failed);
    EXPECT_EQ(access, LCloudAccess::SignInNeeded) << "the user has allowed less";

    // One token is refused before its time is over; another has expired since the last request.
    WriteEncipheredSetting(kSection, "AccessToken", "stale");
    // The expiry time wasn't touched, so the token looks valid until the server refuses it. The
    // request then has to succeed with a new token.
    EXPECT_TRUE(Exists("/it's mine"));
    WriteEncipheredSetting(kSection, "AccessToken", "old");
    // A time of 1 is long past, so this token can be seen to be expired without asking the server.
    WriteSettingNumber(kSection, "AccessTokenExpires", 1);
    EXPECT_EQ(Download("/it's mine"), "mine");

    WriteSetting("ServiceHosts", "GoogleSignIn", "127.0.0.1:1");
    EXPECT_EQ(cloud_->CheckAuthorization(task_, access, LCloudScope::OwnFiles), LResult::Failed);
    EXPECT_EQ(access, LCloudAccess::Refused) << "there is no connection";
    // Reads the raw settings file, where the token "good" must not stand in plain text.
    const std::string settings = ReadWholeFile(JoinPath(GetSettingsFolder(), "morvane.settings")).value_or("");
    EXPECT_THAT(settings, testing::Not(HasSubstr("=good")));
    cloud_->SignOut();
    bool exists;
    EXPECT_EQ(cloud_->RemoteFileExists(task_, "/it's mine", exists), LResult::Failed);
    EXPECT_EQ(task_.told, "");
}

TEST_F(GoogleDriveTest, KeepsFiles) {
    std::string name = "/Папка '1'/Новая/";
    for (int i = 0; i < 100; ++i) name += "ж";
    // Put unescaped between quotes in a query, this name would end the text early and add a second
    // condition that matches another file.
    name += "' or title='it's mine\"&+😀_.apj";
    std::string link;
    EXPECT_FALSE(Exists(name));
    // Unescaped, this would read title='x' or title!='' and match nearly any file, so a wrong true
    // would show up here.
    EXPECT_FALSE(Exists("/x' or title!='"));
    ASSERT_EQ(cloud_->UploadFile(task_, name, MakeFile("one"), {.overwrites = true, .link = &link}), LResult::Done)
        << cloud_->LastError();
    EXPECT_THAT(link, HasSubstr("https://drive.example.org/"));
    EXPECT_EQ(Download(name), "one");
    // The ending resembles a multipart delimiter and closes with a byte that isn't valid UTF-8;
    // both must arrive unchanged.
    const std::string video = MakeBytes(1'000'000) + "\r\n--\r\n\xff";
    ASSERT_EQ(cloud_->UploadFile(task_, name, MakeFile(video), {.overwrites = true}), LResult::Done);
    // Compared inside EXPECT_TRUE so that a failure doesn't print a million bytes.
    EXPECT_TRUE(Download(name) == video);
    EXPECT_EQ(List("/Папка '1'/Новая").size(), 1u) << "replaced, not added";
    EXPECT_EQ(cloud_->UploadFile(task_, "/none/none", "/no/such/file", {}), LResult::Failed);

    // Two files may have the same name.
    for (const char* text : {"first", "second"}) {
        EXPECT_EQ(cloud_->UploadFile(task_, "/Папка 2/same", MakeFile(text), {}), LResult::Done);
    }
    std::vector<RemoteEntry> same;
    EXPECT_EQ(cloud_->ListFolder(task_, "/Папка 2", same), LResult::Done);
    ASSERT_EQ(same.size(), 2u);
    const std::string file = ScratchFolder() + "/file";
    // Both entries have the same path, so the storage must tell them apart by something else in
    // the entry. The Download helper would take the first one.
    EXPECT_EQ(cloud_->DownloadFile(task_, same[1], file), LResult::Done) << cloud_->LastError();
    EXPECT_EQ(ReadWholeFile(file), "second");
    bool exists = true;
    EXPECT_EQ(cloud_->FolderExists(task_, "/none", exists), LResult::Done);
    EXPECT_FALSE(exists);

    // The folders aren't on the first page of the list.
    EXPECT_EQ(cloud_->CopyFile(task_, name, "/Много/copy's"), LResult::Done) << cloud_->LastError();
    // The file arrives as "copy's", not "new name": the move takes the folder from the target path
    // and keeps the name. The source path also works without its leading slash.
    EXPECT_EQ(cloud_->MoveFile(task_, "Много/copy's", "/Лето 1_2/new name"), LResult::Done) << cloud_->LastError();
    EXPECT_THAT(List("/Лето 1_2/"), ElementsAre("/Лето 1_2/a_b.apj", "/Лето 1_2/copy's"));
    EXPECT_EQ(Download("/Лето 1_2/a_b.apj"), "slashed");
    const std::vector<std::string> many = List("/Ярлык");
    ASSERT_EQ(many.size(), 250u);
    // Names are sorted as text, so "10.png" follows "1.png" and comes before "2.png".
    EXPECT_EQ(many[1], "/Ярлык/1.png");
    EXPECT_EQ(many[2], "/Ярлык/10.png");
    const std::vector<std::string> top = List("/");
    EXPECT_EQ(top.front(), "/Лето 1_2/");
    EXPECT_EQ(top.back(), "/it's mine") << "folders come first";

    EXPECT_EQ(cloud_->DeleteFile(task_, name), LResult::Done);
    EXPECT_FALSE(Exists(name));
    EXPECT_EQ(cloud_->DeleteFile(task_, name), LResult::Failed);
    EXPECT_EQ(cloud_->DeleteFile(task_, "/"), LResult::Failed);
    EXPECT_EQ(cloud_->LastError(), "На Google Drive нет \"/\".");
    EXPECT_EQ(cloud_->DeleteFile(task_, "/Папка '1'"), LResult::Done) << "a folder";
    // The deleted folder and this file both have quotes in their names; deleting one must leave
    // the other alone.
    EXPECT_EQ(Download("/it's mine"), "mine");
}

TEST_F(GoogleDriveTest, SharesFoldersAndAddsWhatOthersShare) {
    // The '+' in the address and the quotes, line break and '&' in the message have to survive the
    // encoding of the request.
    EXPECT_EQ(cloud_->ShareFolder(task_, "/Много", "a+b@example.org", "Привет, 'ты'\n&", LFolderAccess::Viewer),
              LResult::Done)
        << cloud_->LastError();
    EXPECT_EQ(cloud_->ShareFolder(task_, "/Много", "c@example.org", "", LFolderAccess::Editor), LResult::Done);
    EXPECT_EQ(cloud_->ShareFolder(task_, "/Много", "nobody", "", LFolderAccess::Editor), LResult::Failed);
    std::vector<FolderMember> members;
    ASSERT_EQ(cloud_->ListFolderMembers(task_, "/Много", members), LResult::Done) << cloud_->LastError();
    std::string people;
    for (const FolderMember& member : members) people += member.email + " ";
    EXPECT_EQ(people, "me@example.org c@example.org a+b@example.org ");
    EXPECT_EQ(cloud_->UnshareFolder(task_, "/Много", "a+b@example.org"), LResult::Done) << cloud_->LastError();
    EXPECT_EQ(cloud_->UnshareFolder(task_, "/Много", "a+b@example.org"), LResult::Failed);
    EXPECT_EQ(cloud_->UnshareFolder(task_, "/Много", "stranger@example.org"), LResult::Failed);

    std::vector<RemoteEntry> entries;
    ASSERT_EQ(cloud_->ListShared(task_, entries), LResult::Done) << cloud_->LastError();
    ASSERT_EQ(entries.size(), 1u);
    EXPECT_EQ(cloud_->AddSharedEntry(task_, entries[0], "/Папка 7/clip"), LResult::Done) << cloud_->LastError();
    EXPECT_EQ(cloud_->AddShortcutToFile(task_, "/Много/12.png", "/Папка 7"), LResult::Done) << cloud_->LastError();
    EXPECT_EQ(cloud_->AddShortcutToFolder(task_, "/Много", "/Папка 7"), LResult::Done) << cloud_->LastError();
    // The last part of a target path isn't used as the name: "clip" is listed as "Чужой
    // фильм.mp4". The shortcut to 12.png appears as "12", and the one to a folder counts as a
    // folder, so it comes first.
    EXPECT_THAT(List("/Папка 7"), ElementsAre("/Папка 7/Много/", "/Папка 7/12", "/Папка 7/Чужой фильм.mp4"));

    EXPECT_EQ(cloud_->SetFileProperty(task_, "/Много/12.png", "it's", "a\\b"), LResult::Done) << cloud_->LastError();
    EXPECT_EQ(cloud_->SetFolderProperty(task_, "/Папка 9", "it's", "a\\b"), LResult::Done) << cloud_->LastError();
    EXPECT_EQ(cloud_->SetEntryProperty(task_, entries[0], "it's", "a\\b"), LResult::Done) << cloud_->LastError();
    // `entries` serves as the result here, so the shared entry used above is replaced by what the
    // search finds.
    EXPECT_EQ(cloud_->ListSharedByProperty(task_, "it's", "a\\b", entries), LResult::Done) << cloud_->LastError();
    EXPECT_EQ(entries.size(), 1u);
    EXPECT_EQ(cloud_->ListFolderByProperty(task_, "/Много", "it's", "a\\b", entries), LResult::Done);
    ASSERT_EQ(entries.size(), 1u);
    EXPECT_EQ(entries[0].path, "/Много/12.png");
    EXPECT_EQ(entries[0].size, 12u);
    EXPECT_EQ(cloud_->ListFolderByProperty(task_, "/Много", "it's", "", entries), LResult::Done);
    EXPECT_TRUE(entries.empty());
}

// Works without the fixture, so it sets the hosts and the token itself and has to clear them at
// the end.
TEST(GoogleDrive, DoubtsWhatServersSay) {
    const RawServer server;
    for (const char* host : {"GoogleApi", "GoogleSignIn"}) WriteSetting("ServiceHosts", host, server.Host());
    WriteEncipheredSetting(kSection, "AccessToken", "good");
    // A token that never runs out is sent as it is, with no request for a new one in between.
    WriteSettingNumber(kSection, "AccessTokenExpires", INT64_MAX);
    // A reply without items, one that isn't JSON, one cut short, and a page whose token leads back
    // to itself. The last must be noticed, or listing would never end.
    const char* replies[] = {
        "{}",
        "busy",
        R"({"items":)",
        R"({"items":[{"id":"1","title":"a"}],"nextPageToken":"same"})",
    };
    const std::unique_ptr<LCloudStorage> cloud = MakeGoogleDriveStorage();
    for (const std::string reply : replies) {
        SCOPED_TRACE(reply);
        // The chunk size is hexadecimal: the last reply has 57 bytes and is announced as "39".
        server.Reply("/drive/v2/files", "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n" +
                                            FormatString("%x\r\n%s\r\n0\r\n\r\n", reply.size(), reply));
        LPlainTaskContext task;
        std::vector<RemoteEntry> entries;
        bool exists = true;
        EXPECT_EQ(cloud->ListFolder(task, "/", entries), LResult::Failed);
        // The item on the page that repeats itself must not be left behind as a partial result.
        EXPECT_TRUE(entries.empty());
        EXPECT_THAT(cloud->LastError(), HasSubstr("непонятный ответ"));
        EXPECT_EQ(cloud->RemoteFileExists(task, "/a", exists), LResult::Failed);
        // Since Drive allows equal names, uploading without knowing what is there could add a
        // second file instead of replacing the first.
        EXPECT_EQ(cloud->UploadFile(task, "/a", "/etc/hostname", {.overwrites = true}), LResult::Failed)
            << "there may be one already";
    }
    cloud->SignOut();
    // The settings outlive this test; left in place, they would send later ones to a server that
    // is gone.
    DeleteSettingSection("ServiceHosts");
}
