// The common part of the library dialogs: a tree of folders, and a list of the files in the selected folder. The list
// of a folder is downloaded when the user first selects it. Its last column tells which files the user already has.
//
//   LAssetBrowser browser_{*this, library_, {.tree = kFolders, .list = kPictures, .command = kFolderChosen, ...}};
//   void OnReady() override { if (!browser_.Open()) Cancel(); }
//   void OnCommand(...) { case kFolderChosen: return browser_.ShowFolder(); ... }
#pragma once

#include <string>
#include <vector>

#include "gui/windows/window.h"
#include "panels/library/asset_library.h"

class LAssetBrowser {
public:
    struct Setup {
        int tree = 0, list = 0;                              // ids of the window's controls
        int command = 0;                                     // sent when another folder is selected
        const char* root = "";                               // the name of the library's root folder
        const char* loading = "";                            // title of the wait dialog
        const char* section = "";                            // the settings section that stores the selection
        const char *firstFolder = "", *firstSubfolder = "";  // selected the first time, if they exist
        size_t columns = 0;                                  // number of columns of the list
    };
    LAssetBrowser(LWindow& window, const LAssetLibrary& library, const Setup& setup)
        : window_(window), library_(library), setup_(setup) {}

    bool Open();  // loads the library and restores the selection; on failure tells the user and returns false
    void ShowFolder();
    void SaveSelection() const;

    const std::string& GetFolder() const;     // the selected folder, by its name in the library
    std::string GetSelectedName() const;      // the first selected file, or ""
    void SetStatus(const std::string& text);  // the text in the last column for that file

private:
    bool Load(LListItem& item);
    LListItem* FindFolder(const LListItem& parent, const std::string& name) const;
    void SelectFolder(LListItem* item);

    LWindow& window_;
    const LAssetLibrary& library_;
    const Setup setup_;
    std::vector<std::string> folders_{""};  // the folders' names in the library; tree items hold indexes into this list
};
