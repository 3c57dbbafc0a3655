// The active composition as the user sees and edits it: its picture at the zoom, offset and quality that it is shown
// with, and the marks over it.
#pragma once

#include <optional>

#include "canvas/canvas_frame.h"
#include "gui/paint/paint_control.h"
#include "model/project.h"

class MVObjectShape;

enum class MVCanvasTool { Select, Rectangle, Ellipse };  // one shape, then it is Select again

class MVCanvasDisplay : public LPaintControl {
public:
    MVCanvasDisplay(MVProject& project, MVManagerRender& render);
    ~MVCanvasDisplay() override;

    void Rerender();  // something that it shows has changed
    void SetGridVisible(bool visible);
    void SetLiveDrawing(bool live);  // false: it stays as it looks now, whatever happens to the project

    // Between points of the canvas and composition units. Marks lie on whole points.
    MVMatrix GetViewMatrix() const;
    MVPoint ViewToComposition(platform::Point point) const;
    platform::Point CompositionToView(MVPoint point) const;

    // The object under the point: a selected one, else the one in front. Locked ones can't be hit.
    MVObject* HitTestObject(platform::Point at) const;

    void SetTool(MVCanvasTool tool);
    MVCanvasTool GetTool() const { return tool_; }
    bool NudgeSelection(int x, int y, bool recordUndo);  // by points; false: nothing is selected

    // What lies under the point stays there. A notch of the wheel is 8 steps. False without a composition.
    bool ZoomAt(platform::Point at, double steps);

protected:
    void Paint(LPaintContext& context) override;
    bool OnMouseWheel(platform::Point at, int delta) override { return ZoomAt(at, delta); }
    void OnMouseEnter() override { ShowCursor(); }
    void OnMouseMove(platform::Point at) override;
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonUp(platform::Point) override { EndPanning(); }
    void OnMButtonDown(platform::Point at) override { StartPanning(at); }
    void OnMButtonUp(platform::Point) override { EndPanning(); }
    void OnCaptureLost() override;

private:
    void PaintAll(LPaintContext& context);
    void PaintComposition(LPaintContext& context, const MVSourceComposition& scene, const MVRenderArea& area);
    void PaintObjectBounds(LPaintContext& context, const MVSourceComposition& scene);
    void PaintGrid(LPaintContext& context, const MVSourceComposition& scene, const MVRenderArea& area);

    // canvas_select.cpp
    void Select(platform::Point at);  // and makes ready to drag what is selected then
    void DragSelected(platform::Point at);
    void EndMoving();
    void RememberPositions(const MVSourceComposition& scene);
    void MoveTo(const MVSourceComposition& scene, MVPoint offset);
    void PaintSelection(LPaintContext& context, const MVSourceComposition& scene);

    // canvas_draw.cpp
    void StartShape(platform::Point at);
    void DragShape(platform::Point at);
    void FinishShape();
    MVObjectShape* GetDrawnShape() const;  // null: none, or it is gone

    void StartPanning(platform::Point at);
    void EndPanning();
    void DropGesture();
    void ShowCursor();

    MVProject& project_;
    MVManagerRender& render_;
    MVCanvasFrame frame_;
    bool isGridVisible_ = false;
    LImageBuffer snapshot_;                      // while it isn't live
    std::optional<platform::Point> pannedFrom_;  // while the composition is dragged along

    struct Moved {
        MVSerial object;
        MVPoint position;  // before
    };
    MVCanvasTool tool_ = MVCanvasTool::Select;
    std::vector<Moved> moved_;  // while the button is held
    MVSerial drawn_ = 0;        // likewise; 0: no shape is drawn
    platform::Point pressedAt_;
    bool isMoving_ = false;  // it wasn't just a click
    LConnection projectReplaced_;
};
