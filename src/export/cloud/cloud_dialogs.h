// Dialogs for choosing files in a cloud storage, or a place for a new one. They only list folders, and transfer no
// files.
//
//   LCloudSaveDialog dialog(cloud, "Dropbox: Save project", {".apj"});
//   if (dialog.Run(window)) cloud.UploadFile(task, dialog.path, local, {.overwrites = dialog.replaces});
#pragma once

#include <string>
#include <vector>

#include "gui/windows/dialog.h"
#include "net/cloud/storage.h"

// A tree of folders, and the files of the selected one.
class LCloudBrowseDialog : public LDialog {
public:
    LCloudBrowseDialog(LCloudStorage& cloud, std::string title) : cloud_(cloud), title_(std::move(title)) {}

    bool Run(LWindow* owner);

protected:
    void Build() override;
    void OnReady() override;
    void TearDown() override;
    void OnCommand(int id, int notifyCode) override;

    virtual bool SelectsSeveral() const { return false; }
    virtual void BuildFields(LGUILayoutTable& /*rows*/) {}  // below the files
    virtual void FileSelected() {}

    std::vector<RemoteEntry> GetSelectedFiles() const;  // in the order of their rows
    const std::string& GetFolder() const { return folder_; }
    bool ListSelectedFolder();                    // false if it can't be listed; the user has been told
    bool IsListed() const { return isListed_; }   // false if the files of the selected folder are unknown
    bool HasFile(const std::string& name) const;  // in the selected folder; ignores case, as the services do

private:
    void ShowFolder(LListItem& item);

    LCloudStorage& cloud_;
    const std::string title_;
    std::vector<RemoteEntry> entries_;  // the contents of the selected folder
    std::string folder_;
    bool isListed_ = false;
};

class LCloudOpenDialog : public LCloudBrowseDialog {
public:
    explicit LCloudOpenDialog(LCloudStorage& cloud, std::string title = "Скачать файл")
        : LCloudBrowseDialog(cloud, std::move(title)) {}

    bool multipleSelection = false;
    std::vector<RemoteEntry> chosen;  // set by Run

protected:
    void UpdateControls() override;
    bool OnKeyDown(LKey key) override;
    bool OnOK() override;
    bool SelectsSeveral() const override { return multipleSelection; }
};

class LCloudSaveDialog : public LCloudBrowseDialog {
public:
    // The name always gets one of the extensions.
    LCloudSaveDialog(LCloudStorage& cloud, std::string title, std::vector<std::string> extensions)
        : LCloudBrowseDialog(cloud, std::move(title)), extensions_(std::move(extensions)) {}
    LCloudSaveDialog(LCloudStorage& cloud, std::vector<std::string> extensions)
        : LCloudSaveDialog(cloud, "Залить файл в интернет", std::move(extensions)) {}

    std::string defaultName;
    std::string path;       // set by Run
    bool replaces = false;  // set by Run; true if the user wants to replace an existing file

protected:
    void BuildFields(LGUILayoutTable& rows) override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    void FileSelected() override;
    bool OnOK() override;

private:
    std::string CleanName();
    bool IsAccepted(const std::string& extension) const;
    void ChangeFormat();

    const std::vector<std::string> extensions_;
};
