/*
 * Reads and writes the editor's settings by section and key. No value is kept in memory here, so
 * each call goes to the settings store. The folder getters put in a default while the stored text
 * is empty, and the setters for the cache folder and sizes compare with the earlier value to tell
 * the caller whether anything changed.
 */
#include "project/app_settings.h"

#include "corelib/files/folder_tree.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "imaging/gl/context_lock.h"

namespace {

constexpr char kSection[] = "Settings";
constexpr char kCacheFolder[] = "DefaultCacheFolder";
constexpr char kSnapping[] = "EnableSnapping";
constexpr char kHtml5Images[] = "HTML5ImageSettings";

std::string ReadFolder(const char* key, const std::string& usual) {
    const std::string folder = ReadSetting(kSection, key);
    return folder.empty() ? usual : folder;
}

// The old value has to be read before the new one is written. A missing key counts as 1000, so
// storing 1000 for the first time returns false.
bool SetMegabytes(const char* key, int megabytes) {
    const int before = ReadSettingInt(kSection, key, kUsualCacheMegabytes);
    WriteSettingNumber(kSection, key, megabytes);
    return megabytes != before;
}

}  // namespace

std::string GetDefaultCacheFolder() {
    const std::string folder = ReadFolder(kCacheFolder, GetCachesFolder());
    // The stored choice stays in the settings, so it takes effect again once its folder is
    // writable.
    return IsFolderWritable(folder) ? folder : GetCachesFolder();
}

std::string GetConvertedVideoFolder() {
    return ReadFolder("ConvertedVideoFolder", JoinPath(GetUserFolder(LUserFolder::Movies), "Morvane"));
}

std::string GetProjectsFolder() {
    const std::string usual = JoinPath(GetUserFolder(LUserFolder::Documents), "Morvane Редактор анимации Проекты");
    CreateFolderTree(usual);
    return ReadFolder("ProjectsFolder", usual);
}

bool SetDefaultCacheFolder(const std::string& folder) {
    // This is the folder in effect, which is the fallback while the stored one can't be written
    // to.
    const std::string before = GetDefaultCacheFolder();
    WriteSetting(kSection, kCacheFolder, folder);
    return folder != before;
}

bool SetKeptCacheSize(int megabytes) { return SetMegabytes("KeptCacheSize", megabytes); }
bool SetPreviewRAMLimit(int megabytes) { return SetMegabytes("PreviewRAMLimit", megabytes); }
bool SetCacheRAMLimit(int megabytes) { return SetMegabytes("CacheRAMLimit", megabytes); }

bool IsOpenGLUsable() {
    const LGLVersion version = GetOpenGLVersion();
    // Needs 1.3 or later: 1.2 fails, 1.3 and 2.0 pass.
    return version.major > 1 || (version.major == 1 && version.minor > 2);
}

// Snapping is on by default, since an empty value doesn't start with 0.
bool IsSnappingEnabled() { return !ReadSetting(kSection, kSnapping).starts_with('0'); }
void SetSnappingEnabled(bool enabled) { WriteSetting(kSection, kSnapping, enabled ? "1" : "0"); }

void SetHtml5CanvasSize(LSize size) {
    WriteSettingNumber("HTML5Export", "CanvasWidth", size.width);
    WriteSettingNumber("HTML5Export", "CanvasHeight", size.height);
}

LImageSaveSettings LoadHtml5ImageSettings() {
    LImageSaveSettings settings{.jpegQuality = 80};
    if (SettingSectionExists(kHtml5Images)) settings.Read(kHtml5Images);
    return settings;
}
