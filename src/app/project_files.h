// Creates, opens, saves and backs up projects, and exchanges them with other programs of ours. Shows all questions and
// errors to the user.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "app/info_bar.h"
#include "app/recent_files.h"
#include "editor/messages.h"
#include "editor/session.h"
#include "gui/windows/window.h"

class MVProjectFiles {
public:
    // `quit` ends the program; it returns false if the user has cancelled.
    MVProjectFiles(MVEditorSession& session, LWindow& window, LInfoBar& infoBar, LRecentFileList& recentFiles,
                   std::function<bool()> quit)
        : session_(session), window_(window), infoBar_(infoBar), recentFiles_(recentFiles), quit_(std::move(quit)) {}

    std::function<void(const editor::AddFiles& files)> addMedia;  // called with files to add to the project
    std::function<void()> findMissingMedia;                       // asks the user where missing media files are now
    std::function<void()> finishTyping;                           // applies a name or number that is still typed
    std::function<void()> sampleOpened;
    std::function<void()> readChangedFiles;  // reads media files again that other programs have changed

    std::string proposedPath;  // where to save the open project if it has no file yet
    std::string notice;        // in the info bar; it is about the open project

    std::vector<MVCommand> ListCommands();

    void OpenDocuments(const std::vector<std::string>& arguments);  // `arguments` are those of the program
    void AddFiles(const editor::AddFiles& files);                   // opens a project if it is the only one
    bool MayOpen() const { return fileCommandsEnabled_; }
    // Opens a project as if it had never been saved; the file isn't needed afterwards.
    bool OpenCopy(const std::string& path);  // false if the old project is still open
    void LetSoundBeHeard();                  // call it after a project with sound was opened
    bool AskToSave();                        // false if the project has to stay open
    bool CanClose();                         // false if the program has to go on running

    // Looks for missing media files, and checks the free disk space. False if the user has cancelled.
    bool PrepareExport();

private:
    enum class SaveLocation { Good, Refused, ChooseOther };
    // Differs after every change by another program, and is empty for a missing file. The file's number on its disk
    // isn't a part of it: on USB sticks and network disks, the same file has another one after a while.
    struct FileVersion {
        int64_t bytes = -1, changedAt = 0;
        bool operator==(const FileVersion&) const = default;
    };

    static FileVersion GetFileVersion(const std::string& path);
    bool CanLeaveProject();    // for another one; false if it has to stay open
    void ForgetLastProject();  // call it when another one is open
    void StartNewProject();
    std::string GetProjectFolder() const;
    void ChooseProject();
    void OpenRecentEntry(int index);
    void ChooseSample();
    bool OpenProjectFile(const std::string& path, bool addToRecent);
    bool RunOpening(const std::string& path, const std::function<LResult(LTaskContext& task, bool* isDamaged)>& open);
    bool Save();
    bool SaveAs();
    bool SaveTo(const std::string& path);
    SaveLocation CheckSaveLocation(const std::string& folder);
    bool CheckLowDiskSpace(const std::string& folder);
    void FreeDiskSpace();
    void BackUpProject();
    void FailHandOver(const std::string& text);
    bool HandBack();

    MVEditorSession& session_;
    LWindow& window_;
    LInfoBar& infoBar_;
    LRecentFileList& recentFiles_;
    const std::function<bool()> quit_;
    FileVersion version_;              // of the project's file when it was opened or saved here
    bool fileCommandsEnabled_ = true;  // false while the editor works for another program of ours
};
