// The command "Сохранить видео": wizard, export and final message.
#pragma once

#include <functional>

#include "editor/session.h"
#include "export/run/services.h"
#include "gui/input/menu.h"

struct MVExportHost {
    std::function<bool()> prepare = [] { return true; };  // called before the wizard; false cancels the export
    // Called after the wizard, since files may have changed while it was open.
    std::function<void()> readChangedFiles = [] {};
    MVExportServices services;
};

// The commands for each available destination, and for the wizard that asks for one.
std::vector<MVCommand> ListExportCommands(LWindow& window, const MVExportHost& host);

// Exports a video with transparency for the program that has handed over its composition. That program finds the
// video's path in this XML setting. True if the video has been made.
inline constexpr char kHandOverSection[] = "SharedExport", kHandOverPath[] = "FilePath";
bool ExportToClipvane(MVEditorSession& session, LWindow& window, const MVExportHost& host);

void FillExportMenu(LMenu& menu, const MVCommandTable& commands);  // lists the destinations that have a command
