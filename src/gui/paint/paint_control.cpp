/*
 * Puts a painted control into a window as a platform view and passes the view's events back to the
 * control. Attach makes the view, connects the mouse handler and adds the view, or an outer one
 * around it, to the window by id. Drawing goes from the view through DrawInView, which clips and
 * dims, to PaintInside and then to Paint or a fixed image. The view can outlive its control, so
 * DetachView clears the pointer back to it, and later events do nothing.
 */
#include "gui/paint/paint_control.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "gui/windows/window.h"
#include "platform/look.h"
#include "platform/loop.h"
#include "platform/panels.h"

using platform::Point;
using platform::Rect;
using platform::Size;

namespace {

constexpr double kDimmed = 0.5;  // the opacity of a disabled control

}  // namespace

class LPaintView : public LViewBase {
public:
    explicit LPaintView(LPaintControl& owner) : control_(&owner) {}

    void Forget() { control_ = nullptr; }  // called when the control detaches the view
    LPaintControl* GetControl() const { return control_; }

    bool enabled() const override { return enabled_; }
    void setEnabled(bool enabled) override {
        enabled_ = enabled;
        update();
    }

protected:
    ~LPaintView() override = default;

    void draw(platform::Painter& painter, Rect dirty) override {
        if (control_) control_->DrawInView(painter, dirty);
    }
    void frameChanged() override {
        if (control_) control_->ViewResized();
    }
    void shownChanged(bool shown) override {
        if (control_) control_->OnShow(shown);
    }
    bool key(const platform::KeyEvent& event) override { return control_ && control_->HandleKey(event); }
    void captureLost() override {
        if (control_) control_->OnCaptureLost();
        LViewBase::captureLost();
    }
    // The focus comes only by a click or by Tab. When a window opens, another control gets it.
    bool acceptsFocus() const override {
        const platform::KeyEvent* const key = platform::currentKey();
        const bool isTab = key && key->code == LKey(LKey::Tab).SpecialKey();
        if (!control_ || control_->ignoresMouse) return false;
        return platform::currentMouse() || (isTab && control_->isTabStop_);
    }

private:
    LPaintControl* control_;
    bool enabled_ = true;
};

// A painted control handles all mouse events that reach it, except for the wheel.
class LPaintControl::Mouse : public LMouseHandler {
public:
    explicit Mouse(LPaintControl& control) : control_(control) {}

protected:
    bool OnMouseEnter() override { return control_.OnMouseEnter(), true; }
    bool OnMouseLeave() override { return control_.OnMouseLeave(), true; }
    bool OnMouseMove(Point at) override {
        // While the mouse is captured, moves outside count too, so a drag can go on beyond the
        // edge. Otherwise the part that is scrolled out of sight must not react.
        if (!HasCapture() && !control_.GetView()->visibleRect().contains(at)) return false;
        return control_.OnMouseMove(at), true;
    }
    bool OnLButtonDown(Point at) override { return control_.OnLButtonDown(at), true; }
    bool OnLButtonDblClk(Point at) override { return control_.OnLButtonDblClk(at), true; }
    bool OnLButtonUp(Point at) override { return control_.OnLButtonUp(at), true; }
    bool OnRButtonDown(Point at) override { return control_.OnRButtonDown(at), true; }
    bool OnRButtonUp(Point at) override { return control_.OnRButtonUp(at), true; }
    bool OnMButtonDown(Point at) override { return control_.OnMButtonDown(at), true; }
    bool OnMButtonUp(Point at) override { return control_.OnMButtonUp(at), true; }
    bool OnMouseWheel(Point at, int delta) override { return control_.OnMouseWheel(at, delta); }
    bool OnMouseHWheel(Point at, int delta) override { return control_.OnMouseHWheel(at, delta); }

private:
    LPaintControl& control_;
};

LPaintControl::LPaintControl() : mouse_(std::make_unique<Mouse>(*this)) {}
LPaintControl::~LPaintControl() { DetachView(); }

void LPaintControl::Attach(LWindow& window, int id) {
    DetachView();
    const auto view = platform::makeRef<LPaintView>(*this);
    view_ = view;
    // The handler is connected only here, so ignoresMouse has to be set before Attach.
    if (!ignoresMouse) mouse_->AttachTo(*view);
    const platform::Ref<platform::View> outer = MakeOuterView(view);
    outer_ = outer;
    window.AddControl(id, outer);
    ViewResized();
}

void LPaintControl::DetachView() {
    // These references keep both views alive to the end, although the members are cleared first.
    // remove() comes last, so events it sets off find no control any more.
    const platform::Ref<LPaintView> view(view_.get());
    const platform::Ref<platform::View> outer(outer_.get());
    if (!view) return;
    mouse_->Detach();
    view->Forget();
    view_ = {};
    outer_ = {};
    if (outer) outer->remove();
}

LWindow* LPaintControl::GetWindow() const { return GetWindowOfView(GetView()); }
platform::View* LPaintControl::GetView() const { return view_.get(); }

Rect LPaintControl::GetScreenRect() const {
    if (!outer_) return {};
    const Point origin = outer_->toScreen({});
    return {origin.x, origin.y, size_.w, size_.h};
}

void LPaintControl::Invalidate() {
    if (view_) view_->update();
}

void LPaintControl::Invalidate(Rect area) {
    if (view_) view_->update(area);
}

void LPaintControl::RedrawNow() {
    if (view_) view_->displayNow();
}

void LPaintControl::Enable(bool enable) {
    // The state is kept in the view: without one the call has no effect, and the view made by the
    // next Attach starts enabled.
    if (view_) view_->setEnabled(enable);
}

bool LPaintControl::IsEnabled() const { return view_ && view_->enabled(); }

bool LPaintControl::ShowsFocus() const { return view_ && platform::showsFocus(*view_.get()); }

void LPaintControl::SetCursor(const platform::Cursor& cursor) {
    if (view_) view_->setCursor(&cursor);
}

void LPaintControl::SetViewOpaque(bool opaque) {
    if (view_) view_->setOpaque(opaque);
}

void LPaintControl::SetCornerRadius(double radius) {
    cornerRadius_ = radius;
    Invalidate();
}

void LPaintControl::SetClipPolygon(const std::vector<Point>& corners) {
    polygon_ = {};
    for (const Point corner : corners) polygon_.empty() ? polygon_.moveTo(corner) : polygon_.lineTo(corner);
    if (!corners.empty()) polygon_.close();
    Invalidate();
}

void LPaintControl::ShowImage(const platform::Image& image, double opacity) {
    image_ = image;
    imageOpacity_ = opacity;
    Invalidate();
}

void LPaintControl::PostCommand(int command, int notifyCode) {
    if (view_) PostCommandToWindow(*view_.get(), command, notifyCode);
}

void LPaintControl::QueueCommand(int command, int notifyCode) {
    // The control may be gone before this runs, so the view is held weakly instead of capturing
    // this. A view that has died or been detached gives null, and the command is dropped.
    platform::post([view = platform::Weak<platform::View>(GetView()), command, notifyCode] {
        if (LPaintControl* control = GetPaintControlOfView(view.get())) control->OnCommand(command, notifyCode);
    });
}

// Also called if only the scale has changed.
void LPaintControl::ViewResized() {
    const double scale = view_->window() ? view_->window()->scale() : scale_;
    // The new scale is stored before the call, so OnBackingScaleChanged already finds it in
    // scale_. Outside a window the last scale is kept.
    if (std::exchange(scale_, scale) != scale) OnBackingScaleChanged(scale);
    // Inside an outer view, the frame is that of the contents, which must not become size_.
    if (outer_.get() == view_.get()) UpdateSize(view_->frame().w, view_->frame().h);
}

void LPaintControl::UpdateSize(double width, double height) {
    const Size now{width, height};
    if (std::exchange(size_, now) != now) OnSize(now);
}

void LPaintControl::DrawInView(platform::Painter& painter, Rect dirty) {
    // An opaque view has to cover the whole dirty area itself. This happens before the layer and
    // the clips, so corners outside them show the window colour undimmed.
    if (view_->opaque()) painter.fill(dirty, platform::Brush::solid(systemColour(platform::SystemColour::Window)));
    const bool isDimmed = dimsWhenDisabled && !view_->enabled();
    // The control is drawn as a whole and then laid over at half opacity. Dimming single shapes
    // would let overlapping ones show through.
    if (isDimmed) painter.beginLayer();
    dirty_ = dirty;
    painter.save();
    if (cornerRadius_ > 0) {
        // Half a point at scale 2, so a view of 100 by 40 is clipped to 99 by 39, starting at 0.5.
        const double rim = 1 / scale_;  // a pixel stays free on each side
        const Rect inside{rim, rim, view_->bounds().w - 2 * rim, view_->bounds().h - 2 * rim};
        painter.clip(platform::look::rounded(inside, cornerRadius_), true);
    }
    if (!polygon_.empty()) painter.clip(polygon_, true);
    PaintInside(painter);
    painter.restore();
    if (isDimmed) painter.endLayer(kDimmed);
}

void LPaintControl::PaintInside(platform::Painter& painter) {
    if (image_) return painter.draw(image_, view_->bounds(), {}, imageOpacity_);
    LPaintContext context(painter, view_->bounds());
    Paint(context);
}

void LPaintControl::ScaleToDevicePixels(LPaintContext& context, Size unitsPerPixel, bool keepShape) const {
    if (unitsPerPixel.w <= 0 || unitsPerPixel.h <= 0) return;
    if (keepShape) unitsPerPixel.w = unitsPerPixel.h = std::min(unitsPerPixel.w, unitsPerPixel.h);
    // At scale 2, one unit per pixel gives a factor of 0.5, so a unit covers half a point, which
    // is one pixel.
    context.Scale(1 / (scale_ * unitsPerPixel.w), 1 / (scale_ * unitsPerPixel.h));
}

void LPaintControl::ScaleToSize(LPaintContext& context, Size design, bool keepShape) const {
    if (design.w <= 0 || design.h <= 0) return;
    // Fits the longer side of the design to the shorter side of the control. In 200 by 100 points,
    // a design of 50 by 50 is scaled by 2, or by 4 and 2 without keepShape.
    const double both = std::min(size_.w, size_.h) / std::max(design.w, design.h);
    context.Scale(keepShape ? both : size_.w / design.w, keepShape ? both : size_.h / design.h);
}

Size LPaintControl::GetPixelSize(const LPaintContext& context) const {
    const platform::Affine m = context.GetTransform();
    // hypot gives the length of a unit along each axis, so this holds under rotation too. With a
    // factor of 0.5 at scale 2, a pixel is 1 unit.
    return {1 / (scale_ * std::hypot(m.a, m.b)), 1 / (scale_ * std::hypot(m.c, m.d))};
}

LPaintControl* GetPaintControlOfView(const platform::View* view) {
    // Takes the scroll view around a control as well as the painted view itself. Null, a foreign
    // view and a detached one give null.
    if (const auto* scroller = dynamic_cast<const platform::ScrollView*>(view)) view = scroller->document();
    const auto* painted = dynamic_cast<const LPaintView*>(view);
    return painted ? painted->GetControl() : nullptr;
}
