// The panels in which people choose files, folders and colours. Cancelled, they change nothing that they were given.
//
//   LFilePanel panel{.title = "Добавить видео",
//                    .folder = lastFolder_,
//                    .types = {{"Видео", "*.mp4;*.mov"}, {"Все файлы (*.*)", "*.*"}}};
//   std::string path;
//   if (ShowOpenFileDialog(this, panel, path)) Add(path);
#pragma once

#include <string>
#include <vector>

#include "corelib/base/color.h"

class LWindow;

struct LFileTypes {
    std::string name, patterns;
};

struct LFilePanel {
    std::string title = {};
    std::string prompt = {};             // on its button
    std::string folder = {};             // where it opens; afterwards that of the chosen file
    std::vector<LFileTypes> types = {};  // the user chooses one of them; none: any file
    std::string extension = {};          // the usual one, such as "mp4"
    int selectedType = 0;                // from 1, also afterwards; 0: the one with that extension
};

bool ShowOpenFileDialog(LWindow* owner, LFilePanel& panel, std::string& path);
bool ShowOpenPanel(LWindow* owner, LFilePanel& panel, std::vector<std::string>& paths, bool foldersToo = false);

// Proposes the path's name with the usual extension. The user has agreed to the name, and to replace what has it.
bool ShowSavePanel(LWindow* owner, LFilePanel& panel, std::string& path);
bool ShowSavePanelInFolderOf(LWindow* owner, std::string& path, const std::string& title, const std::string& extension);

struct LFolderPanel {
    std::string title = {};
    std::string prompt = "Выбрать";
    std::string startFolder = {};  // in place of the one chosen before
    bool mayCreateFolders = true;
};
bool ShowChooseFolderPanel(LWindow* owner, const LFolderPanel& panel, std::string& folder);

bool ChooseColor(LWindow* owner, LGuiColor& color);
