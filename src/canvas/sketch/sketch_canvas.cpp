/*
 * Keeps a sketch as a pixel image and lets the pointer draw on it or erase from it. A stroke
 * begins with the button, leaves stamps along the moves and is saved as one snapshot at its end.
 * The pointer comes in points of the control, while brushes work in pixels of the image; Stamp
 * converts between them. Where the whole image is replaced, painter_ must be resynchronised, as in
 * Clear and StepHistory.
 */
#include "canvas/sketch/sketch_canvas.h"

#include <algorithm>
#include <cmath>

#include "canvas/tools/brush_cursor.h"
#include "gui/paint/pictures.h"
#include "gui/units.h"
#include "imaging/core/pixel_view.h"

using platform::Point;

namespace {

constexpr int kWidth = 1280, kHeight = 720;  // the sketch is scaled to fit into this size
constexpr double kWholeWidth = UnitX(175);   // a brush of this size is as wide as the sketch
constexpr double kSolid = 0.6, kEdge = 0.7;  // parts of the radius: where the pencil begins to fade, and where it ends
constexpr double kShortestStep = 0.1;

LSize GetSketchSize(double aspect) {
    const double height = kWidth / aspect;
    // The 1 allows for rounding: at 16:9 the height may come out slightly above 720 and is still
    // cut to 720. An aspect of 1 gives 1280, so the height is limited instead: 720 by 720.
    if (height < kHeight + 1) return {kWidth, std::max(1, static_cast<int>(height))};
    return {std::max(1, static_cast<int>(aspect * kHeight)), kHeight};
}

}  // namespace

LSketchCanvas::LSketchCanvas(double aspect) {
    const LSize size = GetSketchSize(aspect);
    image_.Create(LImageFormat(PixelBGRA32, size.width, size.height, LAlpha::Premultiplied));
    Clear();
    SetBrush({});
}

void LSketchCanvas::SetBrush(const LSketchBrush& brush) {
    brush_ = brush;
    UpdateCursor();
}

void LSketchCanvas::OnSize(platform::Size) {
    Invalidate();
    UpdateCursor();
}

void LSketchCanvas::Clear() {
    if (image_.HasPixels()) image_.Erase();
    // The empty image is a step of the history too, and in the constructor the first one.
    snapshots_.Save(image_);
    painter_.Resync();
    Invalidate();
}

bool LSketchCanvas::StepHistory(int distance) {
    // Not during a stroke, which has no snapshot yet.
    if (isStroking_ || !snapshots_.Step(distance, image_)) return false;
    painter_.Resync();
    Invalidate();
    return true;
}

void LSketchCanvas::Paint(LPaintContext& context) {
    context.FillRect(LGuiColorAlpha{255, 255, 255, 255}, 0, 0, GetWidth(), GetHeight());
    if (image_.HasPixels()) context.DrawPixels(ViewPixels(image_), 0, 0, GetWidth(), GetHeight());
}

// Strokes

void LSketchCanvas::OnLButtonDown(Point at) {
    SetCapture();
    isStroking_ = true;
    last_ = at;
    carried_ = 0;
    // A click without a move leaves a dot this way.
    Stamp(at);
    NotifyParent(SketchPressed{});
}

// Draws stamps of the brush so close to each other that they look like a line.
void LSketchCanvas::OnMouseMove(Point at) {
    if (!isStroking_) return;
    const double spacing = std::min(GetWidth() / kWholeWidth * brush_.smoothing, GetRadius() / 5);
    const double length = std::hypot(at.x - last_.x, at.y - last_.y);
    double done = 0;
    // carried_ is the way since the last stamp, kept from move to move. With a spacing of 4, 3
    // carried and a move of 6, stamps fall at 1 and 5, and 1 is carried on. kShortestStep keeps
    // the loop going forward when the spacing is 0.
    while (length - done + carried_ > spacing) {
        done += std::max(spacing - carried_, kShortestStep);
        carried_ = 0;
        const double share = length > 0 ? std::min(done / length, 1.0) : 1;
        Stamp({last_.x + (at.x - last_.x) * share, last_.y + (at.y - last_.y) * share});
    }
    carried_ += length - done;
    last_ = at;
}

void LSketchCanvas::OnLButtonUp(Point) {
    ReleaseMouseCapture();
    EndStroke();
}

void LSketchCanvas::EndStroke() {
    // Clears the flag first, so a second call saves nothing.
    if (std::exchange(isStroking_, false)) snapshots_.Save(image_);
}

double LSketchCanvas::GetRadius() const { return std::max(1.0, brush_.size * image_.GetWidth() / kWholeWidth / 2); }

void LSketchCanvas::Stamp(Point at) {
    if (!painter_.IsValid() || GetWidth() <= 0 || GetHeight() <= 0) return;
    const double scale = image_.GetWidth() / GetWidth();
    const Point centre = {at.x * scale, at.y * image_.GetHeight() / GetHeight()};
    brush_.tool == LSketchBrush::Pencil ? Draw(centre) : Erase(centre);
    // In points again, with 2 more for the soft edge.
    const double reach = GetRadius() / scale + 2;
    Invalidate({at.x - reach, at.y - reach, 2 * reach, 2 * reach});
}

void LSketchCanvas::Draw(Point centre) {
    const double radius = GetRadius();
    const LGuiColorAlpha solid(brush_.color, 255), clear(brush_.color, 0);
    // The stops run from the rim inwards: with a radius of 10 the pencil is solid up to 6 and gone
    // at 7. The clear colour differs only in alpha, so the edge fades without changing its hue.
    const LGuiBrush brush =
        RadialGradientBrush(centre, radius, radius, {{clear, 0}, {clear, 1 - kEdge}, {solid, 1 - kSolid}, {solid, 1}});
    painter_->FillEllipse(brush, centre.x - radius, centre.y - radius, 2 * radius, 2 * radius);
    painter_.Flush();
}

void LSketchCanvas::Erase(Point centre) {
    const double radius = GetRadius();
    const auto first = [](double from) { return std::max(0, static_cast<int>(from)); };
    const int right = std::min(image_.GetWidth(), static_cast<int>(centre.x + radius) + 1);
    const int bottom = std::min(image_.GetHeight(), static_cast<int>(centre.y + radius) + 1);
    for (int y = first(centre.y - radius); y < bottom; ++y) {
        // The inner circle, half a pixel smaller than the brush, is erased whole. With a radius of
        // 10, half of the colour remains at a distance of 10, and everything from 10.5 on.
        const double down = y + 0.5 - centre.y, whole = std::max(0.0, radius - 0.5);
        const double inside =
            std::sqrt(std::max(0.0, whole * whole - down * down));  // distance from the centre to the soft edge
        for (int x = first(centre.x - radius); x < right; ++x) {
            uint8_t* const pixel = image_.Row(y) + 4 * x;
            const double across = x + 0.5 - centre.x;
            if (std::abs(across) < inside) {
                std::fill_n(pixel, 4, uint8_t{0});
                continue;
            }
            // The remaining part of the colour.
            const double left = std::clamp(std::hypot(across, down) - radius + 0.5, 0.0, 1.0);
            // All four channels shrink alike, as premultiplied colours need.
            for (int channel = 0; channel < 4 && left < 1; ++channel) {
                pixel[channel] = static_cast<uint8_t>(pixel[channel] * left);
            }
        }
    }
}

// The eraser's cursor shows its size.
void LSketchCanvas::UpdateCursor() {
    if (brush_.tool == LSketchBrush::Pencil) return SetCursor(GetResourceCursor(LPicture::CursorPencil));
    SetCursor(MakeBrushCursor(GetWidth() / kWholeWidth * std::max(2.0, brush_.size), GetScale()));
}
