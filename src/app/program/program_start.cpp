/*
 * Does the work that has to be finished before the main window opens. PrepareProgram raises the
 * limit of open files, brings the stored settings up to date, clears leftovers of earlier runs,
 * installs the bundled components and registers the licence notices. The other two functions don't
 * depend on it: one stores how to paint, the other reports an instance that hangs. Results pass to
 * the rest of the program through the settings and the registered notices.
 */
#include "app/program/program_start.h"

#include <algorithm>

#include <sys/resource.h>

#include "audio/cache/audio_cache.h"
#include "corelib/files/unfinished_folder.h"
#include "corelib/os/components.h"
#include "corelib/os/program.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "imaging/gl/context_lock.h"
#include "project/app_settings.h"

namespace {

constexpr rlim_t kOpenFiles = 65'536;  // for all media files of a project, which stay open; the default limit is 1024

// Raises the soft limit as far as the hard limit allows, and never lowers it. With 1024 and a hard
// limit of 4096 it becomes 4096; a soft limit of 100,000 stays. If the system refuses, the program
// starts with the old limit.
void AllowManyFiles() {
    rlimit limit;
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0) return;
    limit.rlim_cur = std::max(limit.rlim_cur, std::min(kOpenFiles, limit.rlim_max));
    setrlimit(RLIMIT_NOFILE, &limit);
}

// Forgets who installed the program after the version has changed.
void UpdateInstallRecord() {
    constexpr char kSection[] = "Software", kInstalledBy[] = "InstalledBy", kVersion[] = "InstalledByVersion";
    const std::string version = ReadSetting(kSection, kVersion);
    // An installer without a version gets the current one, so that a later start can notice the
    // change. If neither is stored, nothing happens.
    if (version.empty()) {
        if (!ReadSetting(kSection, kInstalledBy).empty()) WriteSetting(kSection, kVersion, kProgramVersion);
    } else if (version != kProgramVersion) {
        // Both entries must go. If the installer stayed alone, the next start would stamp it with
        // the new version and keep it.
        DeleteSecureSetting(kSection, kInstalledBy);
        DeleteSecureSetting(kSection, kVersion);
    }
}

// Notices that the licences of our libraries require.
struct ComponentNotice {
    const char *component, *licence;
};
constexpr ComponentNotice kNotices[] = {
    {"LAME", "LAME MP3 Encoder\r\nGNU Library General Public License, version 2 or later"},
    {"FFmpeg", "FFmpeg\r\nGNU Lesser General Public License, version 2.1 or later"},
    {"AAC decoder", "FAAD2\r\nGNU General Public License, version 2 or later"},
    {"A/52 decoder", "liba52\r\nGNU General Public License, version 2 or later"},
    {"SDL", "Simple DirectMedia Layer\r\nzlib License"},
    {"OpenSSL", "OpenSSL\r\nApache License, version 2.0"},
    {"Qt", "Qt\r\nGNU Lesser General Public License, version 3"},
};

// Settings that installers and other programs of the maker read.
void WriteSharedSettings() {
    WriteSetting("Settings", "FirstRun", "1");
    // A value that begins with 0 is a deliberate "off" and is kept. A missing or other value
    // becomes "1".
    if (!ReadSetting("WebServer", "Enabled").starts_with('0')) WriteSetting("WebServer", "Enabled", "1");
}

constexpr char kSoundLibraryNotice[] =
    "Библиотека звуковых эффектов Tessaly\r\n"
    "Звуки можно свободно использовать в своих проектах и распространять вместе с ними, но не отдельно от них.";

}  // namespace

void PrepareProgram() {
    AllowManyFiles();
    UpdateInstallRecord();
    WriteSharedSettings();
    LAudioCache::Get().CleanUpUnused();
    RemoveForgottenFolders();
    LPlainTaskContext task;
    InstallBundledComponents(task);
    for (const ComponentNotice& notice : kNotices) {
        RegisterNotice(
            FormatString("This application may use the %s component.\r\n%s", notice.component, notice.licence));
    }
    RegisterNotice(kSoundLibraryNotice);
}

void CheckGraphics() {
    constexpr int kBitmaps = 2, kOpenGL = 3;
    // Overwrites the stored mode at each call. OpenGL needs both answers, and the graphics card is
    // looked up only if OpenGL is usable.
    WriteSettingNumber("Settings", "RenderMode", IsOpenGLUsable() && HasGraphicsCard() ? kOpenGL : kBitmaps);
}

int ReportHangingInstance() {
    LMessageBox message{.message = "Morvane уже запущена, но не отвечает",
                        .detail = "Завершите ее или подождите, пока она освободится, и попробуйте снова.",
                        .style = LMessageBox::Warning};
    message.DoModal(nullptr);
    return 1;
}
