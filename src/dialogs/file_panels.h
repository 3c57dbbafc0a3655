// The panels for choosing files, folders and colours. If the user cancels them, they don't change their arguments.
//
//   LFilePanel panel{.title = "Добавить видео",
//                    .folder = lastFolder_,
//                    .types = {{"Видео", "*.mp4;*.mov"}, {"Все файлы (*.*)", "*.*"}}};
//   std::string path;
//   if (ShowOpenFileDialog(this, panel, path)) Add(path);
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "corelib/base/color.h"

class LWindow;

struct LFileTypes {
    std::string name, patterns;
};

struct LFilePanel {
    std::string title = {};
    std::string prompt = {};             // the title of its button
    std::string folder = {};             // the folder that is shown first; afterwards, that of the chosen file
    std::vector<LFileTypes> types = {};  // the user can choose one of them; if empty, any file
    std::string extension = {};          // the default, such as "mp4"
    // Tells which other extensions the caller accepts. The rest is part of the name, as in "Lesson 1.2", and the caller
    // adds the default one. If null, the user is asked about all others.
    std::function<bool(const std::string& extension)> accepts = {};
    int selectedType = 0;  // counted from 1, also after the user's choice; 0 for the first type with this extension
};

bool ShowOpenFileDialog(LWindow* owner, LFilePanel& panel, std::string& path);
bool ShowOpenPanel(LWindow* owner, LFilePanel& panel, std::vector<std::string>& paths, bool foldersToo = false);

// Proposes the path's name with the default extension. Asks the user before an existing file is replaced.
bool ShowSavePanel(LWindow* owner, LFilePanel& panel, std::string& path);
bool ShowSavePanelInFolderOf(LWindow* owner, std::string& path, const std::string& title, const std::string& extension,
                             std::function<bool(const std::string& extension)> accepts = {});

struct LFolderPanel {
    std::string title = {};
    std::string prompt = "Выбрать";
    std::string startFolder = {};  // instead of the given folder
    bool mayCreateFolders = true;
};
bool ShowChooseFolderPanel(LWindow* owner, const LFolderPanel& panel, std::string& folder);

bool ChooseColor(LWindow* owner, LGuiColor& color);
