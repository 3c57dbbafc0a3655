/*
 * Runs the window in which the user draws a sketch, and the small popup with the brush settings.
 * Toolbar buttons and shortcuts share command ids, which OnCommand turns into a change of tool,
 * size or image. The settings live in the panel object and the current tool in the window;
 * TakeBrush joins the two and hands them to the canvas after a change. A separate flag records
 * whether something is drawn, which decides what the toolbar offers and whether closing needs a
 * confirmation.
 */
#include "canvas/sketch/sketch_dialog.h"

#include <algorithm>
#include <cmath>

#include "corelib/os/program.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "editor/command_ids.h"
#include "gui/paint/picture_ids.h"

using platform::Rect;

namespace {

enum Command { kToolBar = 10000, kCanvas, kPencil, kEraser, kClear, kUndo, kRedo, kSmaller, kLarger };

constexpr LToolBar::ToolBarItem kItems[] = {
    {LToolBar::RadioButton, kPencil, LPicture::Pencil, "Карандаш", "Нарисовать карандашом произвольную фигуру"},
    {LToolBar::RadioButton, kEraser, LPicture::Eraser, "Ластик", "Использовать ластик для стирания"},
    {LToolBar::Separator},
    {LToolBar::Button, kClear, LPicture::ClearSketch, "Очистить", "Очистить весь эскиз"},
};

// kCommandCancel has no case in LSketchDialog::OnCommand, so it ends up in the base class.
constexpr LKeyToCommandMap SketchKeyTable[] = {
    {'P', kPencil},
    {'E', kEraser},
    {'C', kClear},
    {LKey::Command | 'Z', kUndo},
    {LKey::Command | LKey::Shift | 'Z', kRedo},
    {LKey::Shift | '_', kSmaller},
    {LKey::Shift | '+', kLarger},
    {LKey::Command | 'W', kCommandCancel},
};

constexpr platform::Size kWindow = {220, 60}, kLeastWindow = {110, 35};  // in character cells, including the bars
constexpr double kMargin = kRowGap;

}  // namespace

// The panel of the brush

void LSketchBrushPanel::Open(LWindow& owner, LSketchBrush::Tool tool, platform::Point topLeft) {
    // The popup is built anew for each call, because its title and rows depend on the tool. tool_
    // must be set before Build reads it. The settings belong to this object, not to the window,
    // and so survive.
    if (IsCreated()) DestroyWindow();
    tool_ = tool;
    if (!CreatePopup(owner)) return;
    GetLayout()->SetWidth(MVBrushRows::kPanelWidth);
    SetClientSize({MVBrushRows::kPanelWidth, GetLayout()->size.height});
    // The client size is already set, so the outer size is read back here and only the position
    // changes.
    const Rect frame = GetWindowRect();
    MoveWindow({topLeft.x, topLeft.y, frame.w, frame.h}, true);
    ShowWindow(true);
}

void LSketchBrushPanel::Build() {
    const bool isPencil = tool_ == LSketchBrush::Pencil;
    SetTitle(isPencil ? "Параметры карандаша" : "Параметры ластика");
    auto table = std::make_unique<LGUILayoutTable>(this);
    brush_.Build(*this, *table,
                 isPencil ? MVBrushRows::Captions{"Размер кисти", "Сглаживание", "Цвет кисти"}
                          : MVBrushRows::Captions{"Размер кисти"});
    table->NewRow();
    table->AddSpacer({.height = kButtonRowMargin, .verticalWeight = 0});
    SetLayout(std::move(table));
}

void LSketchBrushPanel::OnCommand(int id, int notifyCode) {
    // The brush rows see the command first; the base class gets only what they don't handle.
    if (!brush_.OnCommand(id)) LModelessDialog::OnCommand(id, notifyCode);
}

// The shortcuts of the sketch window also work in the panel.
bool LSketchBrushPanel::OnKeyDown(LKey key) {
    // A key that the panel itself uses doesn't reach the sketch window.
    return LModelessDialog::OnKeyDown(key) || (GetOwnerWindow() && GetOwnerWindow()->OnKeyDown(key));
}

void LSketchBrushPanel::OnDeactivate() {
    // Choosing a colour can take the focus from the panel, which must not count as leaving it.
    if (!brush_.IsChoosingColor()) LModelessDialog::OnDeactivate();
}

// The window

bool LSketchDialog::Run(LWindow* owner) { return OpenAsWindow(owner, "Диалоговое окно эскиза", kWindow, kLeastWindow); }

void LSketchDialog::Build() {
    SetTitle("Эскиз");
    statusBar_.Create(*this);
    statusBar_.SetPartText(0, FormatString("Morvane v %s by Tessaly Software", kProgramVersion));
    toolBar_.InitSingle(*this, kToolBar, kItems, SketchKeyTable);
    toolBar_.HideShareIcons();
    toolBar_.HideCommand(kCmdOtherPrograms);
    canvas_.Attach(*this, kCanvas);
    CreateOkButton("Создать");
    CreateCancelButton();
    // Both calls change buttons of the toolbar, and TakeBrush also needs the canvas, so they come
    // after these are created.
    SetDrawnOn(isDrawnOn_);
    TakeBrush();
}

void LSketchDialog::Layout(Rect area) {
    const double height = area.h - kMargin - 2 * kButtonHeight, width = area.w - 2 * kDialogMargin;
    // The largest area with the right proportions that fits. With an aspect of 2, a space of 900 x
    // 400 gives 800 x 400, and one of 600 x 400 gives 600 x 300. What remains of the width is
    // split evenly between both sides.
    const double shown = std::min(width, height * aspect_);
    SetControlRect(kCanvas, {area.x + std::round((area.w - shown) / 2), area.y + kMargin, std::round(shown),
                             std::round(shown / aspect_)});
    PlaceDialogButtons(area);
}

void LSketchDialog::SetDrawnOn(bool isDrawnOn) {
    // CanCancel reads this flag too, so each change of it also decides whether closing asks for a
    // confirmation.
    isDrawnOn_ = isDrawnOn;
    toolBar_.EnableCommand(kClear, isDrawnOn);
    toolBar_.EnableCommand(kEraser, isDrawnOn);
}

void LSketchDialog::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kPencil: return ChooseTool(LSketchBrush::Pencil);
        case kEraser: return ChooseTool(LSketchBrush::Eraser);
        case kClear: return ClearSketch();
        case kUndo: return StepHistory(-1);
        case kRedo: return StepHistory(1);
        case kSmaller: return ChangeSize(-1);
        case kLarger: return ChangeSize(1);
        default: LTabbedToolBarDialog::OnCommand(id, notifyCode);
    }
}

bool LSketchDialog::OnMessage(const LWindowMessage& message) {
    return message.Handle([this](const SketchPressed&) { SetDrawnOn(true); });
}

bool LSketchDialog::OnKeyDown(LKey key) {
    return HandleStandardShortcut(*this, key, SketchKeyTable) || LTabbedToolBarDialog::OnKeyDown(key);
}

bool LSketchDialog::CanCancel() {
    // Without a drawing the window closes at once; the question is asked only if there is
    // something to lose.
    return !isDrawnOn_ ||
           ConfirmBox(this, "Вы уверены, что хотите закрыть эскиз? Рисунок будет потерян.", "Закрыть эскиз", "Закрыть");
}

void LSketchDialog::ChooseTool(LSketchBrush::Tool tool) {
    tool_ = tool;
    TakeBrush();
    const Rect button = toolBar_.GetCommandRect(tool == LSketchBrush::Pencil ? kPencil : kEraser);
    // The panel's top left corner goes to the bottom left corner of the button. Choosing the
    // current tool again opens the panel anew.
    panel_.Open(*this, tool, {button.x, button.bottom()});
}

// Passes the tool and the settings on to the canvas. Whatever changes either of them has to call
// this, as the panel does through its callback. The smoothing is scaled down: a setting of 7
// becomes 0.7.
void LSketchDialog::TakeBrush() {
    toolBar_.CheckCommand(tool_ == LSketchBrush::Pencil ? kPencil : kEraser, true);
    const MVToolSettings& settings = panel_.settings;
    canvas_.SetBrush({.tool = tool_,
                      .size = static_cast<double>(settings.brush.size),
                      .smoothing = settings.smoothing / 10.0,
                      .color = settings.brush.color.ToGuiColor()});
}

void LSketchDialog::ChangeSize(int difference) {
    // A reference into the panel's settings, so that the panel and the canvas work with the same
    // size. At 1 or 100 a further step in that direction leaves it as it is.
    int& size = panel_.settings.brush.size;
    size = std::clamp(size + difference, 1, 100);
    panel_.ShowSettings();
    TakeBrush();
}

// A step can bring back what was cleared.
void LSketchDialog::StepHistory(int distance) {
    if (canvas_.StepHistory(distance)) SetDrawnOn(true);
}

void LSketchDialog::ClearSketch() {
    LMessageBox question{.message = "Очистить эскиз",
                         .detail = "Вы уверены, что хотите очистить свой эскиз?",
                         .buttons = {"Очистить", "Отмена"}};
    // 1 is the first button; any other answer leaves the sketch alone.
    if (question.DoModal(this) != 1) return;
    canvas_.Clear();
    SetDrawnOn(false);
}
