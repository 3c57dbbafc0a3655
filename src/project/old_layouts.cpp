/*
 * Rewrites the geometry of a project in place, one composition after the other. For each object,
 * Measure works out two scales from types and sizes: that of its own content, and that of its
 * parent or composition. ConvertObject then maps positions by the outer scale, anchors, masks and
 * shape paths by the inner one, and corrects the object's scale by their ratio. Nothing marks a
 * project as converted, so a second run would shrink it again.
 */
#include "project/old_layouts.h"

#include <algorithm>
#include <numeric>

#include "model/project.h"
#include "model/shape_object.h"

namespace {

constexpr MVPropertyId kBlurRadius{40};
constexpr double kSoftness = 1.5;  // old blurs were stronger by this factor
constexpr double kTextUnit = 0.01;

bool IsValid(LSize size) { return size.width > 0 && size.height > 0; }

// The old units within an object or a composition.
struct Measure {
    MVMatrix toUnits;   // from pixels
    double lengthUnit;  // the length of a pixel as a part of the longer side, for feathers and the like

    static Measure OfComposition(LSize size) {
        const double unit = 1.0 / size.height;
        // At 1920x1080 the pixel (960, 540) goes to (0, 0), and the corner (1920, 1080) to about
        // (0.889, 0.5).
        return {{unit, 0, 0, unit, size.width * unit / -2, -0.5}, unit};
    }

    static Measure OfObject(const MVObject& object, LSize composition) {
        const double unit = 1.0 / composition.height;
        const LSize source = object.GetSourceFormat().GetSize();
        // May be 0 for an object without a usable source; the cases that divide by it check
        // IsValid first.
        const double longerSide = std::max(source.width, source.height);
        switch (object.Type()) {
            case MVNodeType::ShapeObject:
            case MVNodeType::SoundObject: return OfComposition(composition);
            case MVNodeType::TextObject: return {{.a = kTextUnit, .d = kTextUnit}, unit};
            case MVNodeType::ImageObject:
            case MVNodeType::VideoObject:
                if (IsValid(source)) {
                    Measure image;
                    image.toUnits = GetImageSourceMatrix(source);
                    image.lengthUnit = image.toUnits.a * source.width / longerSide;
                    return image;
                }
                break;
            case MVNodeType::CompositionObject:
                if (IsValid(source)) {
                    const double part = 1 / longerSide;
                    return {{part, 0, 0, part, source.width * part / -2, source.height * part / -2}, part};
                }
                break;
            default: break;
        }
        // Also reached by images, videos and compositions whose source has no valid size: they are
        // scaled like the composition, but their origin stays where it was.
        return {{.a = unit, .d = unit}, unit};
    }
};

void MapPoints(MVPointParameter& points, const MVMatrix& matrix) {
    // Offsets are differences between points, so the matrix's shift of the origin must not be
    // added to them.
    points.MapValues([&](MVPoint point) { return matrix.map(point); },
                     [&](MVPoint offset) { return matrix.mapOffset(offset); });
}

void Multiply(MVNumberParameter& number, double factor) {
    const auto scaled = [&](double value) { return value * factor; };
    number.MapValues(scaled, scaled);
}

void ConvertObject(MVObject& object, const Measure& own, const Measure& outside) {
    MVTransform& transform = object.GetTransform();
    // An own pixel now measures own.toUnits.a, and must still cover the same part of the outside.
    // For a text at height 1080 that gives (1 / 1080) / 0.01, so a scale of 1 becomes about 0.093.
    const double growth = outside.toUnits.a / own.toUnits.a;
    MapPoints(transform.GetPosition(), outside.toUnits);
    MapPoints(transform.GetAnchor(), own.toUnits);
    MapPoints(transform.GetScale(), {.a = growth, .d = growth});

    const auto convertLength = [&](MVNumberParameter& length, double factor) {
        // The stored value is a part of the range's maximum, so it becomes pixels first: 0.25 of a
        // maximum of 100 is 25 pixels, at a length unit of 1/1000 then 0.025.
        Multiply(length, length.range.maximum * own.lengthUnit * factor);
    };
    for (MVMask& mask : object.GetMasks().Masks()) {
        mask.GetVertexPath().Transform(own.toUnits);
        if (object.Type() == MVNodeType::TextObject) continue;
        convertLength(mask.GetExpansion(), 1);
        convertLength(mask.GetFeather(), kSoftness);
    }
    for (MVEffect& effect : object.GetEffects().Effects()) {
        MVModelNode* radius = effect.effectId == EffectBlurSharpen ? effect.FindById(kBlurRadius) : nullptr;
        // The cast below is valid only for a number, and the effect may lack this parameter.
        if (radius && radius->Type() == MVNodeType::Number) {
            convertLength(static_cast<MVNumberParameter&>(*radius), kSoftness);
        }
    }
    if (object.Type() == MVNodeType::ShapeObject) {
        auto& shape = static_cast<MVObjectShape&>(object);
        shape.GetVertexPath().Transform(own.toUnits);
        Multiply(shape.GetStrokeWidth(), own.lengthUnit);
    }
}

}  // namespace

void ConvertOldLayout(MVProject& project) {
    for (const auto& composition : project.compositions) {
        const LSize size = composition->format.GetSize();
        // Without a size there is no scale to divide by; such a composition and its objects stay
        // as they are.
        if (!IsValid(size)) continue;
        const int divisor = std::gcd(size.width, size.height);
        composition->aspect = {size.width / divisor, size.height / divisor};
        composition->viewOffset = {};
        composition->viewZoom = 1;
        for (MVObject& object : composition->Objects()) {
            // Measures depend on type, source format and composition size, not on the transforms
            // changed here, so parents and children may come in either order.
            const MVObject* parent = composition->FindParentObject(object);
            ConvertObject(object, Measure::OfObject(object, size),
                          parent ? Measure::OfObject(*parent, size) : Measure::OfComposition(size));
        }
    }
}
