// Controls that only show something.
#include <algorithm>
#include <cmath>

#include "platform/controls.h"
#include "platform/look.h"
#include "platform/widgets/press.h"
#include "platform/windows/view_impl.h"

namespace platform {

namespace {

constexpr double kBezel = look::kPadding;  // from the frame of a label to its text

// Used for measuring and for drawing, so that both work with the same font. The label's underline
// is added to that of the font and never removes it.
Font labelFont(const Label& label) {
    FontSpec spec = label.font().spec();
    if (!label.underline || spec.underline) return label.font();
    spec.underline = true;
    return Font::make(spec);
}

}  // namespace

// Label

Label::Label(Rect frame, std::string text) : Control(frame), text_(std::move(text)) {
    impl().text = [this] { return text_; };
}
Label::~Label() = default;

void Label::setText(std::string text) {
    if (text == text_) return;
    text_ = std::move(text);
    update();
}

Size Label::naturalSize() const {
    // Uses `box` as it is, so a width set there limits the text. The size is rounded up, since a
    // frame of 40 points would be too narrow for 40.2.
    const Size text = TextLayout(text_, labelFont(*this), box).used();
    const double around = bezel ? kBezel : 0;
    return {std::ceil(text.w) + 2 * around, std::ceil(text.h) + (bezel ? look::kGrid * 2 : 0)};
}

void Label::draw(Painter& painter, Rect) {
    const Rect area = bounds();
    if (background) painter.fill(area, Brush::solid(*background));
    if (bezel) look::drawPlate(painter, area, look::Plate::Field, {.enabled = enabled()});
    const double side = bezel ? kBezel : 0;
    TextBox room = box;
    // A width of 0 would mean unlimited for the layout, so the frame's width is put in. At least 1
    // remains, even if the padding takes up the whole frame.
    if (room.width <= 0) room.width = std::max(1.0, area.w - 2 * side);
    if (room.height <= 0) room.height = area.h;
    const Colour ink = !enabled() ? look::kDisabledText : colour.value_or(look::kText);
    painter.draw(TextLayout(text_, labelFont(*this), room, ink), {side, 0});
}

// ImageView

ImageView::ImageView(Rect frame) : Control(frame) {}
ImageView::~ImageView() = default;

void ImageView::setImage(const Image& image) {
    image_ = image;
    const Rect now = frame();
    // Only an empty frame takes the size of the image; otherwise, draw() fits the image into the
    // frame.
    if (now.empty()) setFrame({now.x, now.y, image.size().w, image.size().h});
    update();
}

void ImageView::draw(Painter& painter, Rect) {
    const Size own = image_.size();
    if (own.w <= 0 || own.h <= 0) return;
    const Rect room = bounds();
    // The smaller factor shows the whole image undistorted, enlarged if necessary. In a room of
    // 100 by 100, an image of 200 by 100 gets the factor 0.5 and starts at y = 25.
    const double scale = std::min(room.w / own.w, room.h / own.h);
    const Size shown{own.w * scale, own.h * scale};
    painter.draw(image_, alignToPixels({(room.w - shown.w) / 2, (room.h - shown.h) / 2, shown.w, shown.h}));
}

// Box

Box::Box(Rect frame, std::string text) : Control(frame), title(std::move(text)) {
    insets = {3, 0, 3, 0};
    impl().text = [this] { return title; };
}
Box::~Box() = default;

void Box::draw(Painter& painter, Rect) {
    const Rect area = drawnArea(*this);
    look::drawOutline(painter, area, look::kOutline);
    look::drawText(painter, title, {10, 3, area.w - 14, 16}, Font::system(11, true), look::kText);
}

// Line

Line::Line(Rect frame) : Control(frame) {}
Line::~Line() = default;

void Line::draw(Painter& painter, Rect) {
    const Rect all = bounds();
    // The longer side gives the direction; a square frame gets a horizontal line. Rounding down
    // keeps the line on whole points: with a height of 5, it is at 2.
    const bool upright = all.h > all.w;
    painter.fill(upright ? Rect{std::floor(all.w / 2), 0, 1, all.h} : Rect{0, std::floor(all.h / 2), all.w, 1},
                 Brush::solid(look::kOutline));
}

}  // namespace platform
