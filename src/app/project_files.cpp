/*
 * Opens, saves, backs up and closes projects, and serves another program that hands over a
 * composition by command line. OpenProjectFile and OpenCopy share RunOpening, which first lets the
 * user save; Save and SaveAs end in SaveTo, which checks the folder and the free space before it
 * writes. version_ holds the size and time of the project file as last read or written here, and
 * Save compares it with the disk to notice foreign changes. proposedPath suggests a place for a
 * project that has no path yet. While a hand-over runs, fileCommandsEnabled_ is false and blocks
 * the commands that would switch projects.
 */
#include "app/project_files.h"

#include <algorithm>
#include <cerrno>
#include <optional>

#include <sys/stat.h>
#include <unistd.h>

#include "app/program/low_disk_space.h"
#include "app/start/samples_dialog.h"
#include "app/start/start_up.h"
#include "corelib/files/copy.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/xml_settings.h"
#include "corelib/text/dates.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "corelib/threads/detached_work.h"
#include "dialogs/file_panels.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "editor/command_ids.h"
#include "editor/conditions.h"
#include "export/save_video.h"
#include "panels/media/passing_files.h"
#include "project/app_settings.h"

namespace {

constexpr char kExtension[] = ".apj";
const LFileTypes kProjectFiles{"Morvane Редактор анимации Проект(*.apj)", "*.apj"};
constexpr char kUntitled[] = "Без имени";
// Below the first value every check warns. The second is where warnings begin.
constexpr int64_t kLeastFreeMegabytes = 500, kUsualFreeMegabytes = 1024;
constexpr int64_t kProjectMegabytes = 20;  // more than any project needs, since media files aren't copied

// Looks for the cause after a failed attempt, from the simplest to the last resort: a file that
// exists, is readable and isn't being written must have unusable contents.
std::string DescribeReadProblem(const std::string& path) {
    if (!FileExists(path)) return "Файл не найден:";
    if (access(path.c_str(), R_OK) != 0) return "Нет прав на чтение файла:";
    if (IsFileBeingWritten(path)) return "Файл занят другой программой:";
    return "Файл поврежден или не является проектом:";
}

// Write-protected files can be replaced if their folder is writable, but users want them to stay unchanged.
bool IsProtected(const std::string& path) { return FileExists(path) && access(path.c_str(), W_OK) != 0; }

// Goes from the folder to the file to the free space, and the first problem found wins. The last
// line covers errors that none of the checks explains.
std::string DescribeWriteProblem(const std::string& path) {
    const std::string folder = GetParentFolder(path);
    if (!IsFolder(folder)) return "Папка не найдена:\n" + folder;
    // EIO is a fault of the disk and not a matter of rights, so it goes on to the later checks and
    // normally ends at the last message.
    if (!IsFolderWritable(folder) && errno != EIO) return "Нет прав на запись в папку:\n" + folder;
    if (IsProtected(path)) return "Файл защищен от записи:\n" + path;
    if (FileExists(path) && IsFileBeingWritten(path)) return "Файл занят другой программой:\n" + path;
    if (GetFreeMegabytes(folder) == 0) return "На диске не осталось места:\n" + folder;
    return "Диск не принимает данные:\n" + folder;
}

// Asks about files without holding up the window: disks in a network may be slow or gone. Nothing if the user cancels.
template <class Answer>
std::optional<Answer> AskDisk(LWindow& window, const std::function<Answer()>& question) {
    // Stays empty if the wait is cancelled, and callers must treat that as "stop", not as an
    // answer. They give the question copies of their paths, so that it doesn't depend on their
    // local variables.
    std::optional<Answer> answer;
    (void)RunTask(&window, {.title = "Ожидание диска...", .delay = kWaitDelay}, [&](LTaskContext& task) {
        task.SetStatusLine("Диск долго не отвечает");
        task.BeginIndeterminateProgress();
        answer = AskDetached(task, question);
        return LResult::Done;
    });
    return answer;
}

// Copies a project with an older file layout before it is saved, since older versions can't read the new layout.
void KeepOldVersion(const std::string& path) {
    // "film.apj" becomes "film_backup_" with date and time, plus ".apj". The name is cleaned
    // below, since a formatted time may contain characters that don't belong in a file name.
    const std::string title =
        FormatString("%s_backup_%s", FileTitle(path), FormatDateTime(std::time(nullptr))) + kExtension;
    const std::string backup = JoinPath(GetParentFolder(path), SanitizeFileName(title));
    // An existing backup of the same name is kept as it is.
    if (!FileExists(backup)) ReplaceFileSafely(path, backup);
}

}  // namespace

// New, open, save

// Users cut objects to paste them into the other project, which isn't possible.
bool MVProjectFiles::CanLeaveProject() {
    if (!AskToSave()) return false;
    // Matters only for a project without unsaved changes, for instance just after saving: the cut
    // objects are then missing from the file too. If the user chose not to save, the project still
    // counts as modified, and the cut is given up with the other changes.
    const bool isLost = !session_.IsModified() && session_.GetClipboard().HoldsLastCopy(session_.GetProject());
    return !isLost || ConfirmBox(&window_, "Вставить их в другой проект нельзя. Они будут потеряны.",
                                 "Вырезанные объекты не вставлены", "Продолжить");
}

void MVProjectFiles::StartNewProject() {
    if (!CanLeaveProject()) return;
    session_.CloseProject();
    session_.CreateProject();
    ForgetLastProject();
}

// A project that was never saved has no folder of its own, so the general projects folder is used.
std::string MVProjectFiles::GetProjectFolder() const {
    const std::string& path = session_.GetPath();
    return path.empty() ? GetProjectsFolder() : GetParentFolder(path);
}

void MVProjectFiles::ChooseProject() {
    LFilePanel panel{.title = "Выбрать проект", .folder = GetProjectFolder(), .types = {kProjectFiles}};
    std::string path = session_.GetPath();
    if (!ShowOpenFileDialog(&window_, panel, path)) return;
    // A folder that may vanish isn't remembered, since the next dialog would start there.
    if (!MayVanish(path)) WriteSetting("Settings", "ProjectsFolder", panel.folder);
    OpenProjectFile(path, true);
}

void MVProjectFiles::OpenRecentEntry(int index) {
    const std::vector<std::string> files = recentFiles_.GetFiles();
    const auto entry = static_cast<size_t>(index);
    // A negative index becomes a huge unsigned number, so this one test covers both ends.
    if (entry >= files.size()) return;
    const auto exists = AskDisk<bool>(window_, [path = files[entry]] { return FileExists(path); });
    // No answer means that the user stopped waiting. The entry stays in the list, since only a
    // clear "no" shows that the file is gone.
    if (!exists) return;
    if (*exists) {
        OpenProjectFile(files[entry], true);
    } else {
        recentFiles_.RemoveRecentFile(entry);
        ShowError(&window_, "Файл проекта не найден:\n" + files[entry]);
    }
}

// `addToRecent` is false for a project handed over by another program. Such a file is opened in
// place even where it may vanish, and doesn't appear among the recent files.
bool MVProjectFiles::OpenProjectFile(const std::string& path, bool addToRecent) {
    if (addToRecent && MayVanish(path)) {  // the first save asks for a better place
        if (!OpenCopy(path)) return false;
        // Must follow OpenCopy, because RunOpening clears proposedPath after a successful load.
        proposedPath = JoinPath(GetProjectsFolder(), GetFileName(path));
        return true;
    }
    const auto now = AskDisk<FileVersion>(window_, [path] { return GetFileVersion(path); });  // its disk may be slow
    if (!now) return false;
    // The same file, unchanged both here and on the disk, isn't loaded again. If any of the three
    // differs, it is read anew.
    if (path == session_.GetPath() && !session_.IsModified() && *now == version_) {  // keeps the undo steps
        findMissingMedia();
        return true;
    }
    bool isOldLayout = false;
    // Kept apart from version_ until the opening has succeeded, so that a failed or cancelled
    // attempt doesn't disturb the version of the current project.
    FileVersion version;
    const auto open = [&](LTaskContext& task, bool* isDamaged) {
        version = GetFileVersion(path);  // before it is read, since it may change meanwhile
        return session_.OpenProject(task, path, &isOldLayout, isDamaged);
    };
    if (!RunOpening(path, open)) return false;
    if (session_.GetPath().empty()) {  // only a part could be read, so that the file won't be replaced
        // An empty path makes Save ask for a place. The proposal is a free name next to the
        // damaged file. It is set here because RunOpening has just cleared the old one.
        proposedPath = MakeUniquePath(GetParentFolder(path), FileTitle(path), kExtension);
    } else if (isOldLayout) {
        // Done right after loading, while the file on the disk still has its old layout.
        KeepOldVersion(path);
    }
    version_ = version;
    if (addToRecent) recentFiles_.AddRecentFile(path);
    LetSoundBeHeard();
    MarkHelpOverlaySeen();
    findMissingMedia();
    return true;
}

// Takes no version and adds no recent file, in contrast to OpenProjectFile. The caller sets
// proposedPath if it wants to suggest a place.
bool MVProjectFiles::OpenCopy(const std::string& path) {
    const auto open = [&](LTaskContext& task, bool* isDamaged) { return session_.OpenCopy(task, path, isDamaged); };
    if (!RunOpening(path, open)) return false;
    LetSoundBeHeard();
    findMissingMedia();
    return true;
}

// Runs `open` in a task with a wait dialog. Returns true only if a project has been loaded, even
// if just a part of it; a failure shows its cause, and a cancelled load returns false without a
// message.
bool MVProjectFiles::RunOpening(const std::string& path,
                                const std::function<LResult(LTaskContext& task, bool* isDamaged)>& open) {
    // Comes before the load, since `open` replaces the project in the session.
    if (!CanLeaveProject()) return false;
    bool isDamaged = false;
    const LResult result = RunTask(&window_, {.title = "Загрузка проекта...", .delay = kWaitDelay},
                                   [&](LTaskContext& task) { return open(task, &isDamaged); });
    if (result == LResult::Failed) {
        ShowError(&window_, "Не удалось загрузить файл проекта\n\n" + DescribeReadProblem(path) + "\n" + path);
    }
    if (result != LResult::Done) return false;
    // Only after success: otherwise the current project would lose its proposed place and its
    // notice.
    ForgetLastProject();
    if (isDamaged) {
        ShowError(&window_,
                  "Удалось прочитать только часть проекта. Она открыта как новый проект, а файл останется без "
                  "изменений:\n" +
                      path,
                  "Файл проекта поврежден");
    }
    return true;
}

// The default playback mode shows every frame, but plays no sound. If a composition has sound, this switches to real
// time. Other modes are kept.
void MVProjectFiles::LetSoundBeHeard() {
    MVPlayback& playback = session_.GetPlayback();
    const auto hasSound = [](const auto& composition) {
        return std::ranges::any_of(composition->Objects(), &MVObject::HasSound);
    };
    const bool isSilent = playback.mode == MVPlaybackMode::EveryFrame;
    // The mode is tested first, so the compositions are searched only if a switch is possible. One
    // object with sound in any composition is enough.
    if (!isSilent || std::ranges::none_of(session_.GetProject().compositions, hasSound)) return;
    playback.mode = MVPlaybackMode::RealTime;
    // The mode is a plain field, so whoever shows it has to be told of the change.
    playback.stateChanged.Notify();
}

void MVProjectFiles::ChooseSample() {
    const std::string path = RunSampleProjectsDialog(window_);
    // Asked after the choice, so closing the samples dialog never leads to a question about
    // saving.
    if (path.empty() || !CanLeaveProject()) return;
    const LResult result = RunTask(&window_, {.title = "Загрузка проекта...", .delay = kWaitDelay},
                                   [&](LTaskContext& task) { return session_.OpenSample(task, path); });
    if (result == LResult::Failed) ShowError(&window_, "Не удалось загрузить файл проекта");
    if (result != LResult::Done) return;
    ForgetLastProject();
    LetSoundBeHeard();
    MarkHelpOverlaySeen();
    // Takes the place of the search for missing media that follows the other ways of opening.
    sampleOpened();
}

// Returns an empty version if the file can't be found, which Save takes to mean that it was
// deleted or moved. A file that can't be opened for reading still gets its version from stat.
MVProjectFiles::FileVersion MVProjectFiles::GetFileVersion(const std::string& path) {
    struct stat info;
    LFile file;
    // Opening the file asks the server of a network disk. Otherwise the answer may be a minute old.
    const bool isOpen = file.Open(path, LFile::Read);
    if ((isOpen ? fstat(file.Descriptor(), &info) : stat(path.c_str(), &info)) != 0) return {};
    // The time is in nanoseconds: 5 seconds and 20 nanoseconds give 5,000,000,020. Thus two
    // changes within one second can still differ.
    return {info.st_size, info.st_mtim.tv_sec * int64_t{1'000'000'000} + info.st_mtim.tv_nsec};
}

// Asks first if the file isn't the one that was opened or saved here: it may contain somebody else's work.
bool MVProjectFiles::Save() {
    const std::string path = session_.GetPath();
    if (path.empty()) return SaveAs();
    const auto now = AskDisk<FileVersion>(window_, [path] { return GetFileVersion(path); });
    // The user gave up waiting for the disk, so nothing is saved, and callers such as AskToSave
    // stop as well.
    if (!now) return false;
    if (*now == version_) return SaveTo(path);

    LMessageBox question{.message = "Файл проекта изменен не здесь",
                         .detail = FormatString("Файл «%s» изменила другая программа или другой пользователь.\nЕсли "
                                                "заменить его, эти изменения будут потеряны.",
                                                GetFileName(path)),
                         .buttons = {"Сохранить как...", "Отмена", "Заменить"},
                         .style = LMessageBox::Warning};
    // An empty version means that there is no file now. Nothing can be overwritten, so the text
    // changes, while the buttons keep their order and meaning.
    if (*now == FileVersion()) {
        question.message = "Файл проекта не найден";
        question.detail = "Файл был удален или перемещен:\n" + path;
        question.buttons[2] = "Создать заново";
    }
    // The answers count from 1 in the order of the buttons, so the third answer is buttons[2].
    // Closing the box counts as cancelling.
    switch (question.DoModal(&window_)) {
        case 1: return SaveAs();
        case 3: return SaveTo(path);
        default: return false;
    }
}

bool MVProjectFiles::SaveAs() {
    // proposedPath is used only while the project has no path. If it is empty too, the panel
    // starts in the projects folder.
    std::string path = session_.GetPath().empty() ? proposedPath : session_.GetPath();
    LFilePanel panel{.title = "Выберите расположение файла проекта",
                     .folder = path.empty() ? GetProjectsFolder() : GetParentFolder(path),
                     .types = {kProjectFiles},
                     .extension = "apj"};
    return ShowSavePanel(&window_, panel, path) && SaveTo(path);
}

// Each check can end the save before the project file is touched: rights first, then free space,
// then media files that may vanish. Returns true only if the file has been written.
bool MVProjectFiles::SaveTo(const std::string& path) {
    const std::string folder = GetParentFolder(path);
    const auto fail = [&](const std::string& problem) {
        ShowError(&window_, "Не удалось сохранить файл проекта\n\n" + problem);
        return false;
    };
    // Three outcomes: no value if the wait was cancelled, "" if the folder and file can be
    // written, else the text of the problem.
    const auto problem = AskDisk<std::string>(window_, [path, folder]() -> std::string {
        return IsFolderWritable(folder) && !IsProtected(path) ? "" : DescribeWriteProblem(path);
    });
    if (!problem) return false;
    if (!problem->empty()) return fail(*problem);
    switch (CheckSaveLocation(folder)) {
        case SaveLocation::Good: break;
        case SaveLocation::Refused: return false;
        // SaveAs comes back to SaveTo with the new path, so the new folder goes through the same
        // checks.
        case SaveLocation::ChooseOther: return SaveAs();
    }
    if (!KeepPassingFiles(session_, window_, folder)) return false;
    const LWaitOptions saving{.title = "Сохранение проекта...", .delay = kWaitDelay};
    std::string reason;
    const LResult result = RunTask(&window_, saving, [&](LTaskContext& task) {
        task.SetStatusLine(GetFileName(path));
        task.BeginIndeterminateProgress();
        const LResult saved = session_.SaveProject(task, path);
        if (saved == LResult::Done) {
            // Read right after writing, so that the next Save doesn't take our own change for a
            // foreign one. If the disk gives no answer, the version stays empty, and the next Save
            // asks about an existing file.
            version_ = AskDetached<FileVersion>(task, [path] { return GetFileVersion(path); }).value_or(FileVersion());
        } else if (saved == LResult::Failed) {
            // If the cause can't be found out either, the message shows just the path.
            reason = AskDetached<std::string>(task, [path] { return DescribeWriteProblem(path); }).value_or(path);
        }
        return saved;
    });
    if (result == LResult::Failed) return fail(reason);
    if (result != LResult::Done) return false;
    // The file has been written, so a warning that offers to free space is out of date. Other
    // notices stay.
    if (infoBar_.Offers(kCmdFreeDiskSpace)) infoBar_.Hide();
    recentFiles_.AddRecentFile(path);
    return true;
}

MVProjectFiles::SaveLocation MVProjectFiles::CheckSaveLocation(const std::string& folder) {
    if (CheckLowDiskSpace(folder)) return SaveLocation::Good;
    switch (HandleLowDiskSpace(window_, folder)) {
        case LLowDiskAnswer::GiveUp: return SaveLocation::Refused;
        case LLowDiskAnswer::ChooseOtherPlace: return SaveLocation::ChooseOther;
        case LLowDiskAnswer::TryAgain: break;
    }
    // The first check has lowered the threshold, so trying again may pass without more space: 800
    // MB warn at 1024, but not at the new 512. With 300 MB the check still warns, but 20 are
    // enough for a project. With 10 the save is refused.
    if (CheckLowDiskSpace(folder) || GetFreeMegabytes(folder) >= kProjectMegabytes) return SaveLocation::Good;
    LMessageBox warning{.message = "Не удается сохранить файл",
                        .detail = "Оставшееся место на диске недостаточно",
                        .style = LMessageBox::Warning};
    warning.DoModal(&window_);
    return SaveLocation::Refused;
}

// Returns true once the export folder has enough space. A folder chosen here becomes the
// remembered default, and is checked in turn, until one is accepted or the user gives up.
bool MVProjectFiles::PrepareExport() {
    findMissingMedia();
    session_.GetMediaFiles().UnlockUnused(session_.GetProject());
    for (std::string folder = GetDefaultExportFolder();;) {
        switch (CheckSaveLocation(folder)) {
            case SaveLocation::Good: return true;
            case SaveLocation::Refused: return false;
            case SaveLocation::ChooseOther: break;
        }
        // Cancelling the panel ends the loop, and the export with it.
        if (!ShowChooseFolderPanel(&window_, {}, folder)) return false;
        MVExportSettings settings;
        settings.LoadRemembered({});
        settings.RememberDefaultFolder(folder);
    }
}

// Warns when the free space falls below 1 GB, and again each time that it has halved. Always warns below the minimum.
bool MVProjectFiles::CheckLowDiskSpace(const std::string& folder) {
    constexpr char kSection[] = "Settings", kThreshold[] = "SpaceWarningThreshold";
    // A folder that doesn't exist yet has no free space to ask for, so the root of the file system
    // stands for it.
    const std::string place = FileExists(folder) ? folder : "/";
    const int64_t free = GetFreeMegabytes(place);
    // The stored threshold may drop below 500, but the maximum keeps the warnings coming there.
    if (free >= std::max(ReadSettingNumber(kSection, kThreshold, kUsualFreeMegabytes), kLeastFreeMegabytes))
        return true;

    infoBar_.Show(FormatString("На диске '%s' осталось всего %d мб свободного места. Хотите очистить корзину и "
                               "освободить больше места?",
                               GetVolumeRoot(place), free),
                  {{"Освободить место", kCmdFreeDiskSpace}});
    // Halves from 1024 until it is below the free space: 800 gives 512, 300 gives 256. With
    // nothing free it runs down to 0, where the second condition ends the loop.
    int64_t threshold = kUsualFreeMegabytes;
    while (threshold >= free && threshold > 0) threshold /= 2;
    WriteSettingNumber(kSection, kThreshold, threshold);
    return false;
}

// The choices speak of trying again. So unsaved changes are saved, if the user wants to go on.
void MVProjectFiles::FreeDiskSpace() {
    const std::string folder = GetProjectFolder();
    const LLowDiskAnswer answer =
        HandleLowDiskSpace(window_, folder, "Освободить место", "На диске осталось мало свободного места");
    // SaveAs checks the newly chosen folder itself. Giving up matches none of the branches and
    // leaves the warning in place.
    if (answer == LLowDiskAnswer::ChooseOtherPlace) {
        SaveAs();
    } else if (answer == LLowDiskAnswer::TryAgain && session_.IsModified()) {
        Save();
    } else if (answer == LLowDiskAnswer::TryAgain && GetFreeMegabytes(folder) >= kUsualFreeMegabytes) {
        // There is nothing to save in this case, so the bar goes only if the space is back at the
        // usual 1 GB.
        infoBar_.Hide();
    }
}

// Each backup gets a new folder, named after the current time.
void MVProjectFiles::BackUpProject() {
    constexpr char kSection[] = "Settings", kKey[] = "BackupFolder",
                   kHeadline[] = "Резервное копирование файлов проекта";
    findMissingMedia();  // without them, there would be no backup
    std::string place = ReadSetting(kSection, kKey, GetProjectsFolder());
    if (!ShowChooseFolderPanel(&window_, {.title = "Выберите папку для хранения файлов..."}, place)) return;
    // Remembered before the copy starts, so the choice survives a backup that fails.
    WriteSetting(kSection, kKey, place);

    const LDateTime now = std::time(nullptr);
    const std::string folder = JoinPath(place, FormatDate(now) + " " + FormatTimeForFileName(now));
    if (!CreateFolderTree(folder)) {
        return ShowError(&window_, FormatString("Не удается создать резервную копию папки проекта %s.", folder),
                         kHeadline);
    }
    const std::string& path = session_.GetPath();
    const std::string title = path.empty() ? kUntitled : FileTitle(path);
    const LResult result = RunTask(&window_, {.title = kHeadline},
                                   [&](LTaskContext& task) { return session_.BackUpProject(task, folder, title); });
    if (result == LResult::Done) {
        ShowMessageBox(FormatString("Резервное копирование проекта успешно выполнено в %s", folder), kHeadline);
    } else {
        // A failed or cancelled backup would leave an incomplete folder that looks like a good
        // one.
        DeleteFolderTree(folder);
    }
}

// Close

void MVProjectFiles::ForgetLastProject() {
    proposedPath.clear();
    // Hides the bar only if it shows the project's notice. A warning about disk space concerns the
    // next project too.
    if (infoBar_.Shows(notice)) infoBar_.Hide();
}

bool MVProjectFiles::AskToSave() {
    // Text that is still being typed may be a change, so it must be taken over before the project
    // is asked whether it is modified.
    finishTyping();
    if (!session_.IsModified()) return true;
    LMessageBox question{.message = "Несохраненный проект",
                         .detail = "Вы хотите сохранить текущий проект?",
                         .buttons = {"Сохранить", "Отмена", "Не сохранять"}};
    switch (question.DoModal(&window_)) {
        case 1: return Save() && AskToSave();  // again, if the user went on meanwhile
        // The project stays marked as modified here, and CanLeaveProject relies on that.
        case 3: return true;
        default: return false;
    }
}

// From the command line

void MVProjectFiles::OpenDocuments(const std::vector<std::string>& arguments) {
    // During a hand-over, further documents are ignored, since they could replace the composition
    // that the other program waits for.
    if (arguments.empty() || !fileCommandsEnabled_) return;
    session_.willRecord.Notify();
    // Without a leading dash, the arguments are plain files, a project or media.
    if (!arguments[0].starts_with('-')) return AddFiles({arguments});

    // Another program of ours edits a composition here, and gets the result as a video.
    const bool create = EqualNoCase(arguments[0], "-create");
    if (!create && !EqualNoCase(arguments[0], "-open")) {
        return FailHandOver(FormatString("Использована недопустимая команда: %s", arguments[0]));
    }
    // From here on, each way out that doesn't lead to an open project must set this to true again,
    // as FailHandOver does. Otherwise the file commands would stay disabled.
    fileCommandsEnabled_ = false;
    // Stays empty until a video of this composition has been made.
    WriteXmlSetting(kHandOverSection, kHandOverPath, "");
    if (arguments.size() < 2) return FailHandOver("Не указан путь к проекту");
    const bool isProject = EqualNoCase(PathExtension(arguments[1]), kExtension);
    // The extension is added unless it is there in any case: "film" becomes "film.apj", and
    // "film.APJ" stays.
    const std::string path = arguments[1] + (isProject ? "" : kExtension);
    if (create && FileExists(path)) return FailHandOver(FormatString("Файл проекта уже существует: %s", path));
    if (create) {
        if (!AskToSave()) {
            fileCommandsEnabled_ = true;
            return;
        }
        session_.CloseProject();
        session_.CreateProject();
        ForgetLastProject();
        // Writes the empty project directly, without SaveTo and its questions. OpenProjectFile
        // below then reads it like an existing one, and sets version_.
        if (!session_.SaveProject(path)) {
            // Leaves no composition open, so that FailHandOver closes the program.
            session_.CloseProject();
            return FailHandOver(FormatString("Не удалось сохранить файл проекта: %s", path));
        }
    }
    if (!FileExists(path)) return FailHandOver(FormatString("Не удалось открыть файл проекта: %s", path));
    if (!OpenProjectFile(path, false)) {
        fileCommandsEnabled_ = true;
    } else if (create && arguments.size() > 2) {
        // For "-create film a.avi b.wav", the media files start at the third argument. With
        // "-open", further arguments are ignored.
        addMedia({{arguments.begin() + 2, arguments.end()}});
    }
}

// Only a single project file is opened. Several paths go to the media import, even if there is a
// project among them.
void MVProjectFiles::AddFiles(const editor::AddFiles& files) {
    if (files.paths.size() == 1 && EqualNoCase(PathExtension(files.paths[0]), kExtension)) {
        OpenProjectFile(files.paths[0], true);
    } else {
        addMedia(files);
    }
}

// Returns true if the video has been made.
bool MVProjectFiles::HandBack() {
    return ExportToClipvane(session_, window_,
                            {.prepare = [this] { return PrepareExport(); }, .readChangedFiles = readChangedFiles});
}

bool MVProjectFiles::CanClose() {
    // The path of the video was emptied at the start of the hand-over. If it is still empty, the
    // other program has no result yet.
    if (!fileCommandsEnabled_ && session_.GetComposition() && ReadXmlSetting(kHandOverSection, kHandOverPath).empty()) {
        LMessageBox question{.message = "Экспорт в Clipvane",
                             .detail = "Вы хотите экспортировать текущую композицию в Clipvane перед выходом?",
                             .buttons = {"Экспорт", "Отмена"}};
        // If the export was chosen but no video came out of it, the program stays open for another
        // attempt.
        if (question.DoModal(&window_) == 1 && !HandBack()) return false;
    }
    return AskToSave();
}

// Closes the program if it was started only for this request, that is, if no project is open.
void MVProjectFiles::FailHandOver(const std::string& text) {
    // Looked up before the message, while the state is still the one in which the request failed.
    const bool hasProject = session_.GetComposition();
    ShowError(&window_, text);
    fileCommandsEnabled_ = true;
    if (!hasProject) quit_();
}

// The commands refer to this object, so it must outlive the list. Saving isn't tied to
// fileCommandsEnabled_ and remains possible during a hand-over.
std::vector<MVCommand> MVProjectFiles::ListCommands() {
    const auto mayWork = [this](const MVEditorSession&) { return fileCommandsEnabled_; };
    // Wraps a method as a command and drops its result, so methods that return bool or nothing
    // both fit.
    const auto run = [this](auto operation) { return [this, operation](MVEditorSession&) { (this->*operation)(); }; };
    return {
        {.id = kCmdNewProject, .isEnabled = mayWork, .run = run(&MVProjectFiles::StartNewProject)},
        {.id = kCmdNewProjectButton, .isEnabled = mayWork, .run = run(&MVProjectFiles::StartNewProject)},
        {.id = kCmdOpenProject, .isEnabled = mayWork, .run = run(&MVProjectFiles::ChooseProject)},
        {.id = kCmdOpenProjectButton, .isEnabled = mayWork, .run = run(&MVProjectFiles::ChooseProject)},
        {.id = kCmdOpenProjectSplitButton, .isEnabled = mayWork, .run = run(&MVProjectFiles::ChooseProject)},
        {.id = kCmdSampleProjects, .isEnabled = mayWork, .run = run(&MVProjectFiles::ChooseSample)},
        {.id = kCmdRecentProjects, .isEnabled = mayWork},  // opens a submenu
        {.id = kCmdFirstRecentProject,
         .lastId = kCmdLastRecentProject,
         .isEnabled = mayWork,
         .run = [this](MVEditorSession&, int index) { OpenRecentEntry(index); }},
        {.id = kCmdNothingToChoose, .isEnabled = [](const MVEditorSession&) { return false; }},
        {.id = kCmdSaveProject, .isEnabled = &MVEditorSession::IsModified, .run = run(&MVProjectFiles::Save)},
        {.id = kCmdSaveProjectAs, .isEnabled = HasComposition, .run = run(&MVProjectFiles::SaveAs)},
        {.id = kCmdExportToClipvane,
         .isEnabled =
             [this](const MVEditorSession& session) { return !fileCommandsEnabled_ && HasComposition(session); },
         .run =
             [this](MVEditorSession&) {
                 // Quits only after the video has been made; otherwise the user can go on editing
                 // and try again.
                 if (HandBack()) quit_();
             }},
        {.id = kCmdBackupProject, .isEnabled = HasComposition, .run = run(&MVProjectFiles::BackUpProject)},
        {.id = kCmdFreeDiskSpace, .run = run(&MVProjectFiles::FreeDiskSpace)},
    };
}
