#include "svg/parser.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "corelib/text/unicode.h"
#include "platform/areas.h"
#include "svg/blurs.h"
#include "svg/colors.h"
#include "svg/definitions.h"
#include "svg/images.h"
#include "svg/markers.h"
#include "svg/paints.h"
#include "svg/pictavo.h"
#include "svg/shapes.h"
#include "svg/soft_masks.h"
#include "svg/style.h"
#include "svg/texts.h"
#include "svg/tiles.h"
#include "svg/web_texts.h"

namespace {

constexpr uint64_t kMaxFileBytes = 64 << 20;
constexpr int kMaxDepth = 256;
constexpr size_t kMaxReferences = 64;      // from element to element
constexpr int kMaxPatternReferences = 32;  // from pattern to pattern; they could form a circle
constexpr int kMaxDrawingDepth = 4;
constexpr int kLayerDepth = 2;  // the depth of groups that are directly inside the drawing

// References can make a small file endless: for example ten groups, each of which uses the previous one ten times. So
// the cost of referenced elements is limited: each element costs 1, and 1 more for every kBytesPerCost bytes that
// describe its shape.
constexpr int64_t kMaxReferenceCost = 100'000;
constexpr size_t kBytesPerCost = 16;

constexpr size_t kMaxJoinedElements = 2000;  // of masks and clip paths; joining more would take too long
constexpr double kMaskDetail = 100;          // enlarges thin lines, whose ends would be angular

constexpr size_t kMaxTileElements = 100'000;  // of all repeated patterns; larger ones become a plain colour

constexpr size_t kMaxLayers = 8;                // inside each other
constexpr int64_t kMaxPaintedPixels = 1 << 26;  // of masked and blurred shapes; the others stay as they are
constexpr double kLeastSoftness = 0.001;        // in sides of the drawing; shapes that are blurred by less stay shapes

constexpr int64_t kMaxPixels = 1 << 28;  // of all images in a drawing

// Elements whose content isn't drawn where it stands, but at most where something refers to it. The shapes in a
// "flowRoot" are only the area that a text fills.
constexpr std::string_view kUnseen[] = {"defs", "symbol", "clipPath", "mask", "marker", "flowRoot"};
constexpr std::string_view kUsable[] = {"g",    "symbol", "svg",
                                        "text", "image",  "use"};  // what "use" shows, besides shapes
constexpr std::string_view kLanguage = "ru";                       // of texts in several languages
constexpr LSvgLength kWhole = {1, true};                           // 100 %

constexpr double kFarthest = 1e9;  // shapes that reach farther are damaged, and are left out

struct Photo {
    LSvgImage image;
    platform::Affine place;  // from the image to the content of its pattern
};

// Collects the content of a pattern while it is read.
struct PatternContent {
    std::optional<Photo> photo;
    double red = 0, green = 0, blue = 0, area = 0;  // the colours of the shapes, multiplied by their areas

    void Add(LGuiColor color, double shapeArea) {
        red += color.red * shapeArea;
        green += color.green * shapeArea;
        blue += color.blue * shapeArea;
        area += shapeArea;
    }
    LGuiColor MixColors() const {
        const auto mean = [&](double sum) { return static_cast<uint8_t>(sum / area); };
        return {mean(red), mean(green), mean(blue)};
    }
};

class LSvgParser {
public:
    LSvgParser(LTaskContext& task, const std::string& folder) : task_(task), folder_(folder) {}
    LResult Parse(std::string_view text, LSvgDocument& document);

private:
    LResult WalkChildren(const LXmlNode& parent, const LSvgStyle& style);
    LResult ReadElement(const LXmlNode& element, LSvgStyle& style);  // `style` is a copy of the parent's style
    LResult ReadSvg(const LXmlNode& element, LSvgStyle& style);
    void AddBackground(const LXmlNode& element, const platform::Rect& area);
    LResult ReadGroup(const LXmlNode& element, LSvgStyle& style);
    LResult ReadSwitch(const LXmlNode& element, LSvgStyle& style);
    LResult PlaceUse(const LXmlNode& element, LSvgStyle& style);
    LResult ReadShape(const LXmlNode& element, LSvgStyle& style);
    LResult ReadImage(const LXmlNode& element, LSvgStyle& style);
    LResult AddDrawing(const LXmlNode& element, std::string_view text, const LSvgStyle& style);
    LResult ReadText(const LXmlNode& element, LSvgStyle& style);
    LResult ReadWebText(const LXmlNode& element, LSvgStyle& style);

    LResult Apply(const LXmlNode& element, LSvgStyle& style);
    LResult ApplyClipReference(const LXmlNode& element, LSvgStyle& style);
    bool CanFollow(const LXmlNode& target) const;  // false if the references form a circle, or are too many
    bool AddCost(const LXmlNode& element);
    struct Layer {  // shapes that are masked or blurred together
        size_t first;
        std::variant<LSvgSoftMask, LSvgBlur> effect;
        platform::Affine place = {};
        std::shared_ptr<const LPathBuilder> clip = nullptr;  // of a blur
    };
    void FinishLayer(const Layer& layer);
    bool AddPencilStroke(const LXmlNode& element, LSvgStyle& style);
    LResult AddMarkers(const std::vector<LSvgCorner>& corners, const LSvgStyle& style);
    void AddToMask(const LSvgGeometry& geometry, const LSvgStyle& style);
    void AddShape(const LXmlNode& element, LSvgGeometry geometry, const LSvgStyle& style);
    LSvgPaint MakePaint(const LSvgStyle& style, const LSvgStyle::Paint& paint, const platform::Bounds& box);
    bool AddPatternFill(const LSvgStyle& style, const LPathBuilder& outline, const platform::Bounds& box);

    struct Pattern {
        LSvgPaint paint;
        std::optional<Photo> photo;
        std::vector<LSvgShape> shapes;  // without a photo
    };
    const Pattern& GetPattern(const LXmlNode& element, platform::Size viewport);
    Pattern ReadPattern(const LXmlNode& element, platform::Size viewport);
    LSvgStyle MakeStyleInPlace(const LXmlNode& element) const;
    void FinishDocument();

    LTaskContext& task_;
    const std::string folder_;  // contains the images that the drawing refers to; "" if there is none
    LXmlNode tree_;
    LSvgDocument document_;
    LSvgDefinitions definitions_;
    platform::Point farCorner_;  // the lower right corner of everything that is drawn

    bool isPictavo_ = false;
    int depth_ = 0, drawingDepth_ = 0;  // the latter is that of drawings inside each other
    LPathBuilder* clip_ = nullptr;      // receives the shapes while a clip path or pattern is read
    PatternContent* pattern_ = nullptr;
    struct Mask {
        bool isRead = false;
        bool byOpacity = false;  // its colours mean nothing
        bool isPlain = true;     // without half-tones, and not too large
        double opacity = 1;      // less only for a single shape
    } mask_;
    std::vector<Layer> layers_;                    // of the elements that are being read
    std::map<const LXmlNode*, Pattern> patterns_;  // patterns that have been read
    std::vector<const LXmlNode*> references_;      // elements whose references are being followed
    int64_t cost_ = 0, pixels_ = 0, paintedPixels_ = 0;
    size_t tileElementsLeft_ = kMaxTileElements;
};

std::string FirstText(const LXmlNode& element) {
    return !element.text.empty() || element.children.empty() ? element.text : element.children.front().text;
}

// Some programs write a prefix before the names of all elements, such as "svg:" or "ns0:".
void RemovePrefix(LXmlNode& node, std::string_view prefix) {
    if (node.name.starts_with(prefix)) node.name.erase(0, prefix.size());
    for (LXmlNode& child : node.children) RemovePrefix(child, prefix);
}

platform::Rect ReadViewBox(const LXmlNode& element) { return ReadSvgViewBox(GetXmlAttribute(element, "viewBox")); }

bool IsInReach(const platform::Bounds& box) {  // false also for infinite numbers
    return std::max({-box.left, -box.top, box.right, box.bottom}) < kFarthest &&
           std::isfinite(box.left + box.top + box.right + box.bottom);
}

// What lies inside of both paths. If they are too large to join, the inner one counts.
LPathBuilder Intersect(const LPathBuilder& outer, LPathBuilder inner) {
    const auto contains = [](const LPathBuilder& frame, const LPathBuilder& path) {
        const platform::Bounds a = frame.GetBounds(), b = path.GetBounds();
        return IsSvgRectangle(frame) && a.left <= b.left && a.top <= b.top && a.right >= b.right &&
               a.bottom >= b.bottom;
    };
    if (outer.IsEmpty() || contains(inner, outer)) return outer;
    if (contains(outer, inner) || outer.Elements().size() + inner.Elements().size() > kMaxJoinedElements) return inner;
    LPathBuilder both;
    both.Append(platform::intersect({outer.GetPath(), outer.winding}, {inner.GetPath(), inner.winding}));
    return both;
}

// Moves the content of an element to the area that the style gives, and scales its view box to fit there.
void PlaceContent(const LXmlNode& element, LSvgStyle& style) {
    const platform::Rect area = {style.Get(LSvgStyle::X), style.Get(LSvgStyle::Y), style.Get(LSvgStyle::Width),
                                 style.Get(LSvgStyle::Height)};
    const platform::Rect box = ReadViewBox(element);
    platform::Affine place = {1, 0, 0, 1, area.x, area.y};
    if (!box.empty() && !area.empty()) {
        place = ReadSvgFit(GetXmlAttribute(element, "preserveAspectRatio")).Place(box, area);
        style.viewport = {box.w, box.h};
    }
    style.transformation = place * style.transformation;
    if (!box.empty() && !area.empty() && !style.isClipInBox && GetXmlAttribute(element, "overflow") != "visible") {
        LPathBuilder frame;
        const platform::Point from = place.inverse().map({area.x, area.y}),
                              to = place.inverse().map({area.x + area.w, area.y + area.h});
        frame.AddRect(from.x, from.y, to.x - from.x, to.y - from.y);
        frame.Transform(style.transformation);
        frame.winding = true;
        if (style.clip) frame = Intersect(*style.clip, std::move(frame));
        style.clip = std::make_shared<const LPathBuilder>(std::move(frame));
    }
    style.ResetArea({});
}

// True if only the opacity of a mask's content counts, and not its light. Converters from PDF achieve that by a filter.
bool GoesByOpacity(const LSvgDefinitions& definitions, const LXmlNode& mask) {
    bool found = false;
    definitions.VisitProperties(mask, [&](std::string_view name, std::string_view value) {
        if (name == "mask-type") found = value == "alpha";
    });
    for (const LXmlNode& child : mask.children) {
        const LXmlNode* filter = definitions.FindElement(ParseUrlReference(GetXmlAttribute(child, "filter")));
        if (filter && filter->FindChild("feColorMatrix")) found = true;
    }
    return found;
}

// True if a filter shows the shadow of a shape, but not the shape. Design programs draw such a copy above or below it.
bool MakesOnlyShadow(const LXmlNode& filter) {
    bool isFirst = true;
    for (const LXmlNode& step : filter.children) {
        if (!step.name.starts_with("fe")) continue;
        const std::string_view in = GetXmlAttribute(step, "in");
        if (in == "SourceGraphic" || GetXmlAttribute(step, "in2") == "SourceGraphic") return false;
        if (std::exchange(isFirst, false) && in != "SourceAlpha") return false;
        for (const LXmlNode& part : step.children) {
            if (GetXmlAttribute(part, "in") == "SourceGraphic") return false;
        }
    }
    return !isFirst;
}

// What a mask shows and hides. No path can have half-tones.
enum class Shade { None, White, Black, HalfTone };

// `byOpacity`: the mask shows what lies under any colour.
Shade GetShade(const LSvgStyle& style, const LSvgStyle::Paint& paint, bool byOpacity) {
    constexpr uint8_t light = 0xC0, dark = 0x60;  // design programs write light grey, and icons dark grey
    const double opacity = style.GetOpacity() * paint.opacity;
    if (!paint.on || opacity == 0) return Shade::None;
    const LGuiColorAlpha color = paint.color;
    if (paint.server || color.alpha < 255) return Shade::HalfTone;
    if (byOpacity || std::min({color.red, color.green, color.blue}) >= light) return Shade::White;
    return std::max({color.red, color.green, color.blue}) <= dark ? Shade::Black : Shade::HalfTone;
}

void Fade(LSvgPaint& paint, double opacity) {
    const auto fade = [&](LGuiColorAlpha& color) { color.alpha = static_cast<uint8_t>(color.alpha * opacity); };
    fade(paint.color);
    for (LGradientStop& stop : paint.stops) fade(stop.color);
}

void Fade(LSvgShape& shape, double opacity) {
    Fade(shape.fill, opacity);
    Fade(shape.stroke, opacity);
    if (auto* image = std::get_if<LSvgImage>(&shape.geometry)) image->opacity *= opacity;
}

// Line styles give the length of a dash in line widths, including its caps. Drawings give it without caps.
LLineStyle MakeLineStyle(const LSvgStyle& style, double width) {
    LLineStyle line = style.line;
    if (style.dashes.empty() || !(width > 0)) return line;
    line.dash = LLineStyle::Custom;
    const double caps = line.cap == LLineStyle::Flat ? 0 : 1;
    for (const double dash : style.dashes) {
        const bool isGap = line.customDash.size() % 2;
        line.customDash.push_back(dash / width + (isGap ? -caps : caps));
    }
    line.dashOffset = style.dashOffset;
    return line;
}

// Drawings of older programs begin with <?xml version="1.0" encoding="windows-1251"?>. Returns 0 for others.
int FindCodePage(std::string_view text) {
    constexpr struct {
        std::string_view name;
        int codePage;  // that of a family is followed by a number
    } kEncodings[] = {{"windows-", 0}, {"cp", 0}, {"iso-8859-", 28590}, {"koi8-r", 20866}, {"koi8-u", 21866}};
    if (!text.starts_with("<?xml")) return 0;
    text = text.substr(0, text.find("?>"));
    text.remove_prefix(std::min(text.find("encoding"), text.size()));
    text.remove_prefix(std::min(text.find_first_of("'\""), text.size()));
    const std::string encoding = MakeLowerCase(std::string(text.substr(std::min<size_t>(1, text.size()))));
    for (const auto& [name, codePage] : kEncodings) {
        if (encoding.starts_with(name)) return codePage + static_cast<int>(ParseInt(encoding.substr(name.size())));
    }
    return 0;
}

bool IsUtf8(std::string_view text) {
    while (TakeCharacter(text)) {
    }
    return text.empty();
}

LResult LSvgParser::Parse(std::string_view text, LSvgDocument& document) {
    std::string expanded;
    if (!ExpandXmlEntities(text, expanded)) return LResult::Failed;
    tree_.ParseChildren(expanded, &task_);  // ignores errors, so that damaged drawings are shown up to the damage
    if (task_.ShouldStop()) return LResult::Cancelled;
    for (const LXmlNode& child : tree_.children) {
        if (!child.name.ends_with(":svg")) continue;
        RemovePrefix(tree_, child.name.substr(0, child.name.size() - 3));
        break;
    }
    if (!tree_.FindChild("svg")) return LResult::Failed;
    if (const LXmlNode* title = tree_.FindChild("title")) document_.title = FirstText(*title);

    isPictavo_ = IsPictavoDrawing(tree_);
    definitions_.Read(tree_);
    const LResult result = WalkChildren(tree_, {});
    if (result != LResult::Done) return result;
    FinishDocument();
    document = std::move(document_);
    return LResult::Done;
}

void LSvgParser::FinishDocument() {
    if (document_.width > 0 && document_.height > 0) return;
    document_.width = std::round(farCorner_.x);
    document_.height = std::round(farCorner_.y);
}

LResult LSvgParser::WalkChildren(const LXmlNode& parent, const LSvgStyle& style) {
    if (depth_ == kMaxDepth) return LResult::Failed;
    if (task_.ShouldStop()) return LResult::Cancelled;
    ++depth_;
    LResult result = LResult::Done;
    for (const LXmlNode& child : parent.children) {
        if (child.name.empty() || child.name == "!--") continue;
        LSvgStyle own = style;
        const size_t layerCount = layers_.size();
        result = ReadElement(child, own);
        for (; layers_.size() > layerCount; layers_.pop_back()) {
            if (result == LResult::Done) FinishLayer(layers_.back());
        }
        if (result != LResult::Done) break;
    }
    --depth_;
    return result;
}

LResult LSvgParser::ReadElement(const LXmlNode& element, LSvgStyle& style) {
    struct Action {
        std::string_view name;
        LResult (LSvgParser::*read)(const LXmlNode&, LSvgStyle&);
    };
    static constexpr Action kActions[] = {
        {"svg", &LSvgParser::ReadSvg},
        {"g", &LSvgParser::ReadGroup},
        {"use", &LSvgParser::PlaceUse},
        {"text", &LSvgParser::ReadText},
        {"image", &LSvgParser::ReadImage},
        {"switch", &LSvgParser::ReadSwitch},
        {"foreignObject", &LSvgParser::ReadWebText},
    };

    if (!references_.empty() && !AddCost(element)) return LResult::Failed;
    // Only Pictavo lets shapes inherit lengths. Diagrams contain rectangles without a size, which aren't seen.
    if (!isPictavo_) style.ResetLengths();
    if (IsSvgShape(element.name)) return ReadShape(element, style);
    for (const Action& action : kActions) {
        if (action.name == element.name) return (this->*action.read)(element, style);
    }
    if (IsSvgPaint(element.name) || std::ranges::find(kUnseen, element.name) != std::end(kUnseen)) return LResult::Done;
    return WalkChildren(element, style);  // links and unknown elements
}

bool LSvgParser::AddCost(const LXmlNode& element) {
    const size_t bytes = GetXmlAttribute(element, "d").size() + GetXmlAttribute(element, "points").size();
    cost_ += static_cast<int64_t>(1 + bytes / kBytesPerCost);
    return cost_ <= kMaxReferenceCost;
}

LResult LSvgParser::Apply(const LXmlNode& element, LSvgStyle& style) {
    style.ApplyAttributes(definitions_, element);
    const LXmlNode* filter = clip_ || layers_.size() >= kMaxLayers ? nullptr : style.filter;
    const auto blur = filter ? ReadSvgBlur(definitions_, *filter) : std::nullopt;
    if (filter && !blur && MakesOnlyShadow(*filter)) style.Fade(0);
    const LResult result = style.clipElement ? ApplyClipReference(*style.clipElement, style) : LResult::Done;
    if (blur) {
        layers_.push_back({document_.shapes.size(), *blur, style.transformation});
        if (!style.isClipInBox)
            layers_.back().clip = std::exchange(style.clip, nullptr);  // cuts what is blurred already
    }
    return result;
}

LResult LSvgParser::ReadSvg(const LXmlNode& element, LSvgStyle& style) {
    const bool isInner = depth_ > 1;  // a drawing inside of another one
    if (isInner) style.ResetArea(kWhole);
    const LResult result = Apply(element, style);
    if (result != LResult::Done) return result;
    if (isInner) {
        const platform::Size area = {style.Get(LSvgStyle::Width), style.Get(LSvgStyle::Height)};
        PlaceContent(element, style);
        if (ReadViewBox(element).empty()) style.viewport = area;
        return WalkChildren(element, style);
    }

    const platform::Rect box = ReadViewBox(element);
    const bool hasBox = !box.empty();
    if (hasBox) style.viewport = {box.w, box.h};
    double width = style.Get(LSvgStyle::Width), height = style.Get(LSvgStyle::Height);
    if (hasBox && width == 0) width = box.w;
    if (hasBox && height == 0) height = box.h;
    if (!hasBox) style.viewport = {width, height};
    style.lengths[LSvgStyle::Width] = {width};
    style.lengths[LSvgStyle::Height] = {height};

    document_.viewBox = box;
    document_.width = std::trunc(std::clamp(width, 0.0, kFarthest));
    document_.height = std::trunc(std::clamp(height, 0.0, kFarthest));
    AddBackground(element, hasBox ? box : platform::Rect{0, 0, width, height});
    return WalkChildren(element, style);
}

// White backgrounds are left out, since compositions have their own.
void LSvgParser::AddBackground(const LXmlNode& element, const platform::Rect& area) {
    LGuiColorAlpha color = {255, 255, 255, 0};
    definitions_.VisitProperties(element, [&](std::string_view name, std::string_view value) {
        if (name == "background" || name == "background-color") ParseColor(value, color);
    });
    if (color.alpha == 0 || color.ToColorRef() == 0xFFFFFF || area.empty() || clip_) return;
    document_.shapes.push_back({.geometry = LSvgRect{.x = area.x, .y = area.y, .width = area.w, .height = area.h},
                                .fill = {.kind = LSvgPaint::Solid, .color = color}});
}

LResult LSvgParser::ReadGroup(const LXmlNode& element, LSvgStyle& style) {
    const LResult result = Apply(element, style);
    if (result != LResult::Done) return result;
    const std::string_view layer = GetXmlAttribute(element, "class");
    if (isPictavo_ && depth_ == kLayerDepth && element.name == "g" && !layer.empty()) {
        document_.layers.push_back({std::string(layer), document_.shapes.size()});
    }
    if (AddPencilStroke(element, style)) return LResult::Done;
    return WalkChildren(element, style);
}

// Shows the first child that is meant for this program and its language. Of web pages only the text is shown. If there
// is none, a picture often follows as a replacement.
LResult LSvgParser::ReadSwitch(const LXmlNode& element, LSvgStyle& style) {
    const LResult result = Apply(element, style);
    if (result != LResult::Done) return result;
    for (const LXmlNode& child : element.children) {
        if (child.name.empty() || child.name == "!--") continue;
        if (child.name == "foreignObject" && !HasSvgWebText(child)) continue;
        const std::string_view language = GetXmlAttribute(child, "systemLanguage");
        if (!GetXmlAttribute(child, "requiredExtensions").empty()) continue;
        if (language.empty() || language.find(kLanguage) != std::string_view::npos) return ReadElement(child, style);
    }
    return result;
}

bool LSvgParser::CanFollow(const LXmlNode& target) const {
    return references_.size() < kMaxReferences && std::ranges::find(references_, &target) == references_.end();
}

LResult LSvgParser::PlaceUse(const LXmlNode& element, LSvgStyle& style) {
    style.ResetArea(kWhole);
    LResult result = Apply(element, style);
    if (result != LResult::Done) return result;
    const LXmlNode* target = definitions_.FindElement(GetSvgReference(element));
    if (!target || !CanFollow(*target)) return LResult::Done;
    if (!IsSvgShape(target->name) && std::ranges::find(kUsable, target->name) == std::end(kUsable))
        return LResult::Done;
    PlaceContent(*target, style);
    references_.push_back(target);
    result =
        target->name == "symbol" || target->name == "svg" ? ReadGroup(*target, style) : ReadElement(*target, style);
    references_.pop_back();
    return result;
}

LResult LSvgParser::ApplyClipReference(const LXmlNode& element, LSvgStyle& style) {
    if (!CanFollow(element)) return LResult::Done;
    references_.push_back(&element);
    LPathBuilder path;
    path.winding = true;
    LPathBuilder* const outer = std::exchange(clip_, &path);
    LSvgStyle own = style;
    own.ResetShape();
    const LSvgStyle inPlace = MakeStyleInPlace(element);
    own.fill = inPlace.fill;
    own.stroke = inPlace.stroke;
    own.lengths[LSvgStyle::StrokeWidth] = inPlace.lengths[LSvgStyle::StrokeWidth];
    const bool isMask = element.name == "mask";
    const Mask outerMask = std::exchange(mask_, {.isRead = isMask});
    mask_.byOpacity = isMask && GoesByOpacity(definitions_, element);
    const bool isInBox = GetXmlAttribute(element, isMask ? "maskContentUnits" : "clipPathUnits") == "objectBoundingBox";
    if (isInBox) own.transformation = {};
    LResult result = Apply(element, own);
    const platform::Affine place = own.transformation;
    if (isInBox) own.transformation = {};
    if (result == LResult::Done) result = WalkChildren(element, own);
    clip_ = outer;
    const Mask mask = std::exchange(mask_, outerMask);
    if (isMask && !mask.isPlain && !clip_ && layers_.size() < kMaxLayers && result == LResult::Done) {
        own.clip = nullptr;
        LSvgSoftMask soft = {.byOpacity = mask.byOpacity, .isInBox = isInBox, .transformation = place};
        std::swap(soft.shapes, document_.shapes);
        const platform::Point farCorner = farCorner_;
        result = WalkChildren(element, own);
        farCorner_ = farCorner;
        std::swap(soft.shapes, document_.shapes);
        layers_.push_back({document_.shapes.size(), std::move(soft)});
    }
    references_.pop_back();
    if (mask.isPlain || !isMask) {
        style.Fade(mask.opacity);
        if (style.clip && !style.isClipInBox && !isInBox) path = Intersect(*style.clip, std::move(path));
        style.isClipInBox = isInBox;
        style.clipFromBox = place;
        style.clip = std::make_shared<const LPathBuilder>(std::move(path));  // an empty path hides everything
    }
    return result;
}

void LSvgParser::FinishLayer(const Layer& layer) {
    std::vector<LSvgShape>& shapes = document_.shapes;
    if (layer.first >= shapes.size()) return;
    const auto count = [&](const std::optional<LSvgShape>& painted) {
        if (!painted) return;
        const LImageBuffer& pixels = *std::get<LSvgImage>(painted->geometry).pixels;
        paintedPixels_ += int64_t{pixels.GetWidth()} * pixels.GetHeight();
    };
    const auto first = shapes.begin() + static_cast<std::ptrdiff_t>(layer.first);
    platform::Rect view = document_.viewBox;
    if (view.empty()) view = {0, 0, document_.width, document_.height};
    const bool canPaint = paintedPixels_ < kMaxPaintedPixels;
    if (const auto* mask = std::get_if<LSvgSoftMask>(&layer.effect)) {
        if (!canPaint) return;
        auto image = PaintSvgMasked({first, shapes.end()}, *mask, view);
        count(image);
        shapes.erase(first, shapes.end());
        if (image) shapes.push_back(std::move(*image));
        return;
    }
    const auto& blur = std::get<LSvgBlur>(layer.effect);
    const auto clip = [&] {
        if (!layer.clip) return;
        for (LSvgShape& shape : std::span(shapes).subspan(layer.first)) {
            shape.clip =
                shape.clip ? std::make_shared<const LPathBuilder>(Intersect(*layer.clip, *shape.clip)) : layer.clip;
        }
    };
    const double softness = blur.sigma * std::sqrt(std::abs(layer.place.determinant()));
    const bool isSharp = !blur.color && softness < kLeastSoftness * std::max(view.w, view.h);
    if (isSharp || !canPaint) return clip();
    auto image = PaintSvgBlurred(task_, {first, shapes.end()}, blur, layer.place, view);
    count(image);
    if (!blur.keepsShapes) shapes.erase(first, shapes.end());
    if (image) shapes.insert(shapes.begin() + static_cast<std::ptrdiff_t>(layer.first), std::move(*image));
    clip();
}

bool LSvgParser::AddPencilStroke(const LXmlNode& element, LSvgStyle& style) {
    if (!isPictavo_ || clip_) return false;
    auto pencil = ReadPencilStroke(element, style);
    if (pencil) AddShape(element, std::move(*pencil), style);
    return pencil.has_value();
}

LResult LSvgParser::ReadShape(const LXmlNode& element, LSvgStyle& style) {
    LResult result = Apply(element, style);
    if (result != LResult::Done) return result;
    if (!AddPencilStroke(element, style)) {
        if (auto geometry = ReadSvgGeometry(element, style)) {
            std::vector<LSvgCorner> corners;
            if (style.HasMarkers() && !clip_) corners = FindSvgCorners(*geometry);
            AddShape(element, std::move(*geometry), style);
            result = AddMarkers(corners, style);
        }
    }
    return result == LResult::Done ? WalkChildren(element, style) : result;
}

// Draws an arrowhead, for example, at each corner of the line that has one.
LResult LSvgParser::AddMarkers(const std::vector<LSvgCorner>& corners, const LSvgStyle& style) {
    LResult result = LResult::Done;
    for (size_t i = 0; i < corners.size() && result == LResult::Done; ++i) {
        const bool isFirst = i == 0, isLast = i + 1 == corners.size();
        const LXmlNode* marker = style.markers[isFirst  ? LSvgStyle::FirstCorner
                                               : isLast ? LSvgStyle::LastCorner
                                                        : LSvgStyle::OtherCorners];
        if (!marker || marker->name != "marker" || !CanFollow(*marker)) continue;
        LSvgStyle own = MakeStyleInPlace(*marker);
        own.lineFill = style.fill;
        own.lineStroke = style.stroke;
        own.Fade(style.GetOpacity());
        own.transformation =
            PlaceSvgMarker(*marker, corners[i], style.Get(LSvgStyle::StrokeWidth), isFirst) * style.transformation;
        if (!style.isClipInBox) own.clip = style.clip;
        references_.push_back(marker);
        result = WalkChildren(*marker, own);
        references_.pop_back();
    }
    return result;
}

LResult LSvgParser::ReadImage(const LXmlNode& element, LSvgStyle& style) {
    const LResult result = Apply(element, style);
    if (clip_ && !pattern_) mask_.isPlain = false;
    if (result != LResult::Done || (clip_ && !pattern_)) return result;
    if (const std::string drawing = ReadSvgInside(element); !drawing.empty())
        return AddDrawing(element, drawing, style);
    auto image = ReadSvgImage(element, style, folder_);
    if (!image) return LResult::Done;
    pixels_ += int64_t{image->pixels->GetWidth()} * image->pixels->GetHeight();
    if (pixels_ > kMaxPixels) return LResult::Failed;
    if (pattern_) {
        image->opacity = style.GetOpacity();
        pattern_->photo = {std::move(*image), style.transformation};
    } else {
        AddShape(element, std::move(*image), style);
    }
    return LResult::Done;
}

// Diagrams contain their icons like this.
LResult LSvgParser::AddDrawing(const LXmlNode& element, std::string_view text, const LSvgStyle& style) {
    const platform::Rect area = {style.Get(LSvgStyle::X), style.Get(LSvgStyle::Y), style.Get(LSvgStyle::Width),
                                 style.Get(LSvgStyle::Height)};
    cost_ += references_.empty() ? 0 : static_cast<int64_t>(text.size() / kBytesPerCost);
    if (cost_ > kMaxReferenceCost) return LResult::Failed;
    if (area.empty() || pattern_ || drawingDepth_ == kMaxDrawingDepth) return LResult::Done;
    LSvgParser parser(task_, {});
    parser.drawingDepth_ = drawingDepth_ + 1;
    LSvgDocument drawing;
    if (parser.Parse(text, drawing) != LResult::Done) return task_.ShouldStop() ? LResult::Cancelled : LResult::Done;
    platform::Rect view = drawing.viewBox;
    if (view.empty()) view = {0, 0, drawing.width, drawing.height};
    if (view.empty()) return LResult::Done;

    const platform::Affine place =
        ReadSvgFit(GetXmlAttribute(element, "preserveAspectRatio")).Place(view, area) * style.transformation;
    for (LSvgShape& shape : drawing.shapes) {
        shape.transformation = shape.transformation * place;
        if (shape.clip) {
            LPathBuilder clip = *shape.clip;
            clip.Transform(place);
            if (style.clip && !style.isClipInBox) clip = Intersect(*style.clip, std::move(clip));
            shape.clip = std::make_shared<const LPathBuilder>(std::move(clip));
        } else if (!style.isClipInBox) {
            shape.clip = style.clip;
        }
        Fade(shape, style.GetOpacity());
        document_.shapes.push_back(std::move(shape));
    }
    return LResult::Done;
}

LResult LSvgParser::ReadText(const LXmlNode& element, LSvgStyle& style) {
    const LResult result = Apply(element, style);
    if (result != LResult::Done) return result;
    LSvgTextReader reader(
        definitions_, [&](const LXmlNode& target) { return AddCost(target); },
        [&](const LXmlNode& run, LSvgText text, const LSvgStyle& own) { AddShape(run, std::move(text), own); });
    reader.Read(element, style);
    return cost_ > kMaxReferenceCost ? LResult::Failed : LResult::Done;
}

LResult LSvgParser::ReadWebText(const LXmlNode& element, LSvgStyle& style) {
    const LResult result = Apply(element, style);
    if (result != LResult::Done || clip_ || !GetXmlAttribute(element, "requiredExtensions").empty()) return result;
    ReadSvgWebText(definitions_, element, style, [&](const LXmlNode& of, LSvgGeometry shape, const LSvgStyle& own) {
        AddShape(of, std::move(shape), own);
    });
    return result;
}

// White parts of a mask show what lies under them, and black ones hide it again.
void LSvgParser::AddToMask(const LSvgGeometry& geometry, const LSvgStyle& style) {
    const auto add = [&](LPathBuilder part, const LSvgStyle::Paint& paint) {
        LPathBuilder& mask = *clip_;
        const Shade shade = GetShade(style, paint, mask_.byOpacity);
        const double opacity = style.GetOpacity() * paint.opacity;
        if (shade == Shade::None || (shade == Shade::Black && mask.IsEmpty())) return;
        if (mask.IsEmpty()) {
            mask_.opacity = opacity;
        } else if (std::min(mask_.opacity, opacity) < 1 ||
                   mask.Elements().size() + part.Elements().size() > kMaxJoinedElements) {
            mask_.isPlain = false;
        }
        if (shade == Shade::HalfTone) mask_.isPlain = false;
        if (!mask_.isPlain) return;
        part.Transform(style.transformation);
        if (!mask.IsEmpty()) {
            const platform::Area before = {mask.GetPath(), mask.winding}, area = {part.GetPath(), part.winding};
            const platform::Path joined = shade == Shade::White ? unite(before, area) : subtract(before, area);
            part = {};
            part.Append(joined);
        }
        mask = std::move(part);
    };
    LPathBuilder outline = MakeSvgOutline(geometry);
    outline.winding = !style.evenOdd;
    const double width = std::max(style.Get(LSvgStyle::StrokeWidth), 0.0);
    if (!std::holds_alternative<LSvgLine>(geometry)) add(outline, style.fill);
    if (!(width > 0) || !style.stroke.on) return;
    LPathBuilder line;
    line.winding = true;
    outline.Scale(kMaskDetail, kMaskDetail);
    line.Append(outline.GetPath().stroked(MakeLineStyle(style, width).ToStroke(width * kMaskDetail)));
    line.Scale(1 / kMaskDetail, 1 / kMaskDetail);
    add(std::move(line), style.stroke);
}

void LSvgParser::AddShape(const LXmlNode& element, LSvgGeometry geometry, const LSvgStyle& style) {
    LPathBuilder outline = MakeSvgOutline(geometry);
    // Texts of the model have no gradients, so such a text becomes a shape.
    const bool hasGradient = style.fill.on && style.fill.server;
    if (!clip_ && (hasGradient || style.IsSpaced()) && std::holds_alternative<LSvgText>(geometry))
        geometry = LSvgPath{outline};
    const platform::Bounds box = outline.GetBounds();
    const double width = std::max(style.Get(LSvgStyle::StrokeWidth), 0.0);
    outline.Transform(style.transformation);
    const platform::Bounds placed = outline.GetPointBounds();
    if (!IsInReach(placed) || !(width < kFarthest)) return;

    if (clip_) {
        if (mask_.isRead && !pattern_) return AddToMask(geometry, style);
        if (style.clipElement && style.clip && !style.isClipInBox && !pattern_)
            outline = Intersect(*style.clip, std::move(outline));
        clip_->Append(outline);
        clip_->winding = !style.clipEvenOdd;
        const LSvgStyle::Paint& paint = style.fill.on ? style.fill : style.stroke;
        if (pattern_ && paint.on) pattern_->Add(paint.color, 1 + placed.width() * placed.height());
        return;
    }
    const double around = width / 2 * std::sqrt(std::abs(style.transformation.determinant()));
    farCorner_ = {std::max(farCorner_.x, placed.right + around), std::max(farCorner_.y, placed.bottom + around)};

    const bool isText = std::holds_alternative<LSvgText>(geometry),
               isImage = std::holds_alternative<LSvgImage>(geometry);
    const bool hasPattern = !isText && !isImage && AddPatternFill(style, outline, box);
    LSvgShape& shape = document_.shapes.emplace_back();
    shape.id = GetXmlAttribute(element, "id");
    shape.geometry = std::move(geometry);
    shape.transformation = style.transformation;
    shape.clip = style.clip;
    shape.blend = style.blend;
    if (shape.clip && style.isClipInBox) {
        LPathBuilder clip = *shape.clip;
        clip.Transform(platform::Affine{box.width(), 0, 0, box.height(), box.left, box.top} * style.clipFromBox *
                       style.transformation);
        shape.clip = std::make_shared<const LPathBuilder>(std::move(clip));
    }
    if (auto* image = std::get_if<LSvgImage>(&shape.geometry)) {
        image->opacity = style.GetOpacity();
        return;
    }

    shape.evenOdd = style.evenOdd && !isText;
    if (!std::holds_alternative<LSvgLine>(shape.geometry) && !hasPattern)
        shape.fill = MakePaint(style, style.fill, box);

    shape.strokeWidth = width;
    // In front, the glow around a text would cover its letters.
    const bool isGlow = isText && style.isStrokeBehind && shape.fill.kind;
    if (width > 0 && !isGlow) shape.stroke = MakePaint(style, style.stroke, box);
    shape.line = MakeLineStyle(style, width);
}

LSvgPaint LSvgParser::MakePaint(const LSvgStyle& style, const LSvgStyle::Paint& paint, const platform::Bounds& box) {
    LSvgPaint made;
    if (paint.on && paint.server && paint.server->name == "pattern") {
        made = GetPattern(*paint.server, style.viewport).paint;
    } else {
        made = MakeSvgPaint(definitions_, style, paint, box);
    }
    Fade(made, style.GetOpacity() * paint.opacity);
    return made;
}

// Adds what the pattern shows inside of the outline. Returns false if it can't, so that its mean colour has to do.
bool LSvgParser::AddPatternFill(const LSvgStyle& style, const LPathBuilder& outline, const platform::Bounds& box) {
    if (!style.fill.on || !style.fill.server || style.fill.server->name != "pattern") return false;
    const Pattern& pattern = GetPattern(*style.fill.server, style.viewport);
    const auto tile = PlaceSvgTile(definitions_, *style.fill.server, style, box);
    if (!tile || (!pattern.photo && pattern.shapes.empty())) return false;
    LPathBuilder clip = outline;
    clip.winding = !style.evenOdd;
    if (style.clip && !style.isClipInBox) clip = Intersect(*style.clip, std::move(clip));
    LPathBuilder seen = clip;
    seen.Transform(style.transformation.inverse());
    std::vector<LSvgShape> shapes;
    if (!pattern.photo) {
        shapes = RepeatSvgTile(pattern.shapes, *tile, seen.GetBounds(), tileElementsLeft_);
    } else if (tile->Contains(seen.GetBounds())) {  // design programs fill shapes with photos like that
        shapes.push_back(
            {.geometry = pattern.photo->image, .transformation = pattern.photo->place * tile->content * tile->place});
    }

    const auto area = std::make_shared<const LPathBuilder>(std::move(clip));
    const double opacity = style.GetOpacity() * style.fill.opacity;
    for (LSvgShape& shape : shapes) {
        shape.transformation = shape.transformation * style.transformation;
        LPathBuilder frame = MakeSvgOutline(shape.geometry);
        frame.Transform(shape.transformation);
        if (!IsInReach(frame.GetPointBounds())) return false;
        shape.clip = area;
        Fade(shape, opacity);
    }
    std::ranges::move(shapes, std::back_inserter(document_.shapes));
    return !shapes.empty();
}

const LSvgParser::Pattern& LSvgParser::GetPattern(const LXmlNode& element, platform::Size viewport) {
    const auto [entry, isNew] = patterns_.try_emplace(&element);
    if (isNew) entry->second = ReadPattern(element, viewport);
    return entry->second;
}

LSvgParser::Pattern LSvgParser::ReadPattern(const LXmlNode& element, platform::Size viewport) {
    const LXmlNode* source = &element;
    for (int i = 0; i < kMaxPatternReferences && source && source->children.empty(); ++i) {
        source = definitions_.FindElement(GetSvgReference(*source));
    }
    if (!source) return {};
    LSvgStyle style = MakeStyleInPlace(*source);
    style.viewport = viewport;
    PatternContent content;
    LPathBuilder outlines;
    LPathBuilder* const outerClip = std::exchange(clip_, &outlines);
    pattern_ = &content;
    references_.push_back(source);
    LResult result = WalkChildren(*source, style);
    pattern_ = nullptr;
    clip_ = nullptr;
    std::vector<LSvgShape> shapes;
    if (result == LResult::Done && !content.photo) {  // once more, now with all details
        shapes = std::exchange(document_.shapes, {});
        const platform::Point farCorner = farCorner_;
        result = WalkChildren(*source, style);
        farCorner_ = farCorner;
        std::swap(shapes, document_.shapes);
    }
    references_.pop_back();
    clip_ = outerClip;
    if (result != LResult::Done) return {};
    if (content.photo) return {MakeSvgPattern(content.photo->image.pixels), content.photo, {}};
    return {content.area > 0 ? MakeSvgPattern(outlines, content.MixColors()) : LSvgPaint(), {}, std::move(shapes)};
}

// The style for the content of an element that is drawn elsewhere, such as a marker. It inherits from where it stands
// in the file.
LSvgStyle LSvgParser::MakeStyleInPlace(const LXmlNode& element) const {
    LSvgStyle style;
    for (const LXmlNode* parent : definitions_.ListParents(element)) style.ApplyAttributes(definitions_, *parent);
    style.ApplyAttributes(definitions_, element);
    style.ResetOpacity();
    style.ResetLengths();
    style.transformation = {};
    style.markers = {};
    return style;
}

}  // namespace

LResult ParseSvg(LTaskContext& task, std::string_view text, LSvgDocument& document, const std::string& folder) {
    return LSvgParser(task, folder).Parse(text, document);
}

LResult LoadShapeFile(LTaskContext& task, const std::string& path, LSvgDocument& document) {
    std::optional<std::string> text = ReadTextFile(path);
    if (!text || text->size() > kMaxFileBytes) return LResult::Failed;
    if (const int codePage = FindCodePage(*text); codePage && !IsUtf8(*text))
        text = CodePageTextToUtf8(codePage, *text).value_or(*text);
    task.SetProgress(0.2);
    const LResult result = ParseSvg(task, *text, document, GetParentFolder(path));
    task.SetProgress(0.8);
    return result;
}
