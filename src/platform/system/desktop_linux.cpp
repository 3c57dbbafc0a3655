// Functions that use the desktop's files and D-Bus services, which are the same on all Linux desktops.
#include <QUrl>
#include <filesystem>
#include <string_view>

#include <QtDBus/QtDBus>
#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/desktop_entry.h"
#include "corelib/os/folders.h"
#include "corelib/text/strings.h"
#include "platform/desktop.h"
#include "platform/system/trash.h"
#include "platform/windows/qt_types.h"

namespace fs = std::filesystem;

namespace platform {

namespace {

constexpr char kEntryName[] = "morvane";  // of all our files in the desktop's folders
constexpr char kOpens[] = "\nMimeType=";  // in the menu entry, followed by a list of file types
constexpr int kLongestUpdate = 10'000;    // in milliseconds

// True if it is a folder and not a link. Other users may write to the root folder of a disk, and could put a link to
// any folder there.
bool isRealFolder(const fs::path& path) {
    std::error_code ignored;
    return fs::is_directory(fs::symlink_status(path, ignored));
}

// Deleted files stay on their disk: in the user's own trash, or in a trash folder in the root folder of the disk.
std::vector<std::string> trashFolders() {
    std::vector<std::string> folders = {JoinPath(GetParentFolder(GetAppDataFolder()), "Trash")};
    const std::string user = std::to_string(getuid());
    for (const QStorageInfo& disk : QStorageInfo::mountedVolumes()) {
        if (disk.isReadOnly()) continue;
        const std::string root = fromQt(disk.rootPath());
        folders.push_back(JoinPath(root, ".Trash-" + user));
        if (isRealFolder(JoinPath(root, ".Trash"))) folders.push_back(JoinPath(root, ".Trash/" + user));
    }
    return folders;
}

bool emptyFolder(const fs::path& folder) {
    if (!isRealFolder(folder)) return true;
    std::error_code error;
    bool done = true;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        std::error_code failure;
        fs::remove_all(entry->path(), failure);
        done &= !failure;
    }
    return done && !error;
}

// Makes our program the default for files of this type, unless the user has already chosen one.
bool makeDefaultFor(const std::string& mimeType, const std::string& desktopFile) {
    const std::string path = JoinPath(GetParentFolder(GetSettingsFolder()), "mimeapps.list");
    const std::optional<std::string> stored = ReadWholeFile(path);
    // Never replace a file that can't be read: it has the defaults for all types.
    if (!stored && FileExists(path)) return false;
    std::string text = stored.value_or("");
    const std::string section = "[Default Applications]\n", key = mimeType + '=';
    if (text.find('\n' + key) != std::string::npos) return true;
    if (!text.empty() && text.back() != '\n') text += '\n';
    const size_t there = text.find(section);
    if (there == std::string::npos) text += section;
    text.insert(there == std::string::npos ? text.size() : there + section.size(), key + desktopFile + '\n');
    return WriteWholeFile(path, text);
}

bool addDesktopFile(const std::string& text, const std::string& folder, const char* extension) {
    CreateFolderTree(folder);
    const std::string path = JoinPath(folder, kEntryName, extension);
    return !text.empty() && (ReadWholeFile(path) == text || WriteWholeFile(path, text, 0644));
}

bool copyDesktopFile(const std::string& resources, const std::string& folder, const char* extension) {
    const std::string text = ReadWholeFile(JoinPath(resources, kEntryName, extension)).value_or("");
    return addDesktopFile(text, folder, extension);
}

// With this line, the desktop hides the entry once the program has been deleted.
std::string formatTryExec(const std::string& program) {
    std::string line = "TryExec=";
    for (const char c : program) line += c == '\\' ? std::string("\\\\") : std::string(1, c);
    return line + '\n';
}

std::string autostartFile(const std::string& program) {
    return JoinPath(JoinPath(GetParentFolder(GetSettingsFolder()), "autostart"), GetFileName(program), ".desktop");
}

}  // namespace

bool reveal(const std::string& path) {
    if (!FileExists(path)) return false;
    const auto openFolder = [path] { return openUrl(IsFolder(path) ? path : GetParentFolder(path)); };
    const QDBusConnection session = QDBusConnection::sessionBus();
    if (!session.isConnected()) return openFolder();

    auto call = QDBusMessage::createMethodCall("org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                                               "org.freedesktop.FileManager1", "ShowItems");
    call << QStringList(QUrl::fromLocalFile(toQt(path)).toString(QUrl::FullyEncoded)) << QString();
    // The call is asynchronous, since the file manager may have to start first.
    auto* answer = new QDBusPendingCallWatcher(session.asyncCall(call), qApp);
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, [openFolder](QDBusPendingCallWatcher* watcher) {
        if (watcher->isError()) openFolder();
        watcher->deleteLater();
    });
    return true;
}

bool emptyTrashFolder(const std::string& folder) {
    if (!isRealFolder(folder)) return true;
    std::error_code ignored;
    fs::remove(fs::path(folder) / "directorysizes", ignored);
    const bool files = emptyFolder(fs::path(folder) / "files");
    return emptyFolder(fs::path(folder) / "info") && files;
}

bool emptyTrash() {
    bool done = true;
    for (const std::string& folder : trashFolders()) done &= emptyTrashFolder(folder);
    return done;
}

bool setAutostart(const std::string& program, bool on) {
    const std::string file = autostartFile(program);
    std::error_code error;
    if (!on) {
        fs::remove(file, error);
        return !error;
    }
    fs::create_directories(GetParentFolder(file), error);
    return WriteWholeFile(file, "[Desktop Entry]\nType=Application\nName=Morvane\n" + FormatStartCommand(program),
                          0644);
}

// False if the user has switched it off in the desktop's settings, which add a line to the file.
bool isAutostart(const std::string& program) {
    const std::string text = ReadWholeFile(autostartFile(program)).value_or("");
    return text.find('\n' + FormatStartCommand(program)) != std::string::npos &&
           text.find("\nHidden=true") == std::string::npos &&
           text.find("\nX-GNOME-Autostart-enabled=false") == std::string::npos;
}

bool addToDesktop(const std::string& program, bool replace) {
    const LCommand known = ReadStartCommand(FindDesktopEntry(kEntryName));
    const bool isThere = !known.empty() && (!known[0].starts_with('/') || FileExists(known[0]));
    if (isThere && !replace) return true;

    const std::string resources = JoinPath(GetResourcesFolder(), "desktop");
    const std::string data = GetParentFolder(GetAppDataFolder()), types = JoinPath(data, "mime");
    std::string entry = ReadWholeFile(JoinPath(resources, kEntryName, ".desktop")).value_or("");
    const std::string start = "Exec=morvane %U\nTryExec=morvane\n";
    if (entry.find(start) == entry.npos) return false;
    entry.replace(entry.find(start), start.size(), FormatStartCommand(program, " %U") + formatTryExec(program));
    if (!addDesktopFile(entry, JoinPath(data, "applications"), ".desktop") ||
        !copyDesktopFile(resources, JoinPath(data, "icons/hicolor/scalable/apps"), ".svg") ||
        !copyDesktopFile(resources, JoinPath(types, "packages"), ".xml")) {
        return false;
    }
    LPlainTaskContext task;
    RunProgram(task, {"update-mime-database", types}, kLongestUpdate);
    RunProgram(task, {"update-desktop-database", JoinPath(data, "applications")}, kLongestUpdate);

    std::string_view opens(entry);
    opens.remove_prefix(entry.find(kOpens) + std::size(kOpens) - 1);
    bool done = true;
    for (opens = FirstLine(opens); !opens.empty(); opens.remove_prefix(!opens.empty())) {
        done &= makeDefaultFor(std::string(TakeUntil(opens, ";")), std::string(kEntryName) + ".desktop");
    }
    return done;
}

}  // namespace platform
