// Shows the composition as a row of slides with their pictures and lengths. The slide under the pointer has
// buttons. Slides can be dragged to other places; Escape ends the drag, and the ends of the row scroll it.
#pragma once

#include <functional>
#include <optional>

#include "editor/pane_refresh.h"
#include "gui/paint/paint_control.h"
#include "gui/timer_owner.h"
#include "timeline/storyboard/slide_layout.h"
#include "timeline/storyboard/slide_pictures.h"

class MVStoryBoard : public LPaintControl, private LTimerOwner {
public:
    // `layout` is shared with the strip of times. `onPageChanged` is called after another page is shown.
    MVStoryBoard(MVEditorSession& session, MVSlideLayout& layout);

    std::function<void()> onPageChanged;

    void Refresh();                          // call it when the storyboard becomes visible
    bool SelectSlideAt(platform::Point at);  // false beside the slides: nothing happens
    // The slide in front of which something is dropped; none if there are no slides yet.
    std::optional<size_t> FindNextSlide(platform::Point at) const;
    void FinishClick();  // selects the slide that is being clicked, although the mouse button is still held
    // Otherwise Delete or a drag would change objects of another slide, which the user doesn't see.
    void DeselectOtherSlides();
    void WatchClicks() { clicks_.Watch(*GetWindow()); }  // call it when the view was attached
    // Delete, Cut and Copy are for the whole slide if that was clicked last, or only the toolbar after it.
    bool IsSlideMeant() const;
    void RunOnSlide(int command);                    // one of these
    void SelectPasted();                             // if it was a slide
    void ForgetFiles() { pictures_.ForgetFiles(); }  // call it after photos or videos have changed

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size size) override;
    void OnMouseMove(platform::Point at) override;
    void OnMouseLeave() override;
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override;
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonDown(platform::Point at) override;
    void OnCaptureLost() override { EndDrag(); }
    bool OnMouseWheel(platform::Point at, int delta) override;
    bool OnKeyDown(LKey key) override;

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
    int FindDropPlace(double x) const;  // the slide whose place the dragged one gets if it is dropped at x
    void PaintDropPlace(LPaintContext& context);
    void EndDrag();
    void Scroll(int slides);
    void FillPage();             // scrolls back if it has room for more than the last slides
    void OnTimer(int) override;  // scrolls while a slide is held at an end of the row

    void PaintSlide(LPaintContext& context, const MVSourceComposition& composition, int slide);
    void PaintButton(LPaintContext& context, const Spot& spot, int picture);
    void PaintAddBox(LPaintContext& context);

    bool IsSlideChosen() const;
    bool IsInUse() const;                // true if it has the keyboard, or if only a click in the toolbar has taken it
    int FindSelected() const;            // the slide on the canvas; -1 if it isn't selected
    const MVSlide* GetSelected() const;  // null if there is none
    void SelectSlide(int slide);         // also moves the current time there
    void Change(const Spot& spot);       // does what the button stands for
    enum class Work { Add, Delete };     // what the wait dialog tells; Add also stands for moves and lengths
    void Apply(Work work, const std::function<LResult(LTaskContext& task)>& change);
    void EditLength(int slide);

    MVEditorSession& session_;
    MVSlideLayout& layout_;
    std::vector<MVSlideRange> groups_;  // of the slides that are moved, copied and deleted together
    MVSlidePictures pictures_{[this] { Invalidate(); }};
    MVSerial shown_ = 0;                  // the composition on show
    bool isSelected_ = false;             // true if the current slide is selected
    std::optional<int64_t> clickedTime_;  // the current time since a click has selected it: another one takes that back
    Spot hovered_, pressed_;
    double pressedX_ = 0, draggedX_ = 0;
    bool isDragging_ = false, isAtEnd_ = false;
    // After a click on Delete, the next slide comes under the pointer, also at the end of the row: who clicks again
    // means that. The row fills its page when the pointer leaves it.
    bool keepsPlace_ = false;
    class Clicks : public LMouseHandler {  // in the whole window
    public:
        explicit Clicks(MVStoryBoard& board) : board_(board) {}

    private:
        bool OnLButtonUp(platform::Point) override;
        MVStoryBoard& board_;
    } clicks_{*this};
    bool wasInUse_ = false;  // after the last click
    MVPaneRefresh refresh_;
};
