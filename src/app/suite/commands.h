// Other programs of the maker, from menus and toolbars.
#pragma once

#include <vector>

#include "editor/command_ids.h"
#include "editor/command_table.h"

enum LSuiteCommand {
    kCmdVideoEditor = kCmdFirstProgram,
    kCmdPhotoEditor,
    kCmdVideoConverter,
    kCmdSoundEditor,
    kCmdScreenRecorder,
    kCmdDrawingProgram,
    kCmdLabelDesigner,
};

class LWindow;

std::vector<MVCommand> ListSuiteCommands(LWindow& window);
