#include "app/window_commands.h"

#include "app/program/web_links.h"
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
