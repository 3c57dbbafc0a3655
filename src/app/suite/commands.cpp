/*
 * Builds the table of commands that open the suite launcher, send to the sound editor or start one
 * of six other programs. Nothing starts while the list is built; each command holds a function
 * that does the work when it is run.
 */
#include "app/suite/commands.h"

#include "app/suite/launcher.h"
#include "app/suite/related_programs.h"
#include "app/suite/sound_editor.h"
#include "editor/command_ids.h"

namespace {

struct Program {
    int command;
    const char* name;
    std::vector<std::string> arguments = {};
};

MVCommand StartProgram(const Program& program, LWindow& window) {
    // Copies the program, because the temporary list in ListSuiteCommands is gone by the time the
    // command runs. The window is held by reference and must outlive the commands.
    return {.id = program.command, .run = [=, &window](MVEditorSession&) {
                const LRelatedProgram started{
                    .name = program.name, .arguments = program.arguments, .installedBy = "co"};
                (void)RunRelatedProgram(&window, started);  // failures have been shown to the user
            }};
}

}  // namespace

std::vector<MVCommand> ListSuiteCommands(LWindow& window) {
    std::vector<MVCommand> commands = {
        {.id = kCmdOtherPrograms, .run = [&window](MVEditorSession&) { ShowSuiteLauncher(&window, "Видео"); }},
        {.id = kCmdSoundEditor, .run = [&window](MVEditorSession&) { SendToSoundEditor(&window, "-restore"); }},
    };
    for (const Program& program : {Program{kCmdVideoEditor, "Clipvane"},
                                   {kCmdPhotoEditor, "Fotarelle"},
                                   {kCmdVideoConverter, "Vidomorf"},
                                   {kCmdScreenRecorder, "Skrinavo", {"-clipvaneexport"}},
                                   {kCmdDrawingProgram, "Pictavo"},
                                   {kCmdLabelDesigner, "Labelune"}}) {
        commands.push_back(StartProgram(program, window));
    }
    return commands;
}
