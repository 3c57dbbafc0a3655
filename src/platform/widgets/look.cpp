/*
 * Draws the shapes that the controls have in common, so that they all look alike. A caller passes
 * the kind of plate and the state of the control; face() and textOn() turn these into colours, and
 * drawPlate() combines the filling with at most one kind of border. Check boxes, radio buttons and
 * tabs are built on drawPlate(), while signs and scrollers are paths of their own. Nothing is
 * remembered between calls.
 */
#include "platform/look.h"

#include <algorithm>
#include <cmath>

namespace platform::look {

namespace {

// The distance of the control points for a quarter of a circle with radius 1.
constexpr double kRoundness = 0.5522847498;

Brush solid(Colour colour) { return Brush::solid(colour); }

// Disabled is checked first, and pressed goes before hovered. A flat plate is transparent until
// the pointer is on it, and drawPlate() then skips the filling.
Colour face(Plate kind, const State& state) {
    switch (kind) {
        case Plate::Primary:
            if (!state.enabled) return kLine;
            return state.pressed ? kAccentPressed : state.hovered ? kAccentHover : kAccent;
        case Plate::Chosen:
            if (!state.enabled) return kLine;
            return rgb(state.pressed ? 0xC5D8F8 : state.hovered ? 0xD6E4FB : 0xE4EDFC);
        case Plate::Flat:
            if (!state.enabled || !(state.hovered || state.pressed)) return {0, 0, 0, 0};
            return rgb(0x1F2329, state.pressed ? 0.14F : 0.07F);
        case Plate::Button:
            if (state.enabled && state.pressed) return rgb(0xE9ECF1);
            return state.enabled ? kControl : rgb(0xF9FAFB);
        case Plate::Field: break;
    }
    return state.enabled ? kControl : rgb(0xF9FAFB);
}

// Draws the plate of a check box or radio button, and returns the colour for its sign. With the focus, the plate isn't
// filled with the accent colour, since the ring leaves no room for it.
Colour drawMarkPlate(Painter& painter, Point c, bool on, const State& state, double radius) {
    const bool ring = state.enabled && state.focused;
    const Plate plate = on && !ring ? Plate::Primary : Plate::Button;
    drawPlate(painter, {c.x - kMarkSize / 2, c.y - kMarkSize / 2, kMarkSize, kMarkSize}, plate, state, radius);
    return ring ? kAccent : textOn(plate, state);
}

}  // namespace

// The radius is limited to half of the shorter side: 8 becomes 3 in an area of 10 by 6. `control`
// is the distance of the control points from the corner, about 4.48 for a radius of 10.
Path rounded(Rect r, double radius) {
    const double round = std::min({radius, r.w / 2, r.h / 2});
    const double control = round * (1 - kRoundness);
    Path path;
    path.moveTo({r.x + round, r.y});
    path.lineTo({r.right() - round, r.y});
    path.curveTo({r.right() - control, r.y}, {r.right(), r.y + control}, {r.right(), r.y + round});
    path.lineTo({r.right(), r.bottom() - round});
    path.curveTo({r.right(), r.bottom() - control}, {r.right() - control, r.bottom()}, {r.right() - round, r.bottom()});
    path.lineTo({r.x + round, r.bottom()});
    path.curveTo({r.x + control, r.bottom()}, {r.x, r.bottom() - control}, {r.x, r.bottom() - round});
    path.lineTo({r.x, r.y + round});
    path.curveTo({r.x, r.y + control}, {r.x + control, r.y}, {r.x + round, r.y});
    path.close();
    return path;
}

void drawOutline(Painter& painter, Rect area, Colour colour, double width, double radius) {
    // A stroke lies half on each side of its path, so the path runs half a width inside the area.
    // With width 2, an area from 0 to 20 gets a path from 1 to 19, and nothing is drawn outside.
    // The radius shrinks by the same amount, which keeps the outer edge at `radius`.
    const Rect middle{area.x + width / 2, area.y + width / 2, area.w - width, area.h - width};
    Path path;
    if (radius > width / 2) {
        path = rounded(middle, radius - width / 2);
    } else {
        path.addRect(middle);
    }
    painter.stroke(path, {.width = width}, solid(colour));
}

void drawPlate(Painter& painter, Rect area, Plate kind, const State& state, double radius) {
    const Colour colour = face(kind, state);
    if (colour.a > 0) painter.fill(rounded(area, radius), true, solid(colour));
    // The order decides which border wins: the ring of the focus, then the light border of a
    // chosen plate, then the usual one of buttons and fields. Primary and flat plates have none
    // without the focus.
    if (state.enabled && state.focused) {
        // Between the ring and the accent colour there is a white line, since the two colours are similar.
        drawOutline(painter, area, kAccentLight, 2, radius);
        // The white line starts 2 points further in, where the ring ends, and its radius is
        // smaller by 2 to stay parallel.
        if (kind == Plate::Primary)
            drawOutline(painter, {area.x + 2, area.y + 2, area.w - 4, area.h - 4}, kControl, 1, radius - 2);
    } else if (kind == Plate::Chosen && state.enabled) {
        drawOutline(painter, area, kAccentLight, 1, radius);
    } else if (kind == Plate::Button || kind == Plate::Field) {
        drawOutline(painter, area, !state.enabled ? kLine : state.hovered ? kOutlineHover : kOutline, 1, radius);
    }
}

Colour textOn(Plate kind, const State& state) {
    if (!state.enabled) return kDisabledText;
    return kind == Plate::Primary ? kControl : kind == Plate::Chosen ? kAccent : kText;
}

void drawChevron(Painter& painter, Point c, Direction direction, Colour colour) {
    const bool upright = direction == Direction::Up || direction == Direction::Down;
    const double way = direction == Direction::Up || direction == Direction::Left ? -1 : 1;
    // Describes the sign once for all directions: `along` runs to its tip, `across` to its sides.
    // Down gives (-4, -2), (0, 2), (4, -2) around the centre; Up has the signs of y reversed.
    const auto at = [&](double along, double across) {
        return upright ? Point{c.x + across, c.y + way * along} : Point{c.x + way * along, c.y + across};
    };
    Path path;
    path.moveTo(at(-2, -4));
    path.lineTo(at(2, 0));
    path.lineTo(at(-2, 4));
    painter.stroke(path, {.width = 1.5, .cap = Stroke::RoundCap, .join = Stroke::RoundJoin}, solid(colour));
}

void drawCheckMark(Painter& painter, Point c, Colour colour) {
    Path path;
    path.moveTo({c.x - 3.5, c.y});
    path.lineTo({c.x - 1, c.y + 2.5});
    path.lineTo({c.x + 3.5, c.y - 2.5});
    painter.stroke(path, {.width = 2, .cap = Stroke::RoundCap, .join = Stroke::RoundJoin}, solid(colour));
}

void drawCheckBox(Painter& painter, Point centre, bool on, const State& state) {
    const Colour sign = drawMarkPlate(painter, centre, on, state, 4);
    if (on) drawCheckMark(painter, centre, sign);
}

// Half the size as radius makes the plate a circle; likewise, the dot is a square of 6 points with
// radius 3.
void drawRadio(Painter& painter, Point centre, bool on, const State& state) {
    const Colour sign = drawMarkPlate(painter, centre, on, state, kMarkSize / 2);
    if (on) painter.fill(rounded({centre.x - 3, centre.y - 3, 6, 6}, 3), true, solid(sign));
}

void drawTab(Painter& painter, Rect area, bool chosen, const State& state) {
    constexpr double line = 2, beside = 8;
    State plate = state;
    // An unchosen tab shows the pointer but not the focus, and the chosen one the reverse. The
    // plate ends 5 points above the bottom, which leaves 3 points between it and the line.
    plate.hovered &= !chosen;
    plate.focused &= chosen;
    drawPlate(painter, {area.x, area.y + 1, area.w, area.h - 6}, Plate::Flat, plate);
    if (!chosen) return;
    const Rect under{area.x + beside, area.bottom() - line, area.w - 2 * beside, line};
    painter.fill(rounded(under, 1), true, solid(state.enabled ? kAccent : kDisabledText));
}

void drawScroller(Painter& painter, Rect knob, bool upright, const State& state) {
    // The visible knob is thinner than the area that it gets: of 15 points, 3 are left free on
    // each side, and 9 are drawn. The limit of a quarter keeps something visible in narrow bars.
    const double side = std::min(4.0, std::floor((upright ? knob.w : knob.h) / 4));
    constexpr double end = 2;
    const Rect shown = upright ? Rect{knob.x + side, knob.y + end, knob.w - 2 * side, knob.h - 2 * end}
                               : Rect{knob.x + end, knob.y + side, knob.w - 2 * end, knob.h - 2 * side};
    const Colour colour = !state.enabled ? kLine : state.pressed ? kGlyph : state.hovered ? kOutlineHover : kPrompt;
    painter.fill(rounded(shown, 4), true, solid(colour));
}

// Calls `draw` three times, for 16, 32 and 48 pixels. The transform scales the drawing, so `draw`
// works with 16 by 16 points each time and must give the same picture at each call. The memory
// starts as zeros, so what isn't painted stays transparent.
Image icon(const std::function<void(Painter&)>& draw) {
    constexpr int kSize = 16;
    Image icon;
    for (const int scale : {1, 2, 3}) {
        const int side = kSize * scale;
        std::vector<uint8_t> memory(static_cast<size_t>(side) * side * 4);
        const PixelView pixels{memory.data(), side, side, ptrdiff_t{4} * side};
        Painter painter(pixels);
        painter.setTransform({.a = 1.0 * scale, .d = 1.0 * scale});
        draw(painter);
        icon.addSize(Image(pixels, scale));
    }
    return icon;
}

void drawText(Painter& painter, const std::string& text, Rect area, const Font& font, Colour colour, int align) {
    if (area.w <= 0) return;  // for a layout, 0 means unlimited
    const TextLayout layout(
        text, font,
        {.width = area.w, .height = area.h, .align = align, .valign = TextBox::Middle, .trim = TextBox::Tail}, colour);
    painter.draw(layout, {area.x, area.y});
}

}  // namespace platform::look
