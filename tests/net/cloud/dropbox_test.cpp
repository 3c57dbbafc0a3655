/*
 * Checks the Dropbox storage from sign-in to shared folders against dropbox_server.py, comparing
 * results, error texts and the bytes that come back. The fixture holds the storage and chooses the
 * token that the server hands out, so a test signs in first and then works on paths. Steps within
 * a test build on what earlier ones left on the server, so their order matters. A lost connection
 * is played by pointing the DropboxApi host at port 1.
 */
#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/settings/settings.h"
#include "net/cloud/storage.h"
#include "tests/net/service_test.h"
#include "tests/support/scratch.h"

using testing::HasSubstr;

namespace {

class DropboxTest : public ServiceTest {
protected:
    DropboxTest() : ServiceTest("dropbox_server.py", {"DropboxApi", "DropboxContent", "DropboxSignIn"}) {}
    // Runs before the members and the base are destroyed, so the storage and the server are both
    // still there.
    ~DropboxTest() override { cloud_->SignOut(); }

    // Sets the grant before authorizing, because the token is handed out during that call. Even
    // "expired" gets through here; it is CheckAuthorization that finds it out.
    void SignIn(const std::string& token) {
        server_.grant = token;
        EXPECT_EQ(cloud_->Authorize(task_, LCloudScope::OwnFiles), LResult::Done);
    }

    // Makes the entry by hand instead of listing a folder, so the storage has to find the file by
    // its path. An unreadable result comes back as an empty text.
    std::string Download(const std::string& path) {
        const std::string file = ScratchFolder() + "/file";
        EXPECT_EQ(cloud_->DownloadFile(task_, {"file", path, false, 0, ""}, file), LResult::Done)
            << cloud_->LastError();
        return ReadWholeFile(file).value_or("");
    }

    std::unique_ptr<LCloudStorage> cloud_ = MakeDropboxStorage();
};

}  // namespace

TEST_F(DropboxTest, AsksForASignInOnlyWhenItHelps) {
    LCloudAccess access = LCloudAccess::Granted;
    EXPECT_EQ(cloud_->CheckAuthorization(task_, access, LCloudScope::OwnFiles), LResult::Failed);
    EXPECT_EQ(access, LCloudAccess::SignInNeeded) << "nobody is signed in";
    SignIn("expired");
    EXPECT_EQ(cloud_->CheckAuthorization(task_, access, LCloudScope::OwnFiles), LResult::Failed);
    EXPECT_EQ(access, LCloudAccess::SignInNeeded);
    SignIn("good");
    EXPECT_EQ(ConnectCloud(task_, *cloud_), LResult::Done);
    // A new sign-in can't mend a broken connection, so the answer has to change from SignInNeeded
    // to Refused.
    WriteSetting("ServiceHosts", "DropboxApi", "127.0.0.1:1");
    EXPECT_EQ(cloud_->CheckAuthorization(task_, access, LCloudScope::OwnFiles), LResult::Failed);
    EXPECT_EQ(access, LCloudAccess::Refused) << "there is no connection";
}

TEST_F(DropboxTest, KeepsFiles) {
    SignIn("good");
    const std::string folder = "/Папка '1' #%";
    ASSERT_EQ(cloud_->CreateFolder(task_, folder), LResult::Done) << cloud_->LastError();
    EXPECT_EQ(cloud_->CreateFolder(task_, folder), LResult::Failed);
    EXPECT_THAT(task_.told, HasSubstr("path/conflict/folder"));

    std::string name = folder + "/";
    // Each letter takes two bytes in UTF-8, so the loop adds 200 bytes. The ending brings
    // characters that JSON must escape and one that needs a surrogate pair in UTF-16.
    for (int i = 0; i < 100; ++i) name += "ж";
    name += "\"\\&+😀.apj";
    ASSERT_EQ(cloud_->UploadFile(task_, name, MakeFile("one"), {}), LResult::Done) << cloud_->LastError();
    EXPECT_EQ(cloud_->UploadFile(task_, name, MakeFile("two"), {}), LResult::Failed) << "it is there already";
    EXPECT_THAT(cloud_->LastError(), HasSubstr("path/conflict/file"));
    EXPECT_EQ(Download(name), "one");
    EXPECT_EQ(cloud_->UploadFile(task_, name, MakeFile("two"), {.overwrites = true}), LResult::Done);
    EXPECT_EQ(cloud_->CopyFile(task_, name, folder + "/copy"), LResult::Done);
    // The target has no leading slash and still lands in the root, as the next download shows.
    EXPECT_EQ(cloud_->MoveFile(task_, folder + "/copy", "moved"), LResult::Done);
    EXPECT_EQ(Download("/moved"), "two");
    EXPECT_EQ(cloud_->UploadFile(task_, "/none", "/no/such/file", {}), LResult::Failed);

    bool exists = false;
    EXPECT_EQ(cloud_->RemoteFileExists(task_, name, exists), LResult::Done);
    EXPECT_TRUE(exists);
    EXPECT_EQ(cloud_->DeleteFile(task_, name), LResult::Done);
    // `exists` is still true here, so the call must write false itself.
    EXPECT_EQ(cloud_->RemoteFileExists(task_, name, exists), LResult::Done);
    EXPECT_FALSE(exists);
    EXPECT_EQ(cloud_->DeleteFile(task_, name), LResult::Failed);

    std::vector<RemoteEntry> entries;
    ASSERT_EQ(cloud_->ListFolder(task_, "/", entries), LResult::Done);
    std::vector<std::string> names;
    for (const RemoteEntry& entry : entries) names.push_back(entry.name + (entry.isFolder ? "/" : ""));
    EXPECT_THAT(names, testing::UnorderedElementsAre("Много/", "Папка '1' #%/", "don't touch", "moved"));
    ASSERT_EQ(cloud_->ListFolder(task_, "Много", entries), LResult::Done);
    ASSERT_EQ(entries.size(), 250u);
    EXPECT_EQ(entries[249].path, "/Много/249.png");
    EXPECT_EQ(entries[249].size, 249u);
    EXPECT_GT(entries[249].serial, entries[248].serial);
    EXPECT_EQ(cloud_->ListFolder(task_, "/none", entries), LResult::Failed);
    // The 250 entries of the previous listing must not survive a failure.
    EXPECT_TRUE(entries.empty());
    EXPECT_EQ(Download("/don't touch"), "mine");

    WriteSetting("ServiceHosts", "DropboxApi", "127.0.0.1:1");
    EXPECT_EQ(cloud_->RemoteFileExists(task_, name, exists), LResult::Failed) << "nobody can know";
}

TEST_F(DropboxTest, SendsLargeFilesInParts) {
    SignIn("good");
    const std::string video = MakeBytes(288'890);
    // The part sizes are 288'890, 288'889, 144'445 and 57'778: one whole part, a part and a single
    // byte, two equal parts, five equal parts. A size that divides evenly must neither lose nor
    // add a last part.
    for (const uint64_t partSize : {video.size(), video.size() - 1, video.size() / 2, video.size() / 5}) {
        // The new storage isn't signed in again, so the sign-in has to be kept outside the object.
        cloud_ = MakeDropboxStorage({}, partSize);
        ASSERT_EQ(cloud_->UploadFile(task_, "/video", MakeFile(video), {.overwrites = true}), LResult::Done)
            << cloud_->LastError();
        EXPECT_EQ(Download("/video"), video);
    }
    EXPECT_EQ(cloud_->UploadFile(task_, "/busy", MakeFile(video), {}), LResult::Done) << cloud_->LastError();
    EXPECT_EQ(Download("/busy"), video);
    EXPECT_EQ(cloud_->UploadFile(task_, "/video", MakeFile(video), {}), LResult::Failed);
    EXPECT_THAT(cloud_->LastError(), HasSubstr("path/conflict/file"));
}

TEST_F(DropboxTest, SharesFolders) {
    SignIn("good");
    std::vector<RemoteEntry> entries;
    ASSERT_EQ(cloud_->ListShared(task_, entries), LResult::Done) << cloud_->LastError();
    ASSERT_EQ(entries.size(), 1u);
    EXPECT_EQ(entries[0].name, "Общая");
    EXPECT_EQ(cloud_->AddSharedEntry(task_, entries[0], "/Наша"), LResult::Done) << cloud_->LastError();
    bool exists = false;
    EXPECT_EQ(cloud_->FolderExists(task_, "/Наша", exists), LResult::Done);
    EXPECT_TRUE(exists);
    // Turns the entry into another one, whose name already equals the last part of the target
    // path. In the call above the two differed.
    entries[0].name = "Чужая";
    entries[0].id = "s2";
    EXPECT_EQ(cloud_->AddSharedEntry(task_, entries[0], "/Чужая"), LResult::Done) << cloud_->LastError();

    std::vector<FolderMember> members;
    EXPECT_EQ(cloud_->ListFolderMembers(task_, "/Много", members), LResult::Failed) << "not shared";
    EXPECT_EQ(cloud_->ShareFolder(task_, "/Много", "viewer@example.org", "Привет\n", LFolderAccess::Viewer),
              LResult::Done);
    EXPECT_EQ(cloud_->ShareFolder(task_, "/Много", "editor@example.org", "", LFolderAccess::Editor), LResult::Done);
    ASSERT_EQ(cloud_->ListFolderMembers(task_, "/Много", members), LResult::Done);
    std::string people;
    for (const FolderMember& member : members) people += member.email.substr(0, member.email.find('@')) + " ";
    EXPECT_EQ(people, "me editor viewer ");
    EXPECT_EQ(cloud_->UnshareFolder(task_, "/Много", "editor@example.org"), LResult::Done);
    EXPECT_EQ(cloud_->UnshareFolder(task_, "/Много", "editor@example.org"), LResult::Failed);
    EXPECT_EQ(cloud_->SetFileProperty(task_, "/video", "a", "b"), LResult::Failed) << "it knows none";
}
