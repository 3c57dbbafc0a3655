// Shows the composition as a row of slides with their first frames and lengths. The slide under the pointer has
// buttons. Slides can be dragged to other places.
#pragma once

#include <functional>

#include "editor/pane_refresh.h"
#include "gui/paint/paint_control.h"
#include "timeline/storyboard/slide_layout.h"
#include "timeline/storyboard/slide_pictures.h"

class MVStoryBoard : public LPaintControl {
public:
    // `layout` is shared with the strip of times. `onPageChanged` is called after another page is shown.
    MVStoryBoard(MVEditorSession& session, MVSlideLayout& layout);

    std::function<void()> onPageChanged;

    void Refresh();  // call it when the storyboard becomes visible

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size size) override;
    void OnMouseMove(platform::Point at) override;
    void OnMouseLeave() override { Hover({}); }
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override;
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonDown(platform::Point at) override;
    void OnCaptureLost() override;
    bool OnMouseWheel(platform::Point at, int delta) override;

private:
    enum class Part { None, Picture, Length, Delete, Duplicate, Play, Add };
    struct Spot {
        Part part = Part::None;
        int slide = -1;
        bool operator==(const Spot&) const = default;
    };
    platform::Rect GetRect(const Spot& spot) const;  // empty if the slide has no such button
    Spot HitTest(platform::Point at) const;
    void Hover(const Spot& spot);
    int FindDropPlace(double x) const;  // the index that a slide gets if it is dropped at x

    void PaintSlide(LPaintContext& context, const MVSourceComposition& composition, int slide);
    void PaintButton(LPaintContext& context, const Spot& spot, int picture);
    void PaintAddBox(LPaintContext& context);

    const MVSlide* GetSelected() const;  // null if there is none
    void SelectSlide(int slide);         // also moves the current time there
    void Change(const Spot& spot);       // does what the button stands for
    void Apply(const char* status, const char* what, int selected,
               const std::function<LResult(LTaskContext& task)>& change);
    void EditLength(int slide);

    MVEditorSession& session_;
    MVSlideLayout& layout_;
    MVSlidePictures pictures_{[this] { Invalidate(); }};
    MVSerial shown_ = 0;  // the composition on show
    int selected_ = -1;
    Spot hovered_, pressed_;
    double pressedX_ = 0, draggedX_ = 0;
    bool isDragging_ = false;
    MVPaneRefresh refresh_;
};
