/*
 * Passes drawing calls on to a platform painter and adds the state that the painter isn't asked to
 * keep: pen, font, text colours, opacity and a stack of transforms. Transforms are stored relative
 * to base_, the painter's matrix at construction, so callers needn't know where the surface lies.
 * Clips share a single saved painter state, which ResetClip restores. Outlines get their width and
 * style from MakeStroke. Lines and polygons are moved by half a unit unless the context is
 * pixel-exact; other shapes are drawn where the caller puts them.
 */
#include "paint/paint_context.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kRounding = 1;

platform::TextBox BoxFor(const LDrawTextFormat& format, double width, double height) {
    platform::TextBox box;
    box.width = width;
    box.height = height;
    box.align = format.align;
    box.valign = format.valign;
    box.wrap = format.wrap;
    box.trim = static_cast<platform::TextBox::Trim>(format.trim);
    return box;
}
// BoxFor casts the trim mode by number, so both enums must list their values in the same order.
static_assert(static_cast<int>(LDrawTextFormat::Ellipsis) == static_cast<int>(platform::TextBox::Tail));

}  // namespace

LPaintContext::LPaintContext(platform::Painter& painter, platform::Rect area)
    : painter_(painter), area_(area), base_(painter.transform()) {}

// Cuts off fractions: an area 100.8 wide reports 100.
LSize LPaintContext::GetPaintSize() const { return {static_cast<int>(area_.w), static_cast<int>(area_.h)}; }

void LPaintContext::FillRect(const LGuiBrush& brush, double x, double y, double width, double height) {
    painter_.fill(platform::Rect{x, y, width, height}, brush);
}

void LPaintContext::FillRect(LGuiColorAlpha color, double x, double y, double width, double height) {
    painter_.fill(platform::Rect{x, y, width, height}, SolidBrush(color));
}

void LPaintContext::FillGradientRect(LGuiColor first, LGuiColor second, bool vertical, const LRectangle& area) {
    // The gradient runs along one edge from the top left corner, so the colour changes in one
    // direction only.
    const platform::Point from = {static_cast<double>(area.left), static_cast<double>(area.top)};
    const platform::Point to = vertical ? platform::Point{from.x, static_cast<double>(area.bottom)}
                                        : platform::Point{static_cast<double>(area.right), from.y};
    FillRect(LinearGradientBrush(from, to, {{first, 0}, {second, 1}}), from.x, from.y, area.Width(), area.Height());
}

void LPaintContext::FillEllipse(const LGuiBrush& brush, double x, double y, double width, double height) {
    platform::Path path;
    path.addEllipse({x, y, width, height});
    painter_.fill(path, true, brush);
}

void LPaintContext::FillPath(const LGuiBrush& brush, const LPathBuilder& path) {
    painter_.fill(path.GetPath(), path.winding, brush);
}

void LPaintContext::FillPolygon(const LGuiBrush& brush, const std::vector<platform::Point>& points) {
    if (points.empty()) return;
    // The same shift as in StrokeLine, so a filled polygon and lines along its edges meet.
    const double middle = pixelExact_ ? 0 : 0.5;
    platform::Path path;
    path.moveTo({points[0].x + middle, points[0].y + middle});
    for (size_t i = 1; i < points.size(); ++i) path.lineTo({points[i].x + middle, points[i].y + middle});
    path.close();
    painter_.fill(path, true, brush);
}

void LPaintContext::FillRoundRect(const LGuiBrush& brush, double x, double y, double width, double height,
                                  double radius) {
    LPathBuilder path;
    path.AddRoundRect(x, y, width, height, radius);
    FillPath(brush, path);
}

void LPaintContext::Clear(LGuiColorAlpha color) {
    // Filling alone would blend a translucent colour with the old pixels. Clearing first leaves
    // just the new colour, and for alpha 0 nothing more is needed.
    painter_.clear(area_);
    if (color.alpha) painter_.fill(area_, SolidBrush(color));
}

// A null style gives a plain solid stroke.
platform::Stroke LPaintContext::MakeStroke(const LLineStyle* style, double width) const {
    if (width == 0) {
        const platform::Affine m = painter_.transform();
        // The lengths of the two unit vectors after the transform. At a scale of 4, the width
        // becomes 1 / 4, which is one device pixel. If the scales differ, say 2 and 4, the smaller
        // one gives 1 / 2, so the line is nowhere thinner than a pixel.
        const double scale = std::min(std::hypot(m.a, m.b), std::hypot(m.c, m.d));
        // A transform that flattens everything has scale 0, which must not be divided by.
        width = scale > 0 ? 1 / scale : 1;
    }
    if (style) return style->ToStroke(width);
    platform::Stroke plain;
    plain.width = width;
    return plain;
}

void LPaintContext::SetPen(LGuiColorAlpha color, double width) {
    penColor_ = color;
    penWidth_ = width;
}

void LPaintContext::DrawLine(int x1, int y1, int x2, int y2) {
    StrokeLine(SolidBrush(penColor_), nullptr, x1, y1, x2, y2, penWidth_);
}

void LPaintContext::StrokeLine(const LGuiBrush& brush, const LLineStyle* style, double x1, double y1, double x2,
                               double y2, double width) {
    // Whole coordinates lie between pixels, so a line of width 1 at y = 10 would cover half of two
    // rows. At 10.5 it fills row 10 exactly.
    const double middle = pixelExact_ ? 0 : 0.5;
    line_.clear();
    line_.moveTo({x1 + middle, y1 + middle});
    line_.lineTo({x2 + middle, y2 + middle});
    painter_.stroke(line_, MakeStroke(style, width), brush);
}

void LPaintContext::DrawPolyline(const std::vector<platform::Point>& points, LGuiColorAlpha color, double width) {
    // Unlike StrokeLine, this uses the points as they are, without the half-unit shift. A single
    // point draws nothing.
    if (points.size() < 2) return;
    platform::Path path;
    path.moveTo(points[0]);
    for (size_t i = 1; i < points.size(); ++i) path.lineTo(points[i]);
    painter_.stroke(path, MakeStroke(nullptr, width), SolidBrush(color));
}

void LPaintContext::FrameRect(const LGuiBrush& brush, const LLineStyle* style, double x, double y, double width,
                              double height, double lineWidth) {
    // The stroke is centred on the edge of the rectangle and there is no shift, so for a sharp
    // frame of width 1 the caller passes coordinates that end in .5.
    line_.clear();
    line_.addRect({x, y, width, height});
    painter_.stroke(line_, MakeStroke(style, lineWidth), brush);
}

void LPaintContext::StrokeEllipse(const LGuiBrush& brush, const LLineStyle* style, double x, double y, double width,
                                  double height, double lineWidth) {
    platform::Path path;
    path.addEllipse({x, y, width, height});
    painter_.stroke(path, MakeStroke(style, lineWidth), brush);
}

void LPaintContext::StrokePath(const LGuiBrush& brush, const LLineStyle* style, const LPathBuilder& path,
                               double width) {
    painter_.stroke(path.GetPath(), MakeStroke(style, width), brush);
}

void LPaintContext::SetFont(const LFontDescription& description) {
    // The size goes to Create unconverted. The same description given to the constructor of
    // LGuiFont is read as a line height: 17 means 17 points here, but 13 there.
    font_ = LGuiFont::Create(description.face, description.bold, description.italic, 0, description.size);
    if (description.underline) font_->SetUnderline(true);
}

const LGuiFont& LPaintContext::GetFont() const {
    // Writes to font_ although the method is const, so even text measuring changes the context on
    // its first call.
    if (!font_) font_.emplace();
    return *font_;
}

void LPaintContext::SetTextOutline(bool on, LGuiColorAlpha color, double percent) {
    // 0 also serves as "off", which DrawTextFormatted tests.
    outlinePercent_ = on ? percent : 0;
    outlineColor_ = color;
}

void LPaintContext::DrawTextLine(std::string_view text, const LRectangle& area) {
    // Wrapping is on, so a text wider than the area continues on further lines, and what still
    // doesn't fit is trimmed by characters.
    DrawTextFormatted(text, {LDrawTextFormat::Centre, LDrawTextFormat::Middle, true, LDrawTextFormat::Characters},
                      area.left, area.top, area.Width(), area.Height());
}

void LPaintContext::DrawTextFormatted(std::string_view text, const LDrawTextFormat& format, double x, double y,
                                      double width, double height) {
    if (text.empty() || width <= 0 || height <= 0) return;
    platform::TextLayout layout(std::string(text), GetFont().Native(), BoxFor(format, width, height),
                                ToNativeColor(textColor_));
    if (outlinePercent_ > 0) layout.setOutline(ToNativeColor(outlineColor_), outlinePercent_);
    const platform::Size used = layout.used();
    // Only untrimmed text is checked for overflow. In a box 100 wide, a measured 100.6 is drawn
    // without a clip, and 101.5 with one.
    const bool isCutOff = format.trim == LDrawTextFormat::NoTrim &&
                          // Allows for rounding of the measured size.
                          (used.w > width + kRounding || used.h > height + kRounding);
    if (isCutOff) {
        // Saves the state itself instead of calling ClipToRect, whose clip would stay until
        // ResetClip.
        painter_.save();
        painter_.clip(platform::Rect{x, y, width, height});
    }
    painter_.draw(layout, {x, y});
    if (isCutOff) painter_.restore();
}

platform::Size LPaintContext::MeasureText(std::string_view text, const LDrawTextFormat& format, double width,
                                          double height) const {
    if (text.empty()) return {};
    // Limits count only as a pair: if either is 0 or less, the text is measured without both.
    if (width <= 0 || height <= 0) width = height = 0;
    return platform::TextLayout(std::string(text), GetFont().Native(), BoxFor(format, width, height)).used();
}

void LPaintContext::DrawImage(const platform::Image& image, double x, double y, double opacity) {
    const platform::Size size = image.size();
    DrawImageScaled(image, x, y, size.w, size.h, opacity);
}

void LPaintContext::DrawImageScaled(const platform::Image& image, double x, double y, double width, double height,
                                    double opacity) {
    // An empty image draws nothing, which also covers DrawImage.
    if (image) painter_.draw(image, {x, y, width, height}, {}, opacity);
}

void LPaintContext::DrawPixels(const platform::PixelView& pixels, double x, double y, double width, double height,
                               double opacity) {
    painter_.draw(pixels, {x, y, width, height}, opacity);
}

void LPaintContext::SetOpacity(double opacity) {
    // Remembered because ResetClip has to set it again.
    opacity_ = opacity;
    painter_.setAlpha(opacity);
}

void LPaintContext::Translate(double dx, double dy) { painter_.concat({1, 0, 0, 1, dx, dy}); }
void LPaintContext::Scale(double sx, double sy) { painter_.concat({sx, 0, 0, sy, 0, 0}); }

void LPaintContext::Rotate(double degrees) {
    // Since y points down, positive angles turn clockwise: 90 degrees take (1, 0) to (0, 1).
    const double angle = degrees * 3.14159265358979323846 / 180;
    painter_.concat({std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle), 0, 0});
}

void LPaintContext::ConcatMatrix(const platform::Affine& matrix) { painter_.concat(matrix); }
// The matrix is applied first, then base_. GetTransform multiplies by the inverse of base_, so it
// returns just what was set here.
void LPaintContext::SetTransform(const platform::Affine& matrix) { painter_.setTransform(matrix * base_); }

platform::Affine LPaintContext::GetTransform() const { return painter_.transform() * base_.inverse(); }

void LPaintContext::PushTransform() { transforms_.push_back(GetTransform()); }

void LPaintContext::PopTransform() {
    if (transforms_.empty()) return;
    // The saved matrix is relative to base_, as SetTransform expects.
    SetTransform(transforms_.back());
    transforms_.pop_back();
}

void LPaintContext::BeginClip() {
    // Saves just before the first clip. Later clips narrow the same state, so one restore removes
    // them all.
    if (!clipped_) painter_.save();
    clipped_ = true;
}

void LPaintContext::ClipToRect(double x, double y, double width, double height) {
    BeginClip();
    painter_.clip(platform::Rect{x, y, width, height});
}

void LPaintContext::ClipToPath(const LPathBuilder& path) {
    BeginClip();
    // Uses the rule with holes whatever the path's own `winding` says, unlike FillPath.
    painter_.clip(path.GetPath(), false);
}

void LPaintContext::ExcludeClipPath(const LPathBuilder& path) {
    BeginClip();
    painter_.clipOut(path.GetPath());
}

void LPaintContext::ResetClip() {
    if (!clipped_) return;
    // Restoring also brings back the transform and alpha from before the first clip. The current
    // ones are put back afterwards, so a Translate made while clipped stays in effect.
    const platform::Affine transform = painter_.transform();
    painter_.restore();
    clipped_ = false;
    painter_.setTransform(transform);
    painter_.setAlpha(opacity_);
}
