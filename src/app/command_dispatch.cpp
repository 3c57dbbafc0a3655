// One table of what the editor's commands do and when they can be given. Menus, toolbar, keys and panes all end here.
// A command without a row is greyed wherever app/command_tables.h lists it.
#include <algorithm>

#include "app/command_tables.h"
#include "app/main_window.h"
#include "app/program/web_links.h"
#include "corelib/text/format.h"

namespace {

// Makes a plain function out of a method and its fixed arguments, so that a row can hold a simple
// pointer: Run<&MainDialog::StepFrames, -1> calls window.StepFrames(-1).
template <auto operation, auto... arguments>
void Run(MainDialog& window) {
    (window.*operation)(arguments...);
}

}  // namespace

// A row for one id. OnCommand tests `need` before it calls `run`, so the methods in the table are
// called from there only when their condition holds.
struct MainDialog::Command {
    int id;
    Need need;
    // May be null for a row that only has a condition; OnCommand then runs nothing.
    void (*run)(MainDialog& window);

    // For who gives it in vain. Without texts of its own the name of the tool makes the usual ones.
    const char* tool = "";
    // Shown if the composition has no objects yet. Without a tool name it is the only text,
    // whatever the reason.
    const char* nothingThere = "";
    // Shown if there are objects and the need still isn't met.
    const char* notNow = "";
};

// Consecutive ids that share a condition and a method. Both ends belong to the range.
struct MainDialog::CommandRange {
    int first, last;
    Need need;
    void (MainDialog::*run)(int offset);
};

// The array is static, so the span and the pointers that FindRow returns from it stay valid. The
// rows need no order, as long as no id appears twice: the first one found counts.
std::span<const MainDialog::Command> MainDialog::GetCommands() {
    static constexpr Command kCommands[] = {
        {kCmdNewProject, Need::FileCommands, Run<&MainDialog::StartNewProject>},
        {kCmdNewProjectButton, Need::FileCommands, Run<&MainDialog::StartNewProject>},
        {kCmdOpenProject, Need::FileCommands, Run<&MainDialog::ChooseProject>},
        {kCmdOpenProjectButton, Need::FileCommands, Run<&MainDialog::ChooseProject>},
        {kCmdOpenProjectSplitButton, Need::FileCommands, Run<&MainDialog::ChooseProject>},
        {kCmdOpenProjectMenu, Need::FileCommands, Run<&MainDialog::ShowOpenProjectMenu>},
        {kCmdRecentProjects, Need::FileCommands, nullptr},  // opens its menu
        {kCmdNothingToChoose, Need::Never, nullptr},
        {kCmdSaveProject, Need::Changes, Run<&MainDialog::Save>},
        {kCmdSaveProjectAs, Need::Composition, Run<&MainDialog::SaveAs>},
        {kCmdBackupProject, Need::Composition, Run<&MainDialog::BackUpProject>},
        {kCmdFreeDiskSpace, Need::Nothing, Run<&MainDialog::FreeDiskSpace>},

        {kCmdUndo, Need::UndoStep, Run<&MainDialog::Undo>, "", "Отменять нечего"},
        {kCmdRedo, Need::RedoStep, Run<&MainDialog::Redo>, "", "Повторять нечего"},
        {kCmdCut, Need::Selection, Run<&MainDialog::Cut>, "", "Вырезать нечего"},
        {kCmdCopy, Need::Selection, Run<&MainDialog::Copy>, "", "Копировать нечего"},
        {kCmdPaste, Need::CopiedItem, Run<&MainDialog::Paste>, "", "Вставлять нечего"},
        {kCmdSelectAll, Need::UnselectedItem, Run<&MainDialog::SelectAll>, "Выбрать все", "Выбирать нечего",
         "Все объекты уже выбраны"},
        {kCmdDelete, Need::Selection, Run<&MainDialog::RemoveSelected>, "Удалить", "Удалять нечего"},
        {kCmdRename, Need::Selection, Run<&MainDialog::Rename>},
        {kCmdRotateLeft, Need::Composition, Run<&MainDialog::RotateSelected, -5.0>},
        {kCmdRotateRight, Need::Composition, Run<&MainDialog::RotateSelected, 5.0>},
        {kCmdSelectTool, Need::Composition, Run<&MainDialog::EndEditMode>, "Выбрать"},
        {kCmdStop, Need::Objects, Run<&MainDialog::Stop>},

        {kCmdAddObjectMenu, Need::Composition, Run<&MainDialog::ShowAddObjectMenu>, "Новый объект"},
        {kCmdRectangle, Need::Composition, Run<&MainDialog::ChooseTool, MVCanvasTool::Rectangle>, "Прямоугольник"},
        {kCmdEllipse, Need::Composition, Run<&MainDialog::ChooseTool, MVCanvasTool::Ellipse>, "Эллипс"},
        {kCmdParentObject, Need::Composition, Run<&MainDialog::AddParentObject>, "Родитель"},
        {kCmdNestedCompositionMenu, Need::Composition, Run<&MainDialog::ShowCompositionMenu>, "Композиция"},
        {kCmdMaskButton, Need::Picture, Run<&MainDialog::AddMask>, "Маска"},
        {kCmdNewMask, Need::Picture, Run<&MainDialog::AddMask>, "Маска"},
        {kCmdRemoveMasks, Need::Masks, Run<&MainDialog::RemoveAllMasks>},
        {kCmdBlendingMenu, Need::Picture, Run<&MainDialog::ShowBlendingMenu>, "Режим смешивания"},
        {kCmdEffectMenu, Need::Unlocked, Run<&MainDialog::ShowEffectMenu>, "Эффект"},
        {kCmdVideoEffectMenu, Need::Picture, Run<&MainDialog::ShowVideoEffectMenu>, "Эффекты", "",
         "Выбрать фигуру, изображение или видео для добавления эффектов"},
        {kCmdSoundEffectMenu, Need::Sound, Run<&MainDialog::ShowSoundEffectMenu>, "Звуковые эффекты", "",
         "Выбрать аудио для добавления звуковых эффектов"},
        {kCmdRemoveAllEffects, Need::Effects, Run<&MainDialog::RemoveAllEffects>},
        {kCmdRemoveVideoEffects, Need::VideoEffects, Run<&MainDialog::RemoveVideoEffects>},
        {kCmdRemoveSoundEffects, Need::SoundEffects, Run<&MainDialog::RemoveSoundEffects>},

        {kCmdPlay, Need::Objects, Run<&MainDialog::TogglePlayback>},
        {kCmdPlayNormal, Need::Objects, Run<&MainDialog::Play, kCmdPlayNormal>},
        {kCmdPlaySlow, Need::Objects, Run<&MainDialog::Play, kCmdPlaySlow>},
        {kCmdPlayFast, Need::Objects, Run<&MainDialog::Play, kCmdPlayFast>},
        {kCmdLoop, Need::Objects, Run<&MainDialog::ToggleLoop>},
        {kCmdGoToStart, Need::Objects, Run<&MainDialog::GoToStart>},
        {kCmdGoToEnd, Need::Objects, Run<&MainDialog::GoToEnd>},
        {kCmdStepBack, Need::Objects, Run<&MainDialog::StepFrames, -1>},
        {kCmdStepForward, Need::Objects, Run<&MainDialog::StepFrames, 1>},
        {kCmdRewind, Need::Objects, Run<&MainDialog::Wind, -1>},
        {kCmdForward, Need::Objects, Run<&MainDialog::Wind, 1>},
        {kCmdPreviousKey, Need::Objects, Run<&MainDialog::GoToKey, -1>},
        {kCmdNextKey, Need::Objects, Run<&MainDialog::GoToKey, 1>},
    };
    return kCommands;
}

// The methods get the distance from `first`, so 0 stands for the first id of a range. Since single
// rows are searched before the ranges, an id in both would go to its row.
std::span<const MainDialog::CommandRange> MainDialog::GetCommandRanges() {
    static constexpr CommandRange kRanges[] = {
        {kCmdFirstRecentProject, kCmdLastRecentProject, Need::FileCommands, &MainDialog::OpenRecentEntry},
        {kCmdFirstBlending, kCmdLastBlending, Need::Picture, &MainDialog::SetBlending},
        {kCmdFirstVideoEffect, kCmdLastVideoEffect, Need::Picture, &MainDialog::AddVideoEffect},
        {kCmdFirstSoundEffect, kCmdLastSoundEffect, Need::Sound, &MainDialog::AddSoundEffect},
        {kCmdFirstComposition, kCmdLastComposition, Need::Composition, &MainDialog::AddNestedComposition},
    };
    return kRanges;
}

namespace {

// Looks through all selected objects, where one effect of the wanted kind is enough. Without a
// composition nothing counts as selected.
bool HasEffects(const MVSourceComposition* scene, bool forSound) {
    const std::vector<MVObject*> selected = scene ? scene->GetSelectedObjects() : std::vector<MVObject*>();
    return std::ranges::any_of(selected, [=](const MVObject* object) {
        return std::ranges::any_of(object->GetEffects().Effects(), [=](const MVEffect& effect) {
            return IsAudioEffectId(effect.effectId) == forSound;
        });
    });
}

// Pages on the web. They are offered once their host is set up.
struct Page {
    int id;
    LMakerHost host;
    const char* path;

    // Empty as long as the host isn't set up; IsKnown then doesn't count the page as a command.
    std::string GetAddress() const { return BuildMakerUrl(host, path); }
};
constexpr Page kPages[] = {
    {kCmdVideoTutorials, LMakerHost::Site, "/animation/tutorial.html"},
    {kCmdForum, LMakerHost::SecondSite, "/index.php?/forum/morvane/"},
    {kCmdQuestions, LMakerHost::Site, "/animation/ru/faq.html"},
    {kCmdLessons, LMakerHost::Site, "/animation/ru/tutorial.html"},
};

// Keys that the selected objects take before any command does.
struct StackKey {
    LKey key;
    const char* undoName;
    void (MVSourceComposition::*move)();
};
// Shift is part of the key that is compared, so each combination needs a row of its own.
constexpr StackKey kStackKeys[] = {
    {LKey::PageUp, "Переместить вперед", &MVSourceComposition::MoveSelectedForward},
    {LKey::Shift | LKey::PageUp, "На передний план", &MVSourceComposition::BringSelectedToFront},
    {LKey::PageDown, "Переместить назад", &MVSourceComposition::MoveSelectedBackward},
    {LKey::Shift | LKey::PageDown, "На задний план", &MVSourceComposition::SendSelectedToBack},
};

struct NudgeKey {
    LKey key;
    int x, y;
};
constexpr NudgeKey kNudgeKeys[] = {{LKey::Left, -1, 0}, {LKey::Right, 1, 0}, {LKey::Up, 0, -1}, {LKey::Down, 0, 1}};

template <class Row>
const Row* FindRow(std::span<const Row> rows, int command) {
    const auto found = std::ranges::find(rows, command, &Row::id);
    return found == rows.end() ? nullptr : &*found;
}

template <class Range>
const Range* FindRange(std::span<const Range> ranges, int command) {
    const auto found = std::ranges::find_if(
        ranges, [=](const Range& range) { return command >= range.first && command <= range.last; });
    return found == ranges.end() ? nullptr : &*found;
}

}  // namespace

bool MainDialog::IsKnown(int command) {
    const Page* const page = FindRow(std::span<const Page>(kPages), command);
    return FindRow(GetCommands(), command) || FindRange(GetCommandRanges(), command) ||
           (page && !page->GetAddress().empty());
}

// An id that is in neither table has no condition here and may be given. That goes for the web
// pages and for the commands left to LMainWindow.
bool MainDialog::CanGive(int command) const {
    if (const Command* row = FindRow(GetCommands(), command)) return IsMet(row->need);
    const CommandRange* const range = FindRange(GetCommandRanges(), command);
    return !range || IsMet(range->need);
}

void MainDialog::OnCommand(int id, int notifyCode) {
    // Each command ends drawing first. For the drawing tools the order matters: kCmdRectangle
    // chooses its tool further down, and a reset after that would take it away again.
    ChooseTool(MVCanvasTool::Select);
    if (const Command* command = FindRow(GetCommands(), id)) {
        // Tested again here, because a key can give a command whose button is greyed. A row
        // explains the refusal, while a range below ignores the command without a word.
        if (!IsMet(command->need)) return Refuse(*command);
        if (command->run) command->run(*this);
    } else if (const CommandRange* range = FindRange(GetCommandRanges(), id)) {
        if (IsMet(range->need)) (this->*range->run)(id - range->first);
    } else if (const Page* page = FindRow(std::span<const Page>(kPages), id)) {
        OpenAddress(page->GetAddress());
    } else {
        LMainWindow::OnCommand(id, notifyCode);
    }
}

bool MainDialog::IsMet(Need need) const {
    const MVSourceComposition* const scene = project_.GetActiveComposition();
    // The object has to exist, be unlocked and pass the test `suits`, which therefore never gets a
    // null or locked object.
    const auto isTarget = [this](auto&& suits) {
        const MVObject* const object = GetTargetObject();
        return object && !object->Has(MVObject::Locked) && suits(*object);
    };
    switch (need) {
        case Need::Nothing: return true;
        case Need::FileCommands: return fileCommandsEnabled_;
        case Need::Composition: return scene;
        case Need::Objects: return scene && !scene->GetChildren().empty();
        case Need::Selection: return scene && !scene->GetSelectedObjects().empty();
        case Need::Unlocked: return isTarget([](const MVObject&) { return true; });
        case Need::Picture: return isTarget([](const MVObject& o) { return o.Type() != MVNodeType::SoundObject; });
        case Need::Sound: return isTarget([](const MVObject& o) { return o.HasSound(); });
        case Need::Masks: return isTarget([](const MVObject& o) { return !o.GetMasks().GetChildren().empty(); });
        case Need::Effects: return IsMet(Need::VideoEffects) || IsMet(Need::SoundEffects);
        // Two different questions: the target object must be unlocked, while the effects may be on
        // any selected object.
        case Need::VideoEffects: return IsMet(Need::Unlocked) && HasEffects(scene, false);
        case Need::SoundEffects: return IsMet(Need::Unlocked) && HasEffects(scene, true);
        case Need::UnselectedItem: return CanSelectMore();
        // A copied item alone isn't enough, as pasting needs a composition to go to.
        case Need::CopiedItem: return scene && !clipboard_.IsEmpty();
        case Need::UndoStep: return undo_.CanUndo();
        case Need::RedoStep: return undo_.CanRedo();
        case Need::Changes: return modified_;
        case Need::Never: return false;
    }
    // The switch names its cases without a default, which lets a compiler warn when a new need has
    // none. A value without a case counts as not met.
    return false;
}

// Expects that the need isn't met and names the first obstacle: no composition, then no objects,
// then no suitable object chosen. In the last case kCmdMaskButton, which has no `notNow`, gets the
// general text with «Маска» in it. An empty result means that there is nothing to say, as for
// kCmdPlay.
std::string MainDialog::WhyNot(const Command& command) const {
    const std::string tool = command.tool;
    const auto say = [&](const char* text) { return FormatString(text, tool); };
    if (tool.empty()) return command.nothingThere;
    if (!IsMet(Need::Composition)) return say("Создать новый проект для использования инструмента «%s»");
    if (!IsMet(Need::Objects)) {
        return *command.nothingThere ? command.nothingThere
                                     : say("Добавить новый объект для использования инструмента «%s»");
    }
    return *command.notNow ? command.notNow : say("Выберите объект для использования инструмента «%s»");
}

void MainDialog::Refuse(const Command& command) {
    // For a missing composition a tool has this message of its own, so the matching text from
    // WhyNot reaches only the tooltips.
    if (*command.tool && !IsMet(Need::Composition)) return ShowToolNeedsProject(command.tool);
    if (const std::string why = WhyNot(command); !why.empty()) toolBar_.ShowCommandHint(command.id, why);
}

void MainDialog::UpdateControls() {
    for (const Command& command : GetCommands()) {
        const bool isMet = IsMet(command.need);
        toolBar_.EnableCommand(command.id, isMet);
        const std::string why = isMet ? "" : WhyNot(command);
        // Once the command can be given, or if there is no reason to tell, the button gets its
        // usual tooltip back. This replaces a reason set by an earlier call.
        toolBar_.SetCommandTooltip(command.id, why.empty() ? FindToolBarButton(command.id).toolTip : why);
    }
    const MVCanvasTool tool = controls_.GetCanvas().GetTool();
    toolBar_.CheckCommand(kCmdSelectTool, tool == MVCanvasTool::Select);
    toolBar_.CheckCommand(kCmdRectangle, tool == MVCanvasTool::Rectangle);
    toolBar_.CheckCommand(kCmdEllipse, tool == MVCanvasTool::Ellipse);
    toolBar_.CheckCommand(kCmdAddObjectMenu, tool != MVCanvasTool::Select);
    statusBar_.SetPartText(1, GetCanvasHint());
    EnableItems(*menu_.Native());
    UpdateUndoCaptions();
    UpdateClipboardCaptions();
}

std::string MainDialog::GetCanvasHint() const {
    constexpr char kDraw[] =
        "Нажмите на холст и перетащите курсор для добавления фигуры. Удерживайте Shift, чтобы добавить %s";
    switch (controls_.GetCanvas().GetTool()) {
        case MVCanvasTool::Rectangle: return FormatString(kDraw, "квадрат.");
        case MVCanvasTool::Ellipse: return FormatString(kDraw, "круг.");
        case MVCanvasTool::Select: break;
    }
    // Only reached with the Select tool. The hint about panning shows when there is a composition
    // and nothing in it is selected.
    if (!IsMet(Need::Composition) || IsMet(Need::Selection)) return "";
    return "Удерживая клавишу (Пробел) или (Среднюю) кнопку мыши, перетащите мышью, чтобы панорамировать отображение "
           "холста.";
}

// Keys

bool MainDialog::NudgeSelection(LKey key, bool recordUndo) {
    const auto* const nudge = std::ranges::find(kNudgeKeys, key, &NudgeKey::key);
    // False if the key isn't an arrow or the canvas returns false; the callers then try the key
    // elsewhere. The first test also keeps the end of the array from being dereferenced.
    return nudge != std::end(kNudgeKeys) && controls_.GetCanvas().NudgeSelection(nudge->x, nudge->y, recordUndo);
}

// The order decides who gets a key: switching compositions, then nudging, then the stacking keys,
// and last the shortcuts of the window. The first that takes it ends the search.
bool MainDialog::OnKeyDown(LKey key) {
    keyDownSince_ = Now();
    if (key == LKey(LKey::Control | LKey::Tab) || key == LKey(LKey::Command | LKey::Tab)) return ShowNextComposition();
    if (NudgeSelection(key, true)) return true;
    const auto* const stackKey = std::ranges::find(kStackKeys, key, &StackKey::key);
    // Without a selection the key goes on to the shortcuts. With one there surely is an active
    // composition, so the pointer below isn't null.
    if (stackKey != std::end(kStackKeys) && IsMet(Need::Selection)) {
        // Comes before the move, because the step has to keep the state to which undo returns.
        RecordUndoStep(stackKey->undoName);
        (project_.GetActiveComposition()->*stackKey->move)();
        ProjectChanged();
        return true;
    }
    return HandleStandardShortcut(*this, key, MainWindowKeyTable);
}

// What a key does while it is held down is one edit.
bool MainDialog::OnKeyRepeat(LKey key) {
    // With false no further undo step is asked for: the first press has already asked for one,
    // which stands for the whole movement.
    if (NudgeSelection(key, false)) return true;
    const auto* const stackKey = std::ranges::find(kStackKeys, key, &StackKey::key);
    // The repeats of Space and of the stacking keys count as handled but do nothing, so holding
    // PageUp moves the selection only once. Other keys repeat their shortcut.
    const bool isHeld = key == LKey(' ') || (stackKey != std::end(kStackKeys) && IsMet(Need::Selection));
    return isHeld || HandleStandardShortcut(*this, key, MainWindowKeyTable);
}
