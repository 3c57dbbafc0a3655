/*
 * Paints shapes into a picture, runs the steps of an SVG filter over it and returns what comes out
 * as an image shape. PaintSvgFiltered chooses the resolution, turns the canvas into float pixels
 * for FilterPainter::Paint, and writes the result back into the same canvas. A step takes a copy
 * of an earlier picture, changes it in place, and leaves it for the steps after it, by position or
 * by name. The pictures of one run have the same size, so steps pair pixels by index.
 * CanPaintSvgFilter has to accept a filter first, as Paint calls the action of a step without a
 * test for null.
 */
#include "svg/filters.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <numbers>
#include <string>
#include <vector>

#include "imaging/kernels/box_blur.h"
#include "paint/path_data.h"
#include "svg/colors.h"
#include "svg/painter.h"
#include "svg/values.h"

namespace {

constexpr size_t kMaxSteps = 60;
constexpr double kStepWork = 3;                                 // in whole pictures, for a step that paints one
// The shared limit takes over above 16 steps, since 16 pictures of 1 << 20 pixels make 1 << 24.
// With 60 steps a picture gets about 279,620 pixels.
constexpr double kMaxPixels = 1 << 20, kMaxTogether = 1 << 24;  // of a step, and of all steps of a filter
constexpr double kViewPixels = 1440;                            // the longer side of the drawing has as many
constexpr double kMaxRadius = 1000;                             // of thicker and thinner shapes, in pixels
// Small enough that adding it to a picture's side stays within an int.
constexpr double kFarthest = 1e6;                               // that a picture is moved, in pixels

using Pixel = std::array<float, 4>;  // red, green, blue, alpha; from 0 to 1, and premultiplied

// Rows follow each other without padding, so `pixels` must hold exactly width * height entries.
struct Picture {
    int width, height;
    bool isLinear;  // its colours are amounts of light
    std::vector<Pixel> pixels;

    Pixel* Row(int y) { return pixels.data() + static_cast<size_t>(y) * static_cast<size_t>(width); }
};
using Shared = std::shared_ptr<const Picture>;

// The sRGB curve, which is straight near black and a power above it: 0.5 becomes about 0.214.
// FromLight is its inverse.
float ToLight(float value) { return value <= 0.04045f ? value / 12.92f : std::pow((value + 0.055f) / 1.055f, 2.4f); }
float FromLight(float light) {
    return light <= 0.0031308f ? light * 12.92f : 1.055f * std::pow(light, 1 / 2.4f) - 0.055f;
}

// Both ends are included, which makes 16385 entries, so that 1 has an entry of its own and an
// index is just the value times 16384, rounded.
std::vector<float> MakeTable(float (*convert)(float)) {
    constexpr int size = 1 << 14;
    std::vector<float> table;
    for (int i = 0; i <= size; ++i) table.push_back(convert(static_cast<float>(i) / size));
    return table;
}

// Both also limit what isn't a number.
float Limit(float value) { return value > 0 ? std::min(value, 1.0f) : 0; }
// fmax and fmin return their other argument if one isn't a number, so such a value becomes
// `least`. The limits must fit into an int, because the cast comes after them.
int ToWhole(double value, double least, double most) {
    return static_cast<int>(std::fmin(std::fmax(std::round(value), least), most));
}

// Changes colours that aren't premultiplied.
template <class Change>
void ChangeColors(Picture& picture, Change change) {
    // A pixel is divided by its alpha, changed, limited and multiplied again: red 0.2 at alpha 0.5
    // reaches `change` as 0.4. The change may also set a new alpha, and the colours are then
    // multiplied by that one.
    for (Pixel& p : picture.pixels) {
        // Transparent pixels have no colour to recover, and dividing them by 0 would give values
        // that aren't numbers.
        if (p[3] > 0) {
            for (size_t i = 0; i < 3; ++i) p[i] /= p[3];
        }
        change(p);
        // Has to come before the multiplication: with both colour and alpha at most 1, no product
        // exceeds the alpha.
        for (float& channel : p) channel = Limit(channel);
        for (size_t i = 0; i < 3; ++i) p[i] *= p[3];
    }
}

void SetLinear(Picture& picture, bool isLinear) {
    // Makes repeated calls free, and keeps the curve from being applied twice.
    if (picture.isLinear == isLinear) return;
    picture.isLinear = isLinear;
    // Built at the first conversion and then kept, as calling pow for each channel of each pixel
    // would be slow.
    static const std::vector<float> toLight = MakeTable(ToLight), fromLight = MakeTable(FromLight);
    const std::vector<float>& table = isLinear ? toLight : fromLight;
    const auto last = static_cast<float>(table.size() - 1);
    // The curves aren't straight, so they must see the plain colour and not its product with
    // alpha. Alpha itself stays as it is.
    ChangeColors(picture, [&](Pixel& p) {
        // Division by alpha can round to slightly above 1, which would lead past the end of the
        // table without the limit.
        for (size_t i = 0; i < 3; ++i) p[i] = table[static_cast<size_t>(std::min(p[i], 1.0f) * last + 0.5f)];
    });
}

// Along rows if `step` is 1, or else along columns.
void BlurLines(Picture& picture, bool areRows, double sigma) {
    // One code serves both directions: `step` leads to the next pixel of a line, and `next` to the
    // start of the next line.
    const int length = areRows ? picture.width : picture.height, count = areRows ? picture.height : picture.width;
    const auto step = static_cast<size_t>(areRows ? 1 : picture.width),
               next = static_cast<size_t>(areRows ? picture.width : 1);
    std::vector<Pixel> line(static_cast<size_t>(length));
    // Several box blurs in a row come close to a Gaussian one, and their cost doesn't grow with
    // sigma.
    for (const int size : BoxSizesForGauss(sigma)) {
        // The window goes from k - reach to k + reach, which is `size` pixels for odd sizes: 5
        // gives a reach of 2.
        const int reach = size / 2;
        for (int i = 0; i < count; ++i) {
            Pixel* first = picture.pixels.data() + static_cast<size_t>(i) * next;
            const auto at = [&](int k) -> Pixel& { return first[static_cast<size_t>(k) * step]; };
            // The results overwrite the line, while the sum must still subtract the old values of
            // pixels behind k.
            for (int k = 0; k < length; ++k) line[static_cast<size_t>(k)] = at(k);
            // Doubles, because rounding errors of floats would pile up along a line as values are
            // added and subtracted.
            std::array<double, 4> sum = {};
            const auto add = [&](int k, double sign) {
                // Pixels beyond the ends count as transparent, so they add nothing but still take
                // part in the division by `size`. Shapes fade out at the edges of the picture.
                if (k < 0 || k >= length) return;
                for (size_t c = 0; c < 4; ++c) sum[c] += sign * line[static_cast<size_t>(k)][c];
            };
            // Leaves out pixel `reach`, which the loop below adds first. With a reach of 2 this
            // adds pixels 0 and 1, then k = 0 adds pixel 2 and has its full window.
            for (int k = -reach; k < reach; ++k) add(k, 1);
            for (int k = 0; k < length; ++k) {
                add(k + reach, 1);
                // Subtraction can leave a tiny negative rest where the sum should be 0.
                for (size_t c = 0; c < 4; ++c) at(k)[c] = static_cast<float>(std::max(sum[c], 0.0) / size);
                add(k - reach, -1);
            }
        }
    }
}

// Gives each pixel the least or greatest value within `radius` along its line, channel by channel.
// Colours stay at or below alpha, since the least or greatest of smaller values is also the
// smaller one.
void GrowLines(Picture& picture, bool areRows, int radius, bool shrinks) {
    const int length = areRows ? picture.width : picture.height, count = areRows ? picture.height : picture.width;
    const auto step = static_cast<size_t>(areRows ? 1 : picture.width),
               next = static_cast<size_t>(areRows ? picture.width : 1);
    // A window that reaches a whole line to either side already covers everything, so a larger
    // radius changes nothing and would only cost memory.
    const size_t size = 2 * static_cast<size_t>(std::min(radius, length)) + 1;
    for (int i = 0; i < count; ++i) {
        Pixel* first = picture.pixels.data() + static_cast<size_t>(i) * next;
        std::vector<Pixel> line(static_cast<size_t>(length) + size);  // transparent at both ends
        // Shifted by the radius, so that the window starting at line[k] is the one centred on
        // pixel k of the picture.
        for (size_t k = 0; k < static_cast<size_t>(length); ++k) line[k + size / 2] = first[k * step];
        // Windows double until they have the full size, so the passes grow with its logarithm. For
        // a size of 7, `joined` goes 1, 2, 4, 7, and the last pass joins two windows of 4 that
        // overlap by one pixel. Overlaps don't matter to a minimum or maximum.
        for (size_t joined = 1; joined < size;) {  // each pixel already stands for as many
            const size_t more = std::min(joined, size - joined);
            // Must go upwards: line[k + more] is read before this pass changes it, so no second
            // copy is needed.
            for (size_t k = 0; k + more < line.size(); ++k) {
                for (size_t c = 0; c < 4; ++c)
                    line[k][c] =
                        shrinks ? std::min(line[k][c], line[k + more][c]) : std::max(line[k][c], line[k + more][c]);
            }
            joined += more;
        }
        for (size_t k = 0; k < static_cast<size_t>(length); ++k) first[k * step] = line[k];
    }
}

// Ends at the first text that isn't a number, or after 100 numbers, which bounds the work for very
// long attributes. A missing attribute gives an empty list.
std::vector<float> ReadNumbers(const LXmlNode& step, std::string_view name) {
    std::string_view text = GetXmlAttribute(step, name);
    std::vector<float> numbers;
    for (double number; numbers.size() < 100 && ScanPathNumber(text, number);)
        numbers.push_back(static_cast<float>(number));
    return numbers;
}

// Takes the first number of a list, and `otherwise` only if there is none, so a written 0 counts.
float ReadNumber(const LXmlNode& step, std::string_view name, float otherwise = 0) {
    const std::vector<float> numbers = ReadNumbers(step, name);
    return numbers.empty() ? otherwise : numbers[0];
}

// Four rows for red, green, blue and alpha, with five columns: the weights of the four old
// channels and a constant.
std::array<float, 20> ReadMatrix(const LXmlNode& step) {
    const std::string_view type = GetXmlAttribute(step, "type");
    const std::vector<float> values = ReadNumbers(step, "values");
    // Changes nothing. It stays for unknown types and for lists that don't have exactly 20
    // numbers.
    std::array<float, 20> m = {1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0};
    constexpr float light[] = {0.213f, 0.715f, 0.072f};
    if (type == "saturate" || type == "hueRotate") {
        // Both types share one formula. For "saturate" the amount stands in for the cosine and the
        // sine is 0: 1 gives back the unchanged colours, and 0 makes each row equal to `light`,
        // which is grey. Without values both leave the colours alone.
        const float angle = values.empty() ? 0 : values[0] * std::numbers::pi_v<float> / 180,
                    cosine = type == "saturate" ? (values.empty() ? 1 : values[0]) : std::cos(angle),
                    sine = type == "saturate" ? 0 : std::sin(angle);
        // Each row adds up to 0, and those of `light` to 1, so greys stay grey whatever the angle.
        constexpr float turn[] = {-0.213f, -0.715f, 0.928f, 0.143f, 0.140f, -0.283f, -0.787f, 0.715f, 0.072f};
        for (size_t row = 0; row < 3; ++row) {
            for (size_t i = 0; i < 3; ++i) {
                m[5 * row + i] = light[i] + cosine * ((row == i ? 1.0f : 0.0f) - light[i]) + sine * turn[3 * row + i];
            }
        }
    } else if (type == "luminanceToAlpha") {
        m = {};
        // Entry 15 starts the alpha row. The other rows stay 0, which makes the picture black with
        // its brightness as alpha.
        std::ranges::copy(light, m.begin() + 15);
    } else if (values.size() == m.size()) {
        std::ranges::copy(values, m.begin());
    }
    return m;
}

// The curve of one channel, as a table.
std::array<float, 256> ReadCurve(const LXmlNode* function) {
    // Without a function, type and table are empty and the curve is a straight line from 0 to 1.
    // Values may leave that range here, as ChangeColors limits them after use.
    std::array<float, 256> curve;
    const std::string_view type = function ? GetXmlAttribute(*function, "type") : "";
    const std::vector<float> table = function ? ReadNumbers(*function, "tableValues") : std::vector<float>();
    // Must only be called for a type that is set, because `function` may be null otherwise.
    const auto get = [&](std::string_view name, float otherwise) { return ReadNumber(*function, name, otherwise); };
    for (size_t i = 0; i < curve.size(); ++i) {
        const float x = static_cast<float>(i) / 255;
        curve[i] = x;
        if (type == "linear") curve[i] = get("slope", 1) * x + get("intercept", 0);
        if (type == "gamma") curve[i] = get("amplitude", 1) * std::pow(x, get("exponent", 1)) + get("offset", 0);
        if (table.empty()) continue;
        const auto last = static_cast<float>(table.size() - 1);
        // Splits the range into as many equal parts as there are values. With two values, entry
        // 127 takes the first and entry 128 the second. The limit keeps x = 1 on the last one.
        if (type == "discrete") curve[i] = table[static_cast<size_t>(std::min(x * (last + 1), last))];
        if (type == "table") {
            // Stops one before the last value, so that x = 1 is still reached from the left: with
            // three values, `from` is 1, `to` is 2 and the fraction is 1. With a single value both
            // are 0 and the curve is flat.
            const auto from = static_cast<size_t>(std::min(x * last, std::max(last - 1, 0.0f)));
            const size_t to = std::min(from + 1, table.size() - 1);
            curve[i] = table[from] + (x * last - static_cast<float>(from)) * (table[to] - table[from]);
        }
    }
    return curve;
}

// One channel of two colours, which are premultiplied by their opacities.
float Blend(std::string_view mode, float a, float alphaA, float b, float alphaB) {
    // `a` lies in front of `b`. This plain covering is also the answer for "normal", for a missing
    // mode and for unknown ones.
    const float over = a + b * (1 - alphaA);
    if (mode == "multiply") return a * (1 - alphaB) + b * (1 - alphaA) + a * b;
    if (mode == "screen") return a + b - a * b;
    if (mode == "darken") return std::min(over, b + a * (1 - alphaB));
    if (mode == "lighten") return std::max(over, b + a * (1 - alphaB));
    if (mode == "overlay") {
        const float rest = a * (1 - alphaB) + b * (1 - alphaA);
        // The colour behind decides: its dark half is multiplied, its light half screened.
        // Comparing 2 * b with alphaB avoids a division by an alpha of 0. For opaque colours with
        // a = 0.5, both b = 0.2 and b = 0.8 come out unchanged.
        return rest + (2 * b <= alphaB ? 2 * a * b : alphaA * alphaB - 2 * (alphaA - a) * (alphaB - b));
    }
    return over;
}

// Holds the pictures of one run. It keeps references to the definitions and the filter, so both
// must outlive it.
class FilterPainter {
public:
    FilterPainter(const LSvgDefinitions& definitions, const LSvgFilter& filter, Picture source,
                  const platform::Affine& place, const platform::Affine& box)
        : definitions_(definitions),
          filter_(filter),
          place_(place),
          box_(box),
          isInBox_(GetXmlAttribute(*filter.element, "primitiveUnits") == "objectBoundingBox"),
          unit_(std::sqrt(std::abs(place.determinant()))),
          source_(std::make_shared<const Picture>(std::move(source))) {}

    // Changes what the step takes from before. Null for unknown steps.
    using Action = void (FilterPainter::*)(const LXmlNode& step, Picture& picture);
    // CanPaintSvgFilter asks here too, so a step added to the table is accepted and painted at
    // once.
    static Action FindAction(std::string_view name) {
        static constexpr std::pair<std::string_view, Action> actions[] = {
            {"feBlend", &FilterPainter::BlendBoth},
            {"feColorMatrix", &FilterPainter::MultiplyColors},
            {"feComponentTransfer", &FilterPainter::BendColors},
            {"feComposite", &FilterPainter::Compose},
            {"feDropShadow", &FilterPainter::DropShadow},
            {"feFlood", &FilterPainter::Flood},
            {"feGaussianBlur", &FilterPainter::Blur},
            {"feMerge", &FilterPainter::Merge},
            {"feMorphology", &FilterPainter::Grow},
            {"feOffset", &FilterPainter::Move}};
        const auto* found = std::ranges::find(actions, name, &std::pair<std::string_view, Action>::first);
        return found == std::end(actions) ? nullptr : found->second;
    }

    Picture Paint() {
        // The first step has no step before it and takes the source in its place.
        Shared last = source_;
        for (const LXmlNode& step : filter_.element->children) {
            // Skips the same children as CountSteps and CanPaintSvgFilter. The three tests must
            // agree, or a child without an action would be called.
            if (!step.name.starts_with("fe")) continue;
            // This and the next line come before Get, which reads both members.
            previous_ = last;
            isLinear_ = IsLinear(step);
            Picture picture = Get(step, "in");
            (this->*FindAction(step.name))(step, picture);
            // Follows the action, so that whatever a blur or a move carries out of the step's area
            // is cut off as well.
            Crop(step, picture);
            last = std::make_shared<const Picture>(std::move(picture));
            // A later step with the same name replaces the picture for the steps after it. Empty
            // names aren't stored, or an input without a name would find one.
            if (const std::string_view name = GetXmlAttribute(step, "result"); !name.empty())
                results_[std::string(name)] = last;
        }
        Picture result = *last;
        // The canvas that receives the result holds sRGB colours, whatever the last step mixed in.
        SetLinear(result, false);
        return result;
    }

private:
    // Returns a copy that the caller may change, since the stored picture can still serve later
    // steps.
    Picture Get(const LXmlNode& step, std::string_view input) {
        const std::string name(GetXmlAttribute(step, input));
        const auto found = results_.find(name);
        // Names given by earlier steps win over the built-in ones. An empty or unknown name means
        // the result of the step before.
        Picture picture = found != results_.end()                            ? *found->second
                          : name == "SourceGraphic" || name == "SourceAlpha" ? *source_
                                                                             : *previous_;
        if (name == "SourceAlpha" || name.starts_with("Background")) {
            // 1 keeps the alpha of the source under black. 0 clears the picture for the background
            // inputs, which are treated as empty.
            const float shown = name == "SourceAlpha";
            for (Pixel& p : picture.pixels) p = {0, 0, 0, p[3] * shown};
        }
        // Brings all inputs of a step to the same kind of colours, so that two of them can be
        // mixed.
        SetLinear(picture, isLinear_);
        return picture;
    }

    // The length of an attribute in pixels; `isAcross` chooses the side of the box that it may depend on.
    double ToPixels(double length, bool isAcross) const {
        // With lengths as parts of the box, 0.1 across a box 200 wide at 2 pixels per unit gives
        // 40 pixels.
        return length * unit_ * (isInBox_ ? (isAcross ? box_.a : box_.d) : 1);
    }

    // Only what lies in the step's own area is kept.
    void Crop(const LXmlNode& step, Picture& picture) const {
        const platform::Size whole = isInBox_ ? platform::Size{1, 1} : filter_.viewport;
        std::optional<double> sides[4];
        constexpr std::string_view names[] = {"x", "y", "width", "height"};
        for (size_t i = 0; i < 4; ++i) {
            const auto length = ParseSvgLength(GetXmlAttribute(step, names[i]), 0);
            // Odd places in `names` are vertical, so they take the height for percentages.
            if (length) sides[i] = length->value * (length->percent ? (i % 2 ? whole.h : whole.w) : 1);
        }
        // A step without an area of its own keeps the whole picture.
        if (!sides[0] && !sides[1] && !sides[2] && !sides[3]) return;
        const platform::Affine place = isInBox_ ? box_ * place_ : place_;
        // The corners of the picture in the step's units, which replace sides that aren't given:
        // with only `x` set, the area goes from there to the right edge and over the full height.
        const platform::Point start = place.inverse().map({}),
                              end = place.inverse().map({picture.width + 0.0, picture.height + 0.0});
        const double x = sides[0].value_or(start.x), y = sides[1].value_or(start.y);
        LPathBuilder frame;
        frame.AddRect(x, y, sides[2].value_or(end.x - x), sides[3].value_or(end.y - y));
        frame.Transform(place);
        // The upright box around the area, so a turned area keeps more than its own shape.
        const platform::Bounds area = frame.GetBounds();
        for (int row = 0; row < picture.height; ++row) {
            for (int column = 0; column < picture.width; ++column) {
                // A pixel belongs to the area if its centre does.
                const double px = column + 0.5, py = row + 0.5;
                if (px < area.left || px > area.right || py < area.top || py > area.bottom)
                    picture.Row(row)[column] = {};
            }
        }
    }

    Pixel ReadFlood(const LXmlNode& step) const {
        const LGuiColorAlpha color = ReadSvgFlood(definitions_, step);
        const float alpha = color.alpha / 255.0f;
        Pixel flood = {color.red / 255.0f, color.green / 255.0f, color.blue / 255.0f, alpha};
        // The conversion comes before the multiplication by alpha, as the curve applies to plain
        // colours.
        for (size_t i = 0; i < 3; ++i) flood[i] = (isLinear_ ? ToLight(flood[i]) : flood[i]) * alpha;
        return flood;
    }

    void Blur(const LXmlNode& step, Picture& picture) {
        const std::vector<float> sigmas = ReadNumbers(step, "stdDeviation");
        if (sigmas.empty()) return;
        // A single number is both the front and the back of the list and counts for both
        // directions. With two, the first is for rows. A 0 leaves its direction sharp.
        for (const bool areRows : {true, false}) {
            const double sigma = ToPixels(areRows ? sigmas.front() : sigmas.back(), areRows);
            if (sigma > 0) BlurLines(picture, areRows, std::min(sigma, 500.0));
        }
    }

    void Move(const LXmlNode& step, Picture& picture) {
        // Only the offset is mapped, without the shift in `place`, so turns and scales apply to
        // the way but not the position of the drawing.
        const platform::Point way =
            (isInBox_ ? box_ * place_ : place_).mapOffset({ReadNumber(step, "dx"), ReadNumber(step, "dy")});
        const int dx = ToWhole(way.x, -kFarthest, kFarthest), dy = ToWhole(way.y, -kFarthest, kFarthest);
        // Starts transparent, which is what remains where nothing moves in.
        Picture moved = {picture.width, picture.height, picture.isLinear, std::vector<Pixel>(picture.pixels.size())};
        // Visits only targets whose source exists. With a height of 10, dy = 3 fills rows 3 to 9
        // from 0 to 6, and dy = -3 fills rows 0 to 6 from 3 to 9. Moves beyond the picture leave
        // it empty.
        for (int y = std::max(dy, 0); y < std::min(picture.height + dy, picture.height); ++y) {
            for (int x = std::max(dx, 0); x < std::min(picture.width + dx, picture.width); ++x)
                moved.Row(y)[x] = picture.Row(y - dy)[x - dx];
        }
        picture = std::move(moved);
    }

    static void DrawOver(const Picture& front, Picture& back) {
        // Works on premultiplied pixels of two pictures with equal sizes, which lets alpha follow
        // the same formula as the colours.
        for (size_t i = 0; i < back.pixels.size(); ++i) {
            const Pixel& a = front.pixels[i];
            for (size_t c = 0; c < 4; ++c) back.pixels[i][c] = a[c] + back.pixels[i][c] * (1 - a[3]);
        }
    }

    // `a` is the input "in" and receives the result. Operators that aren't listed, and a missing
    // one, put it over `b`.
    void Compose(const LXmlNode& step, Picture& a) {
        const Picture b = Get(step, "in2");
        const std::string_view how = GetXmlAttribute(step, "operator");
        const float k1 = ReadNumber(step, "k1"), k2 = ReadNumber(step, "k2"), k3 = ReadNumber(step, "k3"),
                    k4 = ReadNumber(step, "k4");
        for (size_t i = 0; i < a.pixels.size(); ++i) {
            Pixel& p = a.pixels[i];
            const Pixel& q = b.pixels[i];
            const float alphaA = p[3], alphaB = q[3];
            for (size_t c = 0; c < 4; ++c) {
                const float x = p[c], y = q[c];
                p[c] = how == "in"           ? x * alphaB
                       : how == "out"        ? x * (1 - alphaB)
                       : how == "atop"       ? x * alphaB + y * (1 - alphaA)
                       : how == "xor"        ? x * (1 - alphaB) + y * (1 - alphaA)
                       : how == "lighter"    ? std::min(x + y, 1.0f)
                       : how == "arithmetic" ? Limit(k1 * x * y + k2 * x + k3 * y + k4)
                                             : x + y * (1 - alphaA);
            }
            // "arithmetic" can leave a colour above its alpha, which no premultiplied pixel may
            // have. With k2 = 1 and k3 = -1, opaque red 0.5 minus black at alpha 0.8 gives red 0.5
            // at alpha 0.2, and red is cut to 0.2.
            for (size_t c = 0; c < 3; ++c) p[c] = std::min(p[c], p[3]);
        }
    }

    void DropShadow(const LXmlNode& step, Picture& picture) {
        // Kept apart because the blur and the move below turn `picture` itself into the shadow.
        const Picture front = picture;
        const Pixel flood = ReadFlood(step);
        Blur(step, picture);
        Move(step, picture);
        // Uses nothing but the alpha of the moved picture. The flood is premultiplied already, so
        // one product per channel is enough.
        for (Pixel& p : picture.pixels) p = {flood[0] * p[3], flood[1] * p[3], flood[2] * p[3], flood[3] * p[3]};
        DrawOver(front, picture);
    }

    // Fills the whole picture and ignores the input; Crop then cuts it to the step's area.
    void Flood(const LXmlNode& step, Picture& picture) { std::ranges::fill(picture.pixels, ReadFlood(step)); }

    void MultiplyColors(const LXmlNode& step, Picture& picture) {
        const std::array<float, 20> m = ReadMatrix(step);
        ChangeColors(picture, [&](Pixel& p) {
            // Every row needs all four old channels, while p changes from one row to the next.
            const Pixel old = p;
            for (size_t c = 0; c < 4; ++c) {
                const float* row = m.data() + 5 * c;
                p[c] = row[0] * old[0] + row[1] * old[1] + row[2] * old[2] + row[3] * old[3] + row[4];
            }
        });
    }

    void BendColors(const LXmlNode& step, Picture& picture) {
        // In the order of a pixel's channels, since the index of a curve is also that of its
        // channel.
        const std::array curves = {ReadCurve(step.FindChild("feFuncR")), ReadCurve(step.FindChild("feFuncG")),
                                   ReadCurve(step.FindChild("feFuncB")), ReadCurve(step.FindChild("feFuncA"))};
        ChangeColors(picture, [&](Pixel& p) {
            // The limit keeps the index between 0 and 255, and adding 0.5 rounds to the nearest
            // entry.
            for (size_t c = 0; c < 4; ++c) p[c] = curves[c][static_cast<size_t>(Limit(p[c]) * 255 + 0.5f)];
        });
    }

    void BlendBoth(const LXmlNode& step, Picture& picture) {
        const Picture behind = Get(step, "in2");
        const std::string_view mode = GetXmlAttribute(step, "mode");
        for (size_t i = 0; i < picture.pixels.size(); ++i) {
            Pixel& p = picture.pixels[i];
            const Pixel& q = behind.pixels[i];
            for (size_t c = 0; c < 3; ++c) p[c] = Blend(mode, p[c], p[3], q[c], q[3]);
            // Comes last, because Blend needs the old alpha for all three colours.
            p[3] = p[3] + q[3] * (1 - p[3]);
        }
    }

    void Merge(const LXmlNode& step, Picture& picture) {
        // Drops the input that Paint has fetched, as the layers name their own.
        std::ranges::fill(picture.pixels, Pixel());
        for (const LXmlNode& layer : step.children) {
            // The first node ends up at the bottom. Each one costs a copy of a whole picture,
            // which is why CountSteps counts them.
            if (layer.name == "feMergeNode") DrawOver(Get(layer, "in"), picture);
        }
    }

    void Grow(const LXmlNode& step, Picture& picture) {
        const std::vector<float> radii = ReadNumbers(step, "radius");
        // Rows and then columns give the same as one rectangular window, for much less work.
        for (const bool areRows : {true, false}) {
            const double radius = radii.empty() ? 0 : ToPixels(areRows ? radii.front() : radii.back(), areRows);
            // Shrinks unless told to dilate, so a missing operator shrinks too. A radius of 0
            // leaves its direction unchanged.
            GrowLines(picture, areRows, ToWhole(radius, 0, kMaxRadius), GetXmlAttribute(step, "operator") != "dilate");
        }
    }

    bool IsLinear(const LXmlNode& step) const {
        bool isLinear = true;
        std::vector<const LXmlNode*> owners = definitions_.ListParents(*filter_.element);
        // The last value found wins, so the step goes after the filter, and the filter after its
        // parents. "inherit" keeps what was found before.
        owners.insert(owners.end(), {filter_.element, &step});
        for (const LXmlNode* element : owners) {
            definitions_.VisitProperties(*element, [&](std::string_view name, std::string_view value) {
                if (name == "color-interpolation-filters" && value != "inherit") isLinear = value != "sRGB";
            });
        }
        return isLinear;
    }

    const LSvgDefinitions& definitions_;
    const LSvgFilter& filter_;
    const platform::Affine place_, box_;  // to pixels, and to the element's units
    const bool isInBox_;                  // lengths are parts of the box
    const double unit_;                   // in pixels
    const Shared source_;
    // The result of the step before the current one, or the source at the first step.
    Shared previous_;
    std::map<std::string, Shared> results_;
    bool isLinear_ = true;  // how the current step mixes colours
};

// A blur, an offset and a merge of two nodes count as 5.
size_t CountSteps(const LXmlNode& filter) {  // and merged pictures
    size_t count = 0;
    for (const LXmlNode& step : filter.children) {
        if (!step.name.starts_with("fe")) continue;
        count += 1 + static_cast<size_t>(std::ranges::count(step.children, "feMergeNode", &LXmlNode::name));
    }
    return count;
}

}  // namespace

LGuiColorAlpha ReadSvgFlood(const LSvgDefinitions& definitions, const LXmlNode& step) {
    LGuiColorAlpha color = {0, 0, 0};
    double opacity = 1;
    // The opacity is applied after the visit, so the two properties may come in either order.
    definitions.VisitProperties(step, [&](std::string_view name, std::string_view value) {
        if (name == "flood-color") ParseColor(value, color);
        if (name == "flood-opacity") opacity = ReadSvgFraction(value);
    });
    // Adding 0.5 rounds: an alpha of 255 at opacity 0.5 becomes 128.
    color.alpha = static_cast<uint8_t>(color.alpha * opacity + 0.5);
    return color;
}

bool CanPaintSvgFilter(const LXmlNode& filter) {
    const size_t count = CountSteps(filter);
    // Filters without any step are refused too, and the count includes merged pictures, so fewer
    // than 60 steps can be too many.
    return count > 0 && count <= kMaxSteps && std::ranges::all_of(filter.children, [](const LXmlNode& step) {
               return !step.name.starts_with("fe") || FilterPainter::FindAction(step.name);
           });
}

double CountSvgFilterWork(const LXmlNode& filter, const LSvgImage& result) {
    // Measured on the finished image, whose size is that of each step. Four steps at half of
    // kMaxPixels give 3 * 4 * 0.5 = 6.
    const double pixels = static_cast<double>(result.pixels->GetWidth()) * result.pixels->GetHeight();
    return kStepWork * static_cast<double>(CountSteps(filter)) * pixels / kMaxPixels;
}

std::optional<LSvgShape> PaintSvgFiltered(const LSvgDefinitions& definitions, const LSvgFilter& filter,
                                          std::span<const LSvgShape> content, const platform::Affine& place,
                                          const platform::Affine& box, const platform::Rect& view) {
    constexpr std::string_view names[] = {"x", "y", "width", "height"};
    // As percentages, which are stored as fractions: a tenth of the whole is added on each side,
    // so that blurs have room.
    constexpr double usual[] = {-0.1, -0.1, 1.2, 1.2};
    // Anything but "userSpaceOnUse" counts as parts of the box, including a missing attribute.
    const bool isInBox = GetXmlAttribute(*filter.element, "filterUnits") != "userSpaceOnUse";
    const platform::Size whole = isInBox ? platform::Size{1, 1} : filter.viewport;
    double sides[4];
    for (size_t i = 0; i < 4; ++i) {
        const auto length =
            ParseSvgLength(GetXmlAttribute(*filter.element, names[i]), 0).value_or(LSvgLength{usual[i], true});
        sides[i] = length.value * (length.percent ? (i % 2 ? whole.h : whole.w) : 1);
    }
    LPathBuilder region;
    region.AddRect(sides[0], sides[1], sides[2], sides[3]);
    region.Transform(isInBox ? box * place : place);
    const platform::Bounds area = region.GetBounds();
    // The view and the pixel limit each give a number of pixels per unit, and the smaller one
    // counts. A view of 720 allows 2, but an area of 1000 by 1000 with up to 16 steps only 1.024.
    // The tiny least area avoids a division by 0.
    const double side = std::max(view.w, view.h),
                 pixels = std::min(kMaxPixels, kMaxTogether / static_cast<double>(CountSteps(*filter.element))),
                 sharpest = std::min(side > 0 ? kViewPixels / side : HUGE_VAL,
                                     std::sqrt(pixels / std::max(area.width() * area.height(), 1e-9)));
    auto canvas = MakeSvgCanvas(area, {}, sharpest);
    if (!canvas) return {};
    auto& [image, toPixels, frame] = *canvas;
    PaintSvgShapes(content, toPixels, image);

    // The canvas has sRGB colours, hence false for `isLinear`.
    Picture source = {image.GetWidth(), image.GetHeight(), false, {}};
    source.pixels.reserve(static_cast<size_t>(source.width) * static_cast<size_t>(source.height));
    for (int y = 0; y < source.height; ++y) {
        // The bytes are blue, green, red and alpha, premultiplied, so red is read from p[2].
        const uint8_t* p = image.Row<uint8_t>(y);
        for (int x = 0; x < source.width; ++x, p += 4)
            source.pixels.push_back({p[2] / 255.0f, p[1] / 255.0f, p[0] / 255.0f, p[3] / 255.0f});
    }
    // Joins both mappings, so the filter's lengths go straight from the element's units to pixels.
    Picture result = FilterPainter(definitions, filter, std::move(source), place * toPixels, box).Paint();
    for (int y = 0; y < result.height; ++y) {
        uint8_t* p = image.Row<uint8_t>(y);
        for (int x = 0; x < result.width; ++x, p += 4) {
            const Pixel& from = result.Row(y)[x];
            // Swaps red and blue back: channels 0, 1 and 2 come from 2, 1 and 0.
            for (size_t c = 0; c < 4; ++c) p[c] = static_cast<uint8_t>(Limit(from[c == 3 ? 3 : 2 - c]) * 255 + 0.5f);
        }
    }
    // Only after all pixels are written, as those are premultiplied.
    image.Unpremultiply();
    return MakeSvgImageShape(std::move(image), frame);
}
