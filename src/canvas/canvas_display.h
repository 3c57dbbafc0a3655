// Shows the active composition with its zoom, offset and quality, and draws frames, handles and guides over it. The
// tools (canvas/tools/tools.h) and their gestures handle the mouse.
#pragma once

#include "canvas/canvas_frame.h"
#include "canvas/canvas_view.h"
#include "canvas/handles.h"
#include "canvas/overlays/selection_marks.h"
#include "editor_dialogs/gesture_control.h"

class MVCanvasDisplay : public MVGestureControl<LPaintControl> {
public:
    explicit MVCanvasDisplay(MVEditorSession& session);
    ~MVCanvasDisplay() override;

    void Rerender();  // call it after a change of anything that the canvas shows
    void SetGridVisible(bool visible);
    void SetLiveDrawing(bool live);  // false keeps the current image while the project changes

    const MVCanvasView& GetCanvasView() const { return view_; }
    platform::Point GetPointer() const { return pointer_; }  // the last position of the pointer
    std::string GetHint() const;                             // what the user can do now, one hint on each line

    // Called when another handle, or none, is under the pointer.
    std::function<void(const MVHandle& handle)> onHandleHovered;
    std::function<void()> onReleased;  // called when a mouse button is released

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size size) override { view_.size = size; }
    void OnBackingScaleChanged(double scale) override { view_.scale = scale; }
    bool OnMouseWheel(platform::Point at, int delta) override { return view_.ZoomAt(at, delta); }
    void OnMouseEnter() override;
    void OnMouseLeave() override;
    void OnMouseMove(platform::Point at) override;
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override;
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonDown(platform::Point at) override;
    void OnMButtonDown(platform::Point at) override;
    void OnMButtonUp(platform::Point at) override { OnLButtonUp(at); }
    bool OnKeyDown(LKey key) override;
    bool OnKeyUp(LKey key) override;

private:
    void OnChange(const MVChange& change);
    bool IsFrameShown();
    void FollowModifier(LKey key);
    void ShowCursor();
    void FollowPointer();
    void HoverAt(const MVPointer& pointer);
    void Hover(const MVHandle& handle, const MVObject* object);

    void PaintAll(LPaintContext& context);
    void PaintComposition(LPaintContext& context, const MVSourceComposition& composition, const MVRenderArea& area);
    void PaintGrid(LPaintContext& context, const MVSourceComposition& composition, const MVRenderArea& area);

    MVCanvasView view_{session_, {}};
    MVCanvasFrame frame_;
    MVTool tool_ = MVTool::Select;  // the session's tool at its last change
    platform::Point pointer_;
    bool isUnderPointer_ = false;         // false, too, while another window is between them
    MVSerial objectOfHoveredHandle_ = 0;  // 0 if no handle is under the pointer
    int hoveredGrip_ = MVHandle::None;
    bool isGridVisible_ = false;
    MVSelectionMarks selectionMarks_;
    int64_t shownTime_ = -1;  // the time of the last painted frame
    LImageBuffer snapshot_;   // shown while live drawing is off
    LConnection listening_, playing_;
};
