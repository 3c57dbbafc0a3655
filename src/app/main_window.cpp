#include "app/main_window.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "app/cloud_files.h"
#include "app/command_tables.h"
#include "app/options/options_dialog.h"
#include "app/suite/commands.h"
#include "app/window_commands.h"
#include "canvas/character/character_wizard.h"
#include "canvas/tools/tools.h"
#include "controls/text/text_input.h"
#include "corelib/base/clock.h"
#include "corelib/files/path.h"
#include "corelib/os/program.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/commands/time_commands.h"
#include "editor/conditions.h"
#include "editor/messages.h"
#include "export/pages/disc_page.h"
#include "export/pages/upload_page.h"
#include "export/run/discs.h"
#include "export/run/uploads.h"
#include "export/save_html5.h"
#include "panels/library/library_commands.h"
#include "panels/objects/composition_dialogs.h"
#include "panels/record/record_audio_dialog.h"

namespace {

constexpr int64_t kLeastThought = 500;  // in milliseconds; nobody reads a question faster

bool IsFrom(int command, int first, int last) { return command >= first && command <= last; }

// True for masks, effects and blending modes, which the selected objects get.
bool IsForObjects(int command) {
    return command == kCmdNewMask || command == kCmdMaskButton ||
           IsFrom(command, kCmdFirstVideoEffect, kCmdLastSoundEffect) ||
           IsFrom(command, kCmdFirstBlending, kCmdLastBlending);
}

// Any command finishes a shape or text that is being drawn, but for those that take a part of it or bring it back. The
// other tools last until one is chosen, and the eraser and the fill tool also until objects get something new.
bool EndsTool(int command, MVTool tool) {
    if (command == kCmdStop || command == kCmdSelectTool) return true;
    switch (tool) {
        case MVTool::Pencil:
        case MVTool::Line: return false;
        case MVTool::Eraser:
        case MVTool::Restore:
        case MVTool::Fill: return IsForObjects(command) || IsFrom(command, kCmdFirstComposition, kCmdLastComposition);
        default:  // the commands from the pencil on choose a tool or change its brush
            return command != kCmdUndo && command != kCmdRedo && command != kCmdDelete && command != kCmdCut &&
                   !(command == kCmdPaste && DrawsPaths(tool)) && !IsFrom(command, kCmdPencil, kCmdThickerBrush);
    }
}

// A drag computes each step from the values at the press. It would bring back deleted keys and drop pasted ones, move
// the next vertex, or change the object at another time, too. Copy needs the selection that a click makes at its end.
bool EndsDrag(int command) {
    return command == kCmdDelete || command == kCmdCut || command == kCmdCopy || command == kCmdPaste ||
           (command >= kCmdPlay && command <= kCmdGoToEnd);
}

// After a key or an effect was deleted, its object would be next. Pasted objects would lie exactly on each other. So a
// held key or a double click means these commands once.
bool IsForOnce(int command) { return command == kCmdDelete || command == kCmdCut || command == kCmdPaste; }

bool IsTyped(const platform::KeyEvent& event) {
    return !event.text.empty() && !(event.mods & ~(platform::Shift | platform::CapsLock));
}

bool IsLetterOrDigit(char first) { return std::isalnum(static_cast<unsigned char>(first)) || (first & 0x80); }

}  // namespace

MainDialog::MainDialog() {
    recovery_.Attach(session_);
    session_.SetPanes(&controls_);
    files_.addMedia = [this](const editor::AddFiles& files) {
        controls_.FinishTyping();  // otherwise, the open field would lie over another row
        media_.AddFiles(files);
    };
    files_.findMissingMedia = [this] { media_.FindMissingFiles(); };
    files_.finishTyping = [this] { controls_.FinishTyping(); };
    files_.readChangedFiles = [this] { changedFiles_.ReadNow(); };
    files_.sampleOpened = [this] { startUp_.SampleOpened(); };
    if (controls_.GetMediaBin()) media_.showBin = [this] { controls_.ShowMediaBin(); };
    notifications_.show = [this](const std::string& text, const auto& buttons, int closeCommand) {
        if (!IsCreated() || infoBar_.IsShown() || !GetNativeWindow()->isKey()) return false;
        infoBar_.Show(text, buttons, closeCommand);
        return true;
    };
    AddCommands();
    TakeRequests();
    recentFiles_.onChange = [this] {
        if (IsCreated()) menus_.BuildRecentMenu();
    };
    connections_.push_back(
        session_.fileChanged.Connect([this] { SetDocument(session_.GetPath(), session_.IsModified()); }));
    drops_.AcceptFiles([this](const std::vector<std::string>& paths, platform::Point) { files_.AddFiles({paths}); });
}

MainDialog::~MainDialog() {
    DestroyWindow();
    recovery_.Postpone();
    session_.SetPanes(nullptr);
}

void MainDialog::Build() {
    BuildMenus(menus_.ListMenuBarRows(), MainWindowKeyTable);
    menus_.FinishMenuBar();
    AddProgramMenus();
    toolbars_.BuildToolbars(*this);
    statusBar_.Create(*this);
    statusBar_.SetParts({-1});
    statusBar_.SetPartText(0, FormatString("Morvane v %s by Tessaly Software", kProgramVersion));
    infoBar_.SetUp(*this);
    controls_.BuildViews(*this);
    controls_.GetCanvas().TakeKeyboard();
    drops_.AttachToWindow(*this);
    SetDocument(session_.GetPath(), session_.IsModified());
    notifications_.Start();
}

void MainDialog::TearDown() {
    notifications_.Stop();
    startUp_.Stop();
    session_.GetPlayback().Stop();
    drops_.DetachAll();
    controls_.DestroyViews();
}

void MainDialog::Layout(platform::Rect area) {
    infoBar_.Layout(area);
    controls_.Layout(area);
}

void MainDialog::OpenDocuments(const std::vector<std::string>& arguments) {
    const bool hasDocument = !arguments.empty();
    hasDocument ? startUp_.HasDocument() : startUp_.StartedWithoutDocument();
    const LWindowId self = Id();  // the window can be closed while any of these steps asks or loads
    const bool isRecovered = recovery_.RecoverAutosavedProject();
    if (!FindWindow(self)) return;
    if (const auto goOn = std::exchange(onRecoveryOffered, nullptr)) goOn();
    if (isRecovered) {
        files_.proposedPath = recovery_.GetProjectPath();
        files_.LetSoundBeHeard();
        media_.FindMissingFiles();
        if (!FindWindow(self)) return;
        // Documents aren't opened over the recovered changes, not even those that arrived during the question.
        const std::vector<std::string> later = DropWaitingDocuments(), &dropped = later.empty() ? arguments : later;
        if (!dropped.empty()) {
            files_.notice = FormatString(recovery_.HasNewerFile()
                                             ? "Вместо «%s» открыт восстановленный проект. Его файл был сохранен позже."
                                             : "Вместо «%s» открыт восстановленный проект с последними изменениями.",
                                         GetFileName(dropped.back()));
            infoBar_.Show(files_.notice);
        }
    } else if (hasDocument) {
        files_.OpenDocuments(arguments);
    }
    const bool hasRecording = FindWindow(self) && OfferInterruptedRecording(session_, *this);
    const bool hasSketch = FindWindow(self) && sketches_.OfferUnfinished();
    if (!isRecovered && !hasDocument && !hasRecording && !hasSketch && FindWindow(self)) startUp_.NothingRecovered();
}

void MainDialog::ShowOptions() {
    const LWindowId self = Id();
    if (!ShowOptionsDialog(*this, [this] { return session_.GetFileCache().ClearCache(); }) || !FindWindow(self)) return;
    session_.GetRender().SetSmoothImages(ReadSettingBool("Settings", "InterpolationModePreview", false));
    session_.GetRender().Clear();
    session_.Notify({MVChange::Structure});
}

// Commands

void MainDialog::AddCommands() {
    MVCommandTable& commands = session_.commands;
    for (MVCommand& command : ListEditCommands())
        commands.Add({controls_.ForMediaBinToo(controls_.GetTimeline().ForSlidesToo(std::move(command)))});
    commands.Add(ListObjectCommands());
    commands.Add(ListTimeCommands());
    commands.Add(ListToolCommands());
    commands.Add(ListPageCommands());
    commands.Add(ListWindowCommands(*this));
    commands.Add(ListSuiteCommands(*this));
    commands.Add(files_.ListCommands());
    commands.Add(ListCloudCommands(*this, files_, [this] { sketches_.KeepUsed(); }));
    commands.Add(media_.ListCommands());
    commands.Add(ListLibraryCommands(*this));
    commands.Add(sketches_.ListCommands());
    commands.Add(ListCompositionCommands(*this));
    commands.Add(ListCharacterCommands(*this));
    commands.Add(ListRecordingCommands(*this));
    const auto makeUploadPage = [](const MVExportContext& context) {
        return std::make_unique<LUploadExportPage>(context);
    };
    const auto makeDiscPage = [](const MVExportContext& context) { return std::make_unique<LDiscExportPage>(context); };
    const MVExportHost exportHost = {
        .prepare = [this] { return files_.PrepareExport(); },
        .readChangedFiles = files_.readChangedFiles,
        .services = {.uploads = MakeUploadService(makeUploadPage), .discs = MakeDiscService(makeDiscPage)}};
    commands.Add(ListExportCommands(*this, exportHost));
    commands.Add({GetHtml5Command(*this, exportHost)});
    commands.Add(notifications_.ListCommands());
    commands.Add(toolbars_.ListCommands(*this));
    commands.Add(controls_.ListCommands());
    commands.Add(controls_.GetTimeline().ListCommands());
    const auto wind = [this](int direction) {
        return [this, direction](MVEditorSession&) {
            const int64_t held = GetSteadyMilliseconds() - keyDownSince_;
            controls_.GetTimeline().StepTime(direction * GetWindingStep(held));
        };
    };
    commands.Add({{.id = kCmdOptions, .run = [this](MVEditorSession&) { ShowOptions(); }},
                  {.id = kCmdRewind, .isEnabled = HasObjects, .run = wind(-1)},
                  {.id = kCmdForward, .isEnabled = HasObjects, .run = wind(1)}});
}

void MainDialog::OnCommand(int id, int notifyCode) {
    if (IsForOnce(id) && notifyCode == static_cast<int>(LControlEvent::DoubleClick)) return;
    if ((id == kCmdStop || id == kCmdUndo) && session_.GetUndoSteps().IsInEdit()) {
        return session_.Undo();  // takes back the drag, also while a text is edited
    }
    controls_.FinishTyping();                                          // the command applies to what was typed
    if (id == kCmdStop && controls_.GetCanvas().CancelDrag()) return;  // it has changed nothing
    const bool deletes = id == kCmdDelete || id == kCmdCut;
    // The click that has closed a menu hasn't selected the object on which it was.
    if (deletes && platform::currentKey() && platform::isMenuJustLeft()) return;
    // Quick users press Delete before they have released the mouse.
    if (id != kCmdStop && id != kCmdUndo && id != kCmdRedo) controls_.FinishClick();
    // Playback has left the slide that was clicked. Another one isn't meant.
    const bool wasPlaying = session_.GetPlayback().IsPlaying();
    if (deletes && wasPlaying && controls_.GetTimeline().IsSlideMeant()) return session_.GetPlayback().Stop();
    // What is selected may be on a slide that playback has left. Then it is deselected now.
    if (session_.showsStoryboard && (deletes || IsForObjects(id))) session_.GetPlayback().Stop();
    if (EndsDrag(id)) controls_.EndDrag();
    if (EndsTool(id, session_.GetTool())) {
        const bool finishes = id == kCmdStop || id == kCmdSelectTool || id == kCmdFinishShape;
        if (DrawsPaths(session_.GetTool())) finishes ? EndEditMode(session_) : LeaveEditMode(session_);
        session_.SetTool(MVTool::Select);
    }
    if (!session_.commands.Run(session_, id)) LMainWindow::OnCommand(id, notifyCode);
}

void MainDialog::UpdateControls() {
    if (!IsCreated()) return;
    toolbars_.Update();
    menus_.Update();
}

// Keys. The edits made by the repeats of a held key become one undo step.

bool MainDialog::IsTypingHere() const { return dynamic_cast<const LTextInput*>(GetNativeWindow()->focus()); }

// True after a click on a slide or file: Delete is for it, although a text is edited.
bool MainDialog::HasClickedItem() {
    const MVMediaBin* const bin = controls_.GetMediaBin();
    return (bin && bin->HasKeyboard()) || controls_.GetTimeline().AreSlidesFocused();
}

bool MainDialog::IsBusyHere() const {
    return platform::buttonHeld(0) || platform::isMenuOpen() || platform::modalWindow() || IsTypingHere();
}

// Clicks beside the text editor, dialogs and other programs give the keyboard to this window. The text gets it back as
// soon as nothing here needs it.
void MainDialog::LetUserWriteOn() {
    MVCanvas& canvas = controls_.GetCanvas();
    if (!canvas.IsTextEdited() || !GetNativeWindow()->isKey()) return;
    const bool isNeeded = session_.GetPlayback().IsPlaying() || IsBusyHere() || HasClickedItem();
    isNeeded ? writing_.start(kWritingPause) : canvas.ReturnKeyboardToText();
}

// While a text is edited, what is typed is for the text, also during playback and after a click on a slide; otherwise,
// letters would choose tools. Only Space is for playback, from its start until another key or a click: in the text, it
// would replace what is selected.
bool MainDialog::TakesKeyBesideText(const platform::KeyEvent& event) {
    MVCanvas& canvas = controls_.GetCanvas();
    if (event.kind != platform::KeyEvent::Down || !canvas.IsTextEdited()) return false;
    const bool isInText = canvas.HasTextKeyboard();
    if (!isInText && (event.target != GetNativeWindow() || IsBusyHere())) return false;

    const bool plays = isSpaceForPlayback_ || (!isInText && HasClickedItem());
    if (plays && MakeKeyFromEvent(event) == LKey(' ')) {
        if (event.repeat) return true;
        session_.commands.Run(session_, kCmdPlay);
        ShowWindow(true);  // the next Space pauses again
        return true;
    }
    const bool isTyped = IsTyped(event) || MakeKeyFromEvent(event) == LKey(LKey::Backspace);
    if (isTyped || isInText) isSpaceForPlayback_ = false;
    if (!isTyped || isInText) return false;
    canvas.TypeText(event.text);
    return true;
}

// Letters that are typed before a text is begun choose tools. The user takes them back by Backspace, and doesn't want
// to delete a slide or an object for each of them.
bool MainDialog::TakesLetterBack(const platform::KeyEvent& event) {
    if (event.kind != platform::KeyEvent::Down) return false;
    const bool isBackspace = MakeKeyFromEvent(event) == LKey(LKey::Backspace);
    if (IsTyped(event)) {
        isLetterLast_ |= IsLetterOrDigit(event.text[0]);  // blanks and signs such as "+" may be shortcuts
    } else if (!isBackspace) {
        isLetterLast_ = false;
    }
    const bool isInText = dynamic_cast<const platform::TextField*>(event.target->focus());
    return isBackspace && isLetterLast_ && !isInText && !controls_.GetCanvas().IsTextEdited() &&
           !platform::modalWindow();
}

bool MainDialog::MovesSelection(LKey key, bool isRepeated) {
    if (IsTypingHere()) return false;  // the times below the canvas don't use Up, Down and the page keys
    constexpr LKey kKeys[] = {LKey::Left, LKey::Right, LKey::Up, LKey::Down, LKey::PageUp, LKey::PageDown};
    if (!isRepeated && std::ranges::count(kKeys, LKey(key.code & ~uint32_t{LKey::Shift})) > 0) {
        controls_.FinishClick();  // as for Delete, the mouse may not be released yet
        controls_.EndDrag();
    }
    return controls_.GetCanvas().NudgeByKey(key) || ChangeStackingOrder(session_, key, isRepeated);
}

bool MainDialog::OnKeyDown(LKey key) {
    // While a value is typed in the timeline, keys that its field doesn't use would act on objects.
    if (controls_.GetTimeline().GetField().IsEditing() && !(key.Modifiers() & LKey::Command)) return true;
    keyDownSince_ = GetSteadyMilliseconds();
    session_.EndMerging();
    if (key == LKey(LKey::Control | LKey::Tab) || key == LKey(LKey::Command | LKey::Tab)) {
        ShowNextComposition(session_);
        return true;
    }
    if (key == LKey(' ') && controls_.GetCanvas().HoldSpace()) return true;
    return MovesSelection(key, false) || HandleStandardShortcut(*this, key, MainWindowKeyTable);
}

bool MainDialog::OnKeyRepeat(LKey key) {
    if (IsForOnce(FindCommandOfKey(MainWindowKeyTable, key)) || key == LKey::Backspace) return true;
    return controls_.GetTimeline().GetField().IsEditing() || MovesSelection(key, true) || key == LKey(' ') ||
           HandleStandardShortcut(*this, key, MainWindowKeyTable);
}

bool MainDialog::OnKeyUp(LKey key) {
    keyDownSince_ = 0;
    if (key == LKey(' ') && controls_.GetCanvas().ReleaseSpace()) {
        return HandleStandardShortcut(*this, key, MainWindowKeyTable);
    }
    return LMainWindow::OnKeyUp(key);
}

// Requests

void MainDialog::TakeRequests() {
    connections_.push_back(session_.GetPlayback().stateChanged.Connect([this] {
        if (session_.GetPlayback().IsPlaying()) isSpaceForPlayback_ = controls_.GetCanvas().IsTextEdited();
    }));
    MVRequests& requests = session_.requests;
    connections_.push_back(requests.Take<editor::ShowInfo>([this](const auto& info) { infoBar_.Show(info.text); }));
    connections_.push_back(requests.Take<editor::HideInfo>([this](const auto& info) {
        if (infoBar_.Shows(info.text)) infoBar_.Hide();
    }));
    connections_.push_back(requests.Take<editor::ShowFailure>(
        [this](const auto& failure) { ShowError(this, failure.text, failure.headline); }));
    connections_.push_back(requests.Take<editor::AskUser>([this](const auto& question) {
        LMessageBox box{.message = question.headline, .detail = question.text, .buttons = {question.yes, question.no}};
        // It comes unexpectedly after a drag, when quick users may already press Space for playback.
        const platform::EventFilter filter({}, [opened = GetSteadyMilliseconds()](const platform::KeyEvent& event) {
            return event.repeat || GetSteadyMilliseconds() - opened < kLeastThought;
        });
        *question.answer = box.DoModal(this) == 1;
    }));
    connections_.push_back(requests.Take<editor::DoLongTask>([this](const auto& request) {
        (void)RunTask(this, {.title = request.title, .delay = kWaitDelay}, [&](LTaskContext& task) {
            request.run(task);
            return LResult::Done;
        });
    }));
    connections_.push_back(requests.Take<editor::ShowCommandHint>([this](const auto& hint) {
        const bool isInMenu = hint.command == kCmdFill || hint.command == kCmdEraser;
        toolBar_.ShowCommandHint(isInMenu ? kCmdDrawingToolsMenu : hint.command, hint.text);
    }));
    connections_.push_back(requests.Take<editor::ShowToolNeedsProject>(
        [this](const auto& offer) { ShowToolNeedsProject(session_, *this, offer.tool); }));
    connections_.push_back(requests.Take<editor::AddFiles>([this](const auto& files) { files_.AddFiles(files); }));
    connections_.push_back(requests.Take<editor::ReplaceObjectSource>(
        [this](const auto& request) { media_.ReplaceObjectSource(request.object); }));
}
