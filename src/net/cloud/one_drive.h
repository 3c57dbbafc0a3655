// Files at OneDrive, over version 1.0 of Microsoft Graph.
#pragma once

#include "corelib/parsers/json.h"
#include "net/auth/oauth2.h"
#include "net/cloud/storage.h"

class LOneDriveStorage : public LCloudStorage {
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
    LResult ListFolder(LTaskContext& task, const std::string& path, Entries& entries) override;
    LResult ShareFolder(LTaskContext& task, const std::string& path, const std::string& email,
                        const std::string& message, LFolderAccess access) override;

private:
    LResult Call(LTaskContext& task, const LHttpRequest& request, LJsonValue& reply);
    LResult Fail(LResult result, const std::string& message);

    int status_ = 0;  // of the last reply
    LOAuth2Account account_{kMicrosoftSignIn, "MicrosoftAuth"};
};
