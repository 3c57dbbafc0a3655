// What the dialogs of the libraries have in common: a tree of folders, and a list of what is in the selected one. A
// folder's list is fetched when it is selected for the first time. The last column of the list tells which files the
// user has already.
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
        int tree = 0, list = 0;                              // controls of the window
        int command = 0;                                     // sent when another folder is selected
        const char* root = "";                               // the name of the library's own folder
        const char* loading = "";                            // title of the wait dialog
        const char* section = "";                            // of the settings: keeps the selection
        const char *firstFolder = "", *firstSubfolder = "";  // selected in the beginning, if they are there
        size_t columns = 0;                                  // of the list
    };
    LAssetBrowser(LWindow& window, const LAssetLibrary& library, const Setup& setup)
        : window_(window), library_(library), setup_(setup) {}

    bool Open();  // loads the library and shows what the user saw last. False: it can't be had, and the user knows
    void ShowFolder();
    void SaveSelection() const;

    const std::string& GetFolder() const;     // the selected one, as the library names it
    std::string GetSelectedName() const;      // of the first selected file; "": none
    void SetStatus(const std::string& text);  // of that file

private:
    bool Load(LListItem& item);
    LListItem* FindFolder(const LListItem& parent, const std::string& name) const;
    void SelectFolder(LListItem* item);

    LWindow& window_;
    const LAssetLibrary& library_;
    const Setup setup_;
    std::vector<std::string> folders_{""};  // as the library names them; tree items hold their places in here
};
