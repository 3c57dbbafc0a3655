#include "corelib/os/folders.h"

#include <array>
#include <string_view>

#include <pwd.h>
#include <stdlib.h>
#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/program.h"
#include "corelib/text/strings.h"

namespace {

constexpr std::string_view kProgramFolder = "morvane";

struct UserFolderName {
    std::string_view variable;  // in user-dirs.dirs
    std::string_view name;      // used if the desktop hasn't set a folder
};
constexpr std::array<UserFolderName, 7> kUserFolders = {{
    {"", ""},
    {"XDG_DOCUMENTS_DIR", "Documents"},
    {"XDG_DESKTOP_DIR", "Desktop"},
    {"XDG_MUSIC_DIR", "Music"},
    {"XDG_VIDEOS_DIR", "Videos"},
    {"XDG_PICTURES_DIR", "Pictures"},
    {"XDG_DOWNLOAD_DIR", "Downloads"},
}};

// Returns "" if the variable isn't an absolute path. The desktop's rules say that such values must be ignored.
std::string FolderFromEnvironment(const char* variable) {
    const char* value = getenv(variable);
    return value && *value == '/' ? value : "";
}

std::string HomeFolder() {
    std::string home = FolderFromEnvironment("HOME");
    if (!home.empty()) return home;
    std::array<char, 4096> texts;
    passwd record;
    passwd* found = nullptr;
    getpwuid_r(getuid(), &record, texts.data(), texts.size(), &found);
    return found && found->pw_dir ? found->pw_dir : "/";
}

std::string BaseFolder(const char* variable, const char* belowHome) {
    const std::string folder = FolderFromEnvironment(variable);
    return folder.empty() ? JoinPath(HomeFolder(), belowHome) : folder;
}

std::string MadeFolder(const std::string& folder) {
    CreateFolderTree(folder, 0700);
    return folder;
}

// Reads a folder from the desktop's settings. Their lines look like XDG_MUSIC_DIR="$HOME/Музыка".
std::string FolderFromUserDirs(std::string_view variable) {
    const auto settings = ReadWholeFile(JoinPath(BaseFolder("XDG_CONFIG_HOME", ".config"), "user-dirs.dirs"));
    std::string_view rest = settings ? std::string_view(*settings) : std::string_view();
    while (!rest.empty()) {
        std::string_view line = TrimWhitespace(TakeUntil(rest, "\n"));
        rest.remove_prefix(!rest.empty());
        if (!line.starts_with(variable) || !line.substr(variable.size()).starts_with("=\"")) continue;
        line.remove_prefix(variable.size() + 2);
        line = line.substr(0, line.find('"'));
        if (line.starts_with('/')) return std::string(line);
        if (line.starts_with("$HOME/")) return JoinPath(HomeFolder(), line.substr(6));
    }
    return {};
}

}  // namespace

std::string GetUserFolder(LUserFolder folder) {
    if (folder == LUserFolder::Home) return HomeFolder();
    const UserFolderName& names = kUserFolders[static_cast<size_t>(folder)];
    const std::string chosen = FolderFromUserDirs(names.variable);
    return chosen.empty() ? MadeFolder(JoinPath(HomeFolder(), names.name)) : chosen;
}

std::string GetCachesFolder() { return MadeFolder(JoinPath(BaseFolder("XDG_CACHE_HOME", ".cache"), kProgramFolder)); }

std::string GetAppDataFolder() {
    return MadeFolder(JoinPath(BaseFolder("XDG_DATA_HOME", ".local/share"), kProgramFolder));
}

std::string MakeAppDataSubfolder(const std::string& name) { return MadeFolder(JoinPath(GetAppDataFolder(), name)); }

bool IsSharedWebFolderReachable() { return IsFolder(JoinPath(MakeAppDataSubfolder("Shared"), "Web")); }

std::string GetSettingsFolder() {
    return MadeFolder(JoinPath(BaseFolder("XDG_CONFIG_HOME", ".config"), kProgramFolder));
}

std::string GetRuntimeFolder() {
    const std::string session = FolderFromEnvironment("XDG_RUNTIME_DIR");
    if (!session.empty()) {
        const std::string folder = MadeFolder(JoinPath(session, kProgramFolder));
        // Otherwise the session has ended, or belongs to another user.
        if (access(folder.c_str(), W_OK) == 0) return folder;
    }
    return MadeFolder(JoinPath(GetCachesFolder(), "run"));
}

std::string GetRunLockPath() {
    const char* login = getenv("LOGNAME");
    if (!login) login = getenv("USER");
    return JoinPath(GetCachesFolder(), "_morvane_rl_", login ? login : "");
}

std::string GetResourcesFolder() {
    const std::string folder = GetParentFolder(GetExecutablePath());
    const std::string beside = JoinPath(folder, "resources");
    return IsFolder(beside) ? beside : JoinPath(GetParentFolder(folder), JoinPath("share", kProgramFolder));
}
