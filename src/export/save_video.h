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

// For the program that has handed its scene over: a film with transparency, which it finds by this setting in the XML
// file. True: it is there.
inline constexpr char kHandOverSection[] = "SharedExport", kHandOverPath[] = "FilePath";
bool ExportToClipvane(MVEditorSession& session, LWindow& window, const MVExportHost& host);

void FillExportMenu(LMenu& menu, const MVCommandTable& commands);  // with what can be done
