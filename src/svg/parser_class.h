// Turns the elements of a drawing into shapes. Its functions are in parser.cpp, which reads the elements, in
// parser_looks.cpp, which makes their fills, and in parser_layers.cpp, which makes what several shapes share: clip
// paths, masks, filters and opacity.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "svg/areas.h"
#include "svg/blurs.h"
#include "svg/definitions.h"
#include "svg/document.h"
#include "svg/filters.h"
#include "svg/markers.h"
#include "svg/paints.h"
#include "svg/soft_masks.h"
#include "svg/style.h"

constexpr double kSvgFarthest = 1e9;  // shapes that reach farther are damaged, and are left out

struct LSvgCut {                    // hides what lies outside of the path
    LPathBuilder path;              // as a part of the box around the shapes
    platform::Affine fromBox = {};  // then moves it, in the element's coordinates
    std::string_view shape = {};    // in place of the path: that of a style sheet
    double fontSize = 0;            // for this shape
};

struct LSvgGroup {  // shapes that are transparent or blended together, so that they don't show through each other
    double opacity = 1;
    LBlendMode blend = LBlendMode::Normal;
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
    LResult AddDrawing(const LXmlNode& element, std::string_view text, LSvgStyle& style);
    LResult ReadText(const LXmlNode& element, LSvgStyle& style);
    LResult ReadWebText(const LXmlNode& element, LSvgStyle& style);

    LResult Apply(const LXmlNode& element, LSvgStyle& style);
    LResult ApplyClipPath(const LXmlNode& element, LSvgStyle& style);
    void AddFrame(const LXmlNode& element, std::string_view units, LSvgStyle& style);
    void AddCut(LPathBuilder path, bool isInBox, LSvgStyle& style, const platform::Affine& fromBox = {});
    bool IsMaskedByItself(const LXmlNode& mask) const;
    LResult ApplyMask(const LXmlNode& element, LSvgStyle& style);
    bool CanFollow(const LXmlNode& target) const;  // false if the references form a circle, or are too many
    bool AddCost(const LXmlNode& element);
    static constexpr size_t kMaxLayers = 8;  // inside each other
    struct Layer {                           // shapes that are masked or blurred together
        size_t first;
        std::variant<LSvgSoftMask, LSvgBlur, LSvgFilter, LSvgCut, LSvgGroup> effect;
        platform::Affine place;                              // from the element's coordinates to the document's
        std::shared_ptr<const LPathBuilder> clip = nullptr;  // of a blur
        platform::Bounds box = kNoSvgBox;                    // of its shapes, without their lines

        platform::Affine PlaceBox() const;
    };
    struct Filter {
        std::optional<LSvgBlur> blur;
        bool isOther = false;  // it can be painted, too
        bool hidesShapes = false;
    };
    const Filter& GetFilter(const LXmlNode& element);
    void AddToBoxes(const platform::Bounds& box, const platform::Affine& toDocument);
    void FinishLayer(Layer& layer);
    void Finish(LSvgCut& cut, const Layer& layer);
    void Finish(LSvgSoftMask& mask, const Layer& layer);
    void Finish(const LSvgFilter& filter, const Layer& layer);
    void Finish(const LSvgBlur& blur, const Layer& layer);
    void Finish(const LSvgGroup& group, const Layer& layer);
    void ReplaceByImage(size_t first, std::optional<LSvgShape> image);  // all shapes from the first one on
    bool AddPencilStroke(const LXmlNode& element, LSvgStyle& style);
    LResult AddMarkers(const std::vector<LSvgCorner>& corners, const LSvgStyle& style);
    void AddToClip(const LPathBuilder& outline);
    void AddToMask(const LSvgGeometry& geometry, const LSvgStyle& style);
    void AddShape(const LXmlNode& element, LSvgGeometry geometry, const LSvgStyle& style);
    void AddPaintedShape(LSvgShape shape, const LPathBuilder& area, const LSvgStyle& style,
                         const platform::Bounds& box);
    void PaintLine(const LSvgStyle& style, LSvgShape& shape, std::vector<LSvgShape>& edge);
    LSvgPaint MakePaint(const LSvgStyle& style, const LSvgStyle::Paint& paint, const platform::Bounds& box);
    // Makes what a gradient or pattern shows in the area, if a paint can't. Returns false if there is no need for that.
    bool MakeFill(const LSvgStyle& style, const LSvgStyle::Paint& paint, const LPathBuilder& area,
                  const platform::Bounds& box, std::vector<LSvgShape>& shapes);
    bool MakePatternFill(const LSvgStyle& style, const LXmlNode& pattern, const LPathBuilder& clip,
                         const platform::Bounds& box, std::vector<LSvgShape>& shapes);
    const std::vector<LSvgShape>& GetPattern(const LXmlNode& element, platform::Size viewport);
    LSvgStyle MakeStyleInPlace(const LXmlNode& element) const;
    void FinishDocument();
    bool CanPaint() const;
    bool CanPaint(std::span<const LSvgShape> shapes);  // counts them; false if the drawing has painted too much
    void CountPixels(const std::optional<LSvgShape>& painted);

    LTaskContext& task_;
    const std::string folder_;  // contains the images that the drawing refers to; "" if there is none
    LXmlNode tree_;
    LSvgDocument document_;
    LSvgDefinitions definitions_;
    platform::Size sheet_;       // 100 % of the whole drawing
    platform::Point farCorner_;  // the lower right corner of everything that is drawn

    bool isPictavo_ = false;
    int depth_ = 0, drawingDepth_ = 0;  // the latter is that of drawings inside each other
    LPathBuilder* clip_ = nullptr;      // receives the shapes while a clip path or mask is read
    struct Mask {
        bool isRead = false;
        bool byOpacity = false;  // its colours mean nothing
        bool isPlain = true;     // without half-tones, and not too large
        double opacity = 1;      // less only for a single shape
    } mask_;
    std::vector<Layer> layers_;                  // of the elements that are being read
    size_t firstLayer_ = 0;                      // that contains what is read now; others only refer to it
    std::map<const LXmlNode*, Filter> filters_;  // those that have been read
    LSvgGradients gradients_;                    // the same
    std::map<const LXmlNode*, std::vector<LSvgShape>> patterns_;  // the same
    std::vector<const LXmlNode*> references_;                     // elements whose references are being followed
    struct Usage {  // of what is limited; drawings inside of this one share it
        int64_t cost = 0, maxCost = 0, pixels = 0, paintedPixels = 0;
        double coverage = 0;
        size_t tileElementsLeft = 100'000;  // of all repeated patterns; larger ones become a plain colour
    } used_;
};

// What lies inside of both paths. If they are too large to join, the inner one counts.
LPathBuilder IntersectSvgClips(const LPathBuilder& outer, LPathBuilder inner);
void AddSvgClip(LPathBuilder path, LSvgStyle& style);  // an empty path hides everything
void FadeSvgShape(LSvgShape& shape, double opacity);
