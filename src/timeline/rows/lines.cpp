/*
 * Flattens the objects of a composition into the lines of the timeline, and leads from a line back
 * to the model. LineList walks the objects in their order and adds the first line of a row before
 * it asks whether the row is unfolded, so folded rows keep their heading. Lines hold serials
 * instead of pointers; FindRowNode and FindParameter look the nodes up when they are needed and
 * return null for those that are gone. IsRowSelected uses the same lookup for single effects and
 * masks.
 */
#include "timeline/rows/lines.h"

#include <algorithm>
#include <span>

#include "effects/records/effect_types.h"
#include "model/shape_object.h"
#include "model/text_object.h"

namespace {

// The signal line takes the room of four ordinary lines.
constexpr int kSoundHeight = 4;

// The tables below give the order on screen. A property that the owner doesn't have is left out by
// AddProperties, so a table may list more than an object offers.
struct PropertyRow {
    const char* caption;
    MVPropertyEditor editor;
    MVPropertyId parameter;
};
using enum MVPropertyEditor;

constexpr PropertyRow kTransform[] = {
    {"Привязка", Point, MVPropertyId::Anchor},        {"Позиция", Point, MVPropertyId::Position},
    {"Масштаб", Scale, MVPropertyId::Scale},          {"Вращение", Rotation, MVPropertyId::Rotation},
    {"Прозрачность", Percent, MVPropertyId::Opacity},
};
// Holds both kinds of fill; AddShape drops the one that isn't in use.
constexpr PropertyRow kShape[] = {
    {"Сплошная заливка", Fill, MVPropertyId::FillColor},
    {"Заливка градиентом", Gradient, MVPropertyId::Gradient},
    {"Путь", Path, MVPropertyId::VertexPath},
    {"Контур", Outline, MVPropertyId::StrokeColor},
    {"Толщина", Value, MVPropertyId::StrokeWidth},
};
constexpr PropertyRow kText[] = {
    {"Текст источника", SourceText, MVPropertyId::Text},
    {"Цвет", Colour, MVPropertyId::FillColor},
    {"Контур", Outline, MVPropertyId::StrokeColor},
    {"Толщина", Value, MVPropertyId::StrokeWidth},
};
// The animation properties are in tables of their own, because AddText adds them depending on the
// animation mode.
constexpr PropertyRow kTextAnimation[] = {{"Анимация текста", Value, MVPropertyId::TextAnimation}};
constexpr PropertyRow kTextMotion[] = {
    {"Минимальный интервал", Value, MVPropertyId::TextMotionStart},
    {"Максимальный интервал", Value, MVPropertyId::TextMotionEnd},
};
constexpr PropertyRow kTextWave[] = {
    {"Ширина волны", Value, MVPropertyId::TextWaveLength},
    {"Высота волны", Value, MVPropertyId::TextWaveHeight},
};
constexpr PropertyRow kVolume[] = {{"Звук", Volume, MVPropertyId::Volume}};
constexpr PropertyRow kMask[] = {
    {"Путь", Path, MVPropertyId::MaskPath},
    {"Перо", Value, MVPropertyId::MaskFeather},
    {"Прозрачность", Percent, MVPropertyId::MaskOpacity},
    {"Развернуть", Value, MVPropertyId::MaskExpansion},
};

MVPropertyEditor GetEffectEditor(MVNodeType parameter) {
    switch (parameter) {
        case MVNodeType::Number: return Effect;
        case MVNodeType::Integer: return Integer;
        case MVNodeType::Color: return Colour;
        case MVNodeType::Gradient: return Gradient;
        // None marks a parameter that gets no line. AddEffects must skip it, since a line with the
        // editor None would pass for the first line of a row.
        default: return None;
    }
}

// Gathers the lines for a single list. It keeps a reference to the set of unfolded rows, which
// must outlive it, and Take hands the lines over, so it comes last.
class LineList {
public:
    explicit LineList(const MVUnfoldedRows& unfolded) : unfolded_(unfolded) {}

    // The order of the calls is the order on screen: transform, shape or text, sound, effects,
    // masks. If the object is folded, its name is its only line.
    void AddObject(const MVObject& object) {
        const MVRowId row{object.Serial()};
        if (!AddRow(row, 1, object.GetName())) return;
        const bool isSound = object.Type() == MVNodeType::SoundObject;
        // Objects that are nothing but sound get neither transform nor mask lines, though they can
        // have effects.
        if (!isSound) AddProperties(row, object.GetTransform(), kTransform);
        if (const auto* shape = As<MVObjectShape>(&object)) AddShape(row, *shape);
        if (const auto* text = As<MVObjectText>(&object)) AddText(row, *text);
        if (object.HasSound()) {
            AddProperties(row, object, kVolume);
            // Added without AddRow, as it has nothing to unfold. Its editor is None, so IsRow is
            // true for it, and the kind Sound keeps it from being taken for the object's own line.
            lines_.push_back({{row.object, MVRowId::Sound}, 2, "Сигнал", None, 0, kSoundHeight});
        }
        AddEffects(object);
        if (!isSound) AddMasks(object);
    }

    std::vector<MVTimelineLine> Take() { return std::move(lines_); }

private:
    // Returns true if the row is unfolded, so that its lines have to be added.
    bool AddRow(const MVRowId& row, int level, std::string caption) {
        // Editor and parameter keep their defaults, None and 0, which is what marks the first line
        // of a row.
        lines_.push_back({row, level, std::move(caption)});
        return unfolded_.contains(row);
    }

    void AddProperties(const MVRowId& row, const MVModelNode& owner, std::span<const PropertyRow> rows) {
        for (const PropertyRow& property : rows) {
            const MVModelNode* const parameter = owner.FindById(property.parameter);
            if (parameter) {
                // Properties are one level below their row: 2 for those of an object, 4 for those
                // of a mask.
                lines_.push_back({row, GetLevel(row) + 1, property.caption, property.editor, parameter->Serial()});
            }
        }
    }

    void AddShape(const MVRowId& row, const MVObjectShape& shape) {
        const bool isGradient = shape.fillKind == MVObjectShape::Gradient;
        for (const PropertyRow& property : kShape) {
            // A shape without a fill isn't a gradient either, so it keeps the colour line, where
            // the missing fill can be shown.
            if (property.parameter == (isGradient ? MVPropertyId::FillColor : MVPropertyId::Gradient)) continue;
            // Passes a span of one entry, so that the lookup and the level stay in AddProperties.
            AddProperties(row, shape, {&property, 1});
        }
    }

    // The mode decides how many lines follow the basic ones: with None there are no more, with
    // Motion or Wave the animation line and two further ones.
    void AddText(const MVRowId& row, const MVObjectText& text) {
        AddProperties(row, text, kText);
        if (text.animationMode != MVTextAnimation::None) AddProperties(row, text, kTextAnimation);
        if (text.animationMode == MVTextAnimation::Motion) AddProperties(row, text, kTextMotion);
        if (text.animationMode == MVTextAnimation::Wave) AddProperties(row, text, kTextWave);
    }

    void AddEffects(const MVObject& object) {
        const auto effects = object.GetEffects().Effects();
        // The test for an empty list has to come first, since AddRow adds the heading as a side
        // effect. An object without effects thus gets no heading.
        if (effects.empty() || !AddRow({object.Serial(), MVRowId::Effects}, 2, "Эффекты")) return;
        for (const MVEffect& effect : effects) {
            const MVRowId row{object.Serial(), MVRowId::Effect, effect.Serial()};
            const char* const name = effect.effectId == EffectColorAdjust ? "Яркость" : GetEffectName(effect.effectId);
            // A folded effect has its name line by now; `continue` skips just its parameters.
            if (!AddRow(row, 3, name)) continue;
            for (const auto& parameter : effect.GetChildren()) {
                const MVPropertyEditor editor = GetEffectEditor(parameter->Type());
                if (editor == None) continue;
                lines_.push_back({row, 4, GetEffectParameterCaption(parameter->Id()), editor, parameter->Serial()});
            }
        }
    }

    void AddMasks(const MVObject& object) {
        const auto masks = object.GetMasks().Masks();
        if (masks.empty() || !AddRow({object.Serial(), MVRowId::Masks}, 2, "Маски")) return;
        for (const MVMask& mask : masks) {
            const MVRowId row{object.Serial(), MVRowId::Mask, mask.Serial()};
            // The level 3 given here must agree with GetLevel, from which AddProperties derives
            // the level of the lines below.
            if (AddRow(row, 3, mask.name)) AddProperties(row, mask, kMask);
        }
    }

    // Covers the rows that are passed to AddProperties, which are objects and single masks. The
    // headings on level 2 give their level to AddRow directly.
    static int GetLevel(const MVRowId& row) { return row.kind == MVRowId::Object ? 1 : 3; }

    const MVUnfoldedRows& unfolded_;
    std::vector<MVTimelineLine> lines_;
};

}  // namespace

std::vector<MVTimelineLine> ListTimelineLines(const MVSourceComposition& composition, const MVUnfoldedRows& unfolded) {
    LineList lines(unfolded);
    for (const MVObject& object : composition.Objects()) lines.AddObject(object);
    return lines.Take();
}

// Sound has no node of its own, so its row leads to the object. A single effect or mask is
// searched by serial within the object, and is null once that serial no longer exists.
MVModelNode* FindRowNode(const MVSourceComposition& composition, const MVRowId& row) {
    MVObject* const object = composition.FindObject(row.object);
    if (!object) return nullptr;
    switch (row.kind) {
        case MVRowId::Object:
        case MVRowId::Sound: return object;
        case MVRowId::Effects: return &object->GetEffects();
        case MVRowId::Masks: return &object->GetMasks();
        case MVRowId::Effect:
        case MVRowId::Mask: return object->FindBySerial(row.part);
    }
    return nullptr;
}

// Takes a null object, so that the result of FindObject can be passed on unchecked. The cast gives
// callers a parameter they can change even if they hold the object as const.
MVAnimationBase* FindParameter(const MVObject* object, const MVTimelineLine& line) {
    return object ? As<MVAnimationBase>(const_cast<MVModelNode*>(object->FindBySerial(line.parameter))) : nullptr;
}

bool IsClip(const MVObject& object) {
    return object.Type() == MVNodeType::CompositionObject || object.Type() == MVNodeType::VideoObject ||
           object.Type() == MVNodeType::SoundObject;
}

// The row "all effects" is never selected; the row "all masks" is selected if every mask is.
bool IsRowSelected(const MVSourceComposition& composition, const MVRowId& row) {
    const MVObject* const object = composition.FindObject(row.object);
    // Handles the missing object and the object row together: null gives false, an object gives
    // its own flag.
    if (!object || row.kind == MVRowId::Object) return object && object->selected;
    const bool isOfEffects = row.kind == MVRowId::Effects || row.kind == MVRowId::Effect;
    const MVSelectionMode mode = isOfEffects ? MVSelectionMode::Effects : MVSelectionMode::Masks;
    // The flags of effects and masks count only while their object is the edited one and the mode
    // matches; otherwise a part can carry the flag without its row looking selected.
    if (row.kind == MVRowId::Sound || composition.GetSelectionMode() != mode || composition.GetEditedObject() != object)
        return false;
    switch (row.kind) {
        // In effects mode this heading counts as selected while no single effect is. That is the
        // state in which SelectParts leaves the list after a click on the heading.
        case MVRowId::Effects: return std::ranges::none_of(object->GetEffects().Effects(), &MVEffect::selected);
        case MVRowId::Masks: return std::ranges::all_of(object->GetMasks().Masks(), &MVMask::selected);
        default: break;
    }
    // Only single effects and masks get here, which is what the casts below rely on.
    const MVModelNode* const node = FindRowNode(composition, row);
    return node &&
           (isOfEffects ? static_cast<const MVEffect*>(node)->selected : static_cast<const MVMask*>(node)->selected);
}
