// The pane of the main window in which the active composition is edited.
#pragma once

#include "canvas/bars/canvas_bar.h"
#include "canvas/bars/hint_bar.h"
#include "canvas/canvas_tips.h"
#include "canvas/text_editor.h"
#include "canvas/tools/tool_panel.h"
#include "gui/input/drag.h"
#include "gui/windows/embedded_window.h"

class MVCanvas : public LEmbeddedWindow {
public:
    explicit MVCanvas(MVEditorSession& session);

    const MVCanvasView& GetCanvasView() const { return display_.GetCanvasView(); }
    const platform::View* GetPreviousKeyButton() const { return bar_.GetPreviousKeyButton(); }

    void TakeKeyboard();        // so that no button has it
    bool NudgeByKey(LKey key);  // arrows move the selected objects by a point. False: another key, or nothing to move

    // With the space bar held, a drag moves the view. So over the canvas its shortcut waits for the release.
    bool HoldSpace();     // false: the pointer is elsewhere, or the video plays
    bool ReleaseSpace();  // true: it was pressed alone

    void Build() override;
    void DestroyWindow() override;
    void Layout(platform::Rect area) override;

private:
    void OnChange(const MVChange& change);
    void AskForAnimatedText(MVPoint place);

    MVEditorSession& session_;
    MVHintbar hints_;
    MVCanvasDisplay display_;
    MVCanvasTips tips_{display_};
    MVToolbarCanvas bar_;
    LDropTarget drops_;
    LTextEditorPanel textEditor_;
    MVToolPanel toolPanel_;
    std::optional<MVPoint> viewAtSpace_;  // the offset of the view when the space bar was pressed
    LConnection freezing_, animatingText_, listening_;
};
