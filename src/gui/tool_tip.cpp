/*
 * Measures a short text, finds a place for it and paints it as a plain or arrowed box, either in a
 * small window of its own or straight into a given paint context. The size from Measure goes to a
 * placement function, and the LTipPlace it returns decides both the frame of the window and the
 * drawing. LToolTip only forwards to its Panel, which owns the window, the timer and the
 * connections to the parent window. The text is laid out once for measuring and again for drawing,
 * so both have to use matching widths.
 */
#include "gui/tool_tip.h"

#include <algorithm>
#include <cmath>

#include "gui/tip_placement.h"
#include "gui/windows/placement.h"
#include "paint/paint_context.h"
#include "platform/events.h"
#include "platform/look.h"
#include "platform/loop.h"
#include "platform/window.h"

using platform::Point;
using platform::Rect;
using platform::Size;
using platform::View;
using platform::Window;
namespace look = platform::look;

namespace {

constexpr double kShownFor = 10;  // seconds
constexpr double kFontSize = 11.5;
constexpr double kArrow = 7;  // the length of the arrow; its base is twice as wide
constexpr double kMaximumWidth = 300;

struct TipForm {
    double arrow, marginX, marginY, radius;
};
// Indexed by LToolTip::Shape, so the order has to follow that enum. An arrow of 0 makes DrawTip
// leave the arrow out.
constexpr TipForm kForms[] = {{0, 6, 3, 3}, {kArrow, 9, 6, 5}};  // plain, bubble

platform::TextLayout LayOut(const std::string& text, double width) {
    return platform::TextLayout(text, platform::Font::system(kFontSize),
                                {.width = width, .wrap = true, .lineSpacing = 2}, look::kText);
}

// The maximum includes the margins: a bubble limited to 300 leaves 282 for the text. The used size
// is rounded up, so a text of 100.2 by 14.5 gets a bubble of 119 by 27.
Size Measure(const std::string& text, const TipForm& form, double maximumWidth) {
    const Size used = LayOut(text, maximumWidth - 2 * form.marginX).used();
    return {std::ceil(used.w) + 2 * form.marginX, std::ceil(used.h) + 2 * form.marginY};
}

// Adds an arrow from the nearest place of the box to the point. At a corner of the box, the base of the arrow cuts the
// corner.
void AddArrow(LPathBuilder& body, const LTipPlace& place) {
    const Rect& box = place.box;
    const Point tip = place.Anchor();
    // Gives the direction from an edge into the box: 1 from the left or top edge (part 0), -1 from
    // the right or bottom edge (part 1), and 0 anywhere between them.
    const auto inward = [](double part) { return part == 0 ? 1.0 : part == 1 ? -1.0 : 0.0; };
    const double dx = inward(place.across), dy = inward(place.down);
    // One point inside the box, because DrawTip draws the body one point smaller on each side.
    const Point base{box.x + place.across * box.w + dx, box.y + place.down * box.h + dy};
    // On a straight edge the base runs along that edge, 7 to each side. At the top, dx is 0 and dy
    // is 1, which gives base.x - 7 and base.x + 7 at the same height.
    Point left{base.x - kArrow * dy, base.y + kArrow * dx}, right{base.x + kArrow * dy, base.y - kArrow * dx};
    // At a corner, the two ends lie 10.5 away from it, one on each edge.
    if (dx != 0 && dy != 0) {
        left = {base.x + dx * kArrow * 1.5, base.y};
        right = {base.x, base.y + dy * kArrow * 1.5};
    }
    // The sign of this cross product tells which way the triangle turns. With left (43, 21), right
    // (57, 21) and a tip above at (50, 10) it is 14 * -11 = -154, so the ends are swapped.
    const double area = (right.x - left.x) * (tip.y - left.y) - (right.y - left.y) * (tip.x - left.x);
    if (area < 0) std::swap(left, right);  // has to turn like the box, so that both are filled as one shape
    body.MoveTo(left);
    body.LineTo(right);
    body.LineTo(tip);
    body.Close();
}

void DrawTip(LPaintContext& context, const TipForm& form, const platform::TextLayout& text, const LTipPlace& place) {
    LPathBuilder body;  // one point smaller than the box, since it gets a stroke around it
    body.winding = true;
    body.AddRoundRect(place.box.x + 1, place.box.y + 1, place.box.w - 2, place.box.h - 2, form.radius);
    if (form.arrow > 0) AddArrow(body, place);
    // The fill comes second: it covers the inner half of the stroke and the lines where the arrow
    // meets the box, so that one outline remains around both.
    context.StrokePath(platform::Brush::solid(look::kOutlineHover), nullptr, body, 2);
    context.FillPath(platform::Brush::solid(look::kControl), body);
    context.Native().draw(text, {place.box.x + form.marginX, place.box.y + form.marginY});
}

class TipView : public View {
public:
    TipForm form;
    std::string text;
    double textWidth = 0;
    LTipPlace place;

protected:
    ~TipView() override = default;

    void draw(platform::Painter& painter, Rect) override {
        LPaintContext context(painter, bounds());
        // The place is in screen coordinates, while the view starts at the corner of the frame.
        context.Translate(-place.frame.x, -place.frame.y);
        DrawTip(context, form, LayOut(text, textWidth), place);
    }
};

}  // namespace

class LToolTip::Panel {
public:
    explicit Panel(const TipForm& form)
        : hide_([this] { Hide(); }),
          presses_(
              [this](const platform::MouseEvent& event) {
                  if (event.kind == platform::MouseEvent::Down) Hide();
                  return false;
              },
              {}) {
        view_->form = form;
        window_->setTransparent(true);
        // Visible behind the edge of the outline if the desktop can't show transparent windows.
        window_->setBackground(look::kOutlineHover);
        window_->setContent(view_);
    }
    ~Panel() {
        Hide();
        window_->close();
    }
    Panel(const Panel&) = delete;
    Panel& operator=(const Panel&) = delete;

    bool IsShown() const { return window_->isVisible(); }
    // Hide leaves `for_` as it is, so the visibility has to be checked too.
    bool IsFor(const View& view) const { return IsShown() && for_.get() == &view; }

    // Also runs when nothing is shown, for example from the destructor or before a change of
    // parent. The parent is held weakly, as it may be gone by then.
    void Hide() {
        hide_.stop();
        over_.clear();
        window_->orderOut();  // hidden first, since it could appear somewhere else without its parent
        if (parent_) parent_->removeChild(*window_);
        parent_ = {};
    }

    // `place` is called with the size of the box.
    template <class Place>
    void Show(const View& owner, const std::string& text, const Place& place) {
        Window* const parent = owner.window();
        // A refusal also takes down a tip that is already there, even if it was shown for another
        // view.
        if (!parent || text.empty() || !MayShowOver(*parent)) return Hide();
        const TipForm& form = view_->form;
        view_->text = text;
        window_->setTitle(text);  // for screen readers
        const Size box = Measure(text, form, maximumWidth);
        // The rounded width of the measured text, not the maximum. It is never less than what the
        // text used, so the lines break as they did in Measure.
        view_->textWidth = box.w - 2 * form.marginX;
        // The function may read the previous place through Before(), so it has to run before the
        // new one is stored and before Hide below.
        view_->place = place(box);
        window_->setFrame(view_->place.frame);
        view_->update();
        for_ = const_cast<View*>(&owner);
        // While the parent stays the same, the window is neither hidden nor connected twice. Hide
        // resets `parent_`, so a tip that was hidden is attached again. It also clears `over_`, so
        // the new connections have to come after it.
        if (parent_.get() != parent) {
            Hide();
            parent_ = parent;
            parent->addChild(*window_);
            for (platform::Signal<>* end : {&parent->lostKey, &parent->willClose})
                over_.push_back(end->Connect([this] { Hide(); }));
        }
        window_->show(false);
        hide_.start(kShownFor);
    }

    // Null while hidden, so that the place of an earlier tip has no influence on a new one.
    const LTipPlace* Before() const { return IsShown() ? &view_->place : nullptr; }
    double Arrow() const { return view_->form.arrow; }

    double maximumWidth = kMaximumWidth;

private:
    static bool MayShowOver(const Window& parent) {
        const Window* const modal = platform::modalWindow();
        // During a modal dialog, only that dialog and floating windows may show tips.
        return parent.isVisible() && (!modal || modal == &parent || parent.level() == Window::Level::Floating);
    }

    const platform::Ref<TipView> view_ = platform::makeRef<TipView>();
    const platform::Ref<Window> window_ = platform::makeRef<Window>(Rect{0, 0, 1, 1}, Window::Plain, Window::Kind::Tip);
    platform::Weak<Window> parent_;
    platform::Weak<View> for_;
    std::vector<platform::Connection> over_;  // events of the parent that hide the tip
    // The timer and the filter are declared after the window, so they are destroyed first, and
    // their callbacks can't reach a window that is gone.
    platform::Timer hide_;
    platform::EventFilter presses_;
};

LToolTip::LToolTip(Shape shape) : shape_(shape) {}
LToolTip::~LToolTip() = default;

// Creates the window at the first need. Hide, IsShown and IsFor look at `panel_` instead, so that
// a mere question doesn't create one.
LToolTip::Panel& LToolTip::GetPanel() {
    if (!panel_) panel_ = std::make_unique<Panel>(kForms[shape_]);
    return *panel_;
}

void LToolTip::ShowAtControl(const View& control, const std::string& text) {
    Panel& panel = GetPanel();
    const Point corner = control.toScreen({});
    const Rect on{corner.x, corner.y, control.bounds().w, control.bounds().h};
    // Show calls this before it returns, and only after it has found the owner's window, so the
    // references stay valid and control.window() isn't null here.
    panel.Show(control, text, [&](Size box) {
        return PlaceTipAtControl(on, box, panel.Arrow(), GetScreenWorkArea(control.window()));
    });
}

void LToolTip::ShowAtPoint(const View& owner, const std::string& text, Point onScreen) {
    Panel& panel = GetPanel();
    panel.Show(owner, text, [&](Size box) {
        return PlaceTipAtPoint(onScreen, box, panel.Arrow(), GetScreenWorkArea(owner.window()), panel.Before());
    });
}

void LToolTip::Hide() {
    if (panel_) panel_->Hide();
}

bool LToolTip::IsShown() const { return panel_ && panel_->IsShown(); }
bool LToolTip::IsFor(const View& view) const { return panel_ && panel_->IsFor(view); }
void LToolTip::SetMaximumWidth(double points) { GetPanel().maximumWidth = points; }

// Needs no window: `at` and `area` are in the coordinates of the context. The width limit is the
// constant 300, whatever SetMaximumWidth was given for a tip.
void DrawBubble(LPaintContext& context, const std::string& text, Point at, Rect area) {
    const TipForm& form = kForms[LToolTip::Bubble];
    const Size box = Measure(text, form, kMaximumWidth);
    DrawTip(context, form, LayOut(text, box.w - 2 * form.marginX), PlaceTipAtPoint(at, box, form.arrow, area));
}
