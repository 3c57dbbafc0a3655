// The active composition as the user sees and edits it: its image at the zoom, offset and quality that it is shown
// with, and the marks over it. What the mouse does is up to the tools (canvas/tools/tools.h) and their gestures.
#pragma once

#include "canvas/canvas_frame.h"
#include "canvas/canvas_view.h"
#include "canvas/handles.h"
#include "editor/gesture.h"
#include "gui/paint/paint_control.h"

class MVCanvasDisplay : public LPaintControl {
public:
    explicit MVCanvasDisplay(MVEditorSession& session);
    ~MVCanvasDisplay() override;

    void Rerender();  // something that it shows has changed
    void SetGridVisible(bool visible);
    void SetLiveDrawing(bool live);  // false: it stays as it looks now, whatever happens to the project

    const MVCanvasView& GetCanvasView() const { return view_; }
    platform::Point GetPointer() const { return pointer_; }  // where it was last
    std::string GetHint() const;                             // what the user can do now; a line each

    // The handle under the pointer has changed; none: there is no handle.
    std::function<void(const MVHandle& handle)> onHandleHovered;
    std::function<void()> onReleased;  // after a press

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size size) override { view_.size = size; }
    void OnBackingScaleChanged(double scale) override { view_.scale = scale; }
    bool OnMouseWheel(platform::Point at, int delta) override { return view_.ZoomAt(at, delta); }
    void OnMouseEnter() override { ShowCursor(); }
    void OnMouseLeave() override { Hover({}, nullptr); }
    void OnMouseMove(platform::Point at) override;
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override;
    void OnLButtonUp(platform::Point at) override { FinishGesture(at); }
    void OnRButtonDown(platform::Point at) override;
    void OnMButtonDown(platform::Point at) override;
    void OnMButtonUp(platform::Point at) override { FinishGesture(at); }
    void OnCaptureLost() override;
    bool OnKeyDown(LKey key) override;
    bool OnKeyUp(LKey key) override;

private:
    void OnChange(const MVChange& change);
    bool IsFrameShown();
    void StartGesture(std::unique_ptr<MVGesture> gesture);
    void FinishGesture(platform::Point at);
    void FollowModifier(LKey key);
    void ShowCursor();
    void HoverAt(const MVPointer& pointer);
    void Hover(const MVHandle& handle, const MVObject* object);

    void PaintAll(LPaintContext& context);
    bool HasMarks() const;
    void PaintComposition(LPaintContext& context, const MVSourceComposition& composition, const MVRenderArea& area);
    void PaintGrid(LPaintContext& context, const MVSourceComposition& composition, const MVRenderArea& area);

    MVEditorSession& session_;
    MVCanvasView view_{session_, {}};
    MVCanvasFrame frame_;
    MVGestureHolder gesture_;
    MVTool tool_ = MVTool::Select;  // the session's, since its last change
    platform::Point pointer_;
    MVSerial hoveredObject_ = 0;  // the object whose handle is under the pointer
    int hoveredGrip_ = MVHandle::None;
    bool isGridVisible_ = false;
    int64_t shownTime_ = -1;  // of the frame that was painted last
    LImageBuffer snapshot_;   // shown while live drawing is off
    LConnection listening_, playing_;
};
