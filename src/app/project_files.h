// How projects come and go: new, opened, saved, backed up, and handed over by other programs of ours. Whatever the user
// has to be asked or told is asked and told here.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "app/info_bar.h"
#include "app/recent_files.h"
#include "editor/session.h"
#include "gui/windows/window.h"

class MVProjectFiles {
public:
    // `quit` ends the program; it returns false when the user wants to go on.
    MVProjectFiles(MVEditorSession& session, LWindow& window, LInfoBar& infoBar, LRecentFileList& recentFiles,
                   std::function<bool()> quit)
        : session_(session), window_(window), infoBar_(infoBar), recentFiles_(recentFiles), quit_(std::move(quit)) {}

    std::function<void(const std::vector<std::string>& paths)> addMedia;  // all files that are no project
    std::function<void()> findMissingMedia;                               // asks the user where they are now
    std::function<void()> sampleOpened;

    std::vector<MVCommand> ListCommands();

    void OpenDocuments(const std::vector<std::string>& arguments);  // what the program was started with
    void AddFiles(const std::vector<std::string>& paths);
    bool MayOpen() const { return fileCommandsEnabled_; }
    void OpenCopy(const std::string& path);  // as a project that was never saved; the file isn't needed afterwards
    bool AskToSave();                        // false: the user wants to keep the project open
    bool CanClose();                         // the program; likewise

    // Looks for missing media files and for free disk space. False: the user has cancelled.
    bool PrepareExport();

private:
    enum class SaveLocation { Good, Refused, ChooseOther };

    void StartNewProject();
    std::string GetProjectFolder() const;
    void ChooseProject();
    void OpenRecentEntry(int index);
    void ChooseSample();
    bool OpenProjectFile(const std::string& path, bool addToRecent);
    bool RunOpening(const std::string& path, const std::function<LResult(LTaskContext& task)>& open);
    void LetSoundBeHeard();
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
    bool fileCommandsEnabled_ = true;  // false while the editor works for another program of ours
};
