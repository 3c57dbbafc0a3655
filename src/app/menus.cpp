/*
 * Copies rows from constant command tables, extends them with shapes and sound effects, and turns
 * them into menus. The menu bar takes three steps: ListMenuBarRows supplies the rows,
 * FinishMenuBar adjusts the bar once it has been filled, and Update later refreshes states and
 * titles. Toolbar menus are built afresh by each BuildButtonMenu call, which picks a builder by
 * command and then runs DisableUnknown and UpdateItems over the result. Both of these walk through
 * submenus and look up each item's tag in the session's command table.
 */
#include "app/menus.h"

#include <algorithm>

#include "app/command_tables.h"
#include "canvas/tools/tools.h"
#include "corelib/settings/variants.h"
#include "editor/commands/edit_commands.h"
#include "editor/conditions.h"
#include "export/save_video.h"

namespace {

// Lists the effects by number, then the green screen and a separator.
std::vector<MenuTableRow> ListVideoEffects() {
    constexpr int kGreenScreen = VideoEffectCommand(EffectGreenScreen);
    std::vector<MenuTableRow> rows;
    // The rows come from the menu bar's own table, so an effect added there with a command in this
    // range also appears in the toolbar menus.
    std::ranges::copy_if(MenuBarTable, std::back_inserter(rows), [](const MenuTableRow& row) {
        return row.command >= kCmdFirstVideoEffect && row.command <= kCmdLastVideoEffect;
    });
    // Pairs compare the bool first, and false sorts before true. If commands 1, 2 and 3 are
    // effects and 2 is the green screen, the order becomes 1, 3, 2.
    std::ranges::sort(rows, {},
                      [](const MenuTableRow& row) { return std::pair(row.command == kGreenScreen, row.command); });
    rows.push_back(kMenuSeparator);
    return rows;
}

// Lists the shapes that can be drawn, before the free form.
void AddShapes(std::vector<MenuTableRow>& rows, const char* MVToolRow::*title) {
    // If there is no free form row, this is the end of the rows and the shapes are appended.
    auto at = std::ranges::find(rows, kCmdFreeform, &MenuTableRow::command);
    for (const MVToolRow& tool : GetTools()) {
        // Inserting can move the rows in memory, so the iterator is taken anew from the result.
        // Stepping past the new row keeps the shapes in the order of the tools.
        if (tool.setOutline) at = rows.insert(at, {tool.command, tool.*title}) + 1;
    }
}

}  // namespace

// The menu bar

std::vector<MenuTableRow> MVMenus::ListMenuBarRows() const {
    std::vector<MenuTableRow> rows(std::begin(MenuBarTable), std::end(MenuBarTable));
    if (IsVariantOn("Recentfilesbottom")) {  // moves the recent projects to the end of the first menu
        const auto recent = std::ranges::find(rows, kCmdRecentProjects, &MenuTableRow::command);
        const auto videos = std::ranges::find(rows, kCmdVideoTutorials, &MenuTableRow::command);
        // Turns "recent, a, videos, separator" into "a, videos, separator, recent". This needs
        // both rows in the table, the recent projects first, and one more row after the videos.
        std::rotate(recent, recent + 1, videos + 2);  // places it after the separator
    }
    AddShapes(rows, &MVToolRow::addCaption);
    // Kept in a variable because the two iterators passed to insert must belong to the same
    // vector; two calls would return two different ones.
    const std::vector<MenuTableRow> soundEffects = ListSoundEffects();
    rows.insert(std::ranges::find(rows, kCmdRemoveSoundEffects, &MenuTableRow::command), soundEffects.begin(),
                soundEffects.end());
    return rows;
}

void MVMenus::FinishMenuBar() {
    if (IsVariantOn("Stockart")) bar_.SetItemTitle(kCmdClipArt, "Добавить изображения из Tessaly сток артов");
    if (!IsVariantOn("Characteranimate")) bar_.RemoveItem(kCmdCharacter);
    DisableUnknown(*bar_.Native());
    // Comes after DisableUnknown, so the items of the recent projects start with the state that
    // BuildRecentMenu gives them.
    BuildRecentMenu();
}

// Numbers the files in list order, so the third one gets kCmdFirstRecentProject + 2.
// BuildOpenProjectMenu has to count in the same way, since both menus use the same commands.
void MVMenus::BuildRecentMenu() {
    LMenu recent;
    int command = kCmdFirstRecentProject;
    for (const std::string& path : recentFiles_.GetFiles()) recent.AddItem(command++, path);
    // The number hasn't moved, so the list was empty; a disabled line then takes the place of the
    // files.
    if (command == kCmdFirstRecentProject) {
        recent.AddItem(kCmdNothingToChoose, "Нет недавних файлов");
        recent.EnableItem(kCmdNothingToChoose, false);
    }
    bar_.SetSubmenu(kCmdRecentProjects, recent);
}

void MVMenus::Update() {
    UpdateItems(*bar_.Native());
    // This item disappears while its command is disabled, whereas UpdateItems only greys items
    // out.
    bar_.ShowItem(kCmdExportToClipvane, session_.commands.IsEnabled(session_, kCmdExportToClipvane));
    bar_.SetItemTitle(kCmdUndo, session_.GetUndoSteps().GetUndoCaption());
    bar_.SetItemTitle(kCmdRedo, session_.GetUndoSteps().GetRedoCaption());
    bar_.SetItemTitle(kCmdCopy, GetCopyCaption(session_));
    bar_.SetItemTitle(kCmdPaste, GetPasteCaption(session_));
}

// Disables the items whose commands the session doesn't know.
void MVMenus::DisableUnknown(platform::Menu& menu) const {
    for (const platform::Ref<platform::MenuItem>& item : menu.items) {
        // An item that opens a submenu isn't looked up itself, so it stays enabled even if the
        // session doesn't know its command.
        if (item->submenu) {
            DisableUnknown(*item->submenu);
        } else if (!session_.commands.Find(static_cast<int>(item->tag))) {
            item->enabled = false;
        }
    }
    menu.changed();
}

// Items whose commands the session doesn't know are left unchanged.
void MVMenus::UpdateItems(platform::Menu& menu) const {
    for (const platform::Ref<platform::MenuItem>& item : menu.items) {
        if (item->submenu) UpdateItems(*item->submenu);
        const auto id = static_cast<int>(item->tag);
        const MVCommand* const command = session_.commands.Find(id);
        if (!command) continue;
        const bool enabled = session_.commands.IsEnabled(session_, id);
        // Commands without isChecked keep the mark that the item already has.
        const bool checked = command->isChecked ? command->isChecked(session_) : item->on;
        // Has to be computed before the two assignments below, which would make the old and new
        // states equal. The menu is told of a change only if there is one.
        const bool changes = enabled != item->enabled || checked != item->on;
        item->enabled = enabled;
        item->on = checked;
        if (changes) menu.changed();
    }
}

// Menus of the toolbar buttons

std::optional<LMenu> MVMenus::BuildButtonMenu(int command) const {
    struct Row {
        int command;
        LMenu (MVMenus::*make)() const;
    };
    static constexpr Row kRows[] = {
        {kCmdOpenProjectMenu, &MVMenus::BuildOpenProjectMenu},
        {kCmdSaveVideoMenu, &MVMenus::BuildSaveVideoMenu},
        {kCmdAddObjectMenu, &MVMenus::BuildAddObjectMenu},
        {kCmdDrawingToolsMenu, &MVMenus::BuildDrawingToolsMenu},
        {kCmdNestedCompositionMenu, &MVMenus::BuildCompositionMenu},
        {kCmdBlendingMenu, &MVMenus::BuildBlendingMenu},
        {kCmdEffectMenu, &MVMenus::BuildEffectMenu},
        {kCmdVideoEffectMenu, &MVMenus::BuildVideoEffectMenu},
        {kCmdSoundEffectMenu, &MVMenus::BuildSoundEffectMenu},
    };
    // Commands outside the table have no menu, which the caller sees as an empty optional.
    const auto* const row = std::ranges::find(kRows, command, &Row::command);
    if (row == std::end(kRows)) return {};
    LMenu menu = (this->*row->make)();
    DisableUnknown(*menu.Native());
    UpdateItems(*menu.Native());
    // Users can choose both items even while the commands are disabled, and are then told what to select.
    if (command == kCmdDrawingToolsMenu) {
        // The two calls below have to follow UpdateItems, which would otherwise overwrite them
        // with the state of the commands. The eraser also needs a target that isn't a text.
        const MVObject* const target = session_.GetTargetObject();
        menu.EnableItem(kCmdFill, HasObjects(session_));
        menu.EnableItem(kCmdEraser, target && target->Type() != MVNodeType::TextObject);
    }
    return menu;
}

LMenu MVMenus::BuildOpenProjectMenu() const {
    LMenu menu(MainWindowKeyTable);
    menu.AddItem(kCmdOpenProjectButton, "Открыть из файла...");
    menu.AddSeparator();
    int command = kCmdFirstRecentProject;
    for (const std::string& path : recentFiles_.GetFiles()) menu.AddItem(command++, path);
    return menu;
}

LMenu MVMenus::BuildAddObjectMenu() const {
    LMenu menu(MainWindowKeyTable);
    std::vector<MenuTableRow> rows(std::begin(AddObjectMenuTable), std::end(AddObjectMenuTable));
    // Works on a copy of the table, as the shapes are inserted between its rows.
    AddShapes(rows, &MVToolRow::name);
    menu.FillFromTable(rows);
    if (!IsVariantOn("Linehometab")) menu.RemoveItem(kCmdLine);
    if (!IsVariantOn("Sketchhometab")) menu.RemoveItem(kCmdSketch);
    menu.AddSubmenu(BuildCompositionMenu(), "Вложенная композиция");
    return menu;
}

LMenu MVMenus::BuildSaveVideoMenu() const {
    LMenu menu(MainWindowKeyTable);
    FillExportMenu(menu, session_.commands);
    return menu;
}

LMenu MVMenus::BuildDrawingToolsMenu() const {
    LMenu menu(MainWindowKeyTable);
    if (IsVariantOn("Pencilv2")) menu.AddItem(kCmdPencil, "Карандаш");
    menu.AddItem(kCmdFill, "Заполнить");
    menu.AddItem(kCmdEraser, "Ластик");
    return menu;
}

LMenu MVMenus::BuildCompositionMenu() const {
    constexpr size_t kMostListed = 10;  // the others are listed in a dialog
    LMenu menu(MainWindowKeyTable);
    const MVSourceComposition* const active = session_.GetComposition();
    // Refers to the live list of the menu, so its size below is the number of compositions added
    // so far.
    const auto& items = menu.Native()->items;
    int command = kCmdFirstComposition;
    for (const auto& composition : session_.GetProject().compositions) {
        // Nesting a composition that contains the active one would make it contain itself. Without
        // an active composition, none can be shown.
        const bool canShow = active && !composition->ContainsComposition(*active);
        // Reached only when an eleventh composition could be shown; with exactly ten, the menu has
        // no item for more.
        if (canShow && items.size() == kMostListed) {
            menu.AddItem(kCmdChooseComposition, "Посмотреть больше...");
            break;
        }
        if (canShow) menu.AddItem(command, composition->name);
        // Skipped compositions count, too, so that the offset from kCmdFirstComposition stays the
        // position in the project's list. If the second of three is skipped, the others get
        // offsets 0 and 2. AddNestedComposition takes such a position.
        ++command;
    }
    // Has to be checked before the separator is added, since the list isn't empty after that.
    if (items.empty()) menu.AddItem(kCmdNothingToChoose, "Нет доступных композиций");
    menu.AddSeparator();
    menu.AddItem(kCmdNewComposition, "Создать новую композицию...");
    return menu;
}

LMenu MVMenus::BuildBlendingMenu() const {
    LMenu menu(MainWindowKeyTable);
    menu.FillFromTable(BlendingMenuTable);
    const MVObject* const object = session_.GetTargetObject();
    // Relies on the blending commands being numbered like the modes: mode 3 checks
    // kCmdFirstBlending + 3.
    if (object) menu.CheckItem(kCmdFirstBlending + object->blendMode, true);
    return menu;
}

LMenu MVMenus::BuildEffectMenu() const {
    LMenu menu(MainWindowKeyTable), video(MainWindowKeyTable), sound(MainWindowKeyTable);
    video.FillFromTable(ListVideoEffects());
    sound.FillFromTable(ListSoundEffects());
    menu.AddSubmenu(video, "Видео");
    menu.AddSubmenu(sound, "Звук");
    menu.AddSeparator();
    menu.AddItem(kCmdRemoveAllEffects, "Удалить все эффекты");
    return menu;
}

LMenu MVMenus::BuildVideoEffectMenu() const {
    LMenu menu(MainWindowKeyTable);
    // The list already ends with a separator, so none is added before the item that removes the
    // effects.
    menu.FillFromTable(ListVideoEffects());
    menu.AddItem(kCmdRemoveVideoEffects, "Удалить эффекты");
    return menu;
}

LMenu MVMenus::BuildSoundEffectMenu() const {
    LMenu menu(MainWindowKeyTable);
    menu.FillFromTable(ListSoundEffects());
    menu.AddItem(kCmdRemoveSoundEffects, "Удалить звуковые эффекты");
    return menu;
}
