// Commands for compositions that need a dialog.
#pragma once

#include "editor/session.h"
#include "editor_dialogs/composition/composition_dialog.h"

// The window must outlive the returned commands.
std::vector<MVCommand> ListCompositionCommands(LWindow& window);

void AskForNewComposition(MVEditorSession& session, LWindow& window);
void EditCompositionSettings(MVEditorSession& session, LWindow& window,
                             MVCompositionPage page = MVCompositionPage::Video);
// Deletes without asking if there is nothing to warn about.
void AskToDeleteComposition(MVEditorSession& session, LWindow& window);
