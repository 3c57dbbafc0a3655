/*
 * Makes two editor commands from the library dialogs. A command opens its dialog over the window
 * and sends the chosen paths to the session as one AddFiles request; an empty choice sends
 * nothing.
 */
#include "panels/library/library_commands.h"

#include "editor/command_ids.h"
#include "editor/messages.h"
#include "panels/library/clipart_dialog.h"
#include "panels/library/stock_sounds_dialog.h"

namespace {

void AddClipart(MVEditorSession& session, LWindow& window) {
    LClipartDialog dialog;
    if (dialog.Run(&window)) session.requests.Send(editor::AddFiles{{dialog.picture}});
}

void AddStockSounds(MVEditorSession& session, LWindow& window) {
    LStockSoundsDialog dialog;
    const std::vector<std::string> sounds = dialog.Run(&window);
    if (!sounds.empty()) session.requests.Send(editor::AddFiles{sounds});
}

}  // namespace

std::vector<MVCommand> ListLibraryCommands(LWindow& window) {
    // The commands keep a reference to the window, so it must outlive them.
    return {{.id = kCmdClipArt, .run = [&window](MVEditorSession& session) { AddClipart(session, window); }},
            {.id = kCmdSoundLibrary, .run = [&window](MVEditorSession& session) { AddStockSounds(session, window); }}};
}
