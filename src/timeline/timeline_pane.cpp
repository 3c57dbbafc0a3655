/*
 * Builds and lays out the parts of the timeline and keeps them in step with the session. Changes
 * reach ShowChange, which binds another composition if needed, adjusts the shared scale_ and then
 * repaints; the parts report back through callbacks set in the constructor, and a new scale leads
 * to ShowScale. The visible part of each composition is kept in scales_ under its serial, and
 * shown_ names the current one. The storyboard and the curve editor exclude each other, which
 * ShowStoryboard and ShowCurves take care of. When a project is read, ShowStoredComposition has to
 * run before ReadStateField.
 */
#include "timeline/timeline_pane.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "corelib/base/random.h"
#include "corelib/os/help.h"
#include "corelib/settings/settings.h"
#include "editor/command_ids.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/selection_commands.h"
#include "editor/commands/time_commands.h"
#include "editor/conditions.h"
#include "editor/dragged_media.h"
#include "editor/edit.h"
#include "editor/messages.h"
#include "editor_dialogs/menu_parts.h"
#include "editor_dialogs/time_dialogs.h"
#include "gui/paint/picture_ids.h"
#include "model/time_math.h"
#include "project/app_settings.h"
#include "timeline/ruler/bookmark_dialog.h"

namespace {

enum ControlId {
    kRuler = 300,
    kScrubSound,
    kSnapping,
    kCurveEditor,
    kCurves,
    kDuration = 306,
    kHelp = 310,
    kMoveUp,
    kMoveDown,
    kRows = 320,
    kValueField,
    kValueTyped,
    kValueCancelled,
    kStatus,
    kStoryboard,
    kSlideTimes,
    kSlideBar = 8001,
    kSlidesScrolled,
};

// For toggles, toolTip is only a start: ShowToolTips replaces it during Build and after each
// change of the check mark, so the one of the curve editor can be empty.
struct Button {
    int id, picture;
    const char* toolTip;
    bool isToggle;
};
constexpr Button kLeftButtons[] = {
    {kScrubSound, LPicture::ScrubSound, "Включить прокрутку звука на временной шкале", true},
    {kSnapping, LPicture::Snapping, "Включить привязку к объектам и элементам временной шкалы", true},
    {kCurveEditor, LPicture::CurveEditor, "", true},
    {kDuration, LPicture::CompositionDuration, "Изменить продолжительность композиции", false},
};
constexpr Button kRightButtons[] = {
    {kMoveUp, LPicture::MoveUp, "Переместить объект вверх", false},
    {kMoveDown, LPicture::MoveDown, "Переместить объект вниз", false},
    {kHelp, LPicture::TimelineHelp, "Отобразить страницу справки по композиции", false},
};

// The tags under which WriteState stores the state of the pane and ReadStateField finds it again.
// With a changed number, that part of a saved project would no longer be found.
enum Field : uint16_t {
    kRulerState = 104,
    kComposition,
    kRowsState,
    kCurvesState = 129,
    kCurvesAreOpen,
    kStoryboardIsOpen,
};

const char* GetCurvesCaption(bool isOpen) {  // caption of the command that opens and closes the curve editor
    return isOpen ? "Закрыть редактор кривых" : "Открыть редактор кривых для выбранных ключей анимации";
}

constexpr int kRunsWithHints = 3;
constexpr char kStoryboardHint[] =
    "Переход в режим раскадровки. Продолжительность композиции будет меняться вместе с длительностью слайдов по мере "
    "их добавления.";

constexpr double kTopHeight = UnitY(2.2), kBottomHeight = 26, kSide = 28, kGap = 4, kScrollBarWidth = 14;

}  // namespace

// refresh_ is the last member of the class, so it is created after the parts that ShowChange uses
// and destroyed before them. The connections are declared after these parts too, so they also go
// first.
MVTimelinePane::MVTimelinePane(MVEditorSession& session)
    : session_(session), refresh_(session, [this](const MVChange& change) { ShowChange(change); }) {
    ruler_.onScaleChanged = rows_.onScaleChanged = curves_.onScaleChanged =
        zoomBar_.onScaleChanged = [this] { ShowScale(); };
    ruler_.collectSnapTimes = [this] {
        return IsChecked(kCurveEditor) ? curves_.CollectSnapTimes() : rows_.CollectSnapTimes();
    };
    ruler_.onTimeSet = slideTimes_.onTimeSet = [this] {
        if (!IsChecked(kScrubSound) && !IsModifierKeyDown(LKey::Command)) return;
        session_.GetPlayback().PlayFrameSound(*session_.GetComposition());
    };
    slideTimes_.onPageChanged = storyboard_.onPageChanged = [this] { ShowSlidePage(); };
    // Photos come between the slides, and recorded words to the one under the mouse.
    const auto addToSlide = [this](const std::vector<std::string>& paths, platform::Point at) {
        const std::optional<size_t> next = storyboard_.FindNextSlide(at);
        platform::View* const slides = storyboard_.GetView();
        slides->window()->setFocus(slides);  // as after a click: Delete takes the slide that is added
        const bool isOnSlide = storyboard_.SelectSlideAt(at);
        session_.requests.Send(editor::AddFiles{.paths = paths, .slide = next, .isOnSlide = isOnSlide});
    };
    slideDrops_.AcceptFiles(addToSlide);
    slideDrops_.Accept<MVDraggedMedia>(
        [=](const MVDraggedMedia& media, platform::Point at) { addToSlide(media.paths, at); });
    slideTimes_.onMenu = [this] { ShowStoryboardMenu(); };
    ruler_.onMenu = [this](int64_t time, int bookmark) { ShowRulerMenu(time, bookmark); };
    status_.onMemoryNews = [this] { rows_.Invalidate(); };  // the rows mark objects that don't fit into the memory
    rows_.onToggleCurves = [this] { ShowCurves(!IsChecked(kCurveEditor)); };
    hinting_ = session.requests.Take<editor::ShowAnimationHint>([this](const auto&) { ShowAnimationHint(); });
    askingForTime_ = session.requests.Take<editor::AskForTime>([this](const auto&) { EditPosition(); });
    unfolding_ = session.requests.Take<editor::UnfoldObjectRows>([this](const editor::UnfoldObjectRows& request) {
        request.object ? rows_.Unfold({request.object}, request.unfold) : rows_.UnfoldAll(request.unfold);
    });
    askingWhetherUnfolded_ = session.requests.Take<editor::AskWhetherUnfolded>(
        [this](const editor::AskWhetherUnfolded& question) { *question.answer = rows_.IsUnfolded({question.object}); });
    // While a text is edited, pausedTime_ is moved on first, so DeselectLeftSlide finds the same
    // slide before and after and keeps the selection. Otherwise it still holds the time before
    // playback, and stopping on another slide deselects.
    playing_ = session.GetPlayback().stateChanged.Connect([this] {
        const MVSourceComposition* const composition = session_.GetComposition();
        const bool isWriting = composition && composition->GetSelectionMode() == MVSelectionMode::Text;
        if (isWriting) pausedTime_ = composition->currentTime;  // the user can write on, also on another slide
        DeselectLeftSlide();
    });
    // Undo and redo have to keep the view, hence the early return. For another project, shown_
    // becomes 0, so that an equal serial there doesn't pass for the composition already shown.
    projectReplaced_ = session.GetProject().willBeReplaced.Connect([this] {
        if (session_.IsRestoring()) return;
        shown_ = 0;
        rows_.Forget();
        if (session_.showsStoryboard) ShowStoryboard(false);
    });
    zoomBar_.getCurrentTime = [this] { return session_.GetComposition() ? session_.GetComposition()->currentTime : 0; };
}

void MVTimelinePane::Build() {
    for (const auto& buttons : {std::span<const Button>(kLeftButtons), std::span<const Button>(kRightButtons)}) {
        for (const Button& button : buttons) {
            CreateButton(button.id, "", {.image = button.picture, .toggle = button.isToggle});
            SetToolTip(button.id, button.toolTip);
        }
    }
    SetCheck(kSnapping, IsSnappingEnabled());
    ShowToolTips();
    ruler_.Attach(*this, kRuler);
    rows_.Attach(*this, kRows);
    rows_.AcceptDrops(*this, kRows);
    rows_.GetField().Create(kValueField, kValueTyped, kValueCancelled);
    curves_.Attach(*this, kCurves);  // created after the rows, so that it lies above them
    ShowControl(kCurves, false);
    storyboard_.Attach(*this, kStoryboard);
    storyboard_.WatchClicks();
    slideDrops_.AttachToControl(*this, kStoryboard);
    slideTimes_.Attach(*this, kSlideTimes);
    CreateScrollBar(kSlideBar);
    // Scrolling arrives in OnCommand under this id, and the new position is read there from the
    // bar.
    SetControlCommandId(kSlideBar, kSlidesScrolled);
    for (const int id : {kStoryboard, kSlideTimes, kSlideBar}) ShowControl(id, false);
    zoomBar_.CreateAndFit(*this);
    status_.Attach(*this, kStatus);
    // Catches up on changes that came before the controls existed, for which ShowChange skips
    // UpdateControls.
    ShowChange({MVChange::Replaced});
}

void MVTimelinePane::TearDown() {
    slideDrops_.DetachAll();
    status_.Stop();
}

// The tips name what the next click will do, so this has to run after a check mark has changed.
void MVTimelinePane::ShowToolTips() {
    SetToolTip(kScrubSound, IsChecked(kScrubSound)
                                ? "Отключить прокрутку звука на временной шкале"
                                : "Включить прокрутку звука на временной шкале (или удерживайте Ctrl при "
                                  "перемещении курсора временной шкалы по звуку)");
    SetToolTip(kSnapping, IsChecked(kSnapping)
                              ? "Отключить привязку к объектам и элементам временной шкалы (или удерживайте Shift при "
                                "использовании временной шкалы или перемещении объекта)"
                              : "Включить привязку к объектам и элементам временной шкалы");
    SetToolTip(kCurveEditor, GetCurvesCaption(IsChecked(kCurveEditor)));
}

// Places the parts in three bands: buttons and ruler at the top, the rows in the middle, status
// and zoom bar at the bottom. Parts that replace each other share a place, so switching between
// them only shows and hides and needs no new layout.
void MVTimelinePane::Layout(platform::Rect area) {
    const double y = area.y + std::floor((kTopHeight - kSide) / 2);
    double x = area.x + 2 * kGap;
    for (const Button& button : kLeftButtons) {
        SetControlRect(button.id, {x, y, kSide, kSide});
        x += kSide + kGap;
    }
    x = area.x + kTimelineCaptionWidth - 2 * kGap;
    // Runs from the right end of the captions to the left, hence the reversed order: help starts
    // 40 points before that edge, move down 72 and move up 104.
    for (const Button& button : kRightButtons | std::views::reverse) {
        x -= kSide + kGap;
        SetControlRect(button.id, {x, y, kSide, kSide});
    }
    const double track = std::max(area.w - kTimelineCaptionWidth - kScrollBarWidth, 0.0);
    SetControlRect(kRuler, {area.x + kTimelineCaptionWidth, area.y, track, kTopHeight});
    SetControlRect(kRows, {area.x, area.y + kTopHeight, area.w, std::max(area.h - kTopHeight - kBottomHeight, 0.0)});
    SetControlRect(kCurves, {area.x + kTimelineCaptionWidth - MVCurvePlane::kLeft, area.y + kTopHeight,
                             track + MVCurvePlane::kLeft, std::max(area.h - kTopHeight - kBottomHeight, 0.0)});
    const double page = track + kScrollBarWidth;
    SetControlRect(kSlideTimes, {area.x + kTimelineCaptionWidth, area.y, page, kTopHeight});
    SetControlRect(kStoryboard, {area.x + kTimelineCaptionWidth, area.y + kTopHeight, page,
                                 std::max(area.h - kTopHeight - kBottomHeight, 0.0)});
    SetControlRect(kSlideBar, {area.x + kTimelineCaptionWidth, area.bottom() - (kBottomHeight + kScrollBarWidth) / 2,
                               track, kScrollBarWidth});
    zoomBar_.MoveWindow({area.x + kTimelineCaptionWidth, area.bottom() - kBottomHeight, track, kBottomHeight});
    SetControlRect(kStatus, {area.x, area.bottom() - kBottomHeight, kTimelineCaptionWidth, kBottomHeight});
    scale_.width = track;
    // The visible part stays, but extent has to be worked out again, because the room for the last
    // key depends on the width.
    scale_.Show(scale_.start, scale_.end);
    ShowScale();
}

// Brings the pane up to date after a change in the session. Another composition is noticed by its
// serial, whatever the kind of change. Kinds are compared by their order: from Object on, they
// count as changes that can affect the duration.
void MVTimelinePane::ShowChange(const MVChange& change) {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (shown_ != (composition ? composition->Serial() : 0)) {
        // Must come before BindComposition, which overwrites both shown_ and scale_.
        scales_[shown_] = scale_;
        BindComposition();
        rows_.Rebuild();
    }
    if (composition && change.kind >= MVChange::Object)
        scale_.SetDuration(composition->duration, composition->format.frameRate);
    // The time may have changed along with more, for example by undo.
    const int64_t time = composition ? composition->currentTime : 0;
    // The exchange stands on the left so that shownTime_ is updated in any case. A change of kind
    // Time counts even if the time is the same, so the view returns to it after being scrolled
    // away.
    const bool isTimeNew = std::exchange(shownTime_, time) != time || change.kind == MVChange::Time;
    if (session_.showsStoryboard) {
        if (isTimeNew) ScrollToCurrentSlide();
        slideTimes_.Invalidate();
    }
    DeselectLeftSlide();
    if (composition && isTimeNew && scale_.ScrollTo(time, ruler_.HasCapture())) ShowScale();
    // Changes of the time alone stop here and are spared the steps below.
    if (change.kind == MVChange::Time) return ruler_.ShowTime();
    ruler_.Invalidate();
    if (change.kind >= MVChange::Object) zoomBar_.ShowScale();
    if (IsCreated()) UpdateControls();
}

// Compares the slide at the last paused time with the one at the current time, both in the present
// layout. With slides from 0 to 5000 and from 5000 to 10000, going from 4000 to 4500 changes
// nothing, while going on to 6000 deselects the other slides.
void MVTimelinePane::DeselectLeftSlide() {
    const MVSourceComposition* const composition = session_.GetComposition();
    // Playback returns before pausedTime_ is touched, so that stopping compares with the slide
    // where playback began.
    if (!composition || session_.GetPlayback().IsPlaying()) return;
    const auto findSlide = [&](int64_t time) { return slides_.FindSlideAtTime(static_cast<double>(time)); };
    // The exchange is done also while the storyboard is hidden, so that opening it later doesn't
    // compare with an old time.
    const int before = findSlide(std::exchange(pausedTime_, composition->currentTime));
    if (session_.showsStoryboard && before != findSlide(pausedTime_)) storyboard_.DeselectOtherSlides();
}

// Switches scale_ to the active composition. One that hasn't been shown gets a new entry in
// scales_ with an empty span, for which SetDuration shows everything; for the others it adapts the
// stored part to a duration that may have changed meanwhile.
void MVTimelinePane::BindComposition() {
    const MVSourceComposition* const composition = session_.GetComposition();
    shown_ = composition ? composition->Serial() : 0;
    const double width = scale_.width;
    scale_ = scales_[shown_];
    // A stored scale has the width that the track had at that time, so the present one is put
    // back.
    scale_.width = width;
    if (composition) scale_.SetDuration(composition->duration, composition->format.frameRate);
}

void MVTimelinePane::ShowScale() {
    ruler_.Invalidate();
    rows_.Invalidate();
    curves_.Invalidate();
    zoomBar_.ShowScale();
}

void MVTimelinePane::ShowStoryboard(bool show) {
    // This uncovers the tracks, so it has to come before CoverTracks below. It doesn't call back,
    // because ShowCurves closes the storyboard only when it opens the editor.
    if (show) ShowCurves(false);
    session_.showsStoryboard = show;
    rows_.CoverTracks(show);
    for (const int id : {kStoryboard, kSlideTimes, kSlideBar}) ShowControl(id, show);
    ShowControl(kRuler, !show);
    zoomBar_.ShowWindow(!show);
    if (!show) {
        session_.requests.Send(editor::HideInfo{kStoryboardHint});
        return;
    }
    storyboard_.Refresh();
    ScrollToCurrentSlide();
    // The exchange stands first, so the hint comes at most once for each pane. It also depends on
    // the number of runs: 3 still shows it, 4 doesn't, and a missing setting counts as 0.
    if (std::exchange(hasShownStoryboard_, true) || ReadSettingInt("Settings", "Runs", 0) > kRunsWithHints) return;
    session_.requests.Send(editor::ShowInfo{kStoryboardHint});
}

void MVTimelinePane::ScrollToCurrentSlide() {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition || slides_.slides.empty()) return;
    if (slides_.ScrollTo(slides_.FindSlideAtTime(static_cast<double>(composition->currentTime)))) ShowSlidePage();
}

// Brings the scroll bar in line with slides_ and repaints. With 7 slides and 4 per page, count is
// 8 and the thumb covers 4 of it; with 3 slides, count is 4, all of it fits and the bar is
// disabled.
void MVTimelinePane::ShowSlidePage() {
    const int count = slides_.CountSlides() + 1;  // includes the place for a new slide
    SetScrollBarRange(kSlideBar, 0, count);
    SetScrollBarThumbSize(kSlideBar, std::min(slides_.perPage, count));
    SetScrollBarPos(kSlideBar, slides_.first);
    EnableControl(kSlideBar, count > slides_.perPage);
    slideTimes_.Invalidate();
    storyboard_.Invalidate();
}

// The check mark records whether the editor is open and is read by the callbacks, the ruler menu
// and WriteState. It is set here because the rows and the menus call this too, not just the
// button.
void MVTimelinePane::ShowCurves(bool show) {
    if (show && session_.showsStoryboard) ShowStoryboard(false);
    SetCheck(kCurveEditor, show);
    ShowControl(kCurves, show);
    rows_.CoverTracks(show);
    ShowToolTips();
}

void MVTimelinePane::UpdateControls() {
    const MVSourceComposition* const composition = session_.GetComposition();
    EnableControl(kDuration, composition);
    const std::vector<MVObject*> selected = session_.GetSelectedObjects();
    const bool isAlone = selected.size() == 1;
    EnableControl(kMoveUp, isAlone && composition->GetChildren().front().get() != selected[0]);
    EnableControl(kMoveDown, isAlone && composition->GetChildren().back().get() != selected[0]);
}

// Commands

void MVTimelinePane::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kSnapping: SetSnappingEnabled(IsChecked(kSnapping)); return ShowToolTips();
        case kScrubSound: return ShowToolTips();  // the setting itself is read during each drag of the current time
        case kCurveEditor: return ShowCurves(IsChecked(kCurveEditor));
        case kSlidesScrolled: slides_.first = GetScrollBarPos(kSlideBar); return ShowSlidePage();
        case kValueTyped: return rows_.GetField().Commit();
        case kValueCancelled: return rows_.GetField().Cancel();
        case kHelp: return OpenHelpTopic("pnlcomposition");
        case kDuration: return EditDuration();
        case kMoveUp:
        case kMoveDown: return MoveSelectedObject(id == kMoveUp);
        default: LEmbeddedWindow::OnCommand(id, notifyCode);
    }
}

std::vector<MVCommand> MVTimelinePane::ListCommands() {
    // The number of frames is copied, since the commands outlive this call. The pane is kept as a
    // pointer, so they must not run after it is gone.
    const auto step = [this](int frames) { return [=, this](MVEditorSession&) { StepTime(frames); }; };
    return {
        {.id = kCmdStepBack, .isEnabled = HasObjects, .run = step(-1)},
        {.id = kCmdStepForward, .isEnabled = HasObjects, .run = step(1)},
        {.id = kCmdZoomTimelineIn,
         .isEnabled = HasComposition,
         .run =
             [this](MVEditorSession& session) {
                 scale_.ZoomIn(session.GetComposition()->currentTime);
                 ShowScale();
             }},
        {.id = kCmdZoomTimelineOut,
         .isEnabled = HasComposition,
         .run =
             [this](MVEditorSession&) {
                 scale_.ZoomOut();
                 ShowScale();
             }},
        {.id = kCmdShowWholeTimeline,
         .isEnabled = HasComposition,
         .run =
             [this](MVEditorSession&) {
                 scale_.ShowAll();
                 ShowScale();
             }},
    };
}

// After a click on a slide, these commands are for all of it.
MVCommand MVTimelinePane::ForSlidesToo(MVCommand command) {
    const int id = command.id;
    if (id == kCmdPaste) {
        command.run = [this, run = std::move(command.run)](MVEditorSession& session) {
            if (IsSlideMeant()) LeaveEditMode(session);  // not for a text that is still open
            run(session, 0);
            if (session.showsStoryboard) storyboard_.SelectPasted();
        };
        return command;
    }
    if (id != kCmdDelete && id != kCmdCut && id != kCmdCopy) return command;
    command.isEnabled = [this, isEnabled = std::move(command.isEnabled)](const MVEditorSession& session) {
        return IsSlideMeant() || isEnabled(session);
    };
    command.run = [this, id, run = std::move(command.run)](MVEditorSession& session) {
        // Decided when the command runs, as the answer of IsSlideMeant can change after the
        // command was made.
        IsSlideMeant() ? storyboard_.RunOnSlide(id) : run(session, 0);
    };
    return command;
}

bool MVTimelinePane::AreSlidesFocused() const {
    const platform::View* const slides = storyboard_.GetView();
    return slides && slides->window() && slides->window()->focus() == slides;
}

void MVTimelinePane::FinishClick() {
    rows_.FinishClick();
    storyboard_.FinishClick();
}

void MVTimelinePane::EndDrag() {
    rows_.EndDrag();
    curves_.EndDrag();
}

// On the storyboard only the sign of frames counts: -1 and -5 both ask for the same earlier time.
// Without slides it steps by frames as usual.
void MVTimelinePane::StepTime(int frames) {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!session_.showsStoryboard || slides_.slides.empty() || !composition) return StepFrames(session_, frames);
    GoToTime(session_, slides_.FindNextTime(composition->currentTime, frames > 0));
}

void MVTimelinePane::MoveSelectedObject(bool up) {
    const std::vector<MVObject*> selected = session_.GetSelectedObjects();
    if (!selected.empty()) MoveObjectInStack(session_, selected[0]->Serial(), up, false);
}

void MVTimelinePane::EditDuration() {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    // Copied before the dialog, because the composition can change or go while it is open. The
    // change is then addressed by serial, and a cancelled dialog or an equal duration makes none.
    const MVSerial serial = composition->Serial();
    const int64_t before = composition->duration;
    const auto duration = EditCompositionDuration(this, *composition);
    if (duration && *duration != before) ChangeCompositionDuration(session_, serial, *duration);
}

void MVTimelinePane::ShowAnimationHint() {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    const platform::Rect ruler = ruler_.GetScreenRect();
    // The current time can lie outside the visible part, for example with an x of -200; the tip
    // then points at the nearer end of the ruler.
    const double x = std::clamp(scale_.ToX(static_cast<double>(composition->currentTime)), 0.0, ruler.w);
    ShowWindowBubbleTip("Переместите курсор шкалы времени, а затем переместите объект для создания анимации.",
                        {ruler.x + x, ruler.y + ruler.h / 2});
}

void MVTimelinePane::EditPosition() {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    const auto time = RunTimecodeDialog(this,
                                        {.title = "Редактировать позицию шкалы времени",
                                         .helpTopic = "timeline_position",
                                         .maximum = composition->duration,
                                         .frameRate = composition->format.frameRate},
                                        composition->currentTime);
    if (!time) return;
    // Comes only after the dialog is confirmed, so cancelling doesn't interrupt playback. It
    // precedes the new time, which playback could otherwise move on.
    session_.GetPlayback().Stop();
    session_.SetCurrentTime(*time);  // unlike GoToTime, also after the end of the last object
}

// Bookmarks

void MVTimelinePane::ShowRulerMenu(int64_t time, int bookmark) {
    if (!session_.GetComposition()) return;
    LMenu menu;
    // When everything is visible the span equals extent, not duration, because the room for the
    // last key is included. The items are switched here since the conditions of these commands
    // only ask for a composition.
    const bool isWhole = scale_.GetSpan() >= scale_.extent;
    AddCommand(menu, session_, {kCmdZoomTimelineIn, "Приблизить"}).enabled = scale_.GetSpan() > scale_.leastSpan;
    AddCommand(menu, session_, {kCmdZoomTimelineOut, "Отдалить"}).enabled = !isWhole;
    AddCommand(menu, session_, {kCmdShowWholeTimeline, "Отдалить полностью"}).enabled = !isWhole;
    menu.AddSeparator();
    if (bookmark >= 0) {
        menu.Add("Редактировать закладку...", [=, this] { EditBookmark(bookmark, time); });
        menu.Add("Убрать закладку", [=, this] { DeleteBookmark(bookmark); });
    } else {
        menu.Add("Поставить закладку...", [=, this] { EditBookmark(-1, time); });
    }
    menu.AddSeparator();
    AddFitItem(menu);
    menu.Add("Изменить длительность композиции...", [this] { EditDuration(); });
    menu.AddSeparator();
    menu.Add(GetCurvesCaption(IsChecked(kCurveEditor)), [this] { ShowCurves(!IsChecked(kCurveEditor)); });
    menu.Add("Открыть редактор раскадровки", [this] { ShowStoryboard(true); });
    menu.ShowPopupMenuAtMouse(*this);
}

void MVTimelinePane::ShowStoryboardMenu() {
    LMenu menu;
    AddFitItem(menu);
    menu.Add(GetCurvesCaption(false), [this] { ShowCurves(true); });
    menu.Add("Закрыть редактор раскадровки", [this] { ShowStoryboard(false); });
    menu.ShowPopupMenuAtMouse(*this);
}

// Goes by the selection, not by all content: selected objects that end at 4000 and 7500 give a
// duration of 7500. The selection is read again when the item is chosen.
void MVTimelinePane::AddFitItem(LMenu& menu) {
    const auto fit = [this] {
        int64_t end = 0;
        for (const MVObject* object : session_.GetSelectedObjects()) end = std::max(end, object->GetEnd());
        if (end > 0) ChangeCompositionDuration(session_, shown_, end);
    };
    menu.Add("Обрезать в соответствии с длиной содержимого", fit).enabled = HasSelection(session_);
}

void MVTimelinePane::EditBookmark(int index, int64_t time) {
    // For -1 this is a huge number, so place may only be used after index has been tested.
    const auto place = static_cast<size_t>(index);
    // Asked before and after the dialog, since the composition or the list may have changed while
    // it was open.
    const auto exists = [&] {
        const MVSourceComposition* const composition = session_.GetComposition();
        return composition && (index < 0 || place < composition->bookmarks.size());
    };
    if (!exists()) return;
    const double rate = session_.GetComposition()->format.frameRate;
    SeedRandom();
    const auto anyChannel = [] { return static_cast<uint8_t>(std::rand() % 200); };  // lighter ones are hard to see
    LTimeLineBookmark bookmark{
        "Новая закладка", FindFrameFrom(static_cast<double>(time), rate), {anyChannel(), anyChannel(), anyChannel()}};
    if (index >= 0) bookmark = session_.GetComposition()->bookmarks[place];
    const auto edited = RunBookmarkDialog(this, bookmark);
    if (!edited || !exists()) return;
    // Without a difference in name or colour no edit is made; a new bookmark is added even with
    // its defaults.
    if (index >= 0 && edited->name == bookmark.name && edited->color == bookmark.color) return;
    MVEdit edit(session_, index < 0 ? "Добавить закладку" : "Редактировать закладку");
    MVSourceComposition& composition = edit.ChangeComposition(MVChange::View);
    KeepSelected(session_);
    std::vector<LTimeLineBookmark>& bookmarks = composition.bookmarks;
    if (index < 0) {
        bookmarks.push_back(*edited);
    } else {
        bookmarks[place] = *edited;
    }
}

void MVTimelinePane::DeleteBookmark(int index) {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition || index < 0 || index >= std::ssize(composition->bookmarks)) return;
    MVEdit edit(session_, "Удалить закладку");
    std::vector<LTimeLineBookmark>& bookmarks = edit.ChangeComposition(MVChange::View).bookmarks;
    // Later bookmarks move down by one, so an index kept from before no longer fits them.
    bookmarks.erase(bookmarks.begin() + index);
}

// Stored state

void MVTimelinePane::WriteState(LChunkFile& file) const {
    // Written first, because ReadStateField needs the serial to decide on keepsView_ before it
    // reads the other fields.
    file.WriteInt64(kComposition, shown_);
    // During an edit, another composition may have been opened, which isn't shown yet. All of it will be seen then.
    const MVSourceComposition* const composition = session_.GetComposition();
    if (composition && composition->Serial() == shown_)
        file.WriteContainer(kRulerState, [&] { ruler_.WriteState(file); });
    file.WriteContainer(kRowsState, [&] { rows_.WriteState(file); });
    file.WriteContainer(kCurvesState, [&] {
        file.WriteByte(kCurvesAreOpen, IsChecked(kCurveEditor));
        file.WriteByte(kStoryboardIsOpen, session_.showsStoryboard);
    });
}

void MVTimelinePane::ShowStoredComposition() {
    const MVSourceComposition* const composition = session_.GetComposition();
    const MVSerial serial = composition ? composition->Serial() : 0;
    // Worked out before BindComposition changes shown_. It is true if undo or redo stays in the
    // composition on view, whose scale_ is then left as it is.
    keepsView_ = session_.IsRestoring() && serial == shown_;
    if (!session_.IsRestoring()) scales_.clear();  // they belong to another project
    if (!keepsView_) BindComposition();
}

void MVTimelinePane::ReadStateField(const LChunk& field) {
    if (field.tag == kComposition) {  // undo may lead to another one than the one that was shown then
        // A stored serial that differs means that the stored scale belongs to another composition,
        // so the present view stays. The |= can only switch this on and doesn't cancel what
        // ShowStoredComposition has found.
        keepsView_ |= session_.IsRestoring() && field.Integer() != static_cast<int64_t>(shown_);
    } else if (field.tag == kRulerState) {
        const MVTimeScale before = scale_;
        for (const LChunk& part : field) ruler_.ReadStateField(part);
        if (keepsView_) scale_ = before;
        // The numbers can be invalid, and the window may have had another width when the file was saved. A project that
        // was saved before the timeline had shown it has no visible part yet; SetDuration then shows everything.
        if (scale_.GetSpan() > 0) scale_.Show(scale_.start, scale_.end);
        // Show has just worked out extent for this width, so SetDuration can tell whether the part
        // reaches the end and keep it there.
        if (const MVSourceComposition* composition = session_.GetComposition()) {
            scale_.SetDuration(composition->duration, composition->format.frameRate);
        }
    } else if (field.tag == kRowsState) {
        rows_.ReadState(field);
    } else if (field.tag == kCurvesState && !keepsView_) {
        for (const LChunk& part : field) {
            if (part.tag == kCurvesAreOpen) ShowCurves(part.Integer());
            // Undo and redo don't open the storyboard. On loading it comes after the curves, and
            // ShowStoryboard would close them, so the two can't end up open together.
            if (part.tag == kStoryboardIsOpen && part.Integer() && !session_.IsRestoring()) ShowStoryboard(true);
        }
    }
}
