// Accesses files at Dropbox with version 2 of its API.
#include <algorithm>
#include <functional>
#include <utility>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/parsers/json.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "corelib/text/unicode.h"
#include "net/auth/oauth2.h"
#include "net/auth/services.h"
#include "net/cloud/storage.h"
#include "net/upload/resumable_upload.h"

namespace {

// 1,200,000 ms are 20 minutes. This applies to calls and file transfers, but not to the account
// check.
constexpr int kReplyTimeout = 1'200'000;
// kConflict means that the path already exists, or doesn't exist.
constexpr int kUnauthorized = 401, kForbidden = 403, kConflict = 409;

constexpr char kPreparing[] = "Подготовка запроса...", kRequestDone[] = "Запрос завершен",
               kUploadDone[] = "Загрузка завершена";

// `path` must begin with "/", because it is appended directly to the host.
std::string ApiUrl(const std::string& path) {
    return "https://" + ReadServiceHost("DropboxApi", "api.dropboxapi.com") + path;
}

// The service expects "" for the root.
std::string Normalize(const std::string& path) {
    // "docs/a.txt" becomes "/docs/a.txt", while "" and "/" both become "".
    if (path.empty() || path == "/") return {};
    return path.front() == '/' ? path : "/" + path;
}

std::string PathArgument(const std::string& path) { return FormatString("{\"path\":\"%J\"}", Normalize(path)); }

std::string FromToArgument(const std::string& from, const std::string& to) {
    return FormatString("{\"from_path\":\"%J\",\"to_path\":\"%J\"}", Normalize(from), Normalize(to));
}

std::string CursorArgument(const std::string& cursor) { return FormatString("{\"cursor\":\"%J\"}", cursor); }

// Headers may only contain ASCII characters.
std::string EscapeForHeader(std::string_view json) {
    std::string ascii;
    for (const char16_t unit : Utf8ToUtf16(json)) {
        if (unit < 0x7f) {
            ascii += static_cast<char>(unit);
        } else {
            AppendFormat(ascii, "\\u%04x", static_cast<unsigned>(unit));
        }
    }
    return ascii;
}

std::string ErrorSummary(const std::string& reply) {
    LJsonValue json;
    json.ParseQuietly(reply);
    return json["error_summary"].Text();
}

// Returns the path and the options of an upload as fields of a request.
std::string CommitFields(const std::string& remote, const LCloudUpload& options) {
    // The fields come without outer braces, since a single upload sends them as the whole
    // argument, but a session nests them under "commit".
    std::string fields = FormatString("\"path\":\"%J\",\"mode\":", Normalize(remote));
    // Overwriting takes precedence, so a revision given as well is ignored.
    if (options.overwrites) return fields + "\"overwrite\"";
    if (options.revision.empty()) return fields + "\"add\",\"autorename\":false";
    // With "update", the service replaces the file only if it still has this revision. Without
    // autorename, a conflict is an error instead of a second file under another name.
    return fields + FormatString("{\".tag\":\"update\",\"update\":\"%J\"},\"autorename\":false", options.revision);
}

// Uploads a file in parts. The last request of the session joins them into a file.
class Session : public LUploadPolicy {
public:
    using BuildRequest = std::function<LHttpRequest(const std::string& path, const std::string& arguments)>;
    // `commit` holds the bare fields from CommitFields. `build` may refer to the storage that
    // created it, as the one from UploadFile does, so the session must not outlive that storage.
    Session(BuildRequest build, std::string commit, uint64_t partSize)
        : build_(std::move(build)), commit_(std::move(commit)), partSize_(partSize) {}

    uint64_t PartSize() const override { return partSize_; }

    // Chooses the request by the position of the part: the first one starts the session, middle
    // ones append, and the last one finishes and commits. The first part can't also commit, so a
    // session needs at least two parts; UploadFile ensures this by using one only for files larger
    // than a part.
    LHttpRequest PartRequest(const LUploadPart& part) override {
        // A part at offset 0 means that the upload begins, possibly again. An id from an earlier
        // attempt would make it continue the old session.
        if (part.offset == 0) id_.clear();
        if (id_.empty()) return build_("/2/files/upload_session/start", "{\"close\":false}");
        // The outer brace stays open, and the two requests below close it. Id "s1" and offset 100
        // give {"cursor":{"session_id":"s1","offset":100},"close":false} for a middle part.
        const std::string cursor = FormatString("{\"cursor\":{\"session_id\":\"%J\",\"offset\":%d}", id_, part.offset);
        if (!part.IsLast()) return build_("/2/files/upload_session/append_v2", cursor + ",\"close\":false}");
        return build_("/2/files/upload_session/finish", cursor + ",\"commit\":{" + commit_ + ",\"mute\":false}}");
    }

    // Takes the session id from the reply to the first part, and returns an offset only where the
    // reply calls for another position than the expected one.
    std::optional<uint64_t> ReceivedBytes(const LHttpReply& reply) override {
        LJsonValue json;
        json.ParseQuietly(reply.body);
        // An empty id shows that this reply belongs to the start request, as the later requests
        // are built only with an id.
        if (reply.Succeeded() && id_.empty()) {
            id_ = json["session_id"].Text();
            // Without an id the session can't be continued, so none of the file counts as
            // received.
            return id_.empty() ? std::optional<uint64_t>(0) : std::nullopt;
        }
        // If a reply was lost, the service may already have the part. Its error then contains the next offset.
        for (const LJsonValue& error : {json["error"], json["error"]["lookup_failed"]}) {
            // An append has the offset directly in its error, a finish has it inside
            // "lookup_failed". For example, if the 100 bytes at offset 100 arrived but the reply
            // was lost, sending them again gives status 409 with correct_offset 200, and 200 is
            // returned.
            const LJsonValue offset = error["correct_offset"];
            if (reply.status == kConflict && offset.Exists()) return static_cast<uint64_t>(offset.Integer());
        }
        return {};
    }

private:
    const BuildRequest build_;
    const std::string commit_;
    const uint64_t partSize_;
    // Empty until the start request is answered. Both methods above use this to tell the phases
    // apart, so it must not be set earlier.
    std::string id_;
};

void Begin(LTaskContext& task, const char* title, const char* step = kPreparing) {
    task.SetStatusLine(title, 0);
    task.SetStatusLine(step, 1);
    task.SetProgress(0);
}

// Passes the result through, so that callers can return it directly. Unless the result is Done,
// the status line and the progress stay as they were.
LResult End(LTaskContext& task, LResult result, const char* step) {
    if (result != LResult::Done) return result;
    task.SetStatusLine(step, 1);
    task.SetProgress(1);
    return result;
}

// Implements the storage with two kinds of requests. Calls have their JSON arguments in the body
// and go through Call; uploads and downloads have them in a header, built by ContentRequest, as
// file data travels separately. Judge turns the outcome of both into error_, which is more than a
// message: RemoteFileExists makes a decision by its text.
class LDropboxStorage : public LCloudStorage {
public:
    LDropboxStorage(const LHttpClient& web, uint64_t largestRequest)
        : LCloudStorage(web), largestRequest_(largestRequest) {}

    // Signing in

    void SignOut() override { account_.SignOut(); }

    LResult CheckAuthorization(LTaskContext& task, LCloudAccess& access, LCloudScope) override {
        Begin(task, "Запросить информацию об аккаунте");
        // Stays so without a token and after status 401 or 403, which a new sign-in may cure.
        // Success changes it to Granted, and any other outcome to Refused.
        access = LCloudAccess::SignInNeeded;
        if (account_.AccessToken().empty()) return LResult::Failed;
        LHttpReply reply;
        const LResult result = web_.Send(task,
                                         {.method = "POST",
                                          .url = ApiUrl("/2/users/get_current_account"),
                                          .headers = {account_.AuthorizationHeader()}},
                                         reply);
        if (result == LResult::Done) access = LCloudAccess::Granted;
        if (result != LResult::Done && reply.status != kUnauthorized && reply.status != kForbidden) {
            access = LCloudAccess::Refused;
        }
        return End(task, Judge(result, reply), kRequestDone);
    }

    LResult Authorize(LTaskContext& task, LCloudScope) override {
        // SignIn shows its errors itself, so a message from an earlier request must not remain
        // here.
        error_.clear();
        return account_.SignIn(task, web_, {});
    }

    // Files

    LResult UploadFile(LTaskContext& task, const std::string& remote, const std::string& local,
                       const LCloudUpload& options) override {
        Begin(task, "Загрузить", "Подготовка к загрузке...");
        // Used for both ways of uploading, so that a part and a whole file get the same headers.
        const auto build = [this](const std::string& path, const std::string& arguments) {
            LHttpRequest request = ContentRequest(path, arguments);
            request.headers.push_back({"Content-Type", "application/octet-stream"});
            return request;
        };
        const std::string commit = CommitFields(remote, options);
        LFile file;
        LHttpReply reply;
        LResult result;
        // A file of exactly the largest size still goes in one request: with a limit of 150 bytes,
        // 150 are sent at once, but 151 as parts of 150 and 1. If the file can't be opened, the
        // single request is tried, and its result is what the caller gets.
        if (file.Open(local, LFile::Read) && file.Size() > largestRequest_) {
            Session session(build, commit, largestRequest_);
            result = UploadInParts(task, web_, local, session, reply);
        } else {
            LHttpRequest request = build("/2/files/upload", "{" + commit + "}");
            request.file = {local};
            result = web_.Send(task, request, reply);
        }
        return End(task, Judge(result, reply), kUploadDone);
    }

    LResult DownloadFile(LTaskContext& task, const RemoteEntry& file, const std::string& local,
                         const std::string& revision) override {
        Begin(task, "Скачать файл");
        // A revision identifies the content by itself, so "rev:..." replaces the path instead of
        // being added to it.
        const std::string what =
            revision.empty() ? PathArgument(file.path) : FormatString("{\"path\":\"rev:%J\"}", revision);
        LHttpRequest request = ContentRequest("/2/files/download", what);
        request.largestReply = file.LargestDownload();
        LHttpReply reply;
        const LResult result = web_.Download(task, request, local, reply);
        return End(task, Judge(result, reply), kUploadDone);
    }

    LResult DeleteFile(LTaskContext& task, const std::string& path) override {
        Begin(task, "Удалить файл");
        LJsonValue reply;
        return End(task, Call(task, "/2/files/delete", PathArgument(path), reply), kRequestDone);
    }

    LResult RemoteFileExists(LTaskContext& task, const std::string& path, bool& exists) override {
        LJsonValue reply;
        const LResult result = GetMetadata(task, path, reply);
        // GetMetadata also asks for deleted entries, so a successful reply can describe something
        // that is gone.
        exists = result == LResult::Done && !EqualNoCase(reply[".tag"].Text(), "deleted");
        // A missing path is an answer, not a failure: the result is Done with `exists` false. The
        // service appends further text to "path/not_found", hence the comparison of the beginning
        // only. Other failures are returned, and `exists` is then false without meaning that the
        // path is free.
        return result == LResult::Failed && error_.starts_with("path/not_found") ? LResult::Done : result;
    }

    LResult FolderExists(LTaskContext& task, const std::string& path, bool& exists) override {
        return RemoteFileExists(task, path, exists);
    }

    LResult ListFolder(LTaskContext& task, const std::string& path, Entries& entries) override {
        entries.clear();
        // Pages are collected here and handed over only when the last one has arrived, so after a
        // failure the caller gets an empty list and not a partial one.
        Entries found;
        const LResult result =
            CallForPages(task, "/2/files/list_folder", PathArgument(path), [&](const LJsonValue& page) {
                for (const LJsonValue& item : page["entries"]) {
                    const std::string kind = item[".tag"].Text(), name = item["name"].Text(),
                                      full = item["path_display"].Text();
                    const bool isFile = kind == "file" && item["size"].Exists();
                    // Skips entries of other kinds, files without a size, and anything without a
                    // name or path.
                    if ((!isFile && kind != "folder") || name.empty() || full.empty()) continue;
                    // Negative sizes become 0 below, because the cast to an unsigned type would
                    // turn -1 into 18446744073709551615.
                    const int64_t size = isFile ? item["size"].Integer() : 0;
                    found.emplace_back(name, full, !isFile, static_cast<uint64_t>(std::max<int64_t>(size, 0)), "");
                }
            });
        if (result == LResult::Done) entries = std::move(found);
        return result;
    }

    LResult CopyFile(LTaskContext& task, const std::string& from, const std::string& to) override {
        return CallOnce(task, "Копирование файла", "/2/files/copy_v2", FromToArgument(from, to));
    }

    LResult MoveFile(LTaskContext& task, const std::string& from, const std::string& to) override {
        return CallOnce(task, "Перемещение файла", "/2/files/move_v2", FromToArgument(from, to));
    }

    LResult MoveFolder(LTaskContext& task, const std::string& from, const std::string& to) override {
        // The service has one move request for files and folders.
        return MoveFile(task, from, to);
    }

    LResult CreateFolder(LTaskContext& task, const std::string& path) override {
        return CallOnce(task, "Создание папки", "/2/files/create_folder_v2", PathArgument(path));
    }

    // Sharing

    LResult ShareFolder(LTaskContext& task, const std::string& path, const std::string& email,
                        const std::string& message, LFolderAccess access) override {
        task.SetStatusLine(FormatString("Поделиться папкой \"%s\" на \"%s\"", FileTitle(path), email));
        // The search takes the first tenth of the progress, and the invitation the last four
        // tenths. The request to share in between uses the whole task.
        LRangeTaskContext search(task, 0, 0.1), invitation(task, 0.6, 0.4);
        std::string id;
        LResult result = FindSharedFolder(search, path, id);
        LJsonValue reply;
        if (result == LResult::Failed) {  // fails if the folder isn't shared yet
            result = Call(task, "/2/sharing/share_folder", PathArgument(path), reply);
            id = reply["shared_folder_id"].Text();
        }
        if (result != LResult::Done) return result;
        // The invitation must name the folder, so a reply without an id counts as a failure even
        // if the request succeeded.
        if (id.empty()) return LResult::Failed;
        // Any access other than Viewer is sent as "editor".
        const std::string what = FormatString(
            "{\"shared_folder_id\":\"%J\",\"custom_message\":\"%J\",\"members\":[{\"member\":{\".tag\":\"email\","
            "\"email\":\"%J\"},\"access_level\":\"%s\"}]}",
            id, message, email, access == LFolderAccess::Viewer ? "viewer" : "editor");
        return Call(invitation, "/2/sharing/add_folder_member", what, reply);
    }

    LResult UnshareFolder(LTaskContext& task, const std::string& path, const std::string& email) override {
        task.SetStatusLine(FormatString("Отмена общего доступа к папке %s из %s", FileTitle(path), email));
        std::string id;
        LRangeTaskContext search(task, 0, 0.5), removal(task, 0.5, 0.5);
        // A folder that isn't shared has no id, so this ends with Failed before anything is
        // removed.
        if (const LResult result = FindSharedFolder(search, path, id); result != LResult::Done) return result;
        LJsonValue reply;
        // Without "leave_a_copy", the member doesn't keep the files of the folder.
        return Call(removal, "/2/sharing/remove_folder_member",
                    FormatString("{\"shared_folder_id\":\"%J\",\"member\":{\".tag\":\"email\",\"email\":\"%J\"},"
                                 "\"leave_a_copy\":false}",
                                 id, email),
                    reply);
    }

    LResult ListFolderMembers(LTaskContext& task, const std::string& path,
                              std::vector<FolderMember>& members) override {
        members.clear();
        std::string id;
        if (const LResult result = FindSharedFolder(task, path, id); result != LResult::Done) return result;
        // Users and people with a pending invitation come in separate lists of the same form;
        // `person` names the object that holds the email address.
        const auto read = [&](const LJsonValue& list, const char* person) {
            for (const LJsonValue& item : list) {
                const std::string level = item["access_type"][".tag"].Text(), email = item[person]["email"].Text();
                if (level.empty() || email.empty()) continue;
                // The prefix also covers "viewer_no_comment". A level that is neither a viewer's
                // nor "editor" is listed as Owner.
                members.push_back({email, level.starts_with("viewer") ? LFolderAccess::Viewer
                                          : level == "editor"         ? LFolderAccess::Editor
                                                                      : LFolderAccess::Owner});
            }
        };
        const LResult result =
            CallForPages(task, "/2/sharing/list_folder_members",
                         FormatString("{\"shared_folder_id\":\"%J\",\"limit\":1000}", id), [&](const LJsonValue& page) {
                             read(page["users"], "user");
                             read(page["invitees"], "invitee");
                         });
        // Runs after a failure too: unlike ListFolder, this method then leaves the members from
        // the pages already read.
        SortMembers(members);
        return result;
    }

    LResult ListShared(LTaskContext& task, Entries& entries) override {
        entries.clear();
        Entries found;
        const LResult result =
            CallForPages(task, "/2/sharing/list_folders", "{\"limit\":100}", [&](const LJsonValue& page) {
                for (const LJsonValue& item : page["entries"]) {
                    const std::string name = item["name"].Text(), id = item["shared_folder_id"].Text();
                    // The service gives a path only for folders that are mounted in the user's own
                    // files, so an empty one means that the folder can still be added.
                    const bool isNew = item["path_lower"].Text().empty();
                    if (isNew && item["access_type"][".tag"].Text() == "editor" && !name.empty() && !id.empty()) {
                        // There is no path yet. The id takes its place, and AddSharedEntry needs
                        // it to mount the folder.
                        found.emplace_back(name, "", true, 0, id);
                    }
                }
            });
        if (result == LResult::Done) entries = std::move(found);
        return result;
    }

    LResult ListSharedByProperty(LTaskContext& task, const std::string&, const std::string&,
                                 Entries& entries) override {
        return ListShared(task, entries);  // other queries need file properties, which the service doesn't support
    }

    LResult AddSharedEntry(LTaskContext& task, const RemoteEntry& entry, const std::string& path) override {
        task.SetStatusLine("Монтирование папки");
        LRangeTaskContext mounting(task, 0, 0.5);
        LJsonValue reply;
        const LResult result =
            Call(mounting, "/2/sharing/mount_folder", FormatString("{\"shared_folder_id\":\"%J\"}", entry.id), reply);
        // The folder is mounted in the root under its own name, then moved if necessary. For the
        // name "Work", the path "Work" needs no move, but "/Projects/Work" does.
        const std::string mounted = "/" + entry.name;  // the service refuses to move a folder to its current place
        return result == LResult::Done && Normalize(path) != mounted ? MoveFolder(task, mounted, path) : result;
    }

private:
    // Stores the service's message if it has refused the request.
    LResult Judge(LResult result, const LHttpReply& reply) {
        // Cleared first, so that error_ describes the latest request only. It stays empty for a
        // cancelled request.
        error_.clear();
        if (result != LResult::Failed) return result;
        error_ = ErrorSummary(reply.body);
        // If the reply has no summary, for instance because the service wasn't reached, the
        // client's own message is used.
        if (error_.empty()) error_ = reply.error;
        return result;
    }

    // Fills `reply` only if the request succeeded; otherwise it keeps its former value.
    // FindSharedFolder and ShareFolder pass an empty one, and so read an empty id after a failure.
    LResult Call(LTaskContext& task, const std::string& path, const std::string& arguments, LJsonValue& reply) {
        LHttpReply answer;
        const LHttpRequest request{.method = "POST",
                                   .url = ApiUrl(path),
                                   .headers = {account_.AuthorizationHeader(), {"Content-Type", "application/json"}},
                                   .body = arguments,
                                   .replyTimeoutMs = kReplyTimeout};
        // Judge takes `answer` by reference, so it sees what Send has stored there, although both
        // stand in the same expression.
        const LResult result = Judge(web_.Send(task, request, answer), answer);
        if (result != LResult::Done) return result;
        reply.ParseQuietly(answer.body);
        // A successful status isn't enough: a reply that contains an error summary is treated as a
        // failure as well.
        error_ = reply["error_summary"].Text();
        return error_.empty() ? LResult::Done : LResult::Failed;
    }

    // Sends a request, and shows an error to the user if the service refuses.
    LResult CallOnce(LTaskContext& task, const char* title, const std::string& path, const std::string& arguments) {
        task.SetStatusLine(title);
        LJsonValue reply;
        const LResult result = Call(task, path, arguments, reply);
        // Only failures are shown. If the user cancelled, there is no message.
        if (result == LResult::Failed) task.SetStatus(error_);
        return result;
    }

    // Requests all pages of a list, and passes each one to `read`.
    template <class Read>
    LResult CallForPages(LTaskContext& task, const std::string& path, const std::string& arguments, Read read) {
        const LBusyTask busy(task);
        // Reused for each page, so `read` must copy what it wants to keep.
        LJsonValue page;
        LResult result = Call(task, path, arguments, page);
        while (result == LResult::Done) {
            read(page);
            // Some lists have a flag that indicates further pages; others end without a cursor.
            const std::string cursor = page["cursor"].Text();
            const LJsonValue hasMore = page["has_more"];
            // The flag takes priority where it exists, since a file list has a cursor even on its
            // last page. Going by the cursor alone would request pages without end.
            if (hasMore.Exists() ? !hasMore.Boolean() : cursor.empty()) return result;
            // More pages are announced but can't be requested. Returning Done here would pass off
            // a partial list as complete.
            if (cursor.empty()) return LResult::Failed;
            // The cursor stands for the original query, so the arguments aren't repeated.
            // "/2/files/list_folder" continues at "/2/files/list_folder/continue".
            result = Call(task, path + "/continue", CursorArgument(cursor), page);
        }
        return result;
    }

    LHttpRequest ContentRequest(const std::string& path, const std::string& arguments) const {
        return {.method = "POST",
                .url = "https://" + ReadServiceHost("DropboxContent", "content.dropboxapi.com") + path,
                .headers = {account_.AuthorizationHeader(), {"Dropbox-API-Arg", EscapeForHeader(arguments)}},
                .replyTimeoutMs = kReplyTimeout};
    }

    LResult GetMetadata(LTaskContext& task, const std::string& path, LJsonValue& reply) {
        Begin(task, "Запросить информацию о файле/директории");
        // With "include_deleted", a deleted path gives a reply tagged "deleted" instead of an
        // error.
        const std::string what = FormatString("{\"path\":\"%J\",\"include_deleted\":true}", Normalize(path));
        return End(task, Call(task, "/2/files/get_metadata", what, reply), kRequestDone);
    }

    LResult FindSharedFolder(LTaskContext& task, const std::string& path, std::string& id) {
        LJsonValue reply;
        const LResult result = GetMetadata(task, path, reply);
        id = reply["sharing_info"]["shared_folder_id"].Text();
        // Metadata without an id means that the folder isn't shared. This becomes Failed, on which
        // ShareFolder relies to share it first; error_ is empty in this case, whereas a refused
        // request leaves a message.
        return result == LResult::Done && id.empty() ? LResult::Failed : result;
    }

    const uint64_t largestRequest_;  // in bytes; larger files are sent in parts of this size
    // The tokens are kept in the settings section "DropboxV2"; with another name, a stored sign-in
    // would no longer be found.
    LOAuth2Account account_{kDropboxSignIn, "DropboxV2"};
};

}  // namespace

std::unique_ptr<LCloudStorage> MakeDropboxStorage(const LHttpClient& web, uint64_t largestRequest) {
    return std::make_unique<LDropboxStorage>(web, largestRequest);
}
