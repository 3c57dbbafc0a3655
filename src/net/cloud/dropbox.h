// Files at Dropbox, over version 2 of its interface.
#pragma once

#include "corelib/parsers/json.h"
#include "net/auth/oauth2.h"
#include "net/cloud/storage.h"

// Offers file, folder and sharing operations on Dropbox through the LCloudStorage interface, whose
// constructors it inherits. Most operations take paths as text together with a task context,
// report how they ended as an LResult, and hand their data back through reference parameters such
// as `entries` or `members`. The account is a member, so all calls on one object share one
// sign-in, and SignOut ends it for all of them.
class LDropboxStorage : public LCloudStorage {
public:
    using LCloudStorage::LCloudStorage;

    LResult CheckAuthorization(LTaskContext& task, LCloudAccess& access, LCloudScope scope) override;
    LResult Authorize(LTaskContext& task, LCloudScope scope) override;
    void SignOut() override { account_.SignOut(); }

    LResult UploadFile(LTaskContext& task, const std::string& remote, const std::string& local,
                       const LCloudUpload& options) override;
    LResult DownloadFile(LTaskContext& task, const std::string& remote, const std::string& local,
                         const std::string& revision) override;
    LResult DeleteFile(LTaskContext& task, const std::string& path) override;
    LResult RemoteFileExists(LTaskContext& task, const std::string& path, bool& exists) override;
    LResult FolderExists(LTaskContext& task, const std::string& path, bool& exists) override;
    LResult ListFolder(LTaskContext& task, const std::string& path, Entries& entries) override;

    LResult CopyFile(LTaskContext& task, const std::string& from, const std::string& to) override;
    LResult MoveFile(LTaskContext& task, const std::string& from, const std::string& to) override;
    LResult MoveFolder(LTaskContext& task, const std::string& from, const std::string& to) override;
    LResult CreateFolder(LTaskContext& task, const std::string& path) override;

    LResult ShareFolder(LTaskContext& task, const std::string& path, const std::string& email,
                        const std::string& message, LFolderAccess access) override;
    LResult UnshareFolder(LTaskContext& task, const std::string& path, const std::string& email) override;
    LResult ListFolderMembers(LTaskContext& task, const std::string& path, std::vector<FolderMember>& members) override;
    LResult ListShared(LTaskContext& task, Entries& entries) override;
    LResult ListSharedByProperty(LTaskContext& task, const std::string& key, const std::string& value,
                                 Entries& entries) override;
    LResult AddSharedEntry(LTaskContext& task, const RemoteEntry& entry, const std::string& path) override;

    // 157,286,400 is 150 * 1,024 * 1,024, so a file of 400 MiB makes parts of 150, 150 and 100
    // MiB. The field is public and not constant: code that holds the object can change it.
    uint64_t largestRequest = 157'286'400;  // bytes; longer files go up in parts of this size

private:
    LResult Call(LTaskContext& task, const std::string& path, const std::string& arguments, LJsonValue& reply);
    LResult CallOnce(LTaskContext& task, const char* title, const std::string& path, const std::string& arguments);
    // `Read` is a template parameter, so a lambda can be passed as it is. The body must be visible
    // wherever the template is instantiated.
    template <class Read>
    LResult CallForPages(LTaskContext& task, const std::string& path, const std::string& arguments, Read read);
    LHttpRequest ContentRequest(const std::string& path, const std::string& arguments) const;
    LResult GetMetadata(LTaskContext& task, const std::string& path, LJsonValue& reply);
    LResult FindSharedFolder(LTaskContext& task, const std::string& path, std::string& id);
    LResult Judge(LResult result, const LHttpReply& reply);

    // Initialized here because the inherited constructors know nothing of this member.
    LOAuth2Account account_{kDropboxSignIn, "DropboxV2"};
};
