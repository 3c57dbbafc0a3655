/*
 * Resolves the fills and lines of shapes that refer to gradients or patterns. A gradient is read
 * once with all that it takes from others, and shared through the caller's map; only then is it
 * fitted to a shape's box and style, which gives a paint in the document's coordinates. Where
 * brushes can't show the result, the paint also carries a field that describes the gradient
 * exactly. For patterns, only the place of the tile and of its content is computed here, along
 * with a test whether one tile is enough.
 */
#include "svg/paints.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>
#include <string>
#include <utility>

#include "corelib/text/strings.h"
#include "svg/colors.h"
#include "svg/fills.h"

// Values as they are written, before a shape is known. Empty optionals mark what no element has
// given so far, so that references can still fill it and defaults come last.
struct LSvgGradient {
    using Spread = LSvgGradientField::Spread;
    // The order is that of kLengthNames and kDefaults, which are indexed by it. Those before Cx
    // belong to linear gradients, the others to radial ones.
    enum Length { X1, Y1, X2, Y2, Cx, Cy, R, Fx, Fy, Fr, LengthCount };

    bool radial = false;
    bool isOnSheet = true;  // percentages are those of the whole drawing
    std::optional<LSvgLength> lengths[LengthCount];
    std::optional<bool> inUserSpace;  // if false, values are fractions of the shape's box
    std::optional<platform::Affine> transform;
    std::optional<Spread> spread;
    std::vector<LGradientStop> stops;
};

namespace {

constexpr size_t kMaxStops = 20, kMaxStopsInFile = 2000;
constexpr double kSameColor = 1.5;   // the difference of a channel, up to which a stop isn't needed
constexpr double kMostRounds = 20;   // of a repeating gradient that stays one
constexpr double kSameFocus = 0.02;  // the distance from the centre, in radii, that isn't seen
constexpr double kTileSlack = 0.01;  // how far a shape may exceed a tile before the pattern counts as repeated
constexpr int kMaxReferences = 32;   // from gradient to gradient; they could form a circle

constexpr std::string_view kLengthNames[] = {"x1", "y1", "x2", "y2", "cx", "cy", "r", "fx", "fy", "fr"};
// Used as percentages, thus 1 is 100%. For fx and fy, BuildGradientPaint takes the centre instead.
constexpr double kDefaults[] = {0, 0, 1, 0, 0.5, 0.5, 0.5, 0, 0, 0};
// In the order of Spread, since the index is cast to it.
constexpr std::string_view kSpreads[] = {"pad", "reflect", "repeat"};

// If the property is visited more than once, the last value wins. An empty string means that there
// is none.
std::string FindProperty(const LSvgDefinitions& definitions, const LXmlNode& element, std::string_view property) {
    std::string found;
    definitions.VisitProperties(element, [&](std::string_view name, std::string_view value) {
        if (name == property) found = value;
    });
    return found;
}

// Takes "inherit", and with `isInherited` also nothing, from the nearest outer element that has another value.
std::string FindStopValue(const LSvgDefinitions& definitions, const LXmlNode& stop, std::string_view property,
                          bool isInherited) {
    std::string value = FindProperty(definitions, stop, property);
    const auto isFromOutside = [&] { return value == "inherit" || (isInherited && value.empty()); };
    if (!isFromOutside()) return value;
    // Reversed, because the search has to begin with the nearest parent. If no parent has a value
    // of its own, that of the outermost is returned as it is.
    for (const LXmlNode* parent : definitions.ListParents(stop) | std::views::reverse) {
        value = FindProperty(definitions, *parent, property);
        if (!isFromOutside()) break;
    }
    return value;
}

void AddStop(const LSvgDefinitions& definitions, const LXmlNode& element, std::vector<LGradientStop>& stops) {
    LGradientStop& stop = stops.emplace_back();
    stop.color = {0, 0, 0};
    double opacity = 1;
    definitions.VisitProperties(element, [&](std::string_view name, std::string_view value) {
        if (name == "offset") {
            const auto offset = ParseSvgLength(value, 0);
            // Percentages are read as fractions, so "50%" and "0.5" both give 0.5 without a look
            // at the unit.
            if (offset) stop.position = std::clamp(offset->value, 0.0, 1.0);
        } else if (name == "stop-color") {
            // Owns the text that `value` views after a lookup, so it must live until ParseColor
            // has read it.
            std::string other;
            if (value == "inherit") value = other = FindStopValue(definitions, element, name, false);
            // Comes after "inherit", since the inherited value may itself be "currentColor". The
            // colour property is inherited even where nothing is written, hence the `true`.
            if (EqualNoCase(value, "currentColor")) value = other = FindStopValue(definitions, element, "color", true);
            ParseColor(value, stop.color);
        } else if (name == "stop-opacity") {
            opacity = ReadSvgFraction(value == "inherit" ? FindStopValue(definitions, element, name, false)
                                                         : std::string(value));
        }
    });
    // Waits until all properties are visited, because a colour that comes after the opacity would
    // overwrite the alpha.
    stop.color.alpha = static_cast<uint8_t>(stop.color.alpha * opacity + 0.5);
    // Positions may not decrease: 0.6 followed by 0.4 becomes 0.6 twice, which is a sharp edge.
    // ReduceStops and the brushes rely on the order.
    if (stops.size() > 1) stop.position = std::max(stop.position, stops[stops.size() - 2].position);
}

// Adds what the gradient doesn't have yet. Values that were read before are kept.
void ReadGradientElement(const LSvgDefinitions& definitions, const LXmlNode& element, double fontSize,
                         LSvgGradient& gradient) {
    const auto set = [](auto& field, auto value) {
        if (!field) field = value;
    };
    const bool isRadial = element.name == "radialGradient";
    definitions.VisitProperties(element, [&](std::string_view name, std::string_view value) {
        const auto* length = std::ranges::find(kLengthNames, name);
        if (length != std::end(kLengthNames)) {
            // Judged by the element that is being read, not by the one where the chain of
            // references began.
            if (isRadial != (length - kLengthNames >= LSvgGradient::Cx)) return;  // means nothing here
            const auto read = ParseSvgLength(value, fontSize);
            if (read) set(gradient.lengths[length - kLengthNames], *read);
        } else if (name == "gradientUnits") {
            set(gradient.inUserSpace, TrimWhitespace(value) == "userSpaceOnUse");
        } else if (name == "gradientTransform") {
            set(gradient.transform, ParseTransform(value));
        } else if (name == "spreadMethod") {
            const auto* spread = std::ranges::find(kSpreads, TrimWhitespace(value));
            if (spread != std::end(kSpreads))
                set(gradient.spread, static_cast<LSvgGradientField::Spread>(spread - kSpreads));
        }
    });
    // Stops aren't mixed: the first element in the chain that has some provides them all.
    if (!gradient.stops.empty()) return;
    for (const LXmlNode& child : element.children) {
        if (gradient.stops.size() == kMaxStopsInFile) break;
        if (child.name == "stop") AddStop(definitions, child, gradient.stops);
    }
}

// How much the colour of a stop differs from what its neighbours `a` and `b` would show there.
double GetDifference(const LGradientStop& stop, const LGradientStop& a, const LGradientStop& b) {
    // Halfway between neighbours with 0 and 100 in a channel, 50 would be shown, so a stop with 60
    // differs by 10. If both neighbours are at the same position, only `a` is compared. The
    // channel that differs most decides.
    const double length = b.position - a.position, t = length > 0 ? (stop.position - a.position) / length : 0;
    const auto differ = [&](uint8_t LGuiColorAlpha::*channel) {
        return std::abs(stop.color.*channel - (a.color.*channel * (1 - t) + b.color.*channel * t));
    };
    return std::max({differ(&LGuiColorAlpha::red), differ(&LGuiColorAlpha::green), differ(&LGuiColorAlpha::blue),
                     differ(&LGuiColorAlpha::alpha)});
}

// Converters from PDF write hundreds of stops. Those that matter most are kept.
void ReduceStops(std::vector<LGradientStop>& stops) {
    if (stops.size() <= kMaxStops) return;
    // Begins with both ends and adds in each round the stop that is shown worst by those kept so
    // far, until there are enough or the rest can't be told apart. `kept` stays ascending, as each
    // gap is searched between two of its entries.
    std::vector<size_t> kept = {0, stops.size() - 1};
    while (kept.size() < kMaxStops) {
        double most = kSameColor;
        size_t missing = 0, place = 0;
        for (size_t k = 1; k < kept.size(); ++k) {
            for (size_t i = kept[k - 1] + 1; i < kept[k]; ++i) {
                const double difference = GetDifference(stops[i], stops[kept[k - 1]], stops[kept[k]]);
                if (difference <= most) continue;
                most = difference;
                missing = i;
                place = k;
            }
        }
        // `place` is at least 1 for a stop that was found, so 0 means that no difference exceeds
        // kSameColor.
        if (!place) break;
        kept.insert(kept.begin() + static_cast<std::ptrdiff_t>(place), missing);
    }
    std::vector<LGradientStop> reduced;
    for (const size_t i : kept) reduced.push_back(stops[i]);
    stops = std::move(reduced);
}

bool IsGradient(const LXmlNode* element) {
    return element && (element->name == "linearGradient" || element->name == "radialGradient");
}

// False inside of an inner drawing, which has its own size.
bool IsOnSheet(const LSvgDefinitions& definitions, const LXmlNode& element) {
    // One "svg" among the parents is the drawing itself; a second one is an inner drawing.
    return std::ranges::count(definitions.ListParents(element), "svg", &LXmlNode::name) < 2;
}

LSvgGradient ReadGradient(const LSvgDefinitions& definitions, const LXmlNode& element, double fontSize) {
    LSvgGradient gradient;
    gradient.radial = element.name == "radialGradient";
    gradient.isOnSheet = IsOnSheet(definitions, element);
    const LXmlNode* source = &element;
    // Goes from the element outwards along its references. As values that are present stay, nearer
    // elements take precedence. The kind and `isOnSheet` are those of the first element alone.
    for (int i = 0; i < kMaxReferences && IsGradient(source); ++i) {
        ReadGradientElement(definitions, *source, fontSize, gradient);
        source = definitions.FindElement(GetSvgReference(*source));
    }
    ReduceStops(gradient.stops);
    return gradient;
}

// The repetitions that are seen in the box: 0 and 1 are the ends of the gradient itself.
struct Rounds {
    double first = 0, last = 1;
};

// Measures how far each corner of the box lies along the gradient. The corners suffice, since
// nothing within the box is further out. From x = 0 to 10 with a box from -5 to 25, they lie at
// -0.5 and 2.5, which gives the rounds from -1 to 3. Needs a `place` that can be inverted and a
// gradient with a length.
Rounds FindRounds(const LSvgGradientField& gradient, const platform::Bounds& box) {
    const platform::Affine back = gradient.place.inverse();
    const platform::Point way = gradient.to - gradient.from;
    Rounds rounds;
    for (const platform::Point corner :
         {platform::Point{box.left, box.top}, {box.right, box.top}, {box.left, box.bottom}, {box.right, box.bottom}}) {
        const platform::Point p = back.map(corner) - gradient.from;
        const double at = gradient.radial ? std::hypot(p.x, p.y) / gradient.toRadius
                                          : (p.x * way.x + p.y * way.y) / (way.x * way.x + way.y * way.y);
        rounds = {std::min(rounds.first, std::floor(at)), std::max(rounds.last, std::ceil(at))};
    }
    return rounds;
}

// Makes the gradient longer, so that it contains its repetitions.
void RepeatGradient(LSvgPaint& paint, Rounds rounds, bool isMirrored) {
    std::vector<LGradientStop> once = std::exchange(paint.stops, {});
    // Each round must reach from 0 to 1, or colours would blend across the gap to the next one.
    // There has to be at least one stop.
    if (once.front().position > 0) once.insert(once.begin(), {once.front().color, 0});
    if (once.back().position < 1) once.push_back({once.back().color, 1});
    const double count = rounds.last - rounds.first;
    for (double round = 0; round < count; ++round) {
        // Round 0 is the gradient itself and runs forwards, so odd ones are mirrored, also those
        // below 0: fmod(-1, 2) is -1.
        const bool isBackwards = isMirrored && std::fmod(round + rounds.first, 2) != 0;
        for (size_t i = 0; i < once.size(); ++i) {
            const LGradientStop& stop = once[isBackwards ? once.size() - 1 - i : i];
            const double position = isBackwards ? 1 - stop.position : stop.position;
            // With two rounds, a stop at 0.5 appears at 0.25 and 0.75. Where rounds meet, two
            // stops share a position, so a repeated gradient jumps there.
            paint.stops.push_back({stop.color, (round + position) / count});
        }
    }
    const platform::Point from = paint.from;
    const auto along = [&](platform::Point to, double at) { return from + (to - from) * at; };
    // `from` is a copy and `to` changes last of these two, since both new ends are computed from
    // the old ones. For radial gradients `first` is 0, so the centre stays.
    paint.from = along(paint.to, rounds.first);
    paint.to = along(paint.to, rounds.last);
    paint.side = along(paint.side, rounds.last);
}

LSvgPaint BuildGradientPaint(const LSvgGradient& gradient, const LSvgStyle& style, const platform::Bounds& box) {
    if (gradient.stops.empty()) return {.kind = LSvgPaint::Solid, .color = {0, 0, 0, 0}};
    const LSvgPaint last = {.kind = LSvgPaint::Solid, .color = gradient.stops.back().color};
    if (gradient.stops.size() == 1) return last;

    const bool inUserSpace = gradient.inUserSpace.value_or(false);
    // What 100% means. For fractions of the box it is 1, so that percentages and plain numbers
    // agree; `place` brings in the box later.
    const platform::Size whole = !inUserSpace         ? platform::Size{1, 1}
                                 : gradient.isOnSheet ? style.sheet
                                                      : style.viewport;
    const auto get = [&](LSvgGradient::Length name) {
        const LSvgLength length = gradient.lengths[name].value_or(LSvgLength{kDefaults[name], true});
        if (!length.percent) return length.value;
        using G = LSvgGradient;
        // A radius belongs to neither side, so it refers to the diagonal divided by the root of 2:
        // for 300 by 400 that is 353.6, and for 1 by 1 it is 1.
        if (name == G::R || name == G::Fr) return length.value * std::hypot(whole.w, whole.h) / std::sqrt(2);
        const bool isAcross = name == G::X1 || name == G::X2 || name == G::Cx || name == G::Fx;
        return length.value * (isAcross ? whole.w : whole.h);
    };
    platform::Affine place = gradient.transform.value_or(platform::Affine());
    // The gradient's own transformation applies first, within the fractions, and the box after it.
    if (!inUserSpace) place = place * platform::Affine{box.width(), 0, 0, box.height(), box.left, box.top};
    // For example the box of a level line, which has no height: fractions of it lead nowhere, and
    // the later steps need the inverse. The shape then gets no paint.
    if (place.determinant() == 0) return {};

    LSvgPaint paint;
    paint.kind = gradient.radial ? LSvgPaint::Radial : LSvgPaint::Linear;
    LSvgGradientField field = {.place = place, .radial = gradient.radial};
    bool isUsual = true;  // false: brushes can't show it
    if (gradient.radial) {
        const double r = get(LSvgGradient::R);
        if (!(r > 0)) return last;
        const double x = get(LSvgGradient::Cx), y = get(LSvgGradient::Cy);
        paint.from = place.map({x, y});
        // Two radii at a right angle before the transformation. Both are needed, since a box that
        // isn't square turns the circle into an ellipse.
        paint.to = place.map({x + r, y});
        paint.side = place.map({x, y + r});
        field.to = {x, y};
        field.toRadius = r;
        field.fromRadius = get(LSvgGradient::Fr);
        field.from = {gradient.lengths[LSvgGradient::Fx] ? get(LSvgGradient::Fx) : x,
                      gradient.lengths[LSvgGradient::Fy] ? get(LSvgGradient::Fy) : y};
        // Brushes begin at a point in the centre. With r = 50, a focus and its radius that add up
        // to 1 are taken for that; beyond it, the field is needed.
        isUsual = std::hypot(field.from.x - x, field.from.y - y) + field.fromRadius <= kSameFocus * r;
    } else {
        const platform::Point from = {get(LSvgGradient::X1), get(LSvgGradient::Y1)},
                              to = {get(LSvgGradient::X2), get(LSvgGradient::Y2)};
        if (from == to) return last;
        paint.from = place.map(from);
        paint.to = MapSvgGradientEnd(place, from, to);
        field.from = from;
        field.to = to;
    }
    paint.stops = field.stops = gradient.stops;
    field.spread = gradient.spread.value_or(LSvgGradientField::Pad);
    if (field.spread != LSvgGradientField::Pad) {
        const Rounds rounds = FindRounds(field, box);
        // Each round repeats up to 20 stops and two added ends, so 20 rounds make at most 440
        // stops. Beyond that, the field repeats the gradient, whose own stops aren't multiplied.
        if (rounds.last - rounds.first <= kMostRounds) {
            RepeatGradient(paint, rounds, field.spread == LSvgGradientField::Reflect);
        } else {
            isUsual = false;
        }
    }
    // The points and stops of the paint remain set beside the field.
    if (!isUsual) paint.field = std::make_shared<const LSvgGradientField>(std::move(field));
    return paint;
}

// Patterns take what they don't have from the one that they refer to.
std::string_view GetPatternAttribute(const LSvgDefinitions& definitions, const LXmlNode* pattern,
                                     std::string_view name) {
    // The nearest pattern with a value that isn't empty wins. The count ends circles of
    // references, and the result is then empty.
    for (int i = 0; i < kMaxReferences && pattern; ++i) {
        if (const std::string_view value = GetXmlAttribute(*pattern, name); !value.empty()) return value;
        pattern = definitions.FindElement(GetSvgReference(*pattern));
    }
    return {};
}

}  // namespace

// Brushes draw lines of equal colour at a right angle to the gradient, but a skewed transformation
// tilts them. So the end is moved along its own such line until the angle is right again. With m =
// {1, 0, 1, 1, 0, 0}, the gradient from (0,0) to (10,0) has lines in the direction (10,10), and
// its end (10,0) becomes (5,-5).
platform::Point MapSvgGradientEnd(const platform::Affine& m, platform::Point from, platform::Point to) {
    const double dx = to.x - from.x, dy = to.y - from.y;
    const platform::Point line = {m.c * dx - m.a * dy, m.d * dx - m.b * dy};  // the direction of a line of equal colour
    const double length = std::hypot(line.x, line.y);
    // Without a direction there is nothing to correct: both points are the same or the
    // transformation flattens the lines.
    if (!(length > 0)) return m.map(to);
    const platform::Point normal = {line.y / length, -line.x / length}, start = m.map(from), end = m.map(to) - start;
    // The sign of the normal doesn't matter, since it occurs twice in the product.
    return start + normal * (end.x * normal.x + end.y * normal.y);
}

LSvgPaint MakeSvgPaint(const LSvgDefinitions& definitions, LSvgGradients& gradients, const LSvgStyle& style,
                       const LSvgStyle::Paint& paint, const platform::Bounds& box) {
    if (!paint.on) return {};
    if (!paint.server) return {.kind = LSvgPaint::Solid, .color = paint.color};
    if (!IsGradient(paint.server)) return {};  // for example a shape, which can't fill anything
    // The font size is part of the key because lengths are resolved with it while reading. The box
    // isn't, as it is applied only afterwards, so shapes of different sizes share an entry.
    auto& gradient = gradients[{paint.server, style.fontSize}];
    if (!gradient)
        gradient = std::make_shared<const LSvgGradient>(ReadGradient(definitions, *paint.server, style.fontSize));
    return BuildGradientPaint(*gradient, style, box);
}

// Maps the corners back to where the tile is an upright rectangle. Four are enough, since a tile
// that holds them holds all between them. A tile 100 wide may be exceeded by 1 on either side. The
// tile must not be empty, as its sides are divisors; PlaceSvgTile doesn't return such ones.
bool LSvgTile::Contains(const platform::Bounds& seen) const {
    const platform::Affine back = place.inverse();
    const platform::Point corners[] = {
        {seen.left, seen.top}, {seen.right, seen.top}, {seen.left, seen.bottom}, {seen.right, seen.bottom}};
    return std::ranges::all_of(corners, [&](platform::Point corner) {
        const platform::Point at = back.map(corner);
        const double x = (at.x - area.x) / area.w, y = (at.y - area.y) / area.h;
        return std::min(x, y) >= -kTileSlack && std::max(x, y) <= 1 + kTileSlack;
    });
}

std::optional<LSvgTile> PlaceSvgTile(const LSvgDefinitions& definitions, const LXmlNode& pattern,
                                     const LSvgStyle& style, const platform::Bounds& box) {
    const auto get = [&](std::string_view name) { return GetPatternAttribute(definitions, &pattern, name); };
    const bool inUserSpace = get("patternUnits") == "userSpaceOnUse";
    const platform::Size whole = !inUserSpace                      ? platform::Size{1, 1}
                                 : IsOnSheet(definitions, pattern) ? style.sheet
                                                                   : style.viewport;
    const auto length = [&](std::string_view name, double side) {
        const LSvgLength read = ParseSvgLength(get(name), style.fontSize).value_or(LSvgLength());
        return read.value * (read.percent ? side : 1);
    };
    platform::Rect tile = {length("x", whole.w), length("y", whole.h), length("width", whole.w),
                           length("height", whole.h)};
    if (!inUserSpace) {
        // With a box that begins at 20 and is 50 wide, x = 0.1 and width = 0.2 give a tile from 25
        // that is 10 wide.
        tile = {box.left + tile.x * box.width(), box.top + tile.y * box.height(), tile.w * box.width(),
                tile.h * box.height()};
    }
    const platform::Affine transform = ParseTransform(get("patternTransform"));
    // Neither could be repeated or inverted, so there is no tile.
    if (tile.empty() || transform.determinant() == 0) return {};

    platform::Affine content;
    const platform::Rect view = ReadSvgViewBox(get("viewBox"));
    // A view box takes precedence over patternContentUnits. Both are laid out from (0,0); the
    // shift to the tile's corner follows in the result.
    if (!view.empty()) {
        content = ReadSvgFit(get("preserveAspectRatio")).Place(view, {0, 0, tile.w, tile.h});
    } else if (get("patternContentUnits") == "objectBoundingBox") {
        content = {box.width(), 0, 0, box.height(), 0, 0};
    }
    return LSvgTile{tile, content * platform::Affine{1, 0, 0, 1, tile.x, tile.y}, transform};
}
