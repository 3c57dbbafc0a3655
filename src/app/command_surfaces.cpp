// The menu bar, the toolbar and what opens from it, made of the tables as this user's variants want them.
#include <algorithm>

#include "app/command_tables.h"
#include "app/main_window.h"
#include "corelib/settings/variants.h"
#include "effects/records/effect_types.h"

namespace {

constexpr int kToolBar = 2000;

// Puts the name between a fixed prefix and "on" or "off", so "Edittab" asks for MORVANEEdittabon
// against MORVANEEdittaboff. A misspelt name still compiles and simply asks about another pair.
bool IsVariantOn(const std::string& name) {
    return IsSplitVariantOn("MORVANE" + name + "on", "MORVANE" + name + "off");
}

// A line stands between two others that show, once.
template <class Items, class IsLine>
void DropLooseLines(Items& items, IsLine isLine) {
    // The predicate holds only for two lines in a row, so equal buttons side by side both stay.
    // From line, A, line, line, B, line this leaves line, A, line, B, line, and the two steps
    // below cut that to A, line, B.
    const auto end =
        std::unique(items.begin(), items.end(), [=](const auto& a, const auto& b) { return isLine(a) && isLine(b); });
    items.erase(end, items.end());
    // No two lines are neighbours by now, so one removal at each end is enough. Emptiness is
    // tested again for the front because a row of a single line has just lost it here.
    if (!items.empty() && isLine(items.back())) items.pop_back();
    if (!items.empty() && isLine(items.front())) items.erase(items.begin());
}

// As menus list them, with a line behind. The green screen is the last of its kind.
std::vector<MenuTableRow> ListVideoEffects() {
    constexpr int kGreenScreen = kCmdVideoEffectBase + 31;
    std::vector<MenuTableRow> rows;
    // Rows are picked by command range wherever they stand in the menu bar's table, so the popups
    // show the same titles as the menu bar.
    std::ranges::copy_if(MenuBarTable, std::back_inserter(rows), [](const MenuTableRow& row) {
        return row.command >= kCmdFirstVideoEffect && row.command <= kCmdLastVideoEffect;
    });
    // The key is a pair whose first half is false for all but the green screen. False sorts before
    // true, so that row goes last whatever its number, and the others ascend by command.
    std::ranges::sort(rows, {},
                      [](const MenuTableRow& row) { return std::pair(row.command == kGreenScreen, row.command); });
    rows.push_back(kMenuSeparator);
    return rows;
}

std::vector<MenuTableRow> ListSoundEffects() {
    std::vector<MenuTableRow> rows;
    // Walks the command range instead of a table. Ids that are not known effects are passed over,
    // so gaps in the numbering leave no rows.
    for (int command = kCmdFirstSoundEffect; command <= kCmdLastSoundEffect; ++command) {
        const int effect = command - kCmdSoundEffectBase;
        if (IsKnownEffectId(effect)) rows.push_back({command, GetEffectName(effect)});
    }
    rows.push_back(kMenuSeparator);
    return rows;
}

// What the editor can't do yet stands in its place, greyed.
template <class IsKnown>
void DisableUnknown(platform::Menu& menu, const IsKnown& isKnown) {
    for (const platform::Ref<platform::MenuItem>& item : menu.items) {
        // An item that opens a submenu is judged by what is inside, not by its own tag. It stays
        // enabled even if everything in it is greyed.
        if (item->submenu) {
            DisableUnknown(*item->submenu, isKnown);
        } else if (!isKnown(static_cast<int>(item->tag))) {
            // This pass only switches items off. Whether a known command can be given at the
            // moment is decided separately, in EnableItems.
            item->enabled = false;
        }
    }
    menu.changed();
}

// For those who are to find early how to save their work: right behind how to open it.
void PutSavingFirst(std::vector<int>& commands) {
    const auto loading = std::ranges::find(commands, kCmdLoadMedia);
    const auto saving = std::ranges::find(commands, kCmdSaveVideoMenu);
    // The part from saving up to and including the next 0 changes places with all that stood
    // between loading and saving. Open, 0, load, x, 0, save, 0, y becomes open, 0, save, 0, load,
    // x, 0, y. The list must have loading before saving and a 0 somewhere behind saving, or the
    // range given to rotate is not valid.
    std::rotate(loading, saving, std::ranges::find(saving, commands.end(), 0) + 1);  // with the line
}

// Which buttons a tab has for this user.
class ButtonFilter {
public:
    bool HasTab(int tab) const {
        switch (tab) {
            case kTabEdit: return hasEditTab_;
            case kTabDraw:
            case kTabObjects: return hasDrawTab_;
            // Stands in for the separate tabs of drawing and objects, so a user gets either those
            // two or this one.
            case kTabObjectsAndTools: return !hasDrawTab_;
            case kTabHelp: return hasHelpTab_;
            default: return true;
        }
    }

    bool HasButton(int tab, int command) const {
        switch (command) {
            case kCmdUndo:
            case kCmdRedo:
            case kCmdCut:
            case kCmdCopy:
            // With an edit tab these leave only the home tab and stay in any other that lists
            // them. Without it they stay wherever they are listed.
            case kCmdPaste: return !hasEditTab_ || tab != kTabHome;
            case kCmdSelectTool:
            case kCmdSelectAll:
            // Stricter than the group above: once there is an edit tab, they show there and
            // nowhere else.
            case kCmdDelete: return !hasEditTab_ || tab == kTabEdit;
            // The joint effect button and the two separate ones exclude each other, as do the
            // plain and the split button for opening a project. Both kinds may therefore be listed
            // in the same tab.
            case kCmdEffectMenu: return !hasEffectButtons_;
            case kCmdVideoEffectMenu:
            case kCmdSoundEffectMenu: return hasEffectButtons_;
            case kCmdOpenProjectButton: return !hasProjectMenu_;
            case kCmdOpenProjectSplitButton: return hasProjectMenu_;
            case kCmdBlendingMenu: return hasBlending_;
            case kCmdPencil:
            case kCmdLine:
            case kCmdPolyline:
            case kCmdBezier: return tab != kTabObjects;  // then they have a tab of their own
            case kCmdSketch: return hasSketch_;
            case kCmdCharacter: return hasCharacter_;
            case kCmdEraser:
            case kCmdFill: return false;  // these two stand in the menu of drawing tools
            default: return true;
        }
    }

private:
    // Variants are asked once, when the filter is made, so all tabs built with one filter agree
    // with each other.
    const bool hasEditTab_ = IsVariantOn("Edittab"), hasDrawTab_ = IsVariantOn("Drawtab");
    const bool hasHelpTab_ = IsVariantOn("Helptab"), hasEffectButtons_ = IsVariantOn("Separateefxtb");
    const bool hasProjectMenu_ = IsVariantOn("Openprojpdl"), hasBlending_ = IsVariantOn("Tbblendingmode");
    const bool hasSketch_ = IsVariantOn("Sketchobjtab"), hasCharacter_ = IsVariantOn("Characteranimate");
};

}  // namespace

// Gives the button to show for a command, and a separator for one that no table has. BuildToolbars
// relies on that to turn a 0 in a tab's list into a line. The result is a reference, so what is
// returned has to outlive the call; this is why the line is static.
const LToolBar::ToolBarItem& FindToolBarButton(int command) {
    static constexpr LToolBar::ToolBarItem kLine{LToolBar::Separator};
    static constexpr std::span<const LToolBar::ToolBarItem> kTables[] = {ToolBarButtons, CaptionButtons};
    // The first row whose command fits and whose variant is on wins, so the order of the table
    // matters if a command has several new names. It is bound by reference because the button
    // itself is returned.
    for (const auto& [variant, button] : RenamedButtons) {
        if (button.command == command && IsVariantOn(variant)) return button;
    }
    for (const auto& table : kTables) {
        const auto found = std::ranges::find(table, command, &LToolBar::ToolBarItem::command);
        if (found != table.end()) return *found;
    }
    return kLine;
}

// Rows are moved and inserted in a copy of the table, before the native menu exists. Titles,
// removals and greying are then applied to the finished menu by command.
void MainDialog::BuildMenus() {
    std::vector<MenuTableRow> rows(std::begin(MenuBarTable), std::end(MenuBarTable));
    if (IsVariantOn("Recentfilesbottom")) {  // of the first menu
        const auto recent = std::ranges::find(rows, kCmdRecentProjects, &MenuTableRow::command);
        const auto videos = std::ranges::find(rows, kCmdVideoTutorials, &MenuTableRow::command);
        // Moves one row down past the tutorials and the row after them: recent, a, videos, line, b
        // becomes a, videos, line, recent, b. Recent projects must come before the tutorials in
        // the table, and a row must follow these.
        std::rotate(recent, recent + 1, videos + 2);  // behind the line
    }
    const std::vector<MenuTableRow> soundEffects = ListSoundEffects();
    // The list brings its own line at the end, which keeps the command for removing effects apart
    // from the effects.
    rows.insert(std::ranges::find(rows, kCmdRemoveSoundEffects, &MenuTableRow::command), soundEffects.begin(),
                soundEffects.end());
    BuildMenuBar(rows, MainWindowKeyTable);
    if (IsVariantOn("Stockart")) menu_.SetItemTitle(kCmdClipArt, "Добавить изображения из Tessaly сток артов");
    if (!IsVariantOn("Characteranimate")) menu_.RemoveItem(kCmdCharacter);
    if (!IsKnown(kCmdExportToClipvane)) menu_.RemoveItem(kCmdExportToClipvane);  // on the menu bar itself
    // Runs before the program menus are added, so their items are not touched by this pass. The
    // options command is therefore set by itself afterwards.
    DisableUnknown(*menu_.Native(), IsKnown);
    AddProgramMenus();
    menu_.EnableItem(kCmdOptions, IsKnown(kCmdOptions));
    BuildRecentMenu();
}

void MainDialog::BuildRecentMenu() {
    if (!IsCreated()) return;
    LMenu recent;
    // Commands are dealt out in the order of the list, so a command less kCmdFirstRecentProject is
    // the index of its file. ShowOpenProjectMenu numbers the files the same way, and the two must
    // stay in step.
    int command = kCmdFirstRecentProject;
    for (const std::string& path : recentFiles_.GetFiles()) recent.AddItem(command++, path);
    // The counter has not moved, so there were no files. One greyed row then keeps the submenu
    // from being empty.
    if (command == kCmdFirstRecentProject) {
        recent.AddItem(kCmdNothingToChoose, "Нет недавних файлов");
        recent.EnableItem(kCmdNothingToChoose, false);
    }
    menu_.SetSubmenu(kCmdRecentProjects, recent);
}

void MainDialog::BuildToolbars() {
    const ButtonFilter filter;
    // Keeps the buttons of each tab alive until the toolbar has been set up. When the outer vector
    // grows, the inner ones are moved and their buttons stay at the same address.
    std::vector<std::vector<LToolBar::ToolBarItem>> rows;
    std::vector<LToolBar::Tab> tabs;
    for (const LToolBarTab& tab : ToolBarTabs) {
        std::vector<int> commands(tab.buttons.begin(), tab.buttons.end());
        if (tab.id == kTabHome && IsVariantOn("Savevideohtml5")) PutSavingFirst(commands);
        std::vector<LToolBar::ToolBarItem> row;
        for (const int command : commands) {
            // A 0 stands for a line and bypasses the filter.
            if (!command || filter.HasButton(tab.id, command)) row.push_back(FindToolBarButton(command));
        }
        // Has to come after filtering, since it is the missing buttons that leave lines side by
        // side or at the ends.
        DropLooseLines(row, [](const LToolBar::ToolBarItem& item) { return item.kind == LToolBar::Separator; });
        if (row.empty() || !filter.HasTab(tab.id)) continue;
        tabs.push_back({tab.id, tab.title, rows.emplace_back(std::move(row))});
    }
    toolBar_.InitTabs(*this, kToolBar, tabs, MainWindowKeyTable);
    toolBar_.SetCaptionButtons(CaptionButtons);
    for (const LToolBar::ToolBarItem& button : ToolBarButtons) {
        if (!IsKnown(button.command)) toolBar_.EnableCommand(button.command, false);
    }
    toolBar_.SetDropDownCommand(kCmdOpenProjectSplitButton, kCmdOpenProjectMenu);
    toolBar_.HideCommand(kCmdOtherPrograms, !IsKnown(kCmdOtherPrograms));
    toolBar_.HideShareIcons();  // the pages have no address yet
}

// What opens from the toolbar

void MainDialog::ShowToolbarPopup(int command, const LMenu& menu) {
    // Unknown commands are greyed first. EnableItems leaves the state of those alone and sets only
    // the known ones, so the grey survives the second pass.
    DisableUnknown(*menu.Native(), IsKnown);
    EnableItems(*menu.Native());
    const platform::Rect button = toolBar_.GetCommandRect(command);
    menu.TrackPopup(*this, {button.x, button.bottom()});
}

void MainDialog::EnableItems(platform::Menu& menu) const {
    for (const platform::Ref<platform::MenuItem>& item : menu.items) {
        const auto command = static_cast<int>(item->tag);
        const bool enable = IsKnown(command) ? CanGive(command) : item->enabled;
        // Stores the new state and compares it with the old one in a single step, so the menu is
        // told of a change only when there is one.
        if (std::exchange(item->enabled, enable) != enable) menu.changed();
        if (item->submenu) EnableItems(*item->submenu);
    }
}

void MainDialog::ShowOpenProjectMenu() {
    LMenu menu(MainWindowKeyTable);
    menu.AddItem(kCmdOpenProjectButton, "Открыть из файла...");
    menu.AddSeparator();
    int command = kCmdFirstRecentProject;
    for (const std::string& path : recentFiles_.GetFiles()) menu.AddItem(command++, path);
    ShowToolbarPopup(kCmdOpenProjectSplitButton, menu);
}

void MainDialog::ShowAddObjectMenu() {
    LMenu menu(MainWindowKeyTable);
    menu.FillFromTable(AddObjectMenuTable);
    if (!IsVariantOn("Linehometab")) menu.RemoveItem(kCmdLine);
    if (!IsVariantOn("Sketchhometab")) menu.RemoveItem(kCmdSketch);
    menu.AddSubmenu(MakeCompositionMenu(), "Вложенная композиция");
    ShowToolbarPopup(kCmdAddObjectMenu, menu);
}

void MainDialog::ShowCompositionMenu() { ShowToolbarPopup(kCmdNestedCompositionMenu, MakeCompositionMenu()); }

LMenu MainDialog::MakeCompositionMenu() const {
    LMenu menu(MainWindowKeyTable);
    const MVSourceComposition* const active = project_.GetActiveComposition();
    int command = kCmdFirstComposition;
    for (const auto& composition : project_.compositions) {
        // A composition that contains the active one is left out, since nesting it there would
        // make a loop. Without an active composition none is offered.
        if (active && !composition->ContainsComposition(*active)) menu.AddItem(command, composition->name);
        // Counts the skipped ones too, so that the command less kCmdFirstComposition stays the
        // index in the project. If the second of three is left out, the others still get offsets 0
        // and 2.
        ++command;
    }
    // Must be asked before the separator goes in, after which the menu is no longer empty.
    if (menu.Native()->items.empty()) menu.AddItem(kCmdNothingToChoose, "Нет доступных композиций");
    menu.AddSeparator();
    menu.AddItem(kCmdNewComposition, "Создать новую композицию...");
    return menu;
}

void MainDialog::ShowBlendingMenu() {
    LMenu menu(MainWindowKeyTable);
    menu.FillFromTable(BlendingMenuTable);
    // The mode is used as an offset, so mode 3 ticks kCmdFirstBlending + 3, and commands and modes
    // must keep the same order. There must be a target object when this menu is opened.
    menu.CheckItem(kCmdFirstBlending + GetTargetObject()->blendMode, true);
    ShowToolbarPopup(kCmdBlendingMenu, menu);
}

void MainDialog::ShowEffectMenu() {
    LMenu menu(MainWindowKeyTable), video(MainWindowKeyTable), sound(MainWindowKeyTable);
    video.FillFromTable(ListVideoEffects());
    sound.FillFromTable(ListSoundEffects());
    menu.AddSubmenu(video, "Видео");
    menu.AddSubmenu(sound, "Звук");
    menu.AddSeparator();
    menu.AddItem(kCmdRemoveAllEffects, "Удалить все эффекты");
    ShowToolbarPopup(kCmdEffectMenu, menu);
}

void MainDialog::ShowVideoEffectMenu() {
    LMenu menu(MainWindowKeyTable);
    // The list ends in a line, so the command for removal can follow directly without a separator
    // of its own.
    menu.FillFromTable(ListVideoEffects());
    menu.AddItem(kCmdRemoveVideoEffects, "Удалить эффекты");
    ShowToolbarPopup(kCmdVideoEffectMenu, menu);
}

void MainDialog::ShowSoundEffectMenu() {
    LMenu menu(MainWindowKeyTable);
    menu.FillFromTable(ListSoundEffects());
    menu.AddItem(kCmdRemoveSoundEffects, "Удалить звуковые эффекты");
    ShowToolbarPopup(kCmdSoundEffectMenu, menu);
}
