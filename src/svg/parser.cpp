/*
 * Turns the text of a drawing into a flat list of shapes. Parse makes a tree of XML nodes, reads
 * the definitions from it and then walks it: WalkChildren gives each child a copy of its parent's
 * style, and ReadElement picks the method that applies the attributes and adds shapes to
 * document_. References, markers and embedded drawings lead back into the same walk, so depth_,
 * references_ and used_ limit how far it goes. A result other than Done normally ends the whole
 * walk, while parts that can't be shown are skipped with Done. A parser reads one drawing, since
 * document_ is moved out at the end.
 */
#include "svg/parser.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "corelib/text/unicode.h"
#include "paint/path_data.h"
#include "svg/areas.h"
#include "svg/colors.h"
#include "svg/images.h"
#include "svg/parser_class.h"
#include "svg/pictavo.h"
#include "svg/shapes.h"
#include "svg/texts.h"
#include "svg/web_texts.h"

namespace {

constexpr uint64_t kMaxFileBytes = 64 << 20;
// Counts nested calls of WalkChildren, including those reached through references, and so bounds
// the use of the stack. Reaching it fails the whole drawing.
constexpr int kMaxDepth = 256;
constexpr size_t kMaxReferences = 64;  // from element to element
constexpr int kMaxDrawingDepth = 4;
constexpr int kLayerDepth = 2;  // the depth of groups that are directly inside the drawing

// References can make a small file endless: for example ten groups, each of which uses the previous one ten times. So
// the cost of referenced elements is limited: each element costs 1, and 1 more for every letter of a text, or for every
// kBytesPerCost bytes that describe a shape. Large files, such as whole decks of cards, may refer to more.
constexpr int64_t kMaxReferenceCost = 100'000, kMaxCostInLargeFile = 400'000;
// A path whose "d" has 160 bytes costs 1 + 160 / 16 = 11.
constexpr size_t kBytesPerCost = 16;
// Compared with the whole cost so far, not with that of the markers alone.
constexpr int64_t kMaxMarkerCost = kMaxReferenceCost / 2;  // long lines show fewer markers, so that the rest is seen

// 268,435,456, which a single image of 16384 x 16384 reaches exactly and still passes. Embedded
// drawings count towards the same sum.
constexpr int64_t kMaxPixels = 1 << 28;  // of all images in a drawing

// Elements whose content isn't drawn where it stands, but at most where something refers to it. The shapes in a
// "flowRoot" are only the area that a text fills.
constexpr std::string_view kUnseen[] = {"defs",  "symbol", "clipPath", "mask",  "marker", "flowRoot",
                                        "title", "desc",   "metadata", "style", "script"};
constexpr std::string_view kUsable[] = {"g",    "a",     "symbol", "svg",
                                        "text", "image", "use"};  // what "use" shows, besides shapes
constexpr std::string_view kLanguage = "ru";                      // of texts in several languages
constexpr std::string_view kSecondLanguage = "en";                // that most people read
constexpr LSvgLength kWhole = {1, true};                          // 100 %
// No valid width or height is negative, so PlaceUse can tell by this value that "use" gave none.
constexpr LSvgLength kNotSet = {-1};
constexpr double kSameShape = 0.01;  // sheets whose proportions differ by less have those of their view box
constexpr std::string_view kSpaceRule = "xml:space";  // renamed to "xml-space", so that the XML reader keeps it

// Looks one level deep: if the element has no text of its own, that of its first child is taken,
// and later children are ignored.
std::string FirstText(const LXmlNode& element) {
    return !element.text.empty() || element.children.empty() ? element.text : element.children.front().text;
}

// Some programs write a prefix before the names of all elements, such as "svg:" or "ns0:".
void RemovePrefix(LXmlNode& node, std::string_view prefix) {
    // The prefix includes the colon. It must not be a view of a name in the tree, because the
    // names change during the recursion.
    if (node.name.starts_with(prefix)) node.name.erase(0, prefix.size());
    for (LXmlNode& child : node.children) RemovePrefix(child, prefix);
}

size_t CountLetters(const LXmlNode& element) {  // elements inside count as letters, too
    // Counts bytes, so a Cyrillic letter in UTF-8 counts twice. A text "abc" with an element
    // inside that holds "de" gives (1 + 3) + (1 + 2) = 7.
    size_t count = 1 + element.text.size();
    for (const LXmlNode& child : element.children) count += CountLetters(child);
    return count;
}

// A view box without an area, which shows nothing. One with mistakes is ignored.
bool IsViewBoxFlat(const LXmlNode& element) {
    std::string_view text = GetXmlAttribute(element, "viewBox");
    std::array<double, 4> sides;
    // The smaller side is only looked at if all four numbers were read, since "sides" has no
    // values before that. "0 0 0 50" is flat, but "0 0 50" isn't, as a number is missing.
    return std::ranges::all_of(sides, [&](double& side) { return ScanPathNumber(text, side); }) &&
           std::min(sides[2], sides[3]) == 0;
}

platform::Rect ReadViewBox(const LXmlNode& element) { return ReadSvgViewBox(GetXmlAttribute(element, "viewBox")); }

// False if an element is only meant for other programs or languages.
bool IsForUs(const LXmlNode& element, std::initializer_list<std::string_view> languages) {
    const std::string* extensions = element.attributes.Find("requiredExtensions");
    if (extensions && extensions->find("www.w3.org") == std::string::npos) return false;
    const std::string* wanted = element.attributes.Find("systemLanguage");
    if (!wanted) return true;
    // Each round takes one language and then skips the comma; the minimum keeps this from going
    // past the end of the list. With "de, en-US", "de" fails, then "en-US" is trimmed and
    // shortened to "en", which matches. An empty list matches nothing.
    for (std::string_view list = *wanted; !list.empty(); list.remove_prefix(std::min<size_t>(list.size(), 1))) {
        const std::string_view language = TrimWhitespace(TakeUntil(list, ","));
        if (std::ranges::find(languages, language.substr(0, language.find('-'))) != languages.end()) return true;
    }
    return false;
}

// Hides what lies outside of the frame.
void CutTo(const platform::Rect& frame, LSvgStyle& style) {
    // The frame is in the coordinates that style.transformation maps from, so callers must set the
    // transformation that belongs to the frame before they call this.
    LPathBuilder path;
    path.AddRect(frame.x, frame.y, frame.w, frame.h);
    path.Transform(style.transformation);
    path.winding = true;
    AddSvgClip(std::move(path), style);
}

bool ShowsOverflow(const LSvgDefinitions& definitions, const LXmlNode& element) {
    // Without the property, content is cut, which is the standard's default for inner drawings,
    // symbols and markers.
    bool shows = false;
    definitions.VisitProperties(element, [&](std::string_view name, std::string_view value) {
        if (name == "overflow") shows = value == "visible" || value == "auto";
    });
    return shows;
}

double ReadOpacity(const LSvgDefinitions& definitions, const LXmlNode& element) {
    double opacity = 1;
    definitions.VisitProperties(element, [&](std::string_view name, std::string_view value) {
        if (name == "opacity") opacity = ReadSvgFraction(value);
    });
    return opacity;
}

// The content of a "svg" or "symbol" is scaled to fit into the area that the style gives, and cut there. Returns false
// if nothing is seen of it.
bool PlaceContent(const LSvgDefinitions& definitions, const LXmlNode& element, LSvgStyle& style) {
    const platform::Rect area = {style.Get(LSvgStyle::X), style.Get(LSvgStyle::Y), style.Get(LSvgStyle::Width),
                                 style.Get(LSvgStyle::Height)};
    for (const LSvgStyle::Length side : {LSvgStyle::Width, LSvgStyle::Height}) {
        // Written as a negation so that a side that isn't a number is refused along with zero and
        // negative ones.
        if (!(style.lengths[side].value > 0)) return false;
    }
    if (IsViewBoxFlat(element)) return false;
    const platform::Rect box = ReadViewBox(element);
    // Without a usable view box the content is only moved. With the area 10, 20, 100, 50 and the
    // box 0 0 200 100 it is also halved, so that the corner 200, 100 lands at 110, 70.
    platform::Affine place = {1, 0, 0, 1, area.x, area.y};
    if (!area.empty()) {
        if (!box.empty()) place = ReadSvgFit(GetXmlAttribute(element, "preserveAspectRatio")).Place(box, area);
        // Percentages inside refer to the content's own coordinates, hence the size of the view
        // box if there is one.
        style.viewport = box.empty() ? platform::Size{area.w, area.h} : platform::Size{box.w, box.h};
    }
    // Must come before the transformation is changed, because the area is still in the coordinates
    // outside of the content.
    if (!area.empty() && !ShowsOverflow(definitions, element)) CutTo(area, style);
    style.transformation = place * style.transformation;
    // The area has been used up by now. In a Pictavo drawing the children inherit lengths and
    // would otherwise take it for their own.
    style.ResetArea({});
    return true;
}

// Drawings of older programs begin with <?xml version="1.0" encoding="windows-1251"?>. Returns 0 for others.
int FindCodePage(std::string_view text) {
    constexpr struct {
        std::string_view name;
        int codePage;  // that of a family is followed by a number
    } kEncodings[] = {{"windows-", 0}, {"cp", 0}, {"iso-8859-", 28590}, {"koi8-r", 20866}, {"koi8-u", 21866}};
    if (!text.starts_with("<?xml")) return 0;
    text = text.substr(0, text.find("?>"));
    // If the declaration has no encoding, the minimum turns "not found" into the end of the text.
    // The rest is then empty, matches no name and gives 0.
    text.remove_prefix(std::min(text.find("encoding"), text.size()));
    text.remove_prefix(std::min(text.find_first_of("'\""), text.size()));
    const std::string encoding = MakeLowerCase(std::string(text.substr(std::min<size_t>(1, text.size()))));
    for (const auto& [name, codePage] : kEncodings) {
        // "windows-1251" gives 0 + 1251, and "iso-8859-5" gives 28590 + 5 = 28595. Names that
        // aren't in the table, such as "utf-8", give 0.
        if (encoding.starts_with(name)) return codePage + static_cast<int>(ParseInt(encoding.substr(name.size())));
    }
    return 0;
}

bool IsUtf8(std::string_view text) {
    // Stops at the end or at bytes that aren't a character; whatever is left over then shows that
    // the text isn't UTF-8.
    while (TakeCharacter(text)) {
    }
    return text.empty();
}

}  // namespace

// Writes to "document" only on success, so a caller keeps its old content after Failed or
// Cancelled.
LResult LSvgParser::Parse(std::string_view text, LSvgDocument& document) {
    // Half a unit per byte, within the limits: 300,000 bytes allow 150,000. An embedded drawing
    // keeps the limit that AddDrawing hands over, or else each one would raise it again.
    if (!drawingDepth_) used_.maxCost = std::clamp(std::ssize(text) / 2, kMaxReferenceCost, kMaxCostInLargeFile);
    std::string expanded;
    if (!ExpandXmlEntities(text, expanded)) return LResult::Failed;
    // Position 3 is the colon. Once it is replaced, the same place no longer matches, so the
    // search moves on although "at" isn't increased.
    for (size_t at = 0; (at = expanded.find(kSpaceRule, at)) != std::string::npos;) expanded[at + 3] = '-';
    tree_.preserve = true;
    tree_.ParseChildren(expanded, &task_);  // ignores errors, so that damaged drawings are shown up to the damage
    // Errors of the reader were ignored, so a cancelled task has to be asked for separately.
    // Otherwise half a tree would pass for a damaged drawing.
    if (task_.ShouldStop()) return LResult::Cancelled;
    RemovePrefix(tree_, "svg:");
    for (const LXmlNode& child : tree_.children) {
        if (!child.name.ends_with(":svg")) continue;
        // "ns0:svg" has 7 letters, and without the last 3 the prefix "ns0:" remains. substr makes
        // a copy, which stays valid while child.name itself is shortened.
        RemovePrefix(tree_, child.name.substr(0, child.name.size() - 3));
        break;
    }
    if (!tree_.FindChild("svg")) return LResult::Failed;
    if (const LXmlNode* title = tree_.FindChild("title")) document_.title = FirstText(*title);

    isPictavo_ = IsPictavoDrawing(tree_);
    // Definitions are read before the walk because an element may refer to one that follows later.
    // From here on the tree must stay as it is, since targets are kept as pointers to its nodes.
    definitions_.Read(tree_);
    const LResult result = WalkChildren(tree_, {});
    if (result != LResult::Done) return result;
    FinishDocument();
    document = std::move(document_);
    return LResult::Done;
}

void LSvgParser::FinishDocument() {
    // Both sides are replaced even if just one is missing, so that the proportions fit what was
    // drawn.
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
        // A copy for each child, so that what one element sets can't reach the next one.
        LSvgStyle own = style;
        const size_t layerCount = layers_.size();
        result = ReadElement(child, own);
        // Layers opened while the child was read end with it, the innermost first. After a failure
        // they are just dropped, but they still have to go, so that the list is as long as before.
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
        {"a", &LSvgParser::ReadGroup},  // a link
        {"use", &LSvgParser::PlaceUse},
        {"text", &LSvgParser::ReadText},
        {"image", &LSvgParser::ReadImage},
        {"switch", &LSvgParser::ReadSwitch},
        {"foreignObject", &LSvgParser::ReadWebText},
    };

    // Elements that stand in the drawing itself are free, as the size of the file already limits
    // them. The cost counts once a reference is being followed.
    if (!references_.empty() && !AddCost(element)) return LResult::Failed;
    if (!IsForUs(element, {kLanguage, kSecondLanguage})) return LResult::Done;
    // Only Pictavo lets shapes inherit lengths. Diagrams contain rectangles without a size, which aren't seen.
    if (!isPictavo_) style.ResetLengths();
    if (IsSvgShape(element.name)) return ReadShape(element, style);
    for (const Action& action : kActions) {
        if (action.name == element.name) return (this->*action.read)(element, style);
    }
    if (IsSvgPaint(element.name) || std::ranges::find(kUnseen, element.name) != std::end(kUnseen)) return LResult::Done;
    // Unknown elements are looked through: their children are drawn, but their own attributes have
    // no effect.
    return WalkChildren(element, style);
}

// A text "abc" costs 1 + (1 + 3) = 5. The sum grows even when the result is false, so every later
// call fails, too.
bool LSvgParser::AddCost(const LXmlNode& element) {
    const bool isText = element.name == "text" || element.name == "foreignObject";
    const size_t bytes = GetXmlAttribute(element, "d").size() + GetXmlAttribute(element, "points").size();
    used_.cost += static_cast<int64_t>(1 + bytes / kBytesPerCost + (isText ? CountLetters(element) : 0));
    return used_.cost <= used_.maxCost;
}

LResult LSvgParser::ReadSvg(const LXmlNode& element, LSvgStyle& style) {
    // WalkChildren has already raised depth_, so the outermost element is at depth 1.
    const bool isInner = depth_ > 1;  // a drawing inside of another one
    // Has to come before Apply, so that a width or height that isn't given stays at 100 %.
    if (isInner) style.ResetArea(kWhole);
    const LResult result = Apply(element, style);
    if (result != LResult::Done) return result;
    if (isInner) return PlaceContent(definitions_, element, style) ? WalkChildren(element, style) : result;

    platform::Rect box = ReadViewBox(element);
    const bool hasBox = !box.empty();
    for (const std::string_view side : {"width", "height"}) {
        const auto length = ParseSvgLength(GetXmlAttribute(element, side), style.fontSize);
        // Only a side that is written as zero counts here, not a missing one. With a view box, a
        // zero is replaced by the size of the box below.
        if (length && length->value == 0 && !hasBox) return LResult::Done;  // nothing is shown
    }
    // The viewport has to be known before the lengths are asked for, since percentages refer to
    // it. Without a view box it can only be set afterwards.
    if (hasBox) style.viewport = {box.w, box.h};
    double width = style.Get(LSvgStyle::Width), height = style.Get(LSvgStyle::Height);
    if (hasBox && width == 0) width = box.w;
    if (hasBox && height == 0) height = box.h;
    if (!hasBox) style.viewport = {width, height};
    style.sheet = sheet_ = style.viewport;
    // Must be worked out before the two lengths are overwritten below, because after that every
    // size looks as if it had been given without a percent sign.
    const bool isSized = style.lengths[LSvgStyle::Width].value > 0 && !style.lengths[LSvgStyle::Width].percent &&
                         style.lengths[LSvgStyle::Height].value > 0 && !style.lengths[LSvgStyle::Height].percent;
    style.lengths[LSvgStyle::Width] = {width};
    style.lengths[LSvgStyle::Height] = {height};
    // Compares the proportions without a division. If they differ, the view box is widened to
    // those of the sheet, and the content keeps its scale. A sheet of 400 x 200 with the box 0 0
    // 100 100, centred as by default, gives a scale of 2 and a shift of 100; with the unit 0.5 the
    // content just moves by 50, and the box becomes 0 0 200 100.
    if (hasBox && isSized && std::abs(width * box.h - height * box.w) > kSameShape * height * box.w) {
        const platform::Affine place =
            ReadSvgFit(GetXmlAttribute(element, "preserveAspectRatio")).Place(box, {0, 0, width, height});
        const double unit = 1 / place.d;
        style.transformation = place * platform::Affine{unit, 0, 0, unit, 0, 0} * style.transformation;
        box = {0, 0, width * unit, height * unit};
    }

    document_.viewBox = box;
    // Sizes below 1 become 0, and then FinishDocument takes the size from what was drawn.
    document_.width = std::trunc(std::clamp(width, 0.0, kSvgFarthest));
    document_.height = std::trunc(std::clamp(height, 0.0, kSvgFarthest));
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
    // Added before the children are walked, so that it lies behind them. No style is applied, so
    // the area must already be in the coordinates of the document's view box.
    document_.shapes.push_back({.geometry = LSvgRect{.x = area.x, .y = area.y, .width = area.w, .height = area.h},
                                .fill = {.kind = LSvgPaint::Solid, .color = color}});
}

LResult LSvgParser::ReadGroup(const LXmlNode& element, LSvgStyle& style) {
    const LResult result = Apply(element, style);
    if (result != LResult::Done) return result;
    const std::string_view layer = GetXmlAttribute(element, "class");
    // PlaceUse also sends symbols here, and links come here as well, so the name has to be
    // checked.
    if (isPictavo_ && depth_ == kLayerDepth && element.name == "g" && !layer.empty()) {
        // The number of shapes so far is the index that the first shape of this layer will get.
        document_.layers.push_back({std::string(layer), document_.shapes.size()});
    }
    // A pencil stroke stands for the whole group, so its children aren't drawn as well.
    if (AddPencilStroke(element, style)) return LResult::Done;
    return WalkChildren(element, style);
}

// Shows the first child that is meant for this program and its language. Of web pages only the text is shown. If there
// is none, a picture often follows as a replacement.
LResult LSvgParser::ReadSwitch(const LXmlNode& element, LSvgStyle& style) {
    const LResult result = Apply(element, style);
    if (result != LResult::Done) return result;
    const LXmlNode* shown = nullptr;
    for (const LXmlNode& child : element.children) {
        if (child.name.empty() || child.name == "!--") continue;
        if (child.name == "foreignObject" && !HasSvgWebText(child)) continue;
        // IsForUs also accepts elements that name no language, so the attribute is asked for
        // first. Given children for "en", then "ru", then any language, the first is remembered,
        // but the second replaces it and ends the search.
        const bool isOurs = child.attributes.Find("systemLanguage") && IsForUs(child, {kLanguage});
        if (isOurs || (!shown && IsForUs(child, {kSecondLanguage}))) shown = &child;
        if (isOurs) break;
    }
    return shown ? ReadElement(*shown, style) : result;
}

bool LSvgParser::CanFollow(const LXmlNode& target) const {
    // An element that is already being followed would contain itself without end. The chain is
    // compared by address, so two equal elements in different places don't block each other.
    return references_.size() < kMaxReferences && std::ranges::find(references_, &target) == references_.end();
}

LResult LSvgParser::PlaceUse(const LXmlNode& element, LSvgStyle& style) {
    style.ResetArea(kNotSet);
    LResult result = Apply(element, style);
    if (result != LResult::Done) return result;
    const LXmlNode* target = definitions_.FindElement(GetSvgReference(element));
    if (!target || !CanFollow(*target)) return LResult::Done;
    const bool isInClipPath = clip_ && !mask_.isRead;  // where groups show nothing
    if (!IsSvgShape(target->name) &&
        (isInClipPath ? target->name != "text" : std::ranges::find(kUsable, target->name) == std::end(kUsable)))
        return LResult::Done;
    const bool hasFrame = target->name == "symbol" || target->name == "svg";
    if (hasFrame) {
        // Width and height come from "use" if it gives them, then from the target, and else are
        // 100 %. For a symbol with width 50, a "use" with width 80 shows it 80 wide, and one
        // without a width 50. Only the lengths are kept from this copy, because ReadGroup applies
        // the target's attributes later.
        LSvgStyle own = style;
        own.ResetArea(kWhole);
        own.ApplyAttributes(definitions_, *target);
        for (const LSvgStyle::Length side : {LSvgStyle::Width, LSvgStyle::Height}) {
            if (style.lengths[side].value != kNotSet.value) own.lengths[side] = style.lengths[side];
        }
        style.lengths = own.lengths;
        if (!PlaceContent(definitions_, *target, style)) return result;
    }
    style.lineFill = style.fill;  // for "context-fill" and "context-stroke"
    style.lineStroke = style.stroke;
    references_.push_back(target);
    // A symbol would be left out by ReadElement, and an inner "svg" would be placed a second time
    // by ReadSvg, so both are read as groups once PlaceContent is done.
    result = hasFrame ? ReadGroup(*target, style) : ReadElement(*target, style);
    references_.pop_back();
    return result;
}

bool LSvgParser::AddPencilStroke(const LXmlNode& element, LSvgStyle& style) {
    if (!isPictavo_ || clip_) return false;
    auto pencil = ReadPencilStroke(element, style);
    // The result tells the caller that the element has been drawn and must not be drawn again as a
    // normal shape or group.
    if (pencil) AddShape(element, std::move(*pencil), style);
    return pencil.has_value();
}

LResult LSvgParser::ReadShape(const LXmlNode& element, LSvgStyle& style) {
    LResult result = Apply(element, style);
    if (result != LResult::Done) return result;
    if (!AddPencilStroke(element, style)) {
        if (auto geometry = ReadSvgGeometry(element, style)) {
            std::vector<LSvgCorner> corners;
            // Corners are found before the geometry is moved into a shape. Clip paths have no
            // markers.
            if (style.HasMarkers() && !clip_) corners = FindSvgCorners(element, *geometry);
            if (corners.empty() || style.markerPlace == LSvgStyle::InFront) {
                AddShape(element, std::move(*geometry), style);
                result = AddMarkers(corners, style);
            } else {
                // To get markers between fill and stroke, the shape is added twice, each time with
                // one of them switched off. Normally "behind" keeps the fill and "inFront" the
                // stroke; isStrokeBehind swaps them.
                LSvgStyle behind = style, inFront = style;
                (style.isStrokeBehind ? behind.fill : behind.stroke).on = false;
                (style.isStrokeBehind ? inFront.stroke : inFront.fill).on = false;
                if (style.markerPlace == LSvgStyle::Between) AddShape(element, *geometry, behind);
                result = AddMarkers(corners, style);
                AddShape(element, std::move(*geometry), style.markerPlace == LSvgStyle::Between ? inFront : style);
            }
        }
    }
    return result == LResult::Done ? WalkChildren(element, style) : result;
}

// Draws an arrowhead, for example, at each corner of the line that has one.
LResult LSvgParser::AddMarkers(const std::vector<LSvgCorner>& corners, const LSvgStyle& style) {
    LResult result = LResult::Done;
    // Raised to the present number of layers while markers are drawn, and restored at the end. So
    // the loop must be left by "break" or its condition, not by "return".
    const size_t firstLayer = std::exchange(firstLayer_, layers_.size());
    for (size_t i = 0; i < corners.size() && result == LResult::Done; ++i) {
        const bool isFirst = i == 0, isLast = i + 1 == corners.size();
        const LXmlNode* marker = style.markers[isFirst  ? LSvgStyle::FirstCorner
                                               : isLast ? LSvgStyle::LastCorner
                                                        : LSvgStyle::OtherCorners];
        if (!marker || marker->name != "marker" || !CanFollow(*marker)) continue;
        // Markers count even outside of references, since a line can have any number of corners.
        // Running out here only ends the markers of this line; the drawing goes on.
        if (!AddCost(*marker) || used_.cost > kMaxMarkerCost) break;
        // A marker inherits from where it is defined, not from the line. The line's paints are
        // passed on separately, for content that asks for them.
        LSvgStyle own = MakeStyleInPlace(*marker);
        own.lineFill = style.fill;
        own.lineStroke = style.stroke;
        own.Fade(style.GetOpacity() * ReadOpacity(definitions_, *marker));
        const LSvgMarkerPlace place = PlaceSvgMarker(*marker, corners[i], style, isFirst);
        if (place.frame.empty()) continue;
        own.transformation = place.transformation * style.transformation;
        // The transformation and the clip must both be set before CutTo, which maps the frame with
        // the one and adds to the other.
        own.clip = style.clip;
        if (!ShowsOverflow(definitions_, *marker)) CutTo(place.frame, own);
        references_.push_back(marker);
        result = WalkChildren(*marker, own);
        references_.pop_back();
    }
    firstLayer_ = firstLayer;
    return result;
}

LResult LSvgParser::ReadImage(const LXmlNode& element, LSvgStyle& style) {
    if (!isPictavo_) style.ResetArea(kNotSet);
    const LResult result = Apply(element, style);
    if (clip_) mask_.isPlain = false;
    if (result != LResult::Done || clip_) return result;
    // Tried before the pixels, because an image may hold a whole drawing, which is then added as
    // shapes.
    if (const std::string drawing = ReadSvgInside(element, folder_); !drawing.empty())
        return AddDrawing(element, drawing, style);
    auto image = ReadSvgImage(element, style, folder_);
    if (!image) return LResult::Done;
    // Widened before the multiplication: 50,000 x 50,000 is 2.5 billion, too much for a 32-bit
    // int. An image that is used repeatedly counts each time.
    used_.pixels += int64_t{image->pixels->GetWidth()} * image->pixels->GetHeight();
    if (used_.pixels > kMaxPixels) return LResult::Failed;
    AddShape(element, std::move(*image), style);
    return LResult::Done;
}

// Diagrams contain their icons like this.
LResult LSvgParser::AddDrawing(const LXmlNode& element, std::string_view text, LSvgStyle& style) {
    if (!references_.empty()) {
        used_.cost += static_cast<int64_t>(text.size() / kBytesPerCost);
        if (used_.cost > used_.maxCost) return LResult::Failed;
    }
    // Deeper drawings are left out without failing the one around them.
    if (drawingDepth_ == kMaxDrawingDepth) return LResult::Done;
    LSvgParser parser(task_, {});
    parser.drawingDepth_ = drawingDepth_ + 1;
    // The embedded drawing spends from the same budget, and the sums are copied back even if it
    // failed. Otherwise many small images could each use the full limits.
    parser.used_ = used_;
    LSvgDocument drawing;
    const LResult result = parser.Parse(text, drawing);
    used_ = parser.used_;
    // A broken icon is skipped, and the rest of the drawing is still shown. Only cancelling is
    // passed on.
    if (result != LResult::Done) return task_.ShouldStop() ? LResult::Cancelled : LResult::Done;
    const platform::Rect view = drawing.GetView();
    const platform::Rect area = GetSvgImageArea(style, {drawing.width, drawing.height});
    if (view.empty() || area.empty()) return LResult::Done;

    const platform::Affine fit = ReadSvgFit(GetXmlAttribute(element, "preserveAspectRatio")).Place(view, area),
                           place = fit * style.transformation;
    AddToBoxes({area.x, area.y, area.right(), area.bottom()}, style.transformation);
    // Has to come before the loop, which relies on style.clip being set, both to intersect with it
    // and to share it.
    CutTo(area, style);
    for (LSvgShape& shape : drawing.shapes) {
        shape.transformation = shape.transformation * place;
        if (shape.clip) {
            // The clip is shared and constant, so a copy is changed. It is in the coordinates of
            // the embedded drawing, not of the shape, and therefore needs "place" alone.
            LPathBuilder clip = *shape.clip;
            clip.Transform(place);
            shape.clip = std::make_shared<const LPathBuilder>(IntersectSvgClips(*style.clip, std::move(clip)));
        } else {
            shape.clip = style.clip;
        }
        FadeSvgShape(shape, style.GetOpacity());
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
    // The reader returns no result, so the cost that its calls of AddCost have added up is checked
    // here.
    return used_.cost > used_.maxCost ? LResult::Failed : LResult::Done;
}

LResult LSvgParser::ReadWebText(const LXmlNode& element, LSvgStyle& style) {
    const LResult result = Apply(element, style);
    if (result != LResult::Done || clip_) return result;
    ReadSvgWebText(definitions_, element, style, [&](const LXmlNode& of, LSvgGeometry shape, const LSvgStyle& own) {
        AddShape(of, std::move(shape), own);
    });
    return result;
}

LResult ParseSvg(LTaskContext& task, std::string_view text, LSvgDocument& document, const std::string& folder) {
    // Done here and not in Parse, so that embedded drawings, which call Parse directly, don't
    // repeat it in the middle of the outer one.
    RenewSvgJoins();
    return LSvgParser(task, folder).Parse(text, document);
}

LResult LoadShapeFile(LTaskContext& task, const std::string& path, LSvgDocument& document) {
    std::optional<std::string> text = ReadTextFile(path);
    if (!text || text->size() > kMaxFileBytes) return LResult::Failed;
    // The declared encoding is used only if the text isn't valid UTF-8, since a file may have been
    // converted without changing its first line. If the conversion fails, the text is read as it
    // is.
    if (const int codePage = FindCodePage(*text); codePage && !IsUtf8(*text))
        text = CodePageTextToUtf8(codePage, *text).value_or(*text);
    task.SetProgress(0.2);
    // The folder of the file is passed on for images that the drawing refers to.
    const LResult result = ParseSvg(task, *text, document, GetParentFolder(path));
    task.SetProgress(0.8);
    return result;
}
