/*
 * Gives the samples short calls for building scenes: outlines, objects, fills, effects and
 * entrances. The functions that add an object pass through Add, which hands it to the scene in
 * front of the earlier ones, for the whole length of the scene. What they return is a reference to
 * that object, for the caller to fill, time and animate. Entrances take the object's present
 * place, size or bounds as their goal, so these have to be set first.
 */
#include "samples/source/stage.h"

#include "effects/records/object_effects.h"

namespace {

constexpr double kRound = 0.5522847498;  // of the radius: how far the handles of a quarter circle reach

template <class Object>
Object& Add(MVSourceComposition& scene, std::unique_ptr<Object> made, MVPoint place) {
    // Index 0 puts the newest object in front. The scene owns it from here on.
    Object& object = scene.InsertChild(0, std::move(made));
    object.duration = scene.duration;
    object.GetTransform().GetPosition().constant = place;
    return object;
}

std::vector<MVGradientStopColor> MakeStops(const std::vector<uint32_t>& colors) {
    std::vector<MVGradientStopColor> stops;
    for (const uint32_t color : colors) {
        // Spreads the colours evenly: four of them stand at 0, 1/3, 2/3 and 1. At least two are
        // needed, since the divisor is their number less one.
        const double place = static_cast<double>(stops.size()) / static_cast<double>(colors.size() - 1);
        stops.push_back({Rgb(color), static_cast<float>(place)});
    }
    return stops;
}

}  // namespace

MVSourceComposition& AddScene(MVProject& project, std::string name, int64_t duration, LAspectRatio aspect) {
    auto scene = std::make_unique<MVSourceComposition>(std::move(name), aspect, duration);
    // Without a background a scene that is shown inside another one lets the objects behind it
    // through.
    scene->background = MVSourceComposition::None;
    // The project holds its scenes by pointer, so the reference stays good when more scenes are
    // added; the samples keep several at once.
    return *project.compositions.emplace_back(std::move(scene));
}

MVVertices Polygon(const std::vector<MVPoint>& corners) {
    MVVertices vertices;
    // Both handles lie on the corner itself, which makes the sides straight.
    for (const MVPoint corner : corners) vertices.push_back({corner, corner, corner});
    return vertices;
}

MVVertices Curve(const std::vector<MVPoint>& points, bool closed) {
    MVVertices vertices;
    // `points` must not be empty, or this wraps round to a huge number.
    const size_t last = points.size() - 1;
    for (size_t i = 0; i <= last; ++i) {
        // At the ends a closed curve takes the point from the other end as the neighbour, an open
        // one the point itself, which makes the handle there shorter.
        const MVPoint before = points[i ? i - 1 : closed ? last : 0], after = points[i < last ? i + 1 : closed ? 0 : i];
        // A sixth of the way between the neighbours gives a smooth curve through all points. With
        // neighbours at x 0 and 6 the handles reach 1 to each side.
        const MVPoint handle = (after - before) / 6;
        vertices.push_back({points[i] - handle, points[i], points[i] + handle});
    }
    return vertices;
}

MVVertices Moved(MVVertices outline, MVPoint by) {
    // The handles are absolute points, not offsets, so they have to move along.
    for (MVPathVertex& vertex : outline) vertex = vertex + MVPathVertex{by, by, by};
    return outline;
}

MVVertices RoundedRectangle(double width, double height, double radius) {
    // `h` is how far a handle stays from the sharp corner, about 0.45 of the radius. The radius
    // must not exceed half of the shorter side. With 0 the two vertices of each corner fall
    // together and a plain rectangle is left.
    const double x = width / 2, y = height / 2, h = radius * (1 - kRound);
    const auto vertex = [](MVPoint before, MVPoint point, MVPoint after) { return MVPathVertex{before, point, after}; };
    // Two vertices for each corner, clockwise from the upper left. The handle towards a straight
    // side lies on its vertex; the one towards the corner bends the arc.
    return {
        vertex({-x + h, -y}, {-x + radius, -y}, {-x + radius, -y}),
        vertex({x - radius, -y}, {x - radius, -y}, {x - h, -y}),
        vertex({x, -y + h}, {x, -y + radius}, {x, -y + radius}),
        vertex({x, y - radius}, {x, y - radius}, {x, y - h}),
        vertex({x - h, y}, {x - radius, y}, {x - radius, y}),
        vertex({-x + radius, y}, {-x + radius, y}, {-x + h, y}),
        vertex({-x, y - h}, {-x, y - radius}, {-x, y - radius}),
        vertex({-x, -y + radius}, {-x, -y + radius}, {-x, -y + h}),
    };
}

MVVertices Arc(double radius, double fromDegrees, double toDegrees) {
    constexpr int kParts = 8;
    const double part = (toDegrees - fromDegrees) / kParts;
    // A handle for an arc of angle a is 4/3 * tan(a / 4) of the radius; pi / 720 turns degrees
    // into radians and takes the quarter. For a full circle a part is 45 degrees and the handle
    // 0.265 of the radius. If the arc runs backwards, the sign turns the handles round as well.
    const double reach = 4.0 / 3 * std::tan(part * kPi / 720) * radius;
    MVVertices vertices;
    for (int i = 0; i <= kParts; ++i) {
        const double angle = fromDegrees + i * part;
        const MVPoint point = OnCircle(angle, radius), along = OnCircle(angle + 90, reach);
        vertices.push_back({point - along, point, point + along});
    }
    return vertices;
}

MVObjectShape& AddShape(MVSourceComposition& scene, std::string name, MVPoint place, const MVVertices& outline) {
    auto& shape = Add(scene, std::make_unique<MVObjectShape>(std::move(name)), place);
    shape.GetVertexPath().constant = outline;
    shape.GetVertexPath().SetSelection({});
    return shape;
}

MVObjectShape& AddEllipse(MVSourceComposition& scene, std::string name, MVPoint place, double radiusX, double radiusY) {
    auto& shape = Add(scene, std::make_unique<MVObjectShape>(std::move(name)), place);
    shape.GetVertexPath().SetEllipse({}, radiusX, radiusY);
    return shape;
}

MVObjectShape& AddLine(MVSourceComposition& scene, std::string name, MVPoint place, const MVVertices& line,
                       double width, uint32_t color) {
    auto& shape = AddShape(scene, std::move(name), place, line);
    // Open and without a fill, so only the stroke is seen.
    shape.GetVertexPath().openPath = true;
    shape.fillKind = MVObjectShape::None;
    shape.GetStrokeWidth().constant = width;
    shape.GetStrokeColor().constant = Rgb(color);
    return shape;
}

MVObjectText& AddText(MVSourceComposition& scene, std::string text, MVPoint place, const LFontDescription& font,
                      uint32_t color) {
    const size_t firstLine = text.find('\n');
    // The object is named after its first line. Without a line break firstLine is npos, and substr
    // takes the whole text.
    auto& object = Add(scene, std::make_unique<MVObjectText>(text.substr(0, firstLine)), place);
    object.font = font;
    object.alignment = MVTextAlign::Centre;
    object.GetFillColor().constant = Rgb(color);
    object.GetText().constant.SetText(text);
    // Measured only now, because font, alignment and text all change the bounds.
    MVRectangle box = object.GetBoundsAtTime(0);
    const double middle = (box.left + box.right) / 2;
    if (firstLine == std::string::npos) {  // texts beside each other stand on one line, whatever their letters
        // The height comes from one capital letter and the middle from the real text, measured
        // before. So a text with descenders doesn't sit higher than its neighbour. The real text
        // is put back after measuring.
        object.GetText().constant.SetText("Н");
        box = object.GetBoundsAtTime(0);
        object.GetText().constant.SetText(text);
    }
    object.GetTransform().GetAnchor().constant = {middle, (box.top + box.bottom) / 2};
    return object;
}

void AlignLeft(MVObjectText& text) {
    text.alignment = MVTextAlign::Left;
    // After this the x of the object's place is the left edge of the text instead of its middle.
    // The new alignment has to be set before measuring; the height of the anchor stays.
    text.GetTransform().GetAnchor().constant.x = text.GetBoundsAtTime(0).left;
}

MVObjectNull& AddNull(MVSourceComposition& scene, std::string name, MVPoint place) {
    auto& object = Add(scene, std::make_unique<MVObjectNull>(std::move(name)), place);
    object.GetTransform().GetAnchor().constant = {};
    return object;
}

MVObjectComposition& AddComposition(MVSourceComposition& scene, MVSourceComposition& shown, std::string name) {
    auto& object = Add(scene, std::make_unique<MVObjectComposition>(&shown), {});
    if (!name.empty()) object.SetName(std::move(name));
    // For 16:9 this is 1.78, so the scene appears at its own size and its coordinates match those
    // of the outer one. Callers that mirror or enlarge must multiply this scale, not replace it.
    const double scale = std::max(1.0, shown.GetAspect());  // its longer side is 1 without it
    object.GetTransform().GetScale().constant = {scale, scale};
    return object;
}

// Red is in the highest of the three bytes: 0xFF9A3C gives 1, 0.604 and 0.235. Bits above them
// must be 0, or red would exceed 1.
MVColor Rgb(uint32_t color) { return {(color >> 16) / 255.0, (color >> 8 & 255) / 255.0, (color & 255) / 255.0}; }

void Fill(MVObjectShape& shape, uint32_t color) { shape.GetFillColor().constant = Rgb(color); }

void FillLinear(MVObjectShape& shape, const std::vector<uint32_t>& colors, MVPoint from, MVPoint to) {
    shape.fillKind = MVObjectShape::Gradient;
    // The points are fractions of the shape: {0.5, 0} to {0.5, 1} runs from top to bottom.
    shape.GetGradient().constant = {.stops = MakeStops(colors),
                                    .fromX = static_cast<float>(from.x),
                                    .fromY = static_cast<float>(from.y),
                                    .toX = static_cast<float>(to.x),
                                    .toY = static_cast<float>(to.y)};
}

void FillBackground(MVSourceComposition& scene, const std::vector<uint32_t>& colors) {
    scene.background = MVSourceComposition::Gradient;
    scene.backgroundGradient = {.stops = MakeStops(colors), .fromX = 0.5f, .fromY = 0, .toX = 0.5f, .toY = 1};
}

void Blur(MVObject& object, double amount) {
    MVEffect& blur = object.GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    // The amount is taken to be the first parameter of the effect. The cast isn't checked, so it
    // depends on that order.
    static_cast<MVNumberParameter&>(*blur.GetChildren()[0]).constant = amount;
}

void Blend(MVObject& object, LBlendMode mode) { object.blendMode = static_cast<int32_t>(mode); }

void StartAt(MVObject& object, int64_t time) {
    // The end stays where it was: with a start at 900 a duration of 12000 becomes 11100. The old
    // origin is needed here, so it is replaced afterwards. Whoever wants another duration sets it
    // after this call.
    object.duration -= time - object.origin;
    object.origin = time;
}

void FadeIn(MVObject& object, double milliseconds, double opacity) {
    Animate(object.GetTransform().GetOpacity(), 0, 0).To(milliseconds, opacity);
}

void SlideIn(MVObject& object, MVPoint from, double milliseconds) {
    MVPointParameter& position = object.GetTransform().GetPosition();
    // The object slides to the place it already has, so that must be final before the call.
    Animate(position, 0, from).To(milliseconds, position.constant, kArrive);
}

void PopIn(MVObject& object, double milliseconds) {
    MVPointParameter& scale = object.GetTransform().GetScale();
    // Grows from nothing to the scale it has, which keeps a composition's enlargement or a
    // mirrored side.
    Animate(scale, 0, {}).To(milliseconds, scale.constant, kSpring);
}

void WipeIn(MVObject& object, double milliseconds) {
    const MVRectangle box = object.GetBoundsAtTime(0);
    // A margin around the bounds, so that the feathered border of the mask doesn't dim the edges
    // of the object.
    const double edge = 0.04;
    const auto outline = [&](double right) {
        return Polygon({{box.left - edge, box.top - edge},
                        {right, box.top - edge},
                        {right, box.bottom + edge},
                        {box.left - edge, box.bottom + edge}});
    };
    MVMask& mask = object.GetMasks().AppendChild(std::make_unique<MVMask>());
    mask.GetFeather().constant = 2;
    MVVertexPath& path = mask.GetVertexPath();
    path.constant = outline(box.right + edge);
    path.SetSelection({});
    // The first outline has no width, as its right side lies on the left one. Both keys have the
    // same four corners in the same order, so only the right side moves.
    path.SetKeyAtTime(outline(box.left - edge), 0);
    path.SetKeyAtTime(outline(box.right + edge), milliseconds);
}
