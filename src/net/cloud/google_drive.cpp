// Accesses files at Google Drive with version 2 of its API. The service has no paths, only folders with ids. So each
// operation that takes a path first requests the list of the user's folders. Titles may contain "/"; paths have "_" in
// its place.
#include <algorithm>
#include <array>
#include <map>
#include <utility>

#include "corelib/files/path.h"
#include "corelib/parsers/json.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "corelib/threads/task_context.h"
#include "net/auth/oauth2.h"
#include "net/auth/services.h"
#include "net/cloud/storage.h"
#include "net/mail/address.h"

namespace {

// Turns storage operations on paths into Drive requests addressed by id. Lookups go through Walk
// over a Folders list that lives no longer than one operation, so no knowledge of the folder tree
// is kept between operations. Steps that share a list see the tree as it was when the list was
// loaded. Changes go through Change and lists through CallForItems; both end in Call, which sends
// with account_ and lets Judge set error_. LResult tells how an operation ended, while error_ is
// shared state that the next judged request overwrites.
constexpr int kReplyTimeout = 1'200'000;

// Drive accepts this word in place of the real id of the top folder. It is also the id from which
// Walk starts and the parent under which LoadFolders files the top folders, so these uses must
// stay equal.
constexpr char kRoot[] = "root";
constexpr char kFolderType[] = "application/vnd.google-apps.folder",
               kShortcutType[] = "application/vnd.google-apps.shortcut";
// For requests that succeeded but whose reply lacks a field the caller can't do without, such as
// an id or the list of items.
constexpr char kUnclearReply[] = "Google Drive прислал непонятный ответ.";
// The same text must stand in the Content-Type header, before each part and at the end of an
// upload, or the service can't tell the parts from each other.
constexpr char kBoundary[] = "TESSALYGoogleDriveBoundaryABCDEF123456";

const char* ScopeName(LCloudScope scope) {
    switch (scope) {
        case LCloudScope::OwnFiles: return "https://www.googleapis.com/auth/drive.file";
        case LCloudScope::ReadAll: return "https://www.googleapis.com/auth/drive.readonly";
        case LCloudScope::All: return "https://www.googleapis.com/auth/drive";
    }
    // Reached only for a value outside the three cases above.
    return "";
}

// `path` must begin with a slash, since it is put directly after the host.
std::string ApiUrl(const std::string& path) {
    return "https://" + ReadServiceHost("GoogleApi", "www.googleapis.com") + path;
}

// Quotes a text for use in a search query.
std::string Quote(std::string_view text) {
    std::string quoted = "'";
    for (const char c : text) {
        // The backslash needs the escape as well as the apostrophe: otherwise a title that ends in
        // one would escape the closing quote. For example, O'Neil becomes 'O\'Neil'.
        if (c == '\'' || c == '\\') quoted += '\\';
        quoted += c;
    }
    return quoted + "'";
}

// Replaces slashes and backslashes in the title, since they separate the parts of a path.
std::string ShownTitle(const LJsonValue& item) {
    return ReplaceChar(ReplaceChar(item["title"].Text(), '/', '_'), '\\', '_');
}

// For a shortcut, returns the type of its target.
std::string TargetType(const LJsonValue& item) {
    const std::string type = item["mimeType"].Text();
    return type == kShortcutType ? item["shortcutDetails"]["targetMimeType"].Text() : type;
}

std::string TitleAndParent(const std::string& title, const std::string& parent) {
    return FormatString("{\"title\":\"%J\",\"parents\":[{\"id\":\"%J\"}]}", title, parent);
}

// The extension decides, in any case of letters: "Scan.JPG" gives image/jpeg. An extension that
// isn't in the table, or none, gives the general binary type, so the result is never null.
const char* ContentType(const std::string& path) {
    constexpr std::array<const char*, 2> kTypes[] = {
        {".zip", "application/zip"}, {".zipx", "application/zip"}, {".bmp", "image/bmp"},   {".gif", "image/gif"},
        {".jpg", "image/jpeg"},      {".png", "image/png"},        {".tiff", "image/tiff"},
    };
    const std::string extension = PathExtension(path);
    for (const auto& [known, type] : kTypes) {
        if (EqualNoCase(extension, known)) return type;
    }
    return "application/octet-stream";
}

// Starts with " and ", so it can only be appended to a condition that isn't empty. It asks for the
// visibility PUBLIC because AddPublicProperty writes properties with that visibility.
std::string PropertyCondition(const std::string& key, const std::string& value) {
    return FormatString(" and properties has { key=%s and value=%s and visibility='PUBLIC' }", Quote(key),
                        Quote(value));
}

// Owner is what remains: a role that is neither one of the three editor roles nor "reader" ends up
// there.
LFolderAccess AccessOfRole(const std::string& role) {
    for (const char* editor : {"writer", "organizer", "fileOrganizer"}) {
        if (EqualNoCase(role, editor)) return LFolderAccess::Editor;
    }
    return EqualNoCase(role, "reader") ? LFolderAccess::Viewer : LFolderAccess::Owner;
}

// The user's folders, and the shortcuts to folders. The list is requested when the first path needs it.
class Folders {
public:
    // Set by LoadFolders after the last page has arrived. If a page fails it stays false, and the
    // next lookup requests the list again; folders added twice do no harm, since Add keeps the
    // first id.
    bool isLoaded = false;

    void Add(const std::string& parent, const std::string& title, const std::string& id) {
        ids_.try_emplace({parent, title}, id);  // if several folders have the same name, the first one is used
    }
    // Returns an empty id for an unknown folder. The lookups below use the empty id as their sign
    // for "doesn't exist".
    std::string Find(const std::string& parent, const std::string& title) const {
        const auto found = ids_.find({parent, title});
        return found == ids_.end() ? std::string() : found->second;
    }

private:
    // From the parent's id and the title as shown in paths to the folder's id. The parent has to
    // be part of the key because folders in different places may have the same title.
    std::map<std::pair<std::string, std::string>, std::string> ids_;
};

class LGoogleDriveStorage : public LCloudStorage {
public:
    using LCloudStorage::LCloudStorage;

    // Signing in

    void SignOut() override { account_.SignOut(); }

    LResult CheckAuthorization(LTaskContext& task, LCloudAccess& access, LCloudScope scope) override {
        const LResult result = account_.Refresh(task, web_, ScopeName(scope), &error_);
        // A failed refresh has two meanings, told apart by error_: without a message the user just
        // has to sign in, with a message the access was refused.
        access = result == LResult::Done ? LCloudAccess::Granted
                 : error_.empty()        ? LCloudAccess::SignInNeeded
                                         : LCloudAccess::Refused;
        return result;
    }

    LResult Authorize(LTaskContext& task, LCloudScope scope) override {
        task.SetStatusLine("Проверка статуса авторизации");
        LRangeTaskContext check(task, 0, 0.2);
        LShareTaskContext signIn(task, 0.2, 0.8);
        LCloudAccess access;
        const LResult result = CheckAuthorization(check, access, scope);
        // Only a failure leads to the sign-in. Done means that the access is already there, and
        // other results go back to the caller as they are.
        if (result != LResult::Failed) return result;
        // The message belongs to the check, whose failure is expected here. Left in place, it
        // would outlive a successful sign-in.
        error_.clear();
        task.SetStatusLine("Авторизация");
        return account_.SignIn(signIn, web_, ScopeName(scope));
    }

    // Files

    LResult UploadFile(LTaskContext& task, const std::string& remote, const std::string& local,
                       const LCloudUpload& options) override {
        task.SetStatusLine("Загрузка файла на Google Drive");
        // Tested before the first request, so that a wrong local path doesn't leave newly made
        // folders on the drive.
        if (!FileExists(local)) return Fail(FormatString("Не удалось прочитать файл \"%s\".", local));
        LShareTaskContext search(task, 0, 0.2), sending(task, 0.2, 0.8);
        Folders folders;
        std::string folder, old;  // the ids; `old` is empty if there is no such file yet
        LResult result = MakeFolder(search, folders, GetParentFolder(remote), folder);
        // Without `overwrites`, `old` stays empty and a second file with the same name may arise.
        // If MakeFolder has just created the folder, it isn't in the shared list; FindFile then
        // finds nothing, which is right for a new folder.
        if (result == LResult::Done && options.overwrites) result = FindFile(search, folders, remote, old);
        if (result != LResult::Done) return result;

        // With an id the request replaces that file by PUT on "/<id>"; without one, POST on the
        // bare address creates a file.
        const std::string file = old.empty() ? "" : FormatString("/%U", old);
        LJsonValue reply;
        // The body has two parts: JSON with the title and the parent, then the file. `body` ends
        // with the headers of the second part and their blank line, the content of `local`
        // follows, and `bodyEnd` closes the last part. The line breaks must be "\r\n", and the
        // final boundary needs its two trailing hyphens.
        result = Call(sending,
                      {.method = old.empty() ? "POST" : "PUT",
                       .url = ApiUrl("/upload/drive/v2/files" + file + "?uploadType=multipart&supportsAllDrives=true"),
                       .headers = {{"Content-Type", FormatString("multipart/related; boundary=\"%s\"", kBoundary)}},
                       .body = FormatString("--%s\r\nContent-Type: application/json; charset=UTF-8\r\n\r\n%s\r\n\r\n"
                                            "--%s\r\nContent-Type: %s\r\n\r\n",
                                            kBoundary, TitleAndParent(GetFileName(remote), folder), kBoundary,
                                            ContentType(local)),
                       .file = {local},
                       .bodyEnd = FormatString("\r\n--%s--", kBoundary),
                       .replyTimeoutMs = kReplyTimeout,
                       .lines = {.connecting = "Отправка запроса..."}},
                      reply);
        if (result != LResult::Done) return result;
        const std::string link = reply["alternateLink"].Text();
        // The caller may pass no place for the link. The link is required all the same: a reply
        // without it counts as a failure.
        if (options.link) *options.link = link;
        return link.empty() ? Fail(kUnclearReply) : result;
    }

    // A folder may contain several files with the same name, so only the id tells which one is meant.
    LResult DownloadFile(LTaskContext& task, const RemoteEntry& file, const std::string& local,
                         const std::string&) override {
        task.SetStatusLine("Загрузка файла из Google Drive");
        task.SetStatusLine("Загрузка файла...", 1);
        LHttpReply reply;
        // `alt=media` asks for the content instead of the description of the file. The id comes
        // from the entry, so no folder list is needed. The revision parameter has no name because
        // it isn't used here.
        const LResult result = account_.Download(
            task, web_,
            {.url = ApiUrl(FormatString("/drive/v2/files/%U?alt=media&supportsAllDrives=true", file.id)),
             .replyTimeoutMs = kReplyTimeout,
             .largestReply = file.LargestDownload()},
            local, reply);
        return Judge(result, reply);
    }

    // Also works for folders. Files and folders are moved to the trash.
    LResult DeleteFile(LTaskContext& task, const std::string& path) override {
        task.SetStatusLine("Перемещение файла Google Drive в корзину");
        Folders folders;
        std::string file;
        LResult result = FindFile(task, folders, path, file);
        // Files come first, so a file wins over a folder of the same name. FindFile also matches a
        // shortcut to a folder, because the shortcut's own type isn't the folder type; thus the
        // shortcut goes to the trash and not its target.
        if (result == LResult::Done && file.empty()) result = FindFolder(task, folders, path, file);
        // For a path such as "/" FindFolder returns kRoot. It is turned into an empty id, so that
        // Require fails and the top folder is never sent to the trash.
        result = Require(result, file == kRoot ? "" : file, path);
        if (result != LResult::Done) return result;
        LJsonValue reply;
        return Change(task, "POST", FormatString("/%U/trash", file), "", reply);
    }

    LResult RemoteFileExists(LTaskContext& task, const std::string& path, bool& exists) override {
        task.SetStatusLine("Поиск файла на Google Drive");
        Folders folders;
        std::string file;
        const LResult result = FindFile(task, folders, path, file);
        exists = !file.empty();
        return result;
    }

    LResult FolderExists(LTaskContext& task, const std::string& path, bool& exists) override {
        task.SetStatusLine("Искать папку на Google Drive");
        Folders folders;
        std::string id;
        const LResult result = FindFolder(task, folders, path, id);
        // A path without titles, such as "/", leaves kRoot in `id`, so it exists without a single
        // request.
        exists = result == LResult::Done && !id.empty();
        return result;
    }

    LResult CopyFile(LTaskContext& task, const std::string& from, const std::string& to) override {
        task.SetStatusLine("Копирование файла");
        Folders folders;
        std::string file;
        std::string folder;
        LResult result = RequireFile(task, folders, from, file);
        // The source is looked up first, so a missing file doesn't cause new folders at the
        // destination. Both lookups share `folders`, which saves a second request for the list.
        if (result == LResult::Done) result = MakeFolder(task, folders, GetParentFolder(to), folder);
        if (result != LResult::Done) return result;
        LJsonValue reply;
        return Change(task, "POST", FormatString("/%U/copy?supportsAllDrives=true", file),
                      TitleAndParent(GetFileName(to), folder), reply);
    }

    // The file keeps its name.
    LResult MoveFile(LTaskContext& task, const std::string& from, const std::string& to) override {
        task.SetStatusLine("Перемещение файла");
        Folders folders;
        std::string file;
        std::string oldFolder, newFolder;
        LResult result = RequireFile(task, folders, from, file);
        // The id of the old folder is needed to take the file out of it. It can't be empty at this
        // point, because RequireFile has found the file in that same folder.
        if (result == LResult::Done) result = FindFolder(task, folders, GetParentFolder(from), oldFolder);
        if (result == LResult::Done) result = MakeFolder(task, folders, GetParentFolder(to), newFolder);
        if (result != LResult::Done) return result;
        LJsonValue reply;
        // The move is done by the query alone: one parent is added and the other removed in the
        // same request, and the body stays empty. The last part of `to` has no effect.
        return Change(
            task, "PUT",
            FormatString("/%U?addParents=%U&removeParents=%U&supportsAllDrives=true", file, newFolder, oldFolder), "",
            reply);
    }

    LResult CreateFolder(LTaskContext& task, const std::string& path) override {
        task.SetStatusLine("Создание папки");
        Folders folders;
        std::string id;
        // Succeeds without a change if the folder exists already. Missing parents are created
        // along the way.
        return MakeFolder(task, folders, path, id);
    }

    // Lists

    LResult ListFolder(LTaskContext& task, const std::string& path, Entries& entries) override {
        return ListFolderByProperty(task, path, {}, {}, entries);
    }

    LResult ListFolderByProperty(LTaskContext& task, const std::string& path, const std::string& key,
                                 const std::string& value, Entries& entries) override {
        entries.clear();
        std::string folder;
        if (const LResult result = RequireFolder(task, path, folder); result != LResult::Done) return result;
        // An empty key means no filter, whatever the value is; ListFolder relies on this.
        const std::string property = key.empty() ? "" : PropertyCondition(key, value);
        return QueryEntries(task, path, Quote(folder) + " in parents and trashed=false" + property, entries);
    }

    LResult ListShared(LTaskContext& task, Entries& entries) override {
        return QueryEntries(task, "/", "sharedWithMe and trashed=false", entries);
    }

    LResult ListSharedByProperty(LTaskContext& task, const std::string& key, const std::string& value,
                                 Entries& entries) override {
        return QueryEntries(task, "/", "sharedWithMe and trashed=false" + PropertyCondition(key, value), entries);
    }

    // Sharing

    LResult ShareFolder(LTaskContext& task, const std::string& path, const std::string& email,
                        const std::string& message, LFolderAccess access) override {
        if (!IsValidEmailAddress(email)) return Fail("Неверный электронный адрес назначения: " + email);
        task.SetStatusLine(FormatString("Поделиться папкой \"%s\" на \"%s\"", FileTitle(path), email));
        std::string folder;
        if (const LResult result = RequireFolder(task, path, folder); result != LResult::Done) return result;
        // Ends in "&" because another parameter follows it in the address. Without a message both
        // parameters are left out, and the service decides by its own default whether to send
        // mail.
        const std::string invitation =
            message.empty() ? "" : FormatString("emailMessage=%U&sendNotificationEmail=true&", message);
        // Only Viewer becomes "reader". Editor and Owner both become "writer", so sharing never
        // hands over the ownership.
        const std::string body = FormatString("{\"role\":\"%s\",\"type\":\"user\",\"value\":\"%J\"}",
                                              access == LFolderAccess::Viewer ? "reader" : "writer", email);
        LJsonValue reply;
        return Change(task, "POST", FormatString("/%U/permissions?%ssupportsAllDrives=true", folder, invitation), body,
                      reply);
    }

    LResult UnshareFolder(LTaskContext& task, const std::string& path, const std::string& email) override {
        if (!IsValidEmailAddress(email)) return Fail("Неверный электронный адрес назначения: " + email);
        task.SetStatusLine(FormatString("Отмена общего доступа к папке %s из %s", FileTitle(path), email));
        std::string folder;
        LJsonValue permission, reply;
        LResult result = RequireFolder(task, path, folder);
        if (result == LResult::Done) {
            // A permission is deleted by its id and not by the address, so the address is first
            // exchanged for the id. An empty id must not get further, since it would leave the end
            // of the DELETE address blank.
            result = Call(task, {.url = ApiUrl(FormatString("/drive/v2/permissionIds/%U", email))}, permission);
        }
        if (result != LResult::Done) return result;
        const std::string id = permission["id"].Text();
        if (id.empty()) return Fail(FormatString("Google Drive не знает адреса %s.", email));
        return Change(task, "DELETE", FormatString("/%U/permissions/%U?supportsAllDrives=true", folder, id), "", reply);
    }

    LResult ListFolderMembers(LTaskContext& task, const std::string& path,
                              std::vector<FolderMember>& members) override {
        members.clear();
        std::string folder;
        LResult result = RequireFolder(task, path, folder);
        if (result != LResult::Done) return result;
        result = CallForItems(task, FormatString("/drive/v2/files/%U/permissions", folder), "supportsAllDrives=true",
                              [&](const LJsonValue& item) {
                                  members.push_back({item["emailAddress"].Text(), AccessOfRole(item["role"].Text())});
                              });
        SortMembers(members);
        return result;
    }

    LResult AddSharedEntry(LTaskContext& task, const RemoteEntry& entry, const std::string& path) override {
        // Only the folder part of `path` counts. The shortcut is named after the entry, whatever
        // the last part of the path says.
        return AddShortcutToEntry(task, entry, GetParentFolder(path));
    }

    // Properties

    // Properties are public: other users' programs can also search for them.
    LResult SetEntryProperty(LTaskContext& task, const RemoteEntry& entry, const std::string& key,
                             const std::string& value) override {
        // The entry brings its id, so unlike the two methods below this one needs no lookup.
        return AddPublicProperty(task, entry.id, key, value);
    }

    LResult SetFileProperty(LTaskContext& task, const std::string& path, const std::string& key,
                            const std::string& value) override {
        Folders folders;
        std::string file;
        const LResult result = RequireFile(task, folders, path, file);
        return result == LResult::Done ? AddPublicProperty(task, file, key, value) : result;
    }

    LResult SetFolderProperty(LTaskContext& task, const std::string& path, const std::string& key,
                              const std::string& value) override {
        std::string id;
        const LResult result = RequireFolder(task, path, id);
        return result == LResult::Done ? AddPublicProperty(task, id, key, value) : result;
    }

    // Shortcuts

    LResult AddShortcutToEntry(LTaskContext& task, const RemoteEntry& entry, const std::string& folder) override {
        return CreateShortcut(task, entry.name, entry.id, folder);
    }

    LResult AddShortcutToFile(LTaskContext& task, const std::string& path, const std::string& folder) override {
        Folders folders;
        std::string file;
        const LResult result = RequireFile(task, folders, path, file);
        return result == LResult::Done ? CreateShortcut(task, FileTitle(path), file, folder) : result;
    }

    LResult AddShortcutToFolder(LTaskContext& task, const std::string& path, const std::string& folder) override {
        std::string id;
        const LResult result = RequireFolder(task, path, id);
        return result == LResult::Done ? CreateShortcut(task, FileTitle(path), id, folder) : result;
    }

private:
    // Every request and download passes its outcome through here. error_ is cleared first, so
    // after a success or another result that isn't Failed no old message remains. For a failure
    // the service's own message in the JSON body is preferred; if the body has none, the message
    // of the HTTP reply is used.
    LResult Judge(LResult result, const LHttpReply& reply) {
        error_.clear();
        if (result != LResult::Failed) return result;
        LJsonValue json;
        json.ParseQuietly(reply.body);
        error_ = json["error"]["message"].Text();
        if (error_.empty()) error_ = reply.error;
        return result;
    }

    LResult Fail(std::string reason) {
        error_ = std::move(reason);
        return LResult::Failed;
    }

    LResult Call(LTaskContext& task, const LHttpRequest& request, LJsonValue& reply) {
        LHttpReply answer;
        const LResult result = Judge(account_.Send(task, web_, request, answer), answer);
        // A body that isn't the expected JSON doesn't change the result. Callers that depend on a
        // field must check it themselves, as CreateShortcut does with the id.
        reply.ParseQuietly(answer.body);
        return result;
    }

    // `path` is what follows "/drive/v2/files": empty or a query to create an item, or "/" and an
    // id to work on one. Changes wait up to kReplyTimeout, 1,200,000 ms or 20 minutes, for the
    // reply.
    LResult Change(LTaskContext& task, const std::string& method, const std::string& path, const std::string& body,
                   LJsonValue& reply) {
        return Call(task,
                    {.method = method,
                     .url = ApiUrl("/drive/v2/files" + path),
                     .headers = {{"Content-Type", "application/json"}},
                     .body = body,
                     .replyTimeoutMs = kReplyTimeout},
                    reply);
    }

    // Requests all pages of a list, and passes each item to `read`.
    template <class Read>
    LResult CallForItems(LTaskContext& task, const std::string& path, const std::string& query, Read read) {
        const std::string url = ApiUrl(path) + "?" + query;
        std::string token;
        for (;;) {
            LJsonValue page;
            // The token is appended with "&", which works because `url` already contains a "?" and
            // the query. The first request has no token.
            const std::string next = token.empty() ? url : url + FormatString("&pageToken=%U", token);
            if (const LResult result = Call(task, {.url = next}, page); result != LResult::Done) return result;
            // An empty list still has "items", so a page without it is no list at all. Items of
            // earlier pages have already been passed to `read` by then; a caller that must not
            // show a partial list has to collect first, as QueryEntries does.
            if (!page["items"].Exists()) return Fail(kUnclearReply);
            for (const LJsonValue& item : page["items"]) read(item);
            // Stores the new token and keeps the one that led to this page, for the comparison
            // below.
            const std::string last = std::exchange(token, page["nextPageToken"].Text());
            if (token.empty()) return LResult::Done;
            if (token == last) return Fail(kUnclearReply);  // prevents an endless loop
        }
    }

    // Paths

    LResult LoadFolders(LTaskContext& task, Folders& folders) {
        if (folders.isLoaded) return LResult::Done;
        const std::string condition =
            FormatString("(mimeType='%s' or mimeType='%s') and trashed=false", kFolderType, kShortcutType);
        const std::string query = FormatString(
            "q=%U&maxResults=1000&fields=nextPageToken,items(id,title,parents,mimeType,shortcutDetails)", condition);
        const LResult result = CallForItems(task, "/drive/v2/files", query, [&](const LJsonValue& item) {
            const bool isShortcut = item["mimeType"].Text() == kShortcutType;
            // For a shortcut the target's id is stored, so a path that runs through the shortcut
            // continues in the real folder and finds its contents.
            const std::string id = isShortcut ? item["shortcutDetails"]["targetId"].Text() : item["id"].Text();
            const std::string target = TargetType(item);
            // A shortcut whose target has no known type is kept as a folder, while an ordinary
            // file is dropped.
            const bool isFolder = target == kFolderType || (isShortcut && target.empty());
            if (id.empty() || !isFolder) return;
            const LJsonValue parent = item["parents"][size_t(0)];
            // Top folders are stored under kRoot and not under the real id of their parent,
            // because Walk starts with kRoot. Folders without a parent are placed there too. Only
            // the first parent counts.
            const bool isAtRoot = !parent.Exists() || parent["isRoot"].Boolean();
            folders.Add(isAtRoot ? kRoot : parent["id"].Text(), ShownTitle(item), id);
        });
        folders.isLoaded = result == LResult::Done;
        return result;
    }

    // Calls `step` with the title of each folder in the path. `step` replaces the parent's id by the folder's id; an
    // empty id ends the loop.
    template <class Step>
    LResult Walk(LTaskContext& task, Folders& folders, const std::string& path, std::string& id, Step step) {
        id = kRoot;
        // Empty titles are skipped, so leading, trailing and double slashes don't matter: "/A//B/"
        // calls `step` with "A" and then with "B". Backslashes separate too.
        for (std::string_view rest = path; !rest.empty() && !id.empty();) {
            const std::string title(TakeUntil(rest, "/\\"));
            if (!rest.empty()) rest.remove_prefix(1);
            if (title.empty()) continue;
            // Loaded here and not before the loop, so a path without titles needs no request. From
            // the second title on, the call returns at once.
            LResult result = LoadFolders(task, folders);
            if (result == LResult::Done) result = step(title);
            if (result != LResult::Done) return result;
        }
        return LResult::Done;
    }

    // `id` is empty if the folder doesn't exist.
    LResult FindFolder(LTaskContext& task, Folders& folders, const std::string& path, std::string& id) {
        return Walk(task, folders, path, id, [&](const std::string& title) {
            // A missing folder isn't an error: the empty id ends the walk with Done. Callers that
            // need the folder use Require.
            id = folders.Find(id, title);
            return LResult::Done;
        });
    }

    // Creates all folders of the path that don't exist yet.
    LResult MakeFolder(LTaskContext& task, Folders& folders, const std::string& path, std::string& id) {
        return Walk(task, folders, path, id, [&](const std::string& title) {
            // Find gets the parent's id before std::exchange overwrites it; `parent` keeps it for
            // the request. A folder created here isn't added to `folders`, but the next title is
            // looked up under the new id, isn't found and is created as well.
            const std::string parent = std::exchange(id, folders.Find(id, title));
            if (!id.empty()) return LResult::Done;
            LJsonValue reply;
            const LResult result =
                Change(task, "POST", "?supportsAllDrives=true",
                       FormatString("{\"title\":\"%J\",\"parents\":[{\"id\":\"%J\"}],\"mimeType\":\"%s\"}", title,
                                    parent, kFolderType),
                       reply);
            id = reply["id"].Text();
            // An empty id after a success would end the walk as if the folder didn't exist, so it
            // is made a failure.
            return result == LResult::Done && id.empty() ? Fail(kUnclearReply) : result;
        });
    }

    // `id` is empty if the file doesn't exist.
    LResult FindFile(LTaskContext& task, Folders& folders, const std::string& path, std::string& id) {
        id.clear();
        const std::string name = GetFileName(path);
        std::string folder;
        const LResult result = FindFolder(task, folders, GetParentFolder(path), folder);
        // If the folder is missing, so is the file: the result is Done with an empty id. The same
        // holds for a path that has no file name.
        if (result != LResult::Done || folder.empty() || name.empty()) return result;
        std::string condition =
            FormatString("%s in parents and mimeType!='%s' and trashed=false", Quote(folder), kFolderType);
        const bool isTitle = name.find('_') == name.npos;  // otherwise, "_" may stand for "/"
        // Lets the service do the search where it can. For "a_b.txt" the real title may be
        // "a/b.txt", so all files of the folder are requested and compared by ShownTitle.
        if (isTitle) condition += " and title=" + Quote(name);
        const std::string query = FormatString("q=%U&maxResults=1000&fields=nextPageToken,items(id,title)", condition);
        return CallForItems(task, "/drive/v2/files", query, [&](const LJsonValue& item) {
            // The first match is kept. `read` can't stop the paging, so the remaining pages are
            // still requested.
            if (id.empty() && ShownTitle(item) == name) id = item["id"].Text();
        });
    }

    // Fails if the file wasn't found.
    LResult Require(LResult result, const std::string& id, const std::string& path) {
        // Other results pass unchanged, so a failed request keeps its own message instead of "not
        // found".
        if (result != LResult::Done || !id.empty()) return result;
        return Fail(FormatString("На Google Drive нет \"%s\".", path));
    }

    // Loads a list of its own and drops it afterwards. A method that has further lookups to do
    // should share a Folders object, as RequireFile allows.
    LResult RequireFolder(LTaskContext& task, const std::string& path, std::string& id) {
        Folders folders;
        const LResult result = FindFolder(task, folders, path, id);
        return Require(result, id, path);
    }

    LResult RequireFile(LTaskContext& task, Folders& folders, const std::string& path, std::string& id) {
        const LResult result = FindFile(task, folders, path, id);
        return Require(result, id, path);
    }

    LResult QueryEntries(LTaskContext& task, const std::string& folder, const std::string& condition,
                         Entries& entries) {
        entries.clear();
        // Collected apart from `entries`, which therefore stays empty if a later page fails.
        Entries found;
        const std::string query = FormatString(
            "q=%U&maxResults=1000&fields=nextPageToken,items(id,mimeType,title,fileSize,shortcutDetails)"
            "&supportsAllDrives=true",
            condition);
        const LBusyTask busy(task);
        const LResult result = CallForItems(task, "/drive/v2/files", query, [&](const LJsonValue& item) {
            const std::string name = ShownTitle(item), id = item["id"].Text(), type = TargetType(item);
            if (name.empty() || id.empty() || type.empty()) return;  // the target of a shortcut may have been deleted
            // Negative sizes become 0 before the cast; -1 would otherwise turn into the largest
            // 64-bit number.
            const int64_t size = std::max<int64_t>(ParseInt64(item["fileSize"].Text()), 0);
            // A shortcut is listed with the type of its target but with its own id, unlike in
            // LoadFolders.
            found.emplace_back(name, JoinPath(folder, name), type == kFolderType, static_cast<uint64_t>(size), id);
        });
        if (result != LResult::Done) return result;
        // Folders come first, because `!isFolder` is false for them and false sorts before true;
        // within each group the path decides. Entries with equal paths keep the order in which the
        // service sent them.
        std::ranges::stable_sort(found, {}, [](const RemoteEntry& entry) {
            return std::pair<bool, const std::string&>(!entry.isFolder, entry.path);
        });
        entries = std::move(found);
        return result;
    }

    LResult AddPublicProperty(LTaskContext& task, const std::string& id, const std::string& key,
                              const std::string& value) {
        task.SetStatusLine("Добавление свойств...");
        LJsonValue reply;
        return Change(task, "POST", FormatString("/%U/properties", id),
                      FormatString("{\"key\":\"%J\",\"value\":\"%J\",\"visibility\":\"PUBLIC\"}", key, value), reply);
    }

    LResult CreateShortcut(LTaskContext& task, const std::string& title, const std::string& target,
                           const std::string& folder) {
        task.SetStatusLine(FormatString("Создание ярлыка для %s...", title));
        std::string parent;
        // The folder must exist already; unlike uploads and copies, a shortcut doesn't create it.
        LResult result = RequireFolder(task, folder, parent);
        if (result != LResult::Done) return result;
        LJsonValue reply;
        result = Change(task, "POST", "",
                        FormatString("{\"title\":\"%J\",\"mimeType\":\"%s\",\"shortcutDetails\":{\"targetId\":\"%J\"},"
                                     "\"parents\":[{\"id\":\"%J\"}]}",
                                     title, kShortcutType, target, parent),
                        reply);
        return result == LResult::Done && reply["id"].Text().empty() ? Fail(kUnclearReply) : result;
    }

    // Requests and downloads are sent through this object, so refreshing, signing in and signing
    // out affect every later call on the storage.
    LOAuth2Account account_{kGoogleSignIn, "GoogleDriveAuthCache"};
};

}  // namespace

// The class is local to this file, so this function is the way to get one. The caller owns the
// result.
std::unique_ptr<LCloudStorage> MakeGoogleDriveStorage(const LHttpClient& web) {
    return std::make_unique<LGoogleDriveStorage>(web);
}
