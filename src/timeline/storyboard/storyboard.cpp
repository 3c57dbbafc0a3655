/*
 * Shows the slides as a row of pictures and turns clicks, drags, keys and menu choices into
 * changes of the composition. Refresh lists the slides, their groups and times anew, and painting
 * and hit testing work from these lists. A press is only remembered; the release acts on it
 * through Change. Commands that alter slides run in Apply, which then refreshes and selects. The
 * index of the selected slide isn't stored: it is the slide at the current time while isSelected_
 * is set. A drag has to end when the slides change, since it holds an index into the lists.
 */
#include "timeline/storyboard/storyboard.h"

#include <algorithm>
#include <cmath>

#include "corelib/settings/variants.h"
#include "corelib/text/format.h"
#include "dialogs/wait_dialog.h"
#include "editor/command_ids.h"
#include "editor/commands/selection_commands.h"
#include "editor/commands/time_commands.h"
#include "editor/slides/slide_clipboard.h"
#include "editor/slides/slides.h"
#include "editor_dialogs/time_dialogs.h"
#include "gui/input/menu.h"
#include "gui/paint/pictures.h"
#include "gui/units.h"
#include "gui/windows/window.h"
#include "gui/windows/window_view.h"
#include "imaging/core/pixel_view.h"
#include "model/time_math.h"
#include "platform/menu.h"
#include "platform/window.h"

using platform::Point;
using platform::Rect;

namespace {

constexpr LGuiColor kBackground{244, 245, 247}, kSelected{221, 230, 248}, kFrame{203, 208, 216}, kBlank{226, 229, 234};
constexpr LGuiColor kText{31, 35, 41}, kQuietText{99, 107, 120}, kAccent{43, 107, 227}, kCursor{237, 59, 31};
constexpr LGuiColor kButton{255, 255, 255}, kHovered{221, 230, 248};
constexpr double kMargin = 8, kLabelHeight = 22, kButtonSide = 24, kAddSide = 56, kDragDistance = 4;
constexpr double kEdge = 24;       // points at both ends of the row that scroll it
constexpr int kScrollPause = 300;  // milliseconds
constexpr int kFewestSlides = 5;   // on a page

bool PlaysSlides() { return IsVariantOn("Playselslide"); }
bool HasDeleteButton() { return IsVariantOn("Delslidestorybrd"); }

// The last frame on which the slide is seen. The next slide begins at its end.
int64_t GetLastFrame(const MVSlide& slide, double frameRate) {
    const auto start = static_cast<int64_t>(slide.start), end = static_cast<int64_t>(slide.end);
    // The frame at the end belongs to the next slide, hence end - 1: at 25 frames per second, a
    // slide that ends at 1000 gives 960. A slide shorter than a frame may begin after its frame
    // does, so the result is kept from falling before the start.
    return std::max(TimeOfFrame(FrameSeenAt(end - 1, frameRate), frameRate), start);
}

}  // namespace

MVStoryBoard::MVStoryBoard(MVEditorSession& session, MVSlideLayout& layout)
    : session_(session), layout_(layout), refresh_(session, [this](const MVChange& change) {
          // Pictures are marked even while the storyboard is hidden, or they would pass for
          // current when it is shown again. The comparison relies on the order of the kinds: those
          // below Object only cause a repaint.
          if (change.kind >= MVChange::Object) pictures_.MarkChanged();
          if (!GetView() || !GetView()->shown()) return;
          change.kind >= MVChange::Object ? Refresh() : Invalidate();
      }) {}

void MVStoryBoard::Refresh() {
    const MVSourceComposition* const composition = session_.GetComposition();
    const MVSerial serial = composition ? composition->Serial() : 0;
    // Pictures are found by time alone, so those of another composition would be taken for this
    // one's. No composition counts as serial 0.
    if (std::exchange(shown_, serial) != serial) {
        pictures_.Clear();
        isSelected_ = isSelected_ && composition && composition->KeepsParts();  // or else Delete isn't for slides there
        clickedTime_.reset();
        EndDrag();  // a copied composition has the same slides
    }
    std::vector<MVSlide> slides = composition ? ListSlides(*composition) : std::vector<MVSlide>();
    // Has to be compared before the new list replaces the old one.
    const bool isOther = slides != layout_.slides;
    if (isOther) EndDrag();  // slides may change during a drag, for example by undo
    layout_.slides = std::move(slides);
    const std::vector<MVPage> pages = composition ? ListPages(*composition, layout_.slides) : std::vector<MVPage>();
    groups_ = GroupSlides(pages);
    // The times are used with the same indexes as the slides, so this list must end up with one
    // entry per slide, in the same order.
    layout_.times.clear();
    for (const MVPage& page : pages) {
        for (size_t i = page.slides.first; i < page.slides.last; ++i)
            layout_.times.push_back(page.FindSeenTime(layout_.slides[i].start));
    }
    // Scrolls to the current time only if the slides differ. A change that leaves them alone
    // doesn't move the page away from where the user has scrolled.
    if (isOther && composition)
        layout_.ScrollTo(layout_.FindSlideAtTime(static_cast<double>(composition->currentTime)));
    // After a click on a delete button the row stays where it is, even if that leaves empty places
    // at its end, so that the following slide comes to lie under the pointer. OnMouseLeave makes
    // up for it.
    if (!keepsPlace_) FillPage();
    if (onPageChanged) onPageChanged();
    Invalidate();
}

void MVStoryBoard::FillPage() {
    // The 1 is the place of the box that adds a slide. With 7 slides and 5 places, first is at
    // most 3: slides 3 to 6 and then the box.
    layout_.first = std::clamp(layout_.first, 0, std::max(layout_.CountSlides() + 1 - layout_.perPage, 0));
}

void MVStoryBoard::OnSize(platform::Size size) {
    layout_.width = size.w;
    // A lower row holds more and narrower slides. Heights below 1 count as 1, which keeps the
    // divisor from being 0.
    layout_.perPage = std::max(kFewestSlides, static_cast<int>(UnitY(44.6) / std::max(size.h, 1.0)));
    if (onPageChanged) onPageChanged();
}

// Places

Rect MVStoryBoard::GetRect(const Spot& spot) const {
    const double width = layout_.GetSlideWidth(), x = layout_.GetSlideX(spot.slide);
    const Rect picture{x, kMargin, width, std::max(GetHeight() - 2 * kMargin - kLabelHeight, 0.0)};
    // Places count from the right edge of the picture, and a button that is switched off leaves
    // its place to the next one: HasDeleteButton() adds 0 or 1 below. At place 1, a button begins
    // 2 * (24 + 4) = 56 points left of the edge.
    const auto button = [&](int place) {
        return Rect{picture.right() - (place + 1) * (kButtonSide + 4), picture.y + 4, kButtonSide, kButtonSide};
    };
    switch (spot.part) {
        case Part::Picture: return picture;
        case Part::Length: return {x, picture.bottom(), width, kLabelHeight};
        case Part::Delete: return HasDeleteButton() ? button(0) : Rect();
        case Part::Duplicate: return button(HasDeleteButton());
        case Part::Play: return PlaysSlides() ? button(1 + HasDeleteButton()) : Rect();
        case Part::Add:
            return {x + std::floor((width - kAddSide) / 2), std::floor((GetHeight() - kAddSide) / 2), kAddSide,
                    kAddSide};
        case Part::None: break;
    }
    return {};
}

MVStoryBoard::Spot MVStoryBoard::HitTest(Point at) const {
    const int slide = layout_.first + static_cast<int>(std::floor(at.x / layout_.GetPitch()));
    if (!session_.GetComposition() || session_.GetComposition()->GetChildren().empty()) return {};
    if (slide >= layout_.CountSlides()) {
        const Spot add{Part::Add, layout_.CountSlides()};
        return GetRect(add).contains(at) ? add : Spot();
    }
    // The buttons lie on the picture, so they have to be tried before it. Those that are switched
    // off have empty rectangles and aren't hit.
    for (const Part part : {Part::Delete, Part::Duplicate, Part::Play, Part::Length, Part::Picture}) {
        if (GetRect({part, slide}).contains(at)) return {part, slide};
    }
    return {};
}

int MVStoryBoard::FindDropPlace(double x) const {
    const int before = layout_.FindGapAt(x);
    // A gap behind the dragged slide counts that slide too, which will have left its old place. If
    // slide 1 is dragged to gap 4, it becomes slide 3; at gaps 1 and 2 it stays slide 1.
    const int place = before > pressed_.slide ? before - 1 : before;
    return std::clamp(place, 0, layout_.CountSlides() - 1);
}

// Painting

void MVStoryBoard::Paint(LPaintContext& context) {
    context.FillRect(kBackground, 0, 0, GetWidth(), GetHeight());
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition || composition->GetChildren().empty()) {
        context.SetTextColor(kQuietText);
        context.DrawTextFormatted("Слайдшоу\nПеретащите сюда свое изображение и видеоклипы.",
                                  {.align = LDrawTextFormat::Centre, .valign = LDrawTextFormat::Middle, .wrap = true},
                                  0, 0, GetWidth(), GetHeight());
        return;
    }
    const int end = layout_.first + layout_.perPage;
    for (int i = layout_.first; i < std::min(end, layout_.CountSlides()); ++i) PaintSlide(context, *composition, i);
    if (end > layout_.CountSlides()) PaintAddBox(context);
    if (isDragging_) PaintDropPlace(context);
    // Times on other pages give an x outside the control, which the next line leaves out.
    const double x = std::floor(layout_.ToX(static_cast<double>(composition->currentTime)));
    if (layout_.CountSlides() > 0 && x >= 0 && x < GetWidth()) context.FillRect(kCursor, x, 0, 1, GetHeight());
}

void MVStoryBoard::PaintDropPlace(LPaintContext& context) {
    const int place = FindDropPlace(draggedX_);
    // Slides of one group stay together, so a place within the slide's own group is no move.
    if (groups_[static_cast<size_t>(pressed_.slide)].Has(static_cast<size_t>(place))) return;  // it would stay there
    const MVSlideRange& target = groups_[static_cast<size_t>(place)];
    // Moving right, the slide lands behind the whole target group; moving left, in front of it.
    // `last` is one past the group, so its x is that of the slide that follows. Half a gap is
    // subtracted to put the line in the middle of the gap.
    const double x = layout_.GetSlideX(static_cast<int>(place > pressed_.slide ? target.last : target.first));
    context.FillRect(kAccent, std::floor(x - MVSlideLayout::kGap / 2) - 1, 0, 3, GetHeight());
}

void MVStoryBoard::PaintSlide(LPaintContext& context, const MVSourceComposition& composition, int index) {
    const MVSlide& slide = layout_.slides[static_cast<size_t>(index)];
    const Rect all = GetRect({Part::Picture, index});
    const int selected = FindSelected();
    const bool isSelected = index == selected;
    // What Delete takes
    if (selected >= 0 && groups_[static_cast<size_t>(selected)].Has(static_cast<size_t>(index))) {
        context.FillRect(kSelected, all.x - MVSlideLayout::kGap / 2, 0, layout_.GetPitch(), GetHeight());
    }
    const double aspect = composition.GetAspect(), width = std::min(all.w, all.h * aspect), height = width / aspect;
    const Rect place{all.x + std::floor((all.w - width) / 2), all.y + std::floor((all.h - height) / 2), width, height};
    const double scale = GetScale();
    // In pixels, not points. The cache compares this size, so a different scale or height of the
    // window leads to a new rendering; until then the old picture is stretched.
    const LSize size{static_cast<int>(width * scale), static_cast<int>(height * scale)};
    const int64_t clicked = layout_.times[static_cast<size_t>(index)];
    // A time later than the start means that the slide begins with a fade. A slide from 4000 to
    // 5000 with the time 4999 is pictured at 4500, in the middle. The 1 allows for starts that
    // aren't whole milliseconds.
    const bool isFade = static_cast<double>(clicked) > slide.start + 1;
    const int64_t time = isFade ? RoundToInteger((slide.start + slide.end) / 2) : clicked;  // when both photos are seen
    const LImageBuffer* const picture = pictures_.Find(composition, time, size);
    if (picture) {
        context.DrawPixels(ViewPixels(*picture), place.x, place.y, place.w, place.h);
    } else {
        context.FillRect(kBlank, place.x, place.y, place.w, place.h);
    }
    context.FrameRect(SolidBrush(isSelected ? kAccent : kFrame), nullptr, place.x - 0.5, place.y - 0.5, place.w + 1,
                      place.h + 1, 1);
    const Rect label = GetRect({Part::Length, index});
    context.SetTextColor(kText);
    context.DrawTextFormatted(FormatString("%.3f sec", slide.GetLength() / 1000),
                              {.align = LDrawTextFormat::Centre, .valign = LDrawTextFormat::Middle}, label.x, label.y,
                              label.w, label.h);
    if (hovered_.slide != index || isDragging_) return;
    PaintButton(context, {Part::Delete, index}, LPicture::DeleteSlide);
    PaintButton(context, {Part::Duplicate, index}, LPicture::DuplicateSlide);
    PaintButton(context, {Part::Play, index}, LPicture::PlaySlide);
}

void MVStoryBoard::PaintButton(LPaintContext& context, const Spot& spot, int picture) {
    const Rect at = GetRect(spot);
    // The button is switched off.
    if (at.empty()) return;
    context.FillRoundRect(SolidBrush(spot == hovered_ ? kHovered : kButton), at.x, at.y, at.w, at.h, 4);
    const platform::Image image = LoadResourceImage(picture);
    context.DrawImage(image, at.x + std::floor((at.w - image.size().w) / 2),
                      at.y + std::floor((at.h - image.size().h) / 2));
}

void MVStoryBoard::PaintAddBox(LPaintContext& context) {
    const Spot add{Part::Add, layout_.CountSlides()};
    const Rect at = GetRect(add);
    // The larger shape beneath shows as a border one point wide.
    context.FillRoundRect(SolidBrush(kFrame), at.x - 1, at.y - 1, at.w + 2, at.h + 2, 7);
    context.FillRoundRect(SolidBrush(pressed_ == add   ? kBlank
                                     : hovered_ == add ? kHovered
                                                       : kButton),
                          at.x, at.y, at.w, at.h, 6);
    const platform::Image image = LoadResourceImage(LPicture::AddSlide);
    context.DrawImage(image, at.x + std::floor((at.w - image.size().w) / 2),
                      at.y + std::floor((at.h - image.size().h) / 2));
    if (!layout_.slides.empty()) return;
    context.SetTextColor(kQuietText);
    const double left = at.right() + 2 * kMargin;
    context.DrawTextFormatted("Нажмите, чтобы добавить свой первый слайд", {.valign = LDrawTextFormat::Middle}, left,
                              at.y, GetWidth() - left, at.h);
}

// Mouse

void MVStoryBoard::Hover(const Spot& spot) {
    if (std::exchange(hovered_, spot) == spot) return;
    // The box that adds a slide has no tool tip while the list is empty, since a hint is painted
    // beside it then.
    const char* const toolTip = spot.part == Part::Delete      ? "Удалить этот слайд"
                                : spot.part == Part::Duplicate ? "Дублировать этот слайд"
                                : spot.part == Part::Play      ? "Воспроизвести этот слайд"
                                : spot.part == Part::Add && !layout_.slides.empty() ? "Дубликат предыдущего слайда"
                                                                                    : "";
    if (GetView()) GetView()->setToolTip(toolTip);
    const bool isButton = spot.part != Part::None && spot.part != Part::Picture && spot.part != Part::Length;
    SetCursor(isButton ? platform::Cursor::Hand : platform::Cursor::Arrow);
    Invalidate();
}

void MVStoryBoard::OnMouseLeave() {
    Hover({});
    // Scrolling by 0 only brings the row back within its limits, which Refresh has left out
    // because of keepsPlace_.
    if (std::exchange(keepsPlace_, false)) Scroll(0);
}

void MVStoryBoard::OnMouseMove(Point at) {
    if (!HasCapture()) return Hover(HitTest(at));
    // A press on a button or on the length can't become a drag.
    if (pressed_.part != Part::Picture) return;
    draggedX_ = at.x;
    // Once begun, a drag goes on even if the pointer comes back near the place of the press.
    isDragging_ = isDragging_ || std::abs(at.x - pressedX_) > kDragDistance;
    if (!isDragging_) return;
    Invalidate();
    const bool isAtEnd = at.x < kEdge || at.x >= GetWidth() - kEdge;
    // The timer is touched only when the pointer enters or leaves the zone at an end. Setting it
    // at each move would put off the scrolling for as long as the mouse is moving.
    if (isAtEnd != std::exchange(isAtEnd_, isAtEnd)) isAtEnd ? SetTimer(0, kScrollPause) : KillAllTimers();
}

void MVStoryBoard::OnTimer(int) {
    if (!isDragging_ || !isAtEnd_) return;
    Scroll(draggedX_ < kEdge ? -1 : 1);
    SetTimer(0, kScrollPause);
}

// The mouse capture is kept. If the button is still down, its release finds an empty pressed_ and
// so changes nothing.
void MVStoryBoard::EndDrag() {
    pressed_ = {};
    isDragging_ = isAtEnd_ = false;
    KillAllTimers();
    Invalidate();
}

// Completes a click whose button is still down, so that Delete is for the slide under the pointer
// and not for the one selected before. With the capture gone, the later release is ignored. The
// index is copied first because EndDrag clears pressed_.
void MVStoryBoard::FinishClick() {
    const int slide = pressed_.slide;
    const bool isMoved = isDragging_ && FindDropPlace(draggedX_) != slide;  // if not, the release selects it
    if ((pressed_.part != Part::Picture && pressed_.part != Part::Length) || isMoved) return;
    ReleaseMouseCapture();
    EndDrag();
    SelectSlide(slide);
}

bool MVStoryBoard::OnKeyDown(LKey key) {
    // The click that has closed a menu hasn't selected the slide on which it was.
    const bool deletes = (key == LKey(LKey::Delete) || key == LKey(LKey::Backspace)) && !platform::isMenuJustLeft();
    if (deletes) FinishClick();
    // A drag that FinishClick has let stand goes on: Escape cancels it, and other keys, Delete
    // included, are left to others.
    if (isDragging_) {
        if (key == LKey(LKey::Escape)) EndDrag();
        return key == LKey(LKey::Escape);
    }
    if (!deletes || !IsSlideChosen() || session_.GetPlayback().IsPlaying()) return false;
    RunOnSlide(kCmdDelete);
    return true;
}

void MVStoryBoard::OnLButtonDown(Point at) {
    pressed_ = HitTest(at);
    pressedX_ = draggedX_ = at.x;
    if (pressed_.part == Part::None) return;
    SetCapture();
    Invalidate();
}

void MVStoryBoard::OnLButtonDblClk(Point at) {
    const Spot spot = HitTest(at);
    if (spot.part == Part::Length) return EditLength(spot.slide);
    if (spot.part == Part::Delete) return;  // the next slide, which has moved under the pointer, isn't meant
    // The second press of a double click counts as a press of its own, so quick clicks on the
    // duplicate button each add a slide.
    OnLButtonDown(at);
}

void MVStoryBoard::OnLButtonUp(Point at) {
    if (!HasCapture()) return;
    // The spot and the drop place have to be read before EndDrag, which clears the data they come
    // from.
    const Spot pressed = pressed_;
    const int from = pressed.slide, to = isDragging_ ? FindDropPlace(at.x) : from;
    ReleaseMouseCapture();
    EndDrag();
    if (to != from) {
        Apply(Work::Add, [=, this](LTaskContext& task) {
            return MoveSlide(task, session_, static_cast<size_t>(from), static_cast<size_t>(to));
        });
    } else if (HitTest(at) == pressed) {
        // Set before Change, because the refresh at the end of the deletion already looks at it.
        keepsPlace_ = pressed.part == Part::Delete;
        Change(pressed);
    }
    // The slides may have moved under a resting pointer, so it is looked up again what lies there.
    if (GetView()) Hover(HitTest(at));
}

void MVStoryBoard::OnRButtonDown(Point at) {
    const Spot spot = HitTest(at);
    if (!session_.GetComposition()) return;
    // The box that adds a slide has the number of slides as its index and is ruled out here. Away
    // from slides, the menu is for the selected one.
    const bool isOnSlide = spot.slide >= 0 && spot.slide < layout_.CountSlides();
    if (isOnSlide) SelectSlide(spot.slide);
    if (!GetSelected()) return;
    LMenu menu;
    const int slide = isOnSlide ? spot.slide : FindSelected();
    const auto change = [this, slide](Part part) {
        // The entries run later, so they check again that a slide is selected.
        return [=, this] {
            if (GetSelected()) Change({part, slide});
        };
    };
    menu.Add("Удалить этот слайд", change(Part::Delete));
    menu.Add("Дублировать этот слайд", change(Part::Duplicate));
    menu.Add("Длительность этого слайда...", [this, slide] { EditLength(slide); });
    menu.ShowPopupMenuAtMouse(*this);
}

bool MVStoryBoard::OnMouseWheel(Point, int delta) {
    // One slide per event, however large the delta is.
    Scroll(delta > 0 ? -1 : 1);
    return true;
}

void MVStoryBoard::Scroll(int slides) {
    const int before = layout_.first;
    layout_.first += slides;
    // Brings first back within its limits. At either end it is then unchanged, and nothing is
    // reported.
    FillPage();
    if (layout_.first != before && onPageChanged) onPageChanged();
}

bool MVStoryBoard::Clicks::OnLButtonUp(Point) {  // the press has moved the keyboard
    board_.wasInUse_ = board_.IsInUse();
    // After a click elsewhere, the next click on the slide has to select it again, not deselect
    // it. Without the time of the earlier click, Change does so.
    if (!board_.wasInUse_) board_.clickedTime_.reset();
    return false;
}

// Changes

bool MVStoryBoard::IsInUse() const {
    const platform::View* const view = GetView();
    const platform::View* const focus = view && view->shown() ? view->window()->focus() : nullptr;
    // The keyboard is here, or it was at the last click and now belongs to the top-level window
    // itself. A focus in a view of another window, such as a dialog, ends the use.
    return focus && (focus == view || (wasInUse_ && GetWindowOfView(focus) == GetWindow()->GetTopLevelWindow()));
}

// Objects and keys that were selected since the click on the slide come first.
bool MVStoryBoard::IsSlideChosen() const {
    const MVSourceComposition* const composition = session_.GetComposition();
    // GetSelected is null without a composition, so it has to be asked before the composition is
    // used.
    return GetSelected() && composition->KeepsParts() && !composition->HasSelectedKeys();
}

bool MVStoryBoard::IsSlideMeant() const { return session_.showsStoryboard && IsInUse() && IsSlideChosen(); }

// Needs a selected slide. A command other than delete and copy cuts the slide.
void MVStoryBoard::RunOnSlide(int command) {
    Refresh();  // undo may just have changed the slides
    const int slide = FindSelected();
    if (command == kCmdDelete) return Change({Part::Delete, slide});
    if (command == kCmdCopy) return CopyWholeSlide(session_, static_cast<size_t>(slide));
    Apply(Work::Delete,
          [=, this](LTaskContext& task) { return CutWholeSlide(task, session_, static_cast<size_t>(slide)); });
}

void MVStoryBoard::SelectPasted() {
    const MVSourceComposition& composition = *session_.GetComposition();
    // After an effect was pasted into several objects, Delete is for nothing.
    const bool isSlide = composition.GetSelectedObjects().empty() && composition.currentTime < composition.duration;
    // Where the composition doesn't keep parts, isSelected_ stays as it was.
    if (composition.KeepsParts()) isSelected_ = isSlide && IsInUse();
    clickedTime_.reset();
    Invalidate();
}

int MVStoryBoard::FindSelected() const {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!isSelected_ || !composition) return -1;
    return layout_.FindSlideAtTime(static_cast<double>(composition->currentTime));
}

// The pointer leads into the list of slides and is valid until the next Refresh.
const MVSlide* MVStoryBoard::GetSelected() const {
    const int selected = FindSelected();
    return selected < 0 ? nullptr : &layout_.slides[static_cast<size_t>(selected)];
}

void MVStoryBoard::SelectSlide(int slide) {
    // An index behind the end means the last slide: with five slides left, 5 selects slide 4. With
    // an empty list or a negative index, nothing is selected.
    const int selected = std::min(slide, layout_.CountSlides() - 1);
    isSelected_ = selected >= 0;
    if (!isSelected_) return;
    if (layout_.ScrollTo(selected) && onPageChanged) onPageChanged();
    // Must come before DeselectOtherSlides, which finds the slide by the current time.
    GoToTime(session_, layout_.times[static_cast<size_t>(selected)]);
    DeselectOtherSlides();
    KeepSelected(session_);
    Invalidate();
}

std::optional<size_t> MVStoryBoard::FindNextSlide(Point at) const {
    if (layout_.slides.empty()) return {};
    // Points left of the row count as its start, so slides before the page aren't found.
    return static_cast<size_t>(layout_.FindGapAt(std::max(at.x, 0.0)));
}

bool MVStoryBoard::SelectSlideAt(Point at) {
    // Unlike HitTest, this takes the gaps as parts of slides and ignores the height of the point.
    const int slide = layout_.first + static_cast<int>(std::max(at.x, 0.0) / layout_.GetPitch());
    if (slide >= layout_.CountSlides()) return false;
    SelectSlide(slide);
    return true;
}

void MVStoryBoard::DeselectOtherSlides() {
    MVSourceComposition* const composition = session_.GetComposition();
    if (!composition || layout_.slides.empty()) return;
    const auto time = static_cast<double>(composition->currentTime);
    const MVSlide slide = layout_.slides[FindSlideAtTime(layout_.slides, time)];
    // Objects that only touch the slide are others: for a slide from 2000 to 5000, one that ends
    // at 2000 is deselected, and one that ends at 2001 stays selected.
    const auto isOther = [&](const MVObject& object) {
        return static_cast<double>(object.GetStart()) >= slide.end ||
               static_cast<double>(object.GetEnd()) <= slide.start;
    };
    const MVObject* const edited = composition->GetEditedObject();
    const bool hasOthers = std::ranges::any_of(composition->GetSelectedObjects(),
                                               [&](const MVObject* object) { return isOther(*object); });
    // Nothing would change, so no notification is sent.
    if (!hasOthers && !(edited && isOther(*edited))) return;
    // Saved and put back, so that narrowing the selection doesn't alter this setting.
    const bool keepsObjects = composition->KeepsObjects();
    composition->SelectObjects([&](const MVObject& object) { return object.selected && !isOther(object); });
    composition->KeepObjects(keepsObjects);
    session_.Notify({MVChange::Selection});
}

void MVStoryBoard::Change(const Spot& spot) {
    const auto slide = static_cast<size_t>(spot.slide);
    switch (spot.part) {
        case Part::Picture:
        case Part::Length: {
            // After a click on an object, Delete is for that, until the slide is clicked again.
            const MVSourceComposition& composition = *session_.GetComposition();
            // A second click on a slide takes the selection back, but only if the current time is
            // still where the first click put it. After a click that led to 4000, another at 4000
            // deselects and a third selects again. This has to be worked out before SelectSlide,
            // which changes both the selection and the time.
            const bool wasSelected = isSelected_ && composition.KeepsParts() &&
                                     clickedTime_ == composition.currentTime && clickedTime_ == layout_.times[slide];
            SelectSlide(spot.slide);
            isSelected_ = !wasSelected;
            clickedTime_.reset();
            if (isSelected_) clickedTime_ = session_.GetComposition()->currentTime;
            return;
        }
        case Part::Delete:
            return Apply(Work::Delete, [=, this](LTaskContext& task) { return DeleteSlide(task, session_, slide); });
        case Part::Duplicate:
            return Apply(Work::Add, [=, this](LTaskContext& task) { return DuplicateSlide(task, session_, slide); });
        case Part::Add: return Apply(Work::Add, [this](LTaskContext& task) { return AddSlide(task, session_); });
        case Part::Play: {
            SelectSlide(spot.slide);
            const MVSlide& played = layout_.slides[slide];
            // Selecting has moved the current time to where the photo is fully seen; playback
            // still begins at the start of the slide.
            const auto start = static_cast<int64_t>(played.start);
            // A loop shows the last frame for its whole length, and never the one at its end.
            const int64_t end = session_.GetPlayback().IsLooping()
                                    ? static_cast<int64_t>(played.end)
                                    : GetLastFrame(played, session_.GetComposition()->format.frameRate);
            return PlayRange(session_, {.start = start, .end = end, .loopStart = start});
        }
        case Part::None: break;
    }
}

void MVStoryBoard::Apply(Work work, const std::function<LResult(LTaskContext& task)>& change) {
    (void)RunTask(GetWindow(), {.title = "Загрузка раскадровки", .delay = kWaitDelay}, [&](LTaskContext& task) {
        const bool deletes = work == Work::Delete;
        task.SetStatusLine(deletes ? "Удаление слайда раскадровки..." : "Добавление слайда раскадровки...");
        task.SetStatusLine(deletes ? "Удаление объектов" : "Добавление объектов", 1);
        return change(task);
    });
    const MVSourceComposition* const composition = session_.GetComposition();
    // Set afresh whatever was selected before, so FindSelected below gives the slide at the time
    // that the command has left as current.
    isSelected_ =
        composition && composition->currentTime < composition->duration;  // behind the last one, none is meant
    clickedTime_.reset();
    // The indexes below are those of the new list, so it has to be built first.
    Refresh();
    // Read before SelectSlide and put back after it, so that selecting here leaves the value that
    // the command has set.
    const MVShownSlides last = session_.GetSlideBeforePasted();
    SelectSlide(FindSelected());
    session_.KeepSlideBeforePasted(last);  // unlike after a click
}

void MVStoryBoard::EditLength(int slide) {
    if (slide < 0 || slide >= layout_.CountSlides()) return;
    // Fractions of a millisecond are cut off. A slide of 2500.4 is offered as 2500, and confirming
    // that value changes nothing.
    const auto before = static_cast<int64_t>(layout_.slides[static_cast<size_t>(slide)].GetLength());
    const auto length = RunTimecodeDialog(GetWindow(),
                                          {.title = "Длительность слайда",
                                           .helpTopic = "timeline_position",
                                           .minimum = 1,
                                           .frameRate = session_.GetComposition()->format.frameRate},
                                          before);
    if (!length || *length == before) return;
    Apply(Work::Add, [=, this](LTaskContext& task) {
        return SetSlideLength(task, session_, static_cast<size_t>(slide), static_cast<double>(*length));
    });
}
