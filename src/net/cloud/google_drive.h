// Files at Google Drive, over version 2 of its interface. The service knows no paths, only folders with an id: each
// operation that is given a path asks for the user's folders first. A title may hold "/", which paths show as "_".
#pragma once

#include "corelib/parsers/json.h"
#include "net/auth/oauth2.h"
#include "net/cloud/storage.h"

class LGoogleDriveStorage : public LCloudStorage {
public:
    using LCloudStorage::LCloudStorage;

    LResult CheckAuthorization(LTaskContext& task, LCloudAccess& access, LCloudScope scope) override;
    LResult Authorize(LTaskContext& task, LCloudScope scope) override;
    void SignOut() override { account_.SignOut(); }

    LResult UploadFile(LTaskContext& task, const std::string& remote, const std::string& local,
                       const LCloudUpload& options) override;
    LResult DownloadFile(LTaskContext& task, const std::string& remote, const std::string& local,
                         const std::string& revision) override;
    LResult DeleteFile(LTaskContext& task, const std::string& path) override;  // a folder, too; into the bin
    LResult RemoteFileExists(LTaskContext& task, const std::string& path, bool& exists) override;
    LResult FolderExists(LTaskContext& task, const std::string& path, bool& exists) override;

    // Folders come first.
    LResult ListFolder(LTaskContext& task, const std::string& path, Entries& entries) override;
    LResult ListFolderByProperty(LTaskContext& task, const std::string& path, const std::string& key,
                                 const std::string& value, Entries& entries) override;

    LResult CopyFile(LTaskContext& task, const std::string& from, const std::string& to) override;
    LResult MoveFile(LTaskContext& task, const std::string& from, const std::string& to) override;  // keeps its name
    LResult CreateFolder(LTaskContext& task, const std::string& path) override;

    LResult ShareFolder(LTaskContext& task, const std::string& path, const std::string& email,
                        const std::string& message, LFolderAccess access) override;
    LResult UnshareFolder(LTaskContext& task, const std::string& path, const std::string& email) override;
    LResult ListFolderMembers(LTaskContext& task, const std::string& path, std::vector<FolderMember>& members) override;
    LResult ListShared(LTaskContext& task, Entries& entries) override;
    LResult ListSharedByProperty(LTaskContext& task, const std::string& key, const std::string& value,
                                 Entries& entries) override;
    LResult AddSharedEntry(LTaskContext& task, const RemoteEntry& entry, const std::string& path) override;

    // Properties are public: programs of other users can look for them, too.
    LResult SetEntryProperty(LTaskContext& task, const RemoteEntry& entry, const std::string& key,
                             const std::string& value) override;
    LResult SetFileProperty(LTaskContext& task, const std::string& path, const std::string& key,
                            const std::string& value) override;
    LResult SetFolderProperty(LTaskContext& task, const std::string& path, const std::string& key,
                              const std::string& value) override;
    LResult AddShortcutToEntry(LTaskContext& task, const RemoteEntry& entry, const std::string& folder) override;
    LResult AddShortcutToFile(LTaskContext& task, const std::string& path, const std::string& folder) override;
    LResult AddShortcutToFolder(LTaskContext& task, const std::string& path, const std::string& folder) override;

private:
    class Folders;
    struct File {
        std::string id, revision;  // without an id there is no such file
    };

    LResult Call(LTaskContext& task, const LHttpRequest& request, LJsonValue& reply);
    LResult Change(LTaskContext& task, const std::string& method, const std::string& path, const std::string& body,
                   LJsonValue& reply);
    template <class Read>
    LResult CallForItems(LTaskContext& task, const std::string& path, const std::string& query, Read read);

    LResult LoadFolders(LTaskContext& task, Folders& folders);
    template <class Step>
    LResult Walk(LTaskContext& task, Folders& folders, const std::string& path, std::string& id, Step step);
    LResult FindFolder(LTaskContext& task, Folders& folders, const std::string& path, std::string& id);
    LResult MakeFolder(LTaskContext& task, Folders& folders, const std::string& path, std::string& id);
    LResult FindFile(LTaskContext& task, Folders& folders, const std::string& path, File& file);
    LResult Require(LResult result, const std::string& id, const std::string& path);
    LResult RequireFolder(LTaskContext& task, const std::string& path, std::string& id);
    LResult RequireFile(LTaskContext& task, Folders& folders, const std::string& path, File& file);

    LResult QueryEntries(LTaskContext& task, const std::string& folder, const std::string& condition, Entries& entries);
    LResult AddPublicProperty(LTaskContext& task, const std::string& id, const std::string& key,
                              const std::string& value);
    LResult CreateShortcut(LTaskContext& task, const std::string& title, const std::string& target,
                           const std::string& folder);
    LResult Judge(LResult result, const LHttpReply& reply);
    LResult Fail(std::string reason);

    LOAuth2Account account_{kGoogleSignIn, "GoogleDriveAuthCache"};
};
