/*
 * Runs the dialogs that create, change, choose and delete compositions, and turns their results
 * into edits of the project. ListCompositionCommands ties most of them to command ids. The project
 * may change while a dialog is open, so the functions that work on an existing composition
 * remember its serial and look it up or compare it again afterwards.
 */
#include "panels/objects/composition_dialogs.h"

#include "dialogs/message_box.h"
#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/conditions.h"
#include "editor/edit.h"
#include "editor/slides/slides.h"
#include "editor_dialogs/composition/composition_list.h"
#include "project/project_items.h"

namespace {

void ChooseNestedComposition(MVEditorSession& session, LWindow& window) {
    const auto chosen = RunCompositionListDialog(&window, session.GetProject());
    if (!chosen) return;
    // Command ids follow the order of the compositions: the third one has kCmdFirstComposition +
    // 2. If the chosen one isn't found, nothing runs.
    int command = kCmdFirstComposition;
    for (const auto& composition : session.GetProject().compositions) {
        if (composition->Serial() == *chosen) {
            session.commands.Run(session, command);
            return;
        }
        ++command;
    }
}

}  // namespace

void AskForNewComposition(MVEditorSession& session, LWindow& window) {
    // Made before the dialog, which shows its values as defaults. It joins the project only if the
    // user confirms; otherwise it is simply destroyed.
    std::unique_ptr<MVSourceComposition> composition = MakeComposition(session.GetProject());
    const auto settings = RunCompositionPropertiesDialog(&window, MVCompositionSettings(*composition));
    if (!settings) return;
    settings->ApplyTo(*composition);
    // Plainly assigned here, whereas EditCompositionSettings changes the length of an existing
    // composition through functions that take the whole project.
    composition->duration = settings->duration;
    AddComposition(session, std::move(composition));
}

void EditCompositionSettings(MVEditorSession& session, LWindow& window, MVCompositionPage page) {
    if (!session.GetComposition()) return;
    const MVSerial edited = session.GetComposition()->Serial();
    const MVCompositionSettings before(*session.GetComposition());
    const auto after = RunCompositionPropertiesDialog(&window, before, page);
    MVSourceComposition* const composition = session.GetProject().FindComposition(edited);
    // Confirming without a change adds no undo step.
    if (!after || *after == before || !composition) return;
    constexpr char kUndoName[] = "Изменить параметры композиции";
    // The old settings with the new duration. If they equal `after`, the duration is all that was
    // changed: from 10 to 12 seconds, say, with the same name, aspect and frame rate.
    MVCompositionSettings longer = before;
    longer.duration = after->duration;
    if (*after == longer && session.showsStoryboard && composition == session.GetComposition())
        return ChangeShowDuration(session, after->duration, kUndoName);
    // All changes below belong to this one edit, so a single undo takes them back together.
    MVEdit edit(session, kUndoName);
    MVProject& project = edit.ChangeProject();
    SetCompositionFrameRate(project, *composition, after->frameRate);
    if (after->duration != before.duration) {  // in another shape, photos may no longer fill their slides
        (session.showsStoryboard ? SetShowDuration : SetCompositionDuration)(project, *composition, after->duration);
    }
    SetCompositionAspect(project, *composition, after->aspect);
    RenameComposition(project, *composition, after->name);
    // Comes last, so that the calls above still find the old values that they are about to
    // replace.
    after->ApplyTo(*composition);
}

void AskToDeleteComposition(MVEditorSession& session, LWindow& window) {
    if (!session.GetComposition()) return;
    const MVSerial asked = session.GetComposition()->Serial();
    const std::string question = GetDeletionQuestion(session);
    // An empty question means that nothing needs to be confirmed, and the composition is deleted
    // at once.
    if (!question.empty() && !ConfirmBox(&window, question, "Удалить композицию?", "Удалить", "Нет")) return;
    // DeleteComposition isn't told which one to delete, so the active composition must still be
    // the one that the user was asked about.
    if (session.GetComposition() && session.GetComposition()->Serial() == asked) DeleteComposition(session);
}

std::vector<MVCommand> ListCompositionCommands(LWindow& window) {
    // The functions hold a reference to the window. A new composition has no condition, since it
    // can be made in an empty project.
    return {
        {.id = kCmdNewComposition,
         .run = [&window](MVEditorSession& session) { AskForNewComposition(session, window); }},
        {.id = kCmdCompositionSettings,
         .isEnabled = HasComposition,
         .run = [&window](MVEditorSession& session) { EditCompositionSettings(session, window); }},
        {.id = kCmdBackground,
         .isEnabled = HasComposition,
         .run =
             [&window](MVEditorSession& session) {
                 // The same dialog as for the settings, opened at another page.
                 EditCompositionSettings(session, window, MVCompositionPage::Background);
             },
         .texts = {"Фон"}},
        {.id = kCmdChooseComposition,
         .isEnabled = HasComposition,
         .run = [&window](MVEditorSession& session) { ChooseNestedComposition(session, window); }},
    };
}
