#include "app/window_commands.h"

#include "app/program/web_links.h"
#include "app/suite/launcher.h"
#include "app/suite/related_programs.h"
#include "app/suite/sound_editor.h"
#include "corelib/os/help.h"
#include "dialogs/text_input_dialog.h"
#include "editor/command_ids.h"
#include "editor/commands/edit_commands.h"
#include "editor/conditions.h"

namespace {

struct Page {
    int id;
    LMakerHost host;
    const char* path;
};
constexpr Page kPages[] = {
    {kCmdVideoTutorials, LMakerHost::Site, "/animation/tutorial.html"},
    {kCmdForum, LMakerHost::SecondSite, "/index.php?/forum/morvane/"},
    {kCmdQuestions, LMakerHost::Site, "/animation/ru/faq.html"},
    {kCmdLessons, LMakerHost::Site, "/animation/ru/tutorial.html"},
};

// Other programs of ours.
enum Program { kClipvane = kCmdFirstProgram, kSonvelt = kCmdFirstProgram + 3, kPictavo = kCmdFirstProgram + 5 };

MVCommand StartProgram(int id, const char* name, LWindow& window) {
    return {.id = id, .run = [=, &window](MVEditorSession&) {
                (void)RunRelatedProgram(&window, {.name = name, .installedBy = "co"});  // it has told what went wrong
            }};
}

void Rename(MVEditorSession& session, LWindow& window) {
    const std::vector<MVObject*> selected = session.GetSelectedObjects();
    if (selected.size() != 1) return;
    const MVSerial object = selected[0]->Serial();
    std::string name = selected[0]->GetName();
    if (RenameObjectDialog(&window, name)) RenameObject(session, object, name);
}

}  // namespace

std::vector<MVCommand> ListWindowCommands(LWindow& window) {
    return {
        {.id = kCmdRename,
         .isEnabled = HasSelection,
         .run = [&window](MVEditorSession& session) { Rename(session, window); }},
        {.id = kCmdOtherPrograms, .run = [&window](MVEditorSession&) { ShowSuiteLauncher(&window, "Видео"); }},
        StartProgram(kClipvane, "Clipvane", window),
        StartProgram(kPictavo, "Pictavo", window),
        {.id = kSonvelt, .run = [&window](MVEditorSession&) { SendToSoundEditor(&window, "-restore"); }},
    };
}

std::vector<MVCommand> ListPageCommands() {
    std::vector<MVCommand> commands = {{.id = kCmdHelp, .run = [](MVEditorSession&) { OpenHelpTopic("index"); }}};
    for (const Page& page : kPages) {
        commands.push_back(
            {.id = page.id, .run = [&page](MVEditorSession&) { OpenAddress(BuildMakerUrl(page.host, page.path)); }});
    }
    return commands;
}
