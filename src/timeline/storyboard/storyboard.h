// The composition as a row of slides: each with its first frame and its length, and with buttons while the pointer is
// over it. Slides are dragged to other places.
#pragma once

#include <functional>

#include "editor/pane_refresh.h"
#include "gui/paint/paint_control.h"
#include "timeline/storyboard/slide_layout.h"
#include "timeline/storyboard/slide_pictures.h"

class MVStoryBoard : public LPaintControl {
public:
    // The layout is shared with the strip of times; `onPageChanged`: it shows another part of the slides.
    MVStoryBoard(MVEditorSession& session, MVSlideLayout& layout);

    std::function<void()> onPageChanged;

    void Refresh();  // after it was shown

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
    void OnCommand(int id, int) override;

private:
    enum class Part { None, Picture, Length, Delete, Duplicate, Play, Add };
    struct Spot {
        Part part = Part::None;
        int slide = -1;
        bool operator==(const Spot&) const = default;
    };
    platform::Rect GetRect(const Spot& spot) const;  // empty: there is none
    Spot HitTest(platform::Point at) const;
    void Hover(const Spot& spot);
    int FindDropPlace(double x) const;  // the number that a slide dropped there gets

    void PaintSlide(LPaintContext& context, const MVSourceComposition& composition, int slide);
    void PaintButton(LPaintContext& context, const Spot& spot, int picture);
    void PaintAddBox(LPaintContext& context);

    const MVSlide* GetSelected() const;  // null: none
    void Select(int slide);              // and go there
    void Change(const Spot& spot);       // as its button does
    void Apply(const char* status, const char* what, int selected,
               const std::function<LResult(LTaskContext& task)>& change);
    void EditLength(int slide);

    MVEditorSession& session_;
    MVSlideLayout& layout_;
    MVSlidePictures pictures_{[this] { Invalidate(); }};
    MVSerial shown_ = 0;  // composition
    int selected_ = -1;
    Spot hovered_, pressed_;
    double pressedX_ = 0, draggedX_ = 0;
    bool isDragging_ = false;
    MVPaneRefresh refresh_;
};
