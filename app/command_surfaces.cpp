// The menu bar and the toolbar, made of the tables, as this user's variants want them.
#include <algorithm>

#include "app/command_tables.h"
#include "app/main_window.h"
#include "corelib/settings/variants.h"

namespace {

constexpr int kToolBar = 2000;

// The name becomes part of two longer ones: "Edittab" asks for "MORVANEEdittabon" and
// "MORVANEEdittaboff".
bool IsVariantOn(const std::string& name) {
    return IsSplitVariantOn("MORVANE" + name + "on", "MORVANE" + name + "off");
}

// Finds the toolbar item of a command. A command that has none gives a separator, which is how the
// tab lists can contain lines. The separator is static because a reference to it is returned.
const LToolBar::ToolBarItem& FindButton(int command) {
    static constexpr LToolBar::ToolBarItem kLine{LToolBar::Separator};
    const auto* const found = std::find_if(std::begin(ToolBarButtons), std::end(ToolBarButtons),
                                           [=](const LToolBar::ToolBarItem& item) { return item.command == command; });
    return found == std::end(ToolBarButtons) ? kLine : *found;
}

}  // namespace

// Builds the menu bar from a copy of the table, since a variant may reorder the rows, and then
// adjusts single items. The items must exist before they can be removed, retitled or hidden.
void MainDialog::BuildMenus() {
    std::vector<MenuTableRow> rows(std::begin(MenuBarTable), std::end(MenuBarTable));
    if (IsVariantOn("Recentfilesbottom")) {  // of the first menu
        const auto recent = std::ranges::find(rows, kCmdRecentProjects, &MenuTableRow::command);
        const auto videos = std::ranges::find(rows, kCmdVideoTutorials, &MenuTableRow::command);
        // Moves the first row of the range to its end, and the others up by one: recent, A,
        // videos, line becomes A, videos, line, recent. This needs the recent row to stand before
        // the videos and a line right after them.
        std::rotate(recent, recent + 1, videos + 2);  // behind the line
    }
    BuildMenuBar(rows, MainWindowKeyTable);
    if (IsVariantOn("Characteranimate")) {
        menu_.InsertSeparatorBefore(kCmdCharacter);
    } else {
        menu_.RemoveItem(kCmdCharacter);
    }
    menu_.InsertSeparatorBefore(kCmdRemoveVideoEffects);
    if (IsVariantOn("Stockart")) menu_.SetItemTitle(kCmdClipArt, "Добавить изображения из Tessaly сток артов");
    menu_.ShowItem(kCmdExportToClipvane, !fileCommandsEnabled_);
    BuildRecentMenu();
    // Submenus can be opened from the start; the other rows stay grey until UpdateControls finds
    // their needs met.
    for (const MenuTableRow& row : MenuBarTable) menu_.EnableItem(row.command, row.command == kSubmenuCommand);
}

// Fills the submenu anew from the list of recent files. It also runs whenever that list changes,
// which can happen while there is no window.
void MainDialog::BuildRecentMenu() {
    if (!IsCreated()) return;
    LMenu recent;
    // Ids count up in the order of the list, and OnCommand subtracts the first one to get the
    // index back. Ids beyond kCmdLastRecentProject wouldn't be taken for recent projects.
    int command = kCmdFirstRecentProject;
    for (const std::string& path : recentFiles_.GetFiles()) recent.AddItem(command++, path);
    // The id hasn't moved, so the list was empty; a grey line says so.
    if (command == kCmdFirstRecentProject) {
        recent.AddItem(kCmdNoRecentProjects, "Нет недавних файлов");
        recent.EnableItem(kCmdNoRecentProjects, false);
    }
    menu_.SetSubmenu(kCmdRecentProjects, recent);
}

void MainDialog::ShowOpenProjectMenu() {
    LMenu menu(MainWindowKeyTable);
    menu.AddItem(kCmdOpenProjectButton, "Открыть из файла...");
    menu.AddSeparator();
    // The same numbering as in BuildRecentMenu, so OnCommand opens these entries too.
    int command = kCmdFirstRecentProject;
    for (const std::string& path : recentFiles_.GetFiles()) menu.AddItem(command++, path);
    ShowToolbarPopup(kCmdOpenProjectSplitButton, menu);
}

void MainDialog::ShowToolbarPopup(int command, const LMenu& menu) {
    const platform::Rect button = toolBar_.GetCommandRect(command);
    // The menu opens at the lower left corner of the button.
    menu.TrackPopup(*this, {button.x, button.bottom()});
}

void MainDialog::EnableCommand(int command, bool enable) {
    menu_.EnableItem(command, enable);
    toolBar_.EnableCommand(command, enable);
}

// Composes the tabs from the tables, creates the toolbar, and only then hides what this user's
// variants don't want, since hiding works on existing tabs and buttons.
void MainDialog::BuildToolbars() {
    // Owns the rows until InitTabs has returned. When it grows, the rows are moved rather than
    // copied, so pointers to the buttons of earlier rows stay valid.
    std::vector<std::vector<LToolBar::ToolBarItem>> items;
    std::vector<LToolBar::Tab> tabs;
    for (const LToolBarTab& tab : ToolBarTabs) {
        auto& row = items.emplace_back();
        // Only the home tab has a second order of buttons.
        const bool savingFirst = tab.id == kTabHome && IsVariantOn("Savevideohtml5");
        for (const int command : savingFirst ? HomeTabItemsSavingFirst : tab.buttons)
            row.push_back(FindButton(command));
        tabs.push_back({tab.id, tab.title, row});
    }
    toolBar_.InitTabs(*this, kToolBar, tabs, MainWindowKeyTable);

    const bool hasEditTab = IsVariantOn("Edittab"), hasDrawTab = IsVariantOn("Drawtab");
    // With an edit tab, these commands leave the home and object tabs; the last argument names the
    // tab in which a command is hidden.
    if (hasEditTab) {
        for (const int command : {kCmdUndo, kCmdRedo, kCmdCut, kCmdCopy, kCmdPaste}) {
            toolBar_.HideCommand(command, true, kTabHome);
        }
        for (const int command : {kCmdSelectTool, kCmdSelectAll, kCmdDelete}) {
            toolBar_.HideCommand(command, true, kTabObjects);
            toolBar_.HideCommand(command, true, kTabObjectsAndTools);
        }
    } else {
        toolBar_.HideTab(kTabEdit);
    }
    // One of the two object tabs remains. With a drawing tab it is the one without tools,
    // otherwise the one that includes them.
    toolBar_.HideTab(hasDrawTab ? kTabObjectsAndTools : kTabObjects);
    if (!hasDrawTab) toolBar_.HideTab(kTabDraw);
    if (!IsVariantOn("Helptab")) toolBar_.HideTab(kTabHelp);

    const bool hasEffectButtons = IsVariantOn("Separateefxtb"), hasProjectMenu = IsVariantOn("Openprojpdl");
    toolBar_.HideCommand(kCmdBlendingMenu, !IsVariantOn("Tbblendingmode"));
    toolBar_.HideCommand(kCmdSketch, !IsVariantOn("Sketchobjtab"));
    // Either the common effect menu shows, or the separate ones for video and sound, never both.
    toolBar_.HideCommand(kCmdEffectMenu, hasEffectButtons);
    toolBar_.HideCommand(kCmdVideoEffectMenu, !hasEffectButtons);
    toolBar_.HideCommand(kCmdSoundEffectMenu, !hasEffectButtons);
    toolBar_.HideCommand(kCmdEraser);  // these two stand in the menu of drawing tools
    toolBar_.HideCommand(kCmdFill);
    toolBar_.HideCommand(kCmdCharacter, !IsVariantOn("Characteranimate"));
    // The plain button and the split one exclude each other in the same way.
    toolBar_.HideCommand(kCmdOpenProjectButton, hasProjectMenu);
    toolBar_.HideCommand(kCmdOpenProjectSplitButton, !hasProjectMenu);
    // The arrow of the split button sends kCmdOpenProjectMenu, whose row in the command table
    // leads to ShowOpenProjectMenu.
    toolBar_.SetDropDownCommand(kCmdOpenProjectSplitButton, kCmdOpenProjectMenu);
    // Buttons start grey, like the menu items, until UpdateControls runs.
    for (const LToolBar::ToolBarItem& button : ToolBarButtons) toolBar_.EnableCommand(button.command, false);
}
