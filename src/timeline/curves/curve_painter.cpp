/*
 * Draws what curves.cpp has prepared: grid lines with labels, then for each channel its curve and
 * the marks on it. All positions come from the plane that is passed in, and nothing is kept
 * between calls.
 */
#include "timeline/curves/curve_painter.h"

#include <cmath>

#include "paint/path_builder.h"

using platform::Point;

namespace {

constexpr LGuiColor kChannelColors[kMostChannels] = {{226, 52, 46}, {34, 160, 74}, {43, 107, 227}};
constexpr LGuiColor kGrid{227, 230, 235}, kLabel{99, 107, 120};
constexpr double kLabelPoints = 8.5, kMarkWidth = 7, kLineWidth = 1.5;

// The curve is horizontal before the first key and after the last one.
void PaintChannel(LPaintContext& context, const MVCurves& curves, int channel, const MVCurvePlane& plane,
                  double width) {
    LPathBuilder path;
    // Without keys the value is constant, so a single line runs across the whole track.
    if (curves.keys.empty()) {
        const double y = plane.ToY(curves.start[channel]);
        path.AddLine({MVCurvePlane::kLeft, y}, {width, y});
    } else {
        Point at = plane.ToPoint(curves.keys.front().at, channel);
        // If the first key is scrolled off to the left, the path begins at the key itself instead
        // of at the edge of the track.
        path.AddLine({std::min(at.x, MVCurvePlane::kLeft), at.y}, at);
        for (size_t i = 1; i < curves.keys.size(); ++i) {
            const MVCurveKey &from = curves.keys[i - 1], &to = curves.keys[i];
            const Point end = plane.ToPoint(to.at, channel);
            // A missing handle is replaced by its key's own point. If both are missing, the
            // segment is a straight line.
            path.CurveTo(plane.ToPoint(from.next.value_or(from.at), channel),
                         plane.ToPoint(to.previous.value_or(to.at), channel), end);
            at = end;
        }
        path.LineTo({std::max(at.x, width), at.y});
    }
    context.StrokePath(SolidBrush(kChannelColors[channel]), nullptr, path, kLineWidth);
}

// `mark.at` is the centre. Keys are squares, white inside unless selected; handles are dots joined
// to their key by a line.
void PaintMark(LPaintContext& context, const MVCurveMark& mark) {
    const LGuiBrush brush = SolidBrush(kChannelColors[mark.channel]);
    const double left = mark.at.x - kMarkWidth / 2, top = mark.at.y - kMarkWidth / 2;
    if (mark.part == MVCurveMark::Key) {
        context.FillRect(mark.isSelected ? brush : SolidBrush({255, 255, 255}), left, top, kMarkWidth, kMarkWidth);
        context.FrameRect(brush, nullptr, left, top, kMarkWidth, kMarkWidth, 1);
    } else {
        context.StrokeLine(brush, nullptr, mark.keyAt.x, mark.keyAt.y, mark.at.x, mark.at.y, 1);
        context.FillEllipse(brush, left, top, kMarkWidth, kMarkWidth);
    }
}

}  // namespace

void PaintValueAxis(LPaintContext& context, const MVCurvePlane& plane, double width, double displayScale) {
    constexpr double kGap = 6;
    context.SetFont(LGuiFont::System(kLabelPoints));
    context.SetTextColor(kLabel);
    for (const double value : ListGridValues(plane.values, plane.height)) {
        const double y = std::floor(plane.ToY(value));
        const std::string label = FormatGridValue(value, displayScale);
        const platform::Size size = context.MeasureText(label);
        context.FillRect(kGrid, 0, y, width, 1);
        // Labels stand above their line, except where the top edge would cut them off. With a
        // height of 12, a line at 30 has its label at 18, but a line at 5 has it at 6, below the
        // line.
        const double top = y >= size.h ? y - size.h : y + 1;
        context.DrawTextFormatted(label, {}, MVCurvePlane::kLeft + kGap, top, size.w + 1, size.h);
    }
}

void PaintCurves(LPaintContext& context, const MVCurves& curves, const MVCurvePlane& plane, double width) {
    const std::vector<MVCurveMark> marks = ListCurveMarks(curves, plane);
    // Later channels cover earlier ones, marks included. FindMark prefers the highest channel for
    // that reason, so the two have to change together.
    for (int channel = 0; channel < curves.channels; ++channel) {
        PaintChannel(context, curves, channel, plane, width);
        for (const MVCurveMark& mark : marks) {
            if (mark.channel == channel) PaintMark(context, mark);
        }
    }
}
