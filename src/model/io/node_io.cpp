/*
 * Turns nodes into tagged chunks and back. A node record holds the type and then the body:
 * WriteNodeRecord writes both, and ReadObject uses the type to create the node with MakeNode
 * before ReadBody fills it. WriteBody and ReadBody choose the functions for parameters, objects,
 * items or effects by that type, and objects come back here for their effect and mask lists.
 * Readers go by tag, skip tags they don't know, and leave a value as it was if its field is
 * absent.
 */
#include "model/io/node_io.h"

#include "corelib/text/strings.h"
#include "model/effect_catalogue.h"
#include "model/io/field_io.h"
#include "model/io/item_io.h"
#include "model/io/object_io.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"

namespace {

// Readers match these numbers, so changing one makes them skip that field in projects already
// saved. A number has to be unique only within its container.
enum Tag : uint16_t {
    kType = 2,
    kBody = 3,
    kElement = 4,

    kMaskPath = 64,
    kMaskFeather = 65,
    kMaskOpacity = 66,
    kMaskExpansion = 67,
    kMaskSelected = 68,
    kMaskName = 149,
    kMaskEnabled = 150,

    kEffectId = 134,
    kEffectSelected = 135,
    kEffectParameters = 136,
    kEffectEnabled = 151,
};

// The type alone decides the cast, so Type() must agree with the real class. A type that passes
// none of the tests gets an empty body. Keep the tests the same as in ReadBody, or a body would be
// read by the wrong function.
void WriteBody(MVModelWriter& writer, const MVModelNode& node) {
    if (IsParameter(node.Type())) WriteParameter(writer, static_cast<const MVAnimationBase&>(node));
    if (IsObject(node.Type())) WriteObjectFields(writer, static_cast<const MVObject&>(node));
    if (IsItem(node.Type())) WriteItemFields(writer, static_cast<const MVProjectItem&>(node));
    if (node.Type() == MVNodeType::Effect) WriteEffect(writer, static_cast<const MVEffect&>(node));
}

void ReadBody(MVModelReader& reader, const LChunk& chunk, MVModelNode& node) {
    if (IsParameter(node.Type())) ReadParameter(reader, chunk, static_cast<MVAnimationBase&>(node));
    if (IsObject(node.Type())) ReadObjectFields(reader, chunk, static_cast<MVObject&>(node));
    if (IsItem(node.Type())) ReadItemFields(reader, chunk, static_cast<MVProjectItem&>(node));
    if (node.Type() == MVNodeType::Effect) ReadEffect(reader, chunk, static_cast<MVEffect&>(node));
}

// Creates a node of any type that has its own record.
std::unique_ptr<MVModelNode> MakeNode(MVNodeType type) {
    switch (type) {
        case MVNodeType::CompositionItem: return std::make_unique<MVSourceComposition>();
        case MVNodeType::ImageItem: return std::make_unique<MVImageSource>();
        case MVNodeType::VideoItem: return std::make_unique<MVVideoSource>();
        case MVNodeType::AudioItem: return std::make_unique<MVAudioSource>();
        case MVNodeType::CompositionObject: return std::make_unique<MVObjectComposition>();
        // Media objects are built around a blank source here; ReadFieldOfKind in object_io.cpp
        // later fills that source through GetSource().
        case MVNodeType::ImageObject: return std::make_unique<MVObjectImage>(MVImageSource());
        case MVNodeType::VideoObject: return std::make_unique<MVObjectVideo>(MVVideoSource());
        case MVNodeType::ShapeObject: return std::make_unique<MVObjectShape>();
        case MVNodeType::TextObject: return std::make_unique<MVObjectText>();
        case MVNodeType::SoundObject: return std::make_unique<MVObjectSound>(MVAudioSource());
        case MVNodeType::NullObject: return std::make_unique<MVObjectNull>("");
        case MVNodeType::Number: return std::make_unique<MVNumberParameter>();
        case MVNodeType::Color: return std::make_unique<MVColorParameter>();
        case MVNodeType::Integer: return std::make_unique<MVIntegerParameter>();
        case MVNodeType::Gradient: return std::make_unique<MVGradientParameter>();
        case MVNodeType::Effect: return std::make_unique<MVEffect>();
        // ReadObject passes over the body of such a record, so a new node type needs a case here
        // before it can be loaded.
        default: return nullptr;
    }
}

// Reads a list whose elements have one type.
template <class Node, class Read>
void ReadElements(MVModelReader& reader, const LChunk& chunk, MVModelNode& list, Read read) {
    // Clearing first keeps elements that the list already held from mixing with the stored ones.
    // Each node joins the list before it is read, so it is filled in place.
    list.RemoveChildren();
    for (const LChunk& element : chunk) {
        if (element.tag == kElement) read(reader, element, list.AppendChild(std::make_unique<Node>()));
    }
}

// Updates effects of older projects: adds new parameters, and disables keys that are ignored.
void UpdateParameters(MVEffect& effect) {
    // A fresh effect with the same id serves as the model. If it has parameters 1, 2 and 3 and the
    // project stored only 1 and 2, a clone of 3 is appended with its initial value. Without a
    // catalogue, or with an id it can't create, the effect stays as it was read.
    const MVEffectCatalogue* const catalogue = GetEffectCatalogue();
    const auto usual = catalogue ? catalogue->CreateEffect(effect.effectId) : nullptr;
    if (!usual) return;
    for (const auto& child : usual->GetChildren()) {
        auto* const parameter = As<MVAnimationBase>(effect.FindById(child->Id()));
        if (!parameter) {
            effect.AppendChild(child->Clone());
        } else if (!parameter->HasKeys()) {
            // A parameter that already has keys keeps its own setting. The cast relies on the
            // children of a catalogue effect being parameters.
            parameter->allowsKeys = static_cast<const MVAnimationBase&>(*child).allowsKeys;
        }
    }
}

}  // namespace

void WriteNodeRecord(MVModelWriter& writer, uint16_t tag, const MVModelNode& node) {
    writer.file.WriteContainer(tag, [&] {
        // The type has to come before the body, because ReadObject goes through the fields once
        // and must know what to create when it meets the body.
        writer.file.WriteInt32(kType, static_cast<int32_t>(node.Type()));
        writer.file.WriteContainer(kBody, [&] { WriteBody(writer, node); });
    });
}

std::unique_ptr<MVModelNode> ReadObject(MVModelReader& reader, const LChunk& chunk, bool (*accepts)(MVNodeType)) {
    auto type = MVNodeType::None;
    for (const LChunk& field : chunk) {
        if (field.tag == kType) type = static_cast<MVNodeType>(field.Integer());
        // A body that comes before its type is skipped, since the type is still None then. Testing
        // the type before creating the node drops records that don't belong in the caller's list,
        // such as an item among the parameters of an effect.
        if (field.tag != kBody || !accepts(type)) continue;
        auto node = MakeNode(type);
        if (!node) continue;
        ReadBody(reader, field, *node);
        return node;
    }
    return nullptr;
}

void WriteEffect(MVModelWriter& writer, const MVEffect& effect) {
    writer.file.WriteInt32(kEffectId, effect.effectId);
    writer.file.WriteByte(kEffectSelected, effect.selected);
    writer.file.WriteByte(kEffectEnabled, effect.enabled);
    writer.file.WriteContainer(kEffectParameters, [&] {
        // Parameters differ in type, so each needs a full node record, unlike the elements of
        // effect and mask lists.
        for (const auto& parameter : effect.GetChildren()) WriteNodeRecord(writer, kElement, *parameter);
    });
}

void ReadEffect(MVModelReader& reader, const LChunk& chunk, MVEffect& effect) {
    for (const LChunk& field : chunk) {
        switch (field.tag) {
            case kEffectId: effect.effectId = static_cast<int32_t>(field.Integer()); break;
            case kEffectSelected: effect.selected = field.Integer(); break;
            case kEffectEnabled: effect.enabled = field.Integer(); break;
            case kEffectParameters:
                // The stored parameters replace those present instead of being added to them.
                effect.RemoveChildren();
                for (const LChunk& element : field) {
                    if (element.tag != kElement) continue;
                    // A parameter that can't be created is left out, and the rest of the list is
                    // still read.
                    if (auto node = ReadObject(reader, element, IsParameter)) effect.AppendChild(std::move(node));
                }
                break;
        }
    }
    // Runs after the loop because it needs both the id and the complete parameters, in whatever
    // order they were stored. It also fills in an effect that had no parameter chunk at all.
    UpdateParameters(effect);
}

void WriteMask(MVModelWriter& writer, const MVMask& mask) {
    WriteParameterChunk(writer, kMaskPath, mask.GetVertexPath());
    WriteParameterChunk(writer, kMaskFeather, mask.GetFeather());
    WriteParameterChunk(writer, kMaskOpacity, mask.GetOpacity());
    WriteParameterChunk(writer, kMaskExpansion, mask.GetExpansion());
    writer.file.WriteByte(kMaskSelected, mask.selected);
    writer.file.WriteByte(kMaskEnabled, mask.enabled);
    // Only the stored copy of the name is shortened; the mask in memory keeps its full name.
    writer.file.WriteString(kMaskName, CutText(mask.name, kStoredNameBytes));
}

void ReadMask(MVModelReader& reader, const LChunk& chunk, MVMask& mask) {
    for (const LChunk& field : chunk) {
        switch (field.tag) {
            case kMaskPath: ReadParameter(reader, field, mask.GetVertexPath()); break;
            case kMaskFeather: ReadParameter(reader, field, mask.GetFeather()); break;
            case kMaskOpacity: ReadParameter(reader, field, mask.GetOpacity()); break;
            case kMaskExpansion: ReadParameter(reader, field, mask.GetExpansion()); break;
            case kMaskSelected: mask.selected = field.Integer(); break;
            case kMaskEnabled: mask.enabled = field.Integer(); break;
            case kMaskName: mask.name = field.Text(); break;
        }
    }
}

void WriteEffectList(MVModelWriter& writer, const MVEffectList& effects) {
    for (const MVEffect& effect : effects.Effects()) {
        // No type is stored, since ReadEffectList creates an MVEffect for each element. The order
        // in the file is the order of the list.
        writer.file.WriteContainer(kElement, [&] { WriteEffect(writer, effect); });
    }
}

void ReadEffectList(MVModelReader& reader, const LChunk& chunk, MVEffectList& effects) {
    ReadElements<MVEffect>(reader, chunk, effects, ReadEffect);
}

void WriteMaskList(MVModelWriter& writer, const MVMaskList& masks) {
    for (const MVMask& mask : masks.Masks()) {
        writer.file.WriteContainer(kElement, [&] { WriteMask(writer, mask); });
    }
}

void ReadMaskList(MVModelReader& reader, const LChunk& chunk, MVMaskList& masks) {
    ReadElements<MVMask>(reader, chunk, masks, ReadMask);
}
