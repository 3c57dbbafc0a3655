// The user's files at a cloud service. Dialogs and commands use only this interface.
//
//   const std::unique_ptr<LCloudStorage> cloud = MakeDropboxStorage();
//   LResult result = ConnectCloud(task, *cloud);
//   if (result == LResult::Done) result = cloud->UploadFile(task, "/Фильмы/Лето.apj", path, {.overwrites = true});
//
// Remote paths begin with "/", which alone is the root. Create an object for each dialog or upload. Its functions
// block, and report on the task's status lines. They return Failed if the service refuses, can't be reached, or doesn't
// support the operation. LastError then contains a message for the user; it is empty if the reason is unknown, or the
// user has already been told.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "net/http/client.h"

struct RemoteEntry {
    RemoteEntry(std::string name, std::string path, bool isFolder, uint64_t size, std::string id);

    std::string name;
    std::string path;  // "" for shared files that aren't in the user's own folders
    bool isFolder;
    uint64_t size;
    std::string id;  // the id that the service uses
    int serial;      // unique while the program runs

    uint64_t LargestDownload() const;  // the file may have grown since it was listed
};

enum class LFolderAccess { Owner, Editor, Viewer };
struct FolderMember {
    std::string email;
    LFolderAccess access;
};

struct LCloudUpload {
    bool overwrites = false;
    std::string revision = {};    // if set, the file is replaced only if it still has this revision
    std::string* link = nullptr;  // receives the address of the file's web page, if the service has one
};

enum class LCloudScope { OwnFiles, ReadAll, All };  // the files to which the program gets access
enum class LCloudAccess { Granted, Refused, SignInNeeded };

class LCloudStorage {
public:
    explicit LCloudStorage(const LHttpClient& web = {}) : web_(web) {}
    virtual ~LCloudStorage() = default;

    virtual LResult CheckAuthorization(LTaskContext& task, LCloudAccess& access, LCloudScope scope) = 0;
    virtual LResult Authorize(LTaskContext& task, LCloudScope scope) = 0;  // opens the browser
    virtual void SignOut() = 0;

    virtual LResult UploadFile(LTaskContext& task, const std::string& remote, const std::string& local,
                               const LCloudUpload& options) = 0;
    virtual LResult DownloadFile(LTaskContext& task, const RemoteEntry& file, const std::string& local,
                                 const std::string& revision = {}) = 0;
    virtual LResult DeleteFile(LTaskContext& task, const std::string& path) = 0;
    virtual LResult ListFolder(LTaskContext& task, const std::string& path, std::vector<RemoteEntry>& entries) = 0;

    // Failed doesn't mean that the file is missing: `exists` is only valid if the result is Done.
    virtual LResult RemoteFileExists(LTaskContext& task, const std::string& path, bool& exists) = 0;

    // Not every service supports the following operations.
    using Entries = std::vector<RemoteEntry>;
    virtual LResult FolderExists(LTaskContext&, const std::string& /*path*/, bool& /*exists*/) { return Lacks(); }
    virtual LResult ListFolderByProperty(LTaskContext&, const std::string& /*path*/, const std::string& /*key*/,
                                         const std::string& /*value*/, Entries&) {
        return Lacks();
    }
    virtual LResult CopyFile(LTaskContext&, const std::string& /*from*/, const std::string& /*to*/) { return Lacks(); }
    virtual LResult MoveFile(LTaskContext&, const std::string& /*from*/, const std::string& /*to*/) { return Lacks(); }
    virtual LResult MoveFolder(LTaskContext&, const std::string& /*from*/, const std::string& /*to*/) {
        return Lacks();
    }
    virtual LResult CreateFolder(LTaskContext&, const std::string& /*path*/) { return Lacks(); }

    virtual LResult ShareFolder(LTaskContext&, const std::string& /*path*/, const std::string& /*email*/,
                                const std::string& /*message*/, LFolderAccess) {
        return Lacks();
    }
    virtual LResult UnshareFolder(LTaskContext&, const std::string& /*path*/, const std::string& /*email*/) {
        return Lacks();
    }
    virtual LResult ListFolderMembers(LTaskContext&, const std::string& /*path*/, std::vector<FolderMember>&) {
        return Lacks();  // sorted by access: owners first, viewers last
    }

    // These concern files that other people share with the user. AddSharedEntry adds such a file to the user's own
    // folders.
    virtual LResult ListShared(LTaskContext&, Entries&) { return Lacks(); }
    virtual LResult ListSharedByProperty(LTaskContext&, const std::string& /*key*/, const std::string& /*value*/,
                                         Entries&) {
        return Lacks();
    }
    virtual LResult AddSharedEntry(LTaskContext&, const RemoteEntry&, const std::string& /*path*/) { return Lacks(); }

    virtual LResult SetEntryProperty(LTaskContext&, const RemoteEntry&, const std::string& /*key*/,
                                     const std::string& /*value*/) {
        return Lacks();
    }
    virtual LResult SetFileProperty(LTaskContext&, const std::string& /*path*/, const std::string& /*key*/,
                                    const std::string& /*value*/) {
        return Lacks();
    }
    virtual LResult SetFolderProperty(LTaskContext&, const std::string& /*path*/, const std::string& /*key*/,
                                      const std::string& /*value*/) {
        return Lacks();
    }
    virtual LResult AddShortcutToEntry(LTaskContext&, const RemoteEntry&, const std::string& /*folder*/) {
        return Lacks();
    }
    virtual LResult AddShortcutToFile(LTaskContext&, const std::string& /*path*/, const std::string& /*folder*/) {
        return Lacks();
    }
    virtual LResult AddShortcutToFolder(LTaskContext&, const std::string& /*path*/, const std::string& /*folder*/) {
        return Lacks();
    }

    const std::string& LastError() const { return error_; }

protected:
    static LResult Lacks() { return LResult::Failed; }

    const LHttpClient web_;
    std::string error_;
};

// Dropbox gets files larger than `largestRequest` bytes in parts.
std::unique_ptr<LCloudStorage> MakeDropboxStorage(const LHttpClient& web = {}, uint64_t largestRequest = 157'286'400);
std::unique_ptr<LCloudStorage> MakeGoogleDriveStorage(const LHttpClient& web = {});
std::unique_ptr<LCloudStorage> MakeOneDriveStorage(const LHttpClient& web = {});

// Call it before other operations. Signs in if the stored sign-in is no longer valid.
LResult ConnectCloud(LTaskContext& task, LCloudStorage& cloud);

void SortMembers(std::vector<FolderMember>& members);  // by access; members with the same access keep their order

// Shows an indeterminate progress bar during its lifetime.
class LBusyTask {
public:
    explicit LBusyTask(LTaskContext& task) : task_(task) { task_.BeginIndeterminateProgress(); }
    ~LBusyTask() { task_.EndIndeterminateProgress(); }
    LBusyTask(const LBusyTask&) = delete;
    LBusyTask& operator=(const LBusyTask&) = delete;

private:
    LTaskContext& task_;
};
