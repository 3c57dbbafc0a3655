/*
 * Installs the program in two stages that run in different processes. InstallProgram copies the
 * running program to the applications and starts the copy with the same option; in that copy
 * IsInstallerStart is false but NeedsInstallationStep is true, which calls for
 * RunFirstRunInstallation. The stages and later runs communicate through settings: InstallDate and
 * CurrentVersion tell whether the step is due, and ContinueInstallAtExit tells FinishInstallation
 * that there is work left. FetchRefData is separate and only stores a server's answer.
 */
#include "app/install/install.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <filesystem>

#include <unistd.h>

#include "app/install/applications.h"
#include "app/install/language_page.h"
#include "app/program/web_links.h"
#include "app/recent_files.h"
#include "app/recovery.h"
#include "corelib/files/copy.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/xml_settings.h"
#include "corelib/text/format.h"
#include "corelib/text/param_map.h"
#include "corelib/text/strings.h"
#include "dialogs/message_box.h"
#include "gui/system_services.h"
#include "net/http/fetch.h"
#include "platform/desktop.h"

namespace fs = std::filesystem;

namespace {

constexpr char kInstallerOption[] = "-installer";
constexpr char kSettings[] = "Settings", kSoftware[] = "Software";
constexpr char kContinueAtExit[] = "ContinueInstallAtExit";

// Shared files that each new version overwrites. All others are kept if they exist, since they belong to the user.
constexpr std::array<std::string_view, 10> kReplaceableFiles = {
    "index.bdmv", "MovieObject.bdmv", "print.css",    "s.css",        "ajax.js",
    "table.js",   "upsort.gif",       "downsort.gif", "darkblue.gif", "greybg.gif",
};

// Only the bare name is compared, so a file with one of these names is replaced in subfolders too.
bool IsReplaceableSharedFile(const std::string& name) {
    return std::ranges::find(kReplaceableFiles, name) != kReplaceableFiles.end();
}

// The option counts only directly after the program's own name.
bool HasInstallerOption() { return GetArguments().size() > 1 && GetArguments()[1] == kInstallerOption; }

constexpr char kProgramFile[] = "morvane";  // also the name of its folder
std::string GetInstalledFile(const char* name) {
    return JoinPath(JoinPath(GetApplicationsFolder(), kProgramFile), name);
}
std::string GetInstalledProgram() { return GetInstalledFile(kProgramFile); }

bool IsSameOrInsideFolder(const std::string& folder, const fs::path& path) {
    std::error_code error;
    // Goes up from the path to the root, which has no relative part and ends the loop. equivalent
    // compares the files themselves, so a symbolic link to the folder is recognised, and with an
    // error code a missing path doesn't throw.
    for (fs::path at = path; at.has_relative_path(); at = at.parent_path()) {
        if (fs::equivalent(at, folder, error)) return true;
    }
    return false;
}

bool IsInstalledCopyCurrent() {
    // A missing version file reads as empty, which counts as not current and leads to a new copy.
    const std::string version = ReadWholeFile(GetInstalledFile("resources/version.txt")).value_or("");
    // A newer installed version also counts as current, so starting an older installer doesn't
    // replace it.
    return !version.empty() && FileExists(GetInstalledProgram()) &&
           NaturalCompare(TrimWhitespace(version), kProgramVersion) >= 0;
}

bool CopyBundleToApplications() {
    if (IsInstalledCopyCurrent()) return true;
    CreateFolderTree(GetApplicationsFolder());
    // The copy is built next to its destination, so that PutIntoApplications can rename it.
    const std::string copy = MakeTemporaryFolder(GetApplicationsFolder());
    if (copy.empty()) return false;
    if (ReplaceFileSafely(GetExecutablePath(), JoinPath(copy, kProgramFile)) &&
        CopyFolderTree(GetResourcesFolder(), JoinPath(copy, "resources"))) {
        // No cleanup is needed after this call, as it deletes the copy itself if it fails.
        return PutIntoApplications(copy, kProgramFile);
    }
    DeleteFolderTree(copy);
    return false;
}

// Each version chooses new feature variants and restarts the counts.
void ResetVariantsAndCounts() {
    DeleteSecureSetting(kSoftware, "SVar");
    unlink(JoinPath(GetCachesFolder(), "MorvaneCounts.txt").c_str());
}

void StoreReferralTag() {
    const std::string tag = ReadReferralCode();
    WriteSetting(kSoftware, "Ref", tag);
    WriteSharedSetting(kSoftware, "Ref", tag);
}

void RecordInstalledVersion() {
    // This must be read before CurrentVersion is overwritten at the end.
    const std::string previous = ReadSetting(kSettings, "CurrentVersion");
    for (const char* key : {"VersionCheckAfterCrash", "LastCrashCheck", "OSCheck", "NewerVersion", "Thanks"}) {
        DeleteSecureSetting(kSettings, key);
    }
    MVRecovery::StashLastAutosave();
    if (previous.empty()) WriteSetting(kSettings, "OSCheckRequired", "1");
    MVRecovery::RestoreStashedAutosave();

    const int64_t now = time(nullptr);
    WriteSettingNumber(kSettings, "InstallDate", now);
    // InstallDate changes at each installation, while this date is written once and survives
    // updates.
    if (!ReadSettingNumber(kSettings, "InstallDateFirst", 0)) WriteSettingNumber(kSettings, "InstallDateFirst", now);
    WriteSetting(kSettings, "RunsSinceLastInstall", "0");
    // Repeating the step for the same version keeps the older value: after an update from 7.40 to
    // 7.47, a second installation of 7.47 still leaves 7.40 here.
    if (!previous.empty() && previous != kProgramVersion) WriteSetting(kSettings, "PreviousVersion", previous);
    // This comes last, so that an update interrupted earlier still has the old version here and
    // NeedsInstallationStep asks for the step again.
    WriteSetting(kSettings, "CurrentVersion", kProgramVersion);
}

void SetUpSharedFolder() {
    const std::string shared = MakeAppDataSubfolder("Shared");
    StoreReferralTag();
    CopyInstallTree(JoinPath(GetResourcesFolder(), "install"), shared);
    CreateFolderTree(JoinPath(shared, "Web"), 0700);  // NeedsInstallationStep checks whether this folder exists
    RecordInstalledVersion();
}

}  // namespace

bool IsInstallerStart() {
    // Without the folder check, the copy that InstallProgram starts with this option would try to
    // install itself again.
    return HasInstallerOption() && !IsSameOrInsideFolder(GetApplicationsFolder(), GetExecutablePath());
}

bool InstallProgram(const LArguments& arguments) {
    if (!CopyBundleToApplications()) return false;
    platform::addToDesktop(GetInstalledProgram(), true);
    // The option goes before the other arguments, where HasInstallerOption looks for it.
    LCommand command{GetInstalledProgram(), kInstallerOption};
    command.insert(command.end(), arguments.begin(), arguments.end());
    return LaunchProgram(command) != 0;
}

int ReportFailedInstallation() {
    LMessageBox message{
        .message = FormatString("Не удалось установить %s версии %s", "Morvane Редактор анимации", kProgramVersion),
        .detail = FormatString("Пожалуйста, переместите %s в %s и запустите.",
                               GetFileName(GetParentFolder(GetExecutablePath())), GetApplicationsFolder()),
        .style = LMessageBox::Error};
    message.DoModal(nullptr);
    return 1;
}

bool NeedsInstallationStep() {
    // The default of -1 stands for a program that was never installed.
    const int64_t installed = ReadSettingNumber(kSettings, "InstallDate", -1);
    // A program file created after the recorded date means that the same version was installed
    // again. RecordInstalledVersion then stores the current time, which ends this condition.
    return HasInstallerOption() || installed < 0 || ReadSetting(kSettings, "CurrentVersion") != kProgramVersion ||
           GetTimeOfBirth(GetExecutablePath()) > installed || !IsSharedWebFolderReachable();
}

bool RunFirstRunInstallation() {
    // The flag is set first, so FinishInstallation also completes a run in which a later step was
    // cut short.
    WriteSetting(kSettings, kContinueAtExit, "1");
    ResetVariantsAndCounts();
    SetUpSharedFolder();
    return !OfferOtherLanguage();
}

void FinishInstallation() {
    if (!ReadSettingBool(kSettings, kContinueAtExit, false)) return;
    platform::addToDesktop(GetExecutablePath());
    // The flag is cleared after the desktop entry is added, so a run that stops in between adds it
    // again next time.
    WriteSetting(kSettings, kContinueAtExit, "0");
}

void FetchRefData(LTaskContext& task) {
    constexpr char kArchive[] = "morvanemaci.zip", kData[] = "refdata=";
    constexpr size_t kLongestAnswer = 4096;
    constexpr int kTimeoutMs = 20'000;
    std::string url = BuildMakerUrl(LMakerHost::Site, "/cgi-bin/getrefdata.exe?software=Morvane&lang=RU&platform=Mac");
    if (url.empty()) return;
    const int64_t loaded = GetTimeOfChange(JoinPath(GetUserFolder(LUserFolder::Downloads), kArchive));
    // An archive older than the program doesn't count as present; its name is then left empty and
    // no age is sent.
    const bool isThere = loaded > GetTimeOfChange(GetExecutablePath());
    AppendFormat(url, "&download=%s&iid=%s", isThere ? kArchive : "", ReadSetting(kSoftware, "IID"));
    // The age is in seconds: an archive changed at 1000 gives age=3600 when the time is 4600.
    if (isThere) AppendFormat(url, "&age=%d", time(nullptr) - loaded);

    std::string answer;
    // If the request fails or is cancelled, the stored RefData stays as it was.
    if (FetchUrlText(task, url, answer, kLongestAnswer, kTimeoutMs) != LResult::Done) return;
    const size_t at = answer.find(kData);
    if (at == answer.npos) return;
    // std::size counts the terminating zero of kData, hence the -1. From "x=1&refdata=a%20b&y=2"
    // the rest is "a%20b&y=2", and the stored value is "a b".
    std::string_view rest = std::string_view(answer).substr(at + std::size(kData) - 1);
    std::string data;
    UrlDecodeAppend(data, TakeUntil(rest, "&"));
    WriteSetting(kSoftware, "RefData", data);
}

bool CopyInstallTree(const std::string& source, const std::string& target) {
    if (!IsFolder(source)) return false;
    CreateFolderTree(target, 0700);
    // The folder itself is checked, so one that existed before is as good as a new one.
    bool done = IsFolder(target);
    // The first failure ends the loop at every level. Files copied up to then stay, and an empty
    // source folder counts as success.
    for (LDirectoryIterator entry(source); done && entry.Next();) {
        const std::string place = JoinPath(target, entry.Name());
        if (entry.IsFolder()) {
            done = CopyInstallTree(entry.Path(), place);
        } else if (!FileExists(place) || IsReplaceableSharedFile(entry.Name())) {
            done = ReplaceFileSafely(entry.Path(), place);
        }
    }
    return done;
}
