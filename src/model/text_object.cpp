/*
 * Turns a keyed, formatted text and its animation settings into a drawing for a given time.
 * GetLayout gathers the values that decide the picture; LayoutAtTime compares them with those
 * behind the kept drawing and lays out again only when they differ. Bounds are read off that same
 * drawing, so asking for them at another time can replace what an earlier LayoutAtTime returned.
 */
#include "model/text_object.h"

#include <algorithm>

#include "corelib/text/strings.h"
#include "model/composition.h"

namespace {

constexpr MVPropertyId kAnimationParameters[] = {MVPropertyId::TextAnimation, MVPropertyId::TextWaveLength,
                                                 MVPropertyId::TextWaveHeight, MVPropertyId::TextMotionStart,
                                                 MVPropertyId::TextMotionEnd};

// A box 250 wide in the drawing is 2.5 wide in the composition.
constexpr double kUnit = 0.01;             // size of an outline's unit in the composition
constexpr double kUsualAspect = 16.0 / 9;  // for texts outside of a composition

}  // namespace

MVObjectText::MVObjectText(std::string name, MVPoint position) : MVObject(MVNodeType::TextObject, std::move(name)) {
    using Range = MVAnimationBase::Range;
    const auto addNumber = [&](MVPropertyId id, Range range, double value) {
        AppendChild(std::make_unique<MVNumberParameter>(id, range, value));
    };
    // The order must match the places in the header's accessors: Text at 4 up to StrokeWidth at 7,
    // then the animation parameters at 8 plus their id's distance from TextAnimation.
    AppendChild(std::make_unique<MVTextParameter>(MVPropertyId::Text));
    AppendChild(std::make_unique<MVColorParameter>(MVPropertyId::FillColor, Range{0, 1}));
    AppendChild(std::make_unique<MVColorParameter>(MVPropertyId::StrokeColor, Range{0, 1}, MVColor{0, 128 / 255.0, 0}));
    addNumber(MVPropertyId::StrokeWidth, {0, 10000}, 0);  // hundredths of a unit, as users see the widths of shapes
    addNumber(MVPropertyId::TextAnimation, {0, 1, 100}, 0);
    addNumber(MVPropertyId::TextWaveLength, {1, 100}, 1);
    addNumber(MVPropertyId::TextWaveHeight, {1, 5, 100}, 1.5);
    addNumber(MVPropertyId::TextMotionStart, {0, 100}, 0);
    addNumber(MVPropertyId::TextMotionEnd, {0, 100}, 0);
    GetTransform().GetPosition().constant = position;
}

// laidOut_ and drawing_ aren't copied, so a copy lays out its text itself unless SwapDrawing hands
// it a drawing.
MVObjectText::MVObjectText(const MVObjectText& other, MVCopy copy)
    : MVObject(other, copy),
      font(other.font),
      alignment(other.alignment),
      alignedEdge(other.alignedEdge),
      animationMode(other.animationMode),
      customName(other.customName),
      furtherLayout(other.furtherLayout),
      layoutFlag(other.layoutFlag) {
    if (copy != MVCopy::New) layoutTimeLock = other.layoutTimeLock;
}

std::unique_ptr<MVModelNode> MVObjectText::Clone(MVCopy copy) const {
    return std::make_unique<MVObjectText>(*this, copy);
}

void MVObjectText::SetName(std::string name) {
    customName = true;
    MVObject::SetName(std::move(name));
}

void MVObjectText::UpdateName() {
    if (customName) return;
    const auto keys = GetText().Keys();
    const MVString& first = keys.empty() ? GetText().constant : keys.front().value;  // later keys don't change the name
    // Trimming first skips blank lines at the top; trimming again cleans the ends of the line that
    // was found.
    const std::string line(TrimWhitespace(FirstLine(TrimWhitespace(first.GetText()))));
    // Calls the base class, since this class's SetName would set customName and end the automatic
    // naming.
    MVObject::SetName(line.empty() ? "Текст" : line);
}

MVRectangle MVObjectText::GetBoundsAtTime(double time) const {
    const MVTextDrawing& drawing = LayoutAtTime(time);
    if (drawing.IsEmpty()) return {};
    const platform::Bounds box = drawing.GetBounds(GetStrokeWidth().GetValueAtTime(time));
    return {box.left * kUnit, box.top * kUnit, box.right * kUnit, box.bottom * kUnit};
}

MVRectangle MVObjectText::GetExtent() const {
    std::vector<double> times = GetText().CopyKeyTimes();
    const auto add = [&](const MVNumberParameter& parameter) {
        for (const double time : parameter.CopyKeyTimes()) times.push_back(time);
    };
    add(GetStrokeWidth());
    for (const MVPropertyId id : kAnimationParameters) add(GetTextAnimParam(id));
    MVRectangle extent = UniteBounds(times);
    if (animationMode == MVTextAnimation::Wave) {  // makes room for the height of the wave
        // A letter can peak between two keys, so the largest rise is taken off the top: height 1.5
        // with a pixel size of 20 gives 10, or 0.1 after scaling.
        double rise = 0;
        // Without keys the list is empty; time 0 makes the loop see the constant values.
        times.push_back(0);
        for (const double time : times) {
            const double height = GetTextAnimParam(MVPropertyId::TextWaveHeight).GetValueAtTime(time);
            for (const MVTextRun& run : ListTextRuns(GetText().GetValueAtTime(time), font)) {
                rise = std::max(rise, (height - 1) * run.font.GetPixelSize());
            }
        }
        extent.top -= rise * kUnit;
    }
    return extent;
}

bool MVObjectText::UsesProperty(MVPropertyId id) const {
    using enum MVPropertyId;
    switch (id) {
        case TextAnimation: return animationMode != MVTextAnimation::None;
        case TextWaveLength:
        case TextWaveHeight: return animationMode == MVTextAnimation::Wave;
        case TextMotionStart:
        case TextMotionEnd: return animationMode == MVTextAnimation::Motion;
        default: return true;
    }
}

MVObjectText::Layout MVObjectText::GetLayout(double time) const {
    const auto valueOf = [&](MVPropertyId id) { return GetTextAnimParam(id).GetValueAtTime(time); };
    Layout layout = {.text = GetText().GetValueAtTime(time), .font = font, .alignment = alignment, .edge = alignedEdge};
    // Returning here leaves mode None, progress 1 and shift 0, but the aligned edge still counts.
    if (layoutTimeLock) return layout;
    const double progress = valueOf(MVPropertyId::TextAnimation);
    switch (animationMode) {
        case MVTextAnimation::Motion: {
            const double start = valueOf(MVPropertyId::TextMotionStart);
            // From start 100 to end 0, a progress of 0.25 gives 75 percent; at an aspect of 16:9
            // the shift is 0.75 * 1.778 / 0.01, about 133.
            const double percent = start + progress * (valueOf(MVPropertyId::TextMotionEnd) - start);
            const bool isInComposition = Parent() && Parent()->Type() == MVNodeType::CompositionItem;
            const double width =
                isInComposition ? static_cast<MVSourceComposition*>(Parent())->GetAspect() : kUsualAspect;
            layout.shift = percent / 100 * width / kUnit;
            break;
        }
        // Values are filled in just for the mode that uses them, so keys of an unused parameter
        // don't cause a new layout.
        case MVTextAnimation::Wave:
            layout.animation.length = valueOf(MVPropertyId::TextWaveLength);
            layout.animation.height = valueOf(MVPropertyId::TextWaveHeight);
            [[fallthrough]];
        case MVTextAnimation::Typewriter:
            layout.animation.mode = animationMode;
            layout.animation.progress = progress;
            break;
        case MVTextAnimation::None: break;
    }
    return layout;
}

const MVTextDrawing& MVObjectText::LayoutAtTime(double time) const {
    Layout layout = GetLayout(time);
    if (layout != laidOut_) {
        drawing_ = LayoutLines(layout.text, layout.font, layout.alignment, layout.animation, drawing_);
        const double edge = GetAlignedEdge(drawing_, layout.alignment);
        // Measured before the move. A stored edge of 50 and a measured one of 80 move the lines by
        // -30; without a stored edge the difference is 0.
        const double shift = layout.shift + (layout.edge.value_or(edge) - edge);
        if (shift != 0) drawing_.Translate(shift, 0);
        laidOut_ = std::move(layout);
    }
    return drawing_;
}

// Values and drawing must change hands together, because LayoutAtTime returns the drawing as it is
// when the values match.
void MVObjectText::SwapDrawing(MVObjectText& other) {
    std::swap(laidOut_, other.laidOut_);
    std::swap(drawing_, other.drawing_);
}
