// Commands in menus and toolbars that start other programs of the maker.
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
