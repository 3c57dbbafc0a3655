/*
 * Joins the display, the bars, the text editor and the tool panel into one window and keeps them
 * in step with the session. Changes of the session arrive in OnChange, which passes them on to the
 * panels and tips, while drops leave as requests to the session. Build must have run before
 * OnChange has an effect. Holding and releasing the space key share the stored offset of the view.
 */
#include "canvas/canvas_window.h"

#include <algorithm>

#include "canvas/gestures/transform_objects.h"
#include "canvas/tools/text_tool.h"
#include "editor/dragged_media.h"
#include "editor/messages.h"

namespace {

enum ControlId { kDisplay = 100 };

}  // namespace

// The callbacks reach other members through `this`, so they must not be called before construction
// ends or after the canvas is destroyed.
MVCanvas::MVCanvas(MVEditorSession& session)
    : session_(session),
      hints_(session, [this] { return display_.GetHint(); }),
      display_(session),
      bar_(session),
      textEditor_(session),
      toolPanel_(session),
      unfinished_(session) {
    bar_.onShowGrid = [this](bool on) { display_.SetGridVisible(on); };
    bar_.onTyped = [this] { TakeKeyboard(); };
    display_.onReleased = [this] { textEditor_.TakeKeyboard(); };
    // Dropped files and dragged media end in the same request; the place of the drop isn't used.
    drops_.AcceptFiles([&session](const std::vector<std::string>& paths, platform::Point) {
        session.requests.Send(editor::AddFiles{paths});
    });
    drops_.Accept<MVDraggedMedia>([&session](const MVDraggedMedia& media, platform::Point) {
        session.requests.Send(editor::AddFiles{media.paths});
    });
    listening_ = session.changed.Connect([this](const MVChange& change) { OnChange(change); });
    // Freezing turns live drawing off, hence the negation.
    freezing_ = session.requests.Take<editor::FreezeCanvas>(
        [this](const editor::FreezeCanvas& freeze) { display_.SetLiveDrawing(!freeze.on); });
    animatingText_ = session.requests.Take<editor::AddAnimatedText>(
        [this](const editor::AddAnimatedText& text) { AskForAnimatedText(text.place); });
}

void MVCanvas::OnChange(const MVChange& change) {
    // Steps of a drag are left out, and before the window exists there is no place to put the
    // panels.
    if (change.isStep || !IsCreated()) return;
    const platform::Rect canvas = display_.GetScreenRect();
    const bool isReplaced = change.kind == MVChange::Replaced;
    toolPanel_.Update(*this, {canvas.x, canvas.y});
    // During undo, the object under the pointer may change before the editor knows of the new project.
    if (change.kind != MVChange::View) {
        textEditor_.Update(*this, {canvas.x + canvas.w / 2, canvas.bottom()}, isReplaced);
    }
    tips_.OnChange();
    const MVManagerUndo& steps = session_.GetUndoSteps();
    // A project counts as new if it has no path, no undo or redo steps and no objects. The
    // composition is tested before its children are read, so the order of these conditions
    // matters.
    const bool isNew = change.kind >= MVChange::Structure && session_.GetComposition() && session_.GetPath().empty() &&
                       !steps.CanUndo() && !steps.CanRedo() && session_.GetComposition()->GetChildren().empty();
    if (isNew) hints_.ShowHintBarTip();
}

// Needs an active composition, whose duration is passed to the dialog. If the dialog returns no
// animation, nothing is added.
void MVCanvas::AskForAnimatedText(MVPoint place) {
    const auto animation = RunTextAnimationDialog(this, session_.GetComposition()->duration);
    if (animation) AddAnimatedText(session_, place, *animation);
}

void MVCanvas::Build() {
    display_.Attach(*this, kDisplay);
    hints_.CreateAndFit(*this);
    bar_.CreateAndFit(*this);
    drops_.AttachToWindow(*this);
}

void MVCanvas::DestroyWindow() {
    textEditor_.DestroyWindow();  // these are separate windows, which would outlive the main window
    toolPanel_.DestroyWindow();
    // Stops both timers, so that no tip comes up while the window is being destroyed.
    tips_.Stop();
    LEmbeddedWindow::DestroyWindow();
}

// The display gets what the two bars leave. If they took 20 and 30 points of 600, it would be 550
// high and start at 20; in an area lower than both bars its height is 0, not negative.
void MVCanvas::Layout(platform::Rect area) {
    const double top = MVHintBar::GetHeight(), height = std::max(0.0, area.h - top - MVCanvasBar::kHeight);
    hints_.MoveWindow({area.x, area.y, area.w, top});
    SetControlRect(kDisplay, {area.x, area.y + top, area.w, height});
    bar_.MoveWindow({area.x, area.y + top + height, area.w, MVCanvasBar::kHeight});
}

void MVCanvas::TakeKeyboard() {
    // There is no native window before creation, and then the focus stays where it is.
    if (platform::Window* window = GetNativeWindow()) window->setFocus(display_.GetView());
}

bool MVCanvas::NudgeByKey(LKey key) {
    struct Row {
        LKey key;
        int x, y;
    };
    // Canvas y grows downwards, so Up is -1. For keys that aren't in the table, NudgeSelection
    // isn't called and the result is false.
    static constexpr Row kRows[] = {{LKey::Left, -1, 0}, {LKey::Right, 1, 0}, {LKey::Up, 0, -1}, {LKey::Down, 0, 1}};
    const auto* const row = std::ranges::find(kRows, key, &Row::key);
    return row != std::end(kRows) && NudgeSelection(GetCanvasView(), row->x, row->y);
}

// Stores the offset of the view for ReleaseSpace. It refuses the key if the pointer is elsewhere,
// during playback or without a composition, and then no offset is left over from an earlier press.
bool MVCanvas::HoldSpace() {
    // Has to come before the reset, or a repeated key would drop the offset stored before the
    // drag.
    if (display_.HasCapture()) return true;  // the key repeats while it is held during a drag
    viewAtSpace_.reset();
    const MVSourceComposition* const composition = session_.GetComposition();
    const bool isOver = display_.GetScreenRect().contains(platform::pointer());
    if (!composition || !isOver || session_.GetPlayback().IsPlaying()) return false;
    viewAtSpace_ = composition->viewOffset;
    return true;
}

// True if the view is still where HoldSpace last found it, so the key was pressed without panning:
// an offset that went from 0 to 40 gives false. The comparison also clears the stored offset, so a
// second release gives false. During a drag the offset is kept.
bool MVCanvas::ReleaseSpace() {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition || !viewAtSpace_ || display_.HasCapture()) return false;
    return composition->viewOffset == *std::exchange(viewAtSpace_, {});
}
