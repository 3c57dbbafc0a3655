/*
 * Builds the tabs of the toolbar and keeps their buttons in step with the session. BuildToolbars
 * takes the command numbers of each tab, lets ButtonFilter drop those that the feature variants
 * exclude, turns the rest into buttons with FindToolBarButton and tidies the separators. Update
 * later sets state, check marks and tooltips from the session's commands. ListCommands supplies
 * the commands that open menus below buttons; they run ShowToolbarPopup. The session's commands
 * must be registered before BuildToolbars, which disables or hides buttons that have none.
 */
#include "app/toolbars.h"

#include <algorithm>

#include "app/command_tables.h"
#include "app/program/web_links.h"
#include "app/start/start_up.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/variants.h"
#include "editor/commands/edit_commands.h"
#include "editor/conditions.h"

namespace {

constexpr int kToolBar = 2000;

// Removes separators at both ends, and leaves only one of several in a row.
template <class Items, class IsLine>
void DropLooseLines(Items& items, IsLine isLine) {
    // Treats two items as equal only if both are separators, so neighbouring buttons are never
    // merged. With | for a separator, "| A | | B |" becomes "| A | B |" here and "A | B" below.
    const auto end =
        std::unique(items.begin(), items.end(), [=](const auto& a, const auto& b) { return isLine(a) && isLine(b); });
    items.erase(end, items.end());
    // After the step above at most one separator is left at each end, so removing one is enough.
    // If the list was a single separator, it is empty after this line, which is why the next one
    // checks again.
    if (!items.empty() && isLine(items.back())) items.pop_back();
    if (!items.empty() && isLine(items.front())) items.erase(items.begin());
}

// Moves the buttons that save a video before those that load media.
void PutSavingFirst(std::vector<int>& commands) {
    // Example with 0 as separator: load, open, 0, save, 0, cut becomes save, 0, load, open, 0,
    // cut. The loading command must come before the saving one, and a 0 must follow the saving
    // buttons; otherwise the ranges for the rotation are invalid.
    const auto loading = std::ranges::find(commands, kCmdLoadMedia);
    const auto saving = std::ranges::find(commands, kCmdSaveVideoMenu);
    // The separator after the saving buttons moves with them.
    std::rotate(loading, saving, std::ranges::find(saving, commands.end(), 0) + 1);
}

// Decides which tabs and buttons the user's feature variants contain.
class ButtonFilter {
public:
    bool HasTab(int tab) const {
        switch (tab) {
            case kTabEdit: return hasEditTab_;
            // The drawing tools have either two tabs of their own or one combined tab, depending
            // on the same variant.
            case kTabDraw:
            case kTabObjects: return hasDrawTab_;
            case kTabObjectsAndTools: return !hasDrawTab_;
            case kTabHelp: return hasHelpTab_;
            default: return true;
        }
    }

    bool HasButton(int tab, int command) const {
        switch (command) {
            // With an edit tab these leave the home tab, but may still occur in other tabs.
            case kCmdUndo:
            case kCmdRedo:
            case kCmdCut:
            case kCmdCopy:
            case kCmdPaste: return !hasEditTab_ || tab != kTabHome;
            // Stricter than the group above: with an edit tab, these occur nowhere else.
            case kCmdSelectTool:
            case kCmdSelectAll:
            case kCmdDelete: return !hasEditTab_ || tab == kTabEdit;
            // One button for effects, or two separate ones for video and sound, but not both forms
            // together.
            case kCmdEffectMenu: return !hasEffectButtons_;
            case kCmdVideoEffectMenu:
            case kCmdSoundEffectMenu: return hasEffectButtons_;
            case kCmdOpenProjectButton: return !hasProjectMenu_;
            case kCmdOpenProjectSplitButton: return hasProjectMenu_;
            case kCmdBlendingMenu: return hasBlending_;
            case kCmdPencil:
            case kCmdLine:
            case kCmdPolyline:
            case kCmdBezier: return tab != kTabObjects;  // these have their own tab then
            case kCmdSketch: return hasSketch_;
            case kCmdCharacter: return hasCharacter_;
            default: return true;
        }
    }

private:
    // Read once when the filter is created, so one build of the toolbar uses the same answers for
    // each tab.
    const bool hasEditTab_ = IsVariantOn("Edittab"), hasDrawTab_ = IsVariantOn("Drawtab");
    const bool hasHelpTab_ = IsVariantOn("Helptab"), hasEffectButtons_ = IsVariantOn("Separateefxtb");
    const bool hasProjectMenu_ = IsVariantOn("Openprojpdl"), hasBlending_ = IsVariantOn("Tbblendingmode");
    const bool hasSketch_ = IsVariantOn("Sketchobjtab"), hasCharacter_ = IsVariantOn("Characteranimate");
};

}  // namespace

// An active variant's renamed button wins over the normal one. Numbers found in no table give a
// separator. The result is a reference to a table entry or to the static separator, so it stays
// valid after the call.
const LToolBar::ToolBarItem& FindToolBarButton(int command) {
    static constexpr LToolBar::ToolBarItem kLine{LToolBar::Separator};
    static constexpr std::span<const LToolBar::ToolBarItem> kTables[] = {ToolBarButtons, CaptionButtons};
    for (const auto& [variant, button] : RenamedButtons) {
        if (button.command == command && IsVariantOn(variant)) return button;
    }
    for (const auto& table : kTables) {
        const auto found = std::ranges::find(table, command, &LToolBar::ToolBarItem::command);
        if (found != table.end()) return *found;
    }
    return kLine;
}

void MVToolbars::BuildToolbars(LWindow& window) {
    const ButtonFilter filter;
    // Owns the buttons of the tabs until InitTabs has run. When it grows, the inner vectors are
    // moved and their elements stay where they are.
    std::vector<std::vector<LToolBar::ToolBarItem>> rows;
    std::vector<LToolBar::Tab> tabs;
    for (const LToolBarTab& tab : ToolBarTabs) {
        std::vector<int> commands(tab.buttons.begin(), tab.buttons.end());
        // Has to happen before the filter, while the list still has the order and the separators
        // that PutSavingFirst relies on.
        if (tab.id == kTabHome && IsVariantOn("Savevideohtml5")) PutSavingFirst(commands);
        std::vector<LToolBar::ToolBarItem> row;
        for (const int command : commands) {
            // Zeros stand for separators and pass unfiltered. Those left without neighbours are
            // removed below.
            if (!command || filter.HasButton(tab.id, command)) row.push_back(FindToolBarButton(command));
        }
        DropLooseLines(row, [](const LToolBar::ToolBarItem& item) { return item.kind == LToolBar::Separator; });
        // A tab whose buttons were all filtered out is left out as well.
        if (row.empty() || !filter.HasTab(tab.id)) continue;
        tabs.push_back({tab.id, tab.title, rows.emplace_back(std::move(row))});
    }
    bar_.InitTabs(window, kToolBar, tabs, MainWindowKeyTable);
    bar_.SetCaptionButtons(CaptionButtons);
    for (const LToolBar::ToolBarItem& button : ToolBarButtons) {
        // Update goes through the registered commands only, so it wouldn't disable a button
        // without a command.
        if (!session_.commands.Find(button.command)) bar_.EnableCommand(button.command, false);
    }
    bar_.SetDropDownCommand(kCmdOpenProjectSplitButton, kCmdOpenProjectMenu);
    bar_.HideCommand(kCmdOtherPrograms, !session_.commands.Find(kCmdOtherPrograms));
    const bool hasPages = !BuildProductUrl().empty() || !ReadSetting("ServiceHosts", "MakerPage").empty();
    bar_.ShowShareIcons(hasPages);
}

void MVToolbars::Update() {
    for (const auto& [id, command] : session_.commands.GetAll()) {
        if (command.lastId) continue;  // ranges of commands occur only in menus
        const bool enabled = session_.commands.IsEnabled(session_, id);
        bar_.EnableCommand(id, enabled);
        const std::string reason = enabled ? "" : session_.commands.GetDisabledReason(session_, id);
        // A disabled button explains why it can't be used. Without a reason, the usual tooltip is
        // set again, which also replaces an explanation from an earlier update.
        bar_.SetCommandTooltip(id, reason.empty() ? FindToolBarButton(id).toolTip : reason);
        if (command.isChecked) bar_.CheckCommand(id, command.isChecked(session_));
    }
    // These captions depend on the state of the session. They come after the loop, which would
    // overwrite them with the fixed tooltips.
    if (session_.GetUndoSteps().CanUndo()) {
        bar_.SetCommandTooltip(kCmdUndo, session_.GetUndoSteps().GetUndoCaption());
    }
    if (session_.GetUndoSteps().CanRedo()) {
        bar_.SetCommandTooltip(kCmdRedo, session_.GetUndoSteps().GetRedoCaption());
    }
    if (session_.commands.IsEnabled(session_, kCmdCopy)) {
        bar_.SetCommandTooltip(kCmdCopy, GetCopyCaption(session_));
    }
    if (session_.commands.IsEnabled(session_, kCmdPaste)) {
        bar_.SetCommandTooltip(kCmdPaste, GetPasteCaption(session_));
    }
}

std::vector<MVCommand> MVToolbars::ListCommands(LWindow& window) const {
    std::vector<MVCommand> commands = {
        {.id = kCmdOpenProjectMenu},
        {.id = kCmdAddObjectMenu,
         .isEnabled = HasComposition,
         .isChecked =
             [](const MVEditorSession& session) {
                 // Checked for tools outside this list. A new tool that doesn't add objects has to
                 // be entered here, or the button will look active with it.
                 static constexpr MVTool kOthers[] = {MVTool::Select, MVTool::Text,    MVTool::AnimatedText,
                                                      MVTool::Eraser, MVTool::Restore, MVTool::Fill};
                 return std::ranges::count(kOthers, session.GetTool()) == 0;
             },
         .texts = {"Новый объект", "", "",
                   IsVariantOn("Addobjectstext") ? "Создать новый проект с помощью инструмента «Добавление объектов»"
                                                 : ""}},
        {.id = kCmdSaveVideoMenu, .isEnabled = HasComposition, .texts = {"Сохранить видео"}},
        {.id = kCmdDrawingToolsMenu,
         .isEnabled = HasComposition,
         .texts = {"Инструменты рисования", "", "",
                   "Создать новый проект с помощью инструмента «Инструменты рисования»"}},
        {.id = kCmdNestedCompositionMenu, .isEnabled = HasComposition, .texts = {"Композиция"}},
        {.id = kCmdBlendingMenu,
         .isEnabled = HasVisibleTarget,
         .texts = {"Режим смешивания"},
         .explain =
             [](const MVEditorSession& session) {
                 // Gives a text only for a sound object; without a target, or with another kind,
                 // it is empty.
                 const MVObject* const target = session.GetTargetObject();
                 const bool isSound = target && target->Type() == MVNodeType::SoundObject;
                 return isSound ? "Выделить изображение, видео или фигуру, чтобы использовать «Режим наложения»" : "";
             }},
        {.id = kCmdEffectMenu, .isEnabled = HasTarget, .texts = {"Эффект"}},
        {.id = kCmdVideoEffectMenu,
         .isEnabled = CanAddVideoEffect,
         .texts = {"Эффекты", "", "Выбрать фигуру, изображение или видео для добавления эффектов"}},
        {.id = kCmdSoundEffectMenu,
         .isEnabled = HasSoundTarget,
         .texts = {"Звуковые эффекты", "", "Выбрать аудио для добавления звуковых эффектов"}},
    };
    for (MVCommand& command : commands) {
        // The menu for opening projects hangs below the split button, which has another number.
        // The other menus open below the button with their own number.
        const int button = command.id == kCmdOpenProjectMenu ? kCmdOpenProjectSplitButton : command.id;
        // Keeps a pointer to this object and a reference to the window, so both must outlive the
        // returned commands. The numbers are copied, because `command` changes with each round.
        command.run = [=, this, &window, id = command.id](MVEditorSession&) { ShowToolbarPopup(window, id, button); };
    }
    return commands;
}

void MVToolbars::ShowToolbarPopup(LWindow& window, int command, int button) const {
    const platform::Rect place = bar_.GetCommandRect(button);
    if (const std::optional<LMenu> menu = menus_.BuildButtonMenu(command)) {
        // Opens at the lower left corner of the button. If there is no menu for the command,
        // nothing is shown.
        menu->TrackPopup(window, {place.x, place.bottom()});
    }
    if (command == kCmdAddObjectMenu) MarkHelpOverlaySeen();  // the user has found the menu without it
}
