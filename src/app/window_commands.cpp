/*
 * Builds lists of commands, each an id with the function that runs it, and shows a prompt that
 * leads to other commands. The rename command works on the session it is run with and borrows the
 * window for its dialog, while the page commands are generated from one table. The prompt creates
 * or opens nothing itself: it queues the chosen command at the window.
 */
#include "app/window_commands.h"

#include "app/program/web_links.h"
#include "corelib/os/help.h"
#include "corelib/text/format.h"
#include "dialogs/command_link_dialog.h"
#include "dialogs/text_input_dialog.h"
#include "editor/command_ids.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/conditions.h"
#include "gui/windows/window.h"

namespace {

struct Page {
    int id;
    LMakerHost host;
    const char* path;
    const char* topic = nullptr;  // the page of the manual that opens as long as the host isn't set up
};
constexpr Page kPages[] = {
    {kCmdVideoTutorials, LMakerHost::Site, "/animation/tutorial.html", "gettingstarted"},
    {kCmdForum, LMakerHost::SecondSite, "/index.php?/forum/morvane/"},
    {kCmdQuestions, LMakerHost::Site, "/animation/ru/faq.html"},
    {kCmdLessons, LMakerHost::Site, "/animation/ru/tutorial.html", "gettingstarted"},
};

void Rename(MVEditorSession& session, LWindow& window) {
    // A click on a parent in the object list selects its children, too.
    const std::vector<MVObject*> selected = ListMovedObjects(*session.GetComposition());
    if (selected.size() != 1) return;
    // The object is remembered by its serial, since RenameObject looks it up after the modal
    // dialog has closed. No pointer to it is used after that point.
    const MVSerial object = selected[0]->Serial();
    std::string name = selected[0]->GetName();
    if (RenameObjectDialog(&window, name)) RenameObject(session, object, name);
}

}  // namespace

// The command keeps a reference to `window`, so the window must outlive the returned list. With
// several objects selected, Rename returns without showing a dialog.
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
        // The function refers to an element of kPages, which has static storage, so the reference
        // stays valid after this call returns. A table in a local variable would leave it
        // dangling.
        commands.push_back({.id = page.id, .run = [&page](MVEditorSession&) {
                                const std::string address = BuildMakerUrl(page.host, page.path);
                                // The address is worked out at each run, not when the list is
                                // built. If it is empty, the tutorials open "gettingstarted" in
                                // the manual, while a page without a topic passes the empty
                                // address on.
                                OpenAddress(address.empty() && page.topic ? BuildHelpUrl(page.topic) : address);
                            }});
    }
    return commands;
}

void ShowToolNeedsProject(MVEditorSession& session, LWindow& window, const std::string& tool) {
    LCommandLinkDialog dialog{
        .title = "Morvane",
        .message = tool + " Отключено",
        .detail = FormatString("Откройте существующий проект или создайте новый проект, чтобы использовать инструмент "
                               "«%s».",
                               tool),
        .choices = {{kCmdNewProjectButton, "Новый проект", "Создать новый пустой проект"},
                    {kCmdAddMediaObject, "Добавить файлы", "Добавить видео, фото или аудио файлы"},
                    {kCmdOpenProjectButton, "Открыть проект", "Открыть существующий проект"}}};
    // Offers just those choices whose commands are registered in this session.
    std::erase_if(dialog.choices, [&](const LCommandLink& choice) { return !session.commands.Find(choice.id); });
    if (const int chosen = dialog.DoModal(&window); chosen > 0) window.QueueCommand(chosen);
}
