// "Сохранить видео": the wizard, the export, and what is said of it afterwards.
#pragma once

#include <functional>

#include "editor/session.h"
#include "export/run/services.h"
#include "gui/input/menu.h"

struct MVExportHost {
    std::function<bool()> prepare = [] { return true; };  // asked before the wizard; false: there will be no export
    MVExportServices services;
};

// For each destination that can be served, and for the wizard that asks for one.
std::vector<MVCommand> ListExportCommands(LWindow& window, const MVExportHost& host);

// Makes a film with transparency for the program that has handed its scene over. That program finds the film's path in
// this XML setting. True: the film has been made.
inline constexpr char kHandOverSection[] = "SharedExport", kHandOverPath[] = "FilePath";
bool ExportToClipvane(MVEditorSession& session, LWindow& window, const MVExportHost& host);

void FillExportMenu(LMenu& menu, const MVCommandTable& commands);  // with the destinations that have a command
