// The pane in which the active composition is edited: the canvas with its bars.
#pragma once

#include "canvas/bars/canvas_bar.h"
#include "canvas/bars/hint_bar.h"
#include "canvas/canvas_tips.h"
#include "canvas/text_editor.h"
#include "canvas/tools/tool_panel.h"
#include "canvas/tools/unfinished_object.h"
#include "gui/input/drag.h"
#include "gui/windows/embedded_window.h"

class MVCanvas : public LEmbeddedWindow {
public:
    explicit MVCanvas(MVEditorSession& session);

    const MVCanvasView& GetCanvasView() const { return display_.GetCanvasView(); }
    const platform::View* GetPreviousKeyButton() const { return bar_.GetPreviousKeyButton(); }

    void TakeKeyboard();  // moves the keyboard focus to the canvas, away from buttons
    void FinishTyping() { bar_.FinishTyping(); }
    bool IsTextEdited() const { return textEditor_.IsVisible(); }  // false if the editor is minimised
    bool HasTextKeyboard() const { return IsTextEdited() && textEditor_.GetNativeWindow()->isKey(); }
    void ReturnKeyboardToText() { textEditor_.ShowWindow(true); }
    void TypeText(const std::string& letters) { textEditor_.Type(letters); }  // into the edited text
    bool CancelDrag() { return display_.CancelDrag(); }
    void EndDrag() { display_.EndDrag(); }
    // Arrow keys move the selected objects by a point; false for other keys, and if nothing was moved.
    bool NudgeByKey(LKey key);

    // While the space bar is held, dragging moves the view. So its shortcut runs only when the key is released over the
    // canvas.
    bool HoldSpace();     // false if the pointer isn't over the canvas, or during playback
    bool ReleaseSpace();  // true if the key was pressed without dragging

    void Build() override;
    void DestroyWindow() override;
    void Layout(platform::Rect area) override;

private:
    void OnChange(const MVChange& change);
    void AskForAnimatedText(MVPoint place);

    MVEditorSession& session_;
    MVHintBar hints_;
    MVCanvasDisplay display_;
    MVCanvasTips tips_{display_};
    MVCanvasBar bar_;
    LDropTarget drops_;
    LTextEditorPanel textEditor_;
    MVToolPanel toolPanel_;
    MVUnfinishedObject unfinished_;
    std::optional<MVPoint> viewAtSpace_;  // the view's offset when the space bar was pressed
    LConnection freezing_, animatingText_, listening_;
};
