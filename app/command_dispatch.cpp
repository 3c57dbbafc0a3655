// One table of what the editor's commands do and when they can be given. Menus, toolbar, keys and panes all end here;
// a command without a row is grey everywhere.
#include <algorithm>

#include "app/command_tables.h"
#include "app/main_window.h"
#include "corelib/os/help.h"

// A row ties a command id to the condition under which it is enabled and to the function that
// carries it out.
struct MainDialog::Command {
    int id;
    Need need;
    void (*run)(MainDialog& window);

    // Turns a member function into a plain function, one for each operation. So every row holds
    // the same type of pointer, the table can be constexpr, and a result that the operation
    // returns is dropped.
    template <auto operation>
    static void Call(MainDialog& window) {
        (window.*operation)();
    }
};

std::span<const MainDialog::Command> MainDialog::GetCommands() {
    // Commands that do the same from different places have a row each, because the lookup and the
    // greying go by id.
    static constexpr Command kCommands[] = {
        {kCmdNewProject, Need::FileCommands, Command::Call<&MainDialog::StartNewProject>},
        {kCmdNewProjectButton, Need::FileCommands, Command::Call<&MainDialog::StartNewProject>},
        {kCmdOpenProject, Need::FileCommands, Command::Call<&MainDialog::ChooseProject>},
        {kCmdOpenProjectButton, Need::FileCommands, Command::Call<&MainDialog::ChooseProject>},
        {kCmdOpenProjectSplitButton, Need::FileCommands, Command::Call<&MainDialog::ChooseProject>},
        {kCmdOpenProjectMenu, Need::FileCommands, Command::Call<&MainDialog::ShowOpenProjectMenu>},
        {kCmdSaveProject, Need::Changes, Command::Call<&MainDialog::SaveChanges>},
        {kCmdSaveProjectAs, Need::Composition, Command::Call<&MainDialog::SaveAs>},
        {kCmdFreeDiskSpace, Need::Nothing, Command::Call<&MainDialog::FreeDiskSpace>},

        {kCmdUndo, Need::UndoStep, Command::Call<&MainDialog::Undo>},
        {kCmdRedo, Need::RedoStep, Command::Call<&MainDialog::Redo>},
        {kCmdCut, Need::Selection, Command::Call<&MainDialog::Cut>},
        {kCmdCopy, Need::Selection, Command::Call<&MainDialog::Copy>},
        {kCmdPaste, Need::CopiedItem, Command::Call<&MainDialog::Paste>},
        {kCmdSelectAll, Need::UnselectedItem, Command::Call<&MainDialog::SelectAll>},
        {kCmdDelete, Need::Selection, Command::Call<&MainDialog::Delete>},
        {kCmdRename, Need::Selection, Command::Call<&MainDialog::Rename>},
        {kCmdSelectTool, Need::Composition, Command::Call<&MainDialog::EndEditMode>},
        {kCmdStop, Need::Objects, Command::Call<&MainDialog::EndEditMode>},

        {kCmdHelp, Need::Nothing, Command::Call<&MainDialog::ShowHelp>},
    };
    // The table is static, so the span stays valid after the return.
    return kCommands;
}

namespace {

// Pages of the program's web site.
struct Page {
    int command;
    const char* path;
};
constexpr Page kPages[] = {
    {kCmdVideoTutorials, "+animation/tutorial"},
    {kCmdQuestions, "+animation/ru/faq"},
    {kCmdLessons, "+animation/ru/tutorial"},
};

// Keys that the selected objects take before any command does.
struct StackKey {
    // Includes the modifiers: Shift+PageUp matches its own row and not that of PageUp.
    LKey key;
    const char* undoName;
    void (MVSourceComposition::*move)();
};
constexpr StackKey kStackKeys[] = {
    {LKey::PageUp, "Переместить вперед", &MVSourceComposition::MoveSelectedForward},
    {LKey::Shift | LKey::PageUp, "На передний план", &MVSourceComposition::BringSelectedToFront},
    {LKey::PageDown, "Переместить назад", &MVSourceComposition::MoveSelectedBackward},
    {LKey::Shift | LKey::PageDown, "На задний план", &MVSourceComposition::SendSelectedToBack},
};

}  // namespace

// Tries the table first, then the web pages, then the range of recent projects, and leaves the
// rest to the base class, which knows the options and quitting. The row's need isn't tested here;
// UpdateControls applies it to menus and buttons.
void MainDialog::OnCommand(int id, int notifyCode) {
    const std::span<const Command> commands = GetCommands();
    const auto command = std::ranges::find(commands, id, &Command::id);
    if (command != commands.end()) return command->run(*this);
    if (const auto* page = std::ranges::find(kPages, id, &Page::command); page != std::end(kPages)) {
        return OpenPage(page->path);
    }
    // Both ends belong to the range. BuildRecentMenu numbers the paths from the first id on, so
    // kCmdFirstRecentProject + 2 opens entry 2, the third path.
    if (id >= kCmdFirstRecentProject && id <= kCmdLastRecentProject) {
        return OpenRecentEntry(static_cast<size_t>(id - kCmdFirstRecentProject));
    }
    LMainWindow::OnCommand(id, notifyCode);
}

// Tells whether the present state allows a command. The active composition may be null, so the
// needs that look into it test it first.
bool MainDialog::IsMet(Need need) const {
    const MVSourceComposition* const scene = project_.GetActiveComposition();
    switch (need) {
        case Need::Nothing: return true;
        case Need::FileCommands: return fileCommandsEnabled_;
        case Need::Composition: return scene;
        case Need::Changes: return modified_;
        case Need::Selection: return scene && !scene->GetSelectedObjects().empty();
        case Need::CopiedItem: return !clipboard_.IsEmpty();
        case Need::UnselectedItem: return CanSelectMore();
        case Need::UndoStep: return undo_.CanUndo();
        case Need::RedoStep: return undo_.CanRedo();
        case Need::Objects: return scene && !scene->GetChildren().empty();
    }
    // Reached only by a value without a case. As the switch has no default, compilers can warn
    // when a new Need is forgotten.
    return false;
}

// Brings menus and toolbar in line with the state. It has to run after anything that IsMet looks
// at has changed, or commands keep their old look.
void MainDialog::UpdateControls() {
    for (const Command& command : GetCommands()) EnableCommand(command.id, IsMet(command.need));
    // The submenu of recent projects has no row in the table, so it is enabled by hand.
    EnableCommand(kCmdRecentProjects, fileCommandsEnabled_);
    toolBar_.CheckCommand(kCmdSelectTool, true);
    UpdateClipboardCaptions();
}

// Keys

bool MainDialog::OnKeyDown(LKey key) {
    // The result tells whether the key was used, here and below.
    if (key == LKey(LKey::Control | LKey::Tab) || key == LKey(LKey::Command | LKey::Tab)) return ShowNextComposition();
    const auto* const stackKey = std::ranges::find(kStackKeys, key, &StackKey::key);
    // Without a selection the key goes on to the ordinary shortcuts. With one, IsMet has also made
    // sure that there is an active composition, which the call below relies on.
    if (stackKey != std::end(kStackKeys) && IsMet(Need::Selection)) {
        // Recorded before the move, so that undoing brings back the earlier order.
        RecordUndoStep(stackKey->undoName);
        (project_.GetActiveComposition()->*stackKey->move)();
        ProjectChanged();
        return true;
    }
    return HandleStandardShortcut(*this, key, MainWindowKeyTable);
}

// A key that is held down doesn't edit again and again.
bool MainDialog::OnKeyRepeat(LKey key) {
    const auto* const stackKey = std::ranges::find(kStackKeys, key, &StackKey::key);
    // True reports the key as handled without doing anything. A held PageUp thus moves the
    // selection once, on the first press, while other shortcuts repeat.
    const bool isHeld = key == LKey(' ') || (stackKey != std::end(kStackKeys) && IsMet(Need::Selection));
    return isHeld || HandleStandardShortcut(*this, key, MainWindowKeyTable);
}
