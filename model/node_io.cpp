/*
 * Writes effects, masks and parameters as nested tagged chunks and reads them back. A node of
 * varying type is stored as a record with its type and a body, and the type picks the reader for
 * the body. Lists of effects or masks hold elements without a type, as the list itself settles it.
 * Readers go by tag, pass over tags they don't know and leave a field alone when its chunk is
 * absent.
 */
#include "model/node_io.h"

#include "corelib/text/strings.h"

namespace {

// These numbers stand in the files, so a changed one would make the readers pass over that field
// in files written before.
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

constexpr size_t kNameBytes = 259;  // as much as other versions of the program can hold

// `write` runs between the begin and the close, so whatever it writes, further chunks included,
// ends up inside this one.
template <class Write>
void writeChunk(LChunkFile& file, uint16_t tag, Write write) {
    file.BeginChunk(tag);
    write();
    file.CloseChunk();
}

void writeParameterChunk(MVModelWriter& writer, uint16_t tag, const MVAnimationBase& parameter) {
    writeChunk(writer.file, tag, [&] { WriteParameter(writer, parameter); });
}

// The casts rely on the type the node reports. Other nodes get an empty body, which reads back as
// no node.
void writeBody(MVModelWriter& writer, const MVModelNode& node) {
    if (IsParameter(node.Type())) {
        WriteParameter(writer, static_cast<const MVAnimationBase&>(node));
    } else if (node.Type() == MVNodeType::Effect) {
        WriteEffect(writer, static_cast<const MVEffect&>(node));
    }
}

// The parameter is made as its concrete class, so that the matching overload of ReadParameter is
// called, and handed on as a plain node.
template <class Parameter>
std::unique_ptr<MVModelNode> readNewParameter(MVModelReader& reader, const LChunk& chunk) {
    auto parameter = std::make_unique<Parameter>();
    ReadParameter(reader, chunk, *parameter);
    return parameter;
}

std::unique_ptr<MVModelNode> readBody(MVModelReader& reader, const LChunk& chunk, MVNodeType type) {
    switch (type) {
        case MVNodeType::Number: return readNewParameter<MVNumberParameter>(reader, chunk);
        case MVNodeType::Color: return readNewParameter<MVColorParameter>(reader, chunk);
        case MVNodeType::Integer: return readNewParameter<MVIntegerParameter>(reader, chunk);
        case MVNodeType::Gradient: return readNewParameter<MVGradientParameter>(reader, chunk);
        case MVNodeType::Effect: {
            auto effect = std::make_unique<MVEffect>();
            ReadEffect(reader, chunk, *effect);
            return effect;
        }
        // Null lets the caller drop a node of a type that isn't read here and carry on with the
        // rest.
        default: return nullptr;
    }
}

// The elements of a list whose nodes are all of one type.
template <class Node, class Read>
void readElements(MVModelReader& reader, const LChunk& chunk, MVModelNode& list, Read read) {
    // Reading replaces the list; without this the elements would be added to those already there.
    list.RemoveChildren();
    for (const LChunk& element : chunk) {
        // The node joins the list first and is filled in place, so a field that is absent from its
        // element keeps the value of a new node.
        if (element.tag == kElement) read(reader, element, list.AppendChild(std::make_unique<Node>()));
    }
}

}  // namespace

void WriteNodeRecord(MVModelWriter& writer, uint16_t tag, const MVModelNode& node) {
    writeChunk(writer.file, tag, [&] {
        // The type has to come before the body, because ReadObject picks the body's reader by the
        // type it has met so far.
        writer.file.WriteInt32(kType, static_cast<int32_t>(node.Type()));
        writeChunk(writer.file, kBody, [&] { writeBody(writer, node); });
    });
}

std::unique_ptr<MVModelNode> ReadObject(MVModelReader& reader, const LChunk& chunk) {
    // A body that comes before any type finds None here and yields no node; the loop then goes on
    // to later fields.
    auto type = MVNodeType::None;
    for (const LChunk& field : chunk) {
        if (field.tag == kType) type = static_cast<MVNodeType>(field.Integer());
        if (field.tag != kBody) continue;
        // The first body that gives a node ends the reading, and fields after it aren't looked at.
        if (auto node = readBody(reader, field, type)) return node;
    }
    return nullptr;
}

void WriteEffect(MVModelWriter& writer, const MVEffect& effect) {
    writer.file.WriteInt32(kEffectId, effect.effectId);
    writer.file.WriteByte(kEffectSelected, effect.selected);
    writer.file.WriteByte(kEffectEnabled, effect.enabled);
    // The parameters of an effect can differ in type, so each goes into a full record with its
    // type, unlike the elements of the lists below.
    writeChunk(writer.file, kEffectParameters, [&] {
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
                // Parameters are replaced as a whole, and only when their chunk is present.
                effect.RemoveChildren();
                for (const LChunk& element : field) {
                    if (element.tag != kElement) continue;
                    auto node = ReadObject(reader, element);
                    // A record may also hold an effect; it is read and then dropped, as only
                    // parameters may be children here.
                    if (node && IsParameter(node->Type())) effect.AppendChild(std::move(node));
                }
                break;
        }
    }
}

// A mask has a fixed set of parameters, told apart by their tags, so they are written without a
// type.
void WriteMask(MVModelWriter& writer, const MVMask& mask) {
    writeParameterChunk(writer, kMaskPath, mask.GetVertexPath());
    writeParameterChunk(writer, kMaskFeather, mask.GetFeather());
    writeParameterChunk(writer, kMaskOpacity, mask.GetOpacity());
    writeParameterChunk(writer, kMaskExpansion, mask.GetExpansion());
    writer.file.WriteByte(kMaskSelected, mask.selected);
    writer.file.WriteByte(kMaskEnabled, mask.enabled);
    // The cut applies to the file alone; the mask in memory keeps its full name.
    writer.file.WriteString(kMaskName, CutText(mask.name, kNameBytes));
}

// Values go into the parameters the mask already owns, so the mask's nodes aren't exchanged.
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

// Writes the elements straight into the chunk that is open: the caller has to begin and close the
// one for the list.
void WriteEffectList(MVModelWriter& writer, const MVEffectList& effects) {
    for (const MVEffect& effect : effects.Effects()) {
        writeChunk(writer.file, kElement, [&] { WriteEffect(writer, effect); });
    }
}

void ReadEffectList(MVModelReader& reader, const LChunk& chunk, MVEffectList& effects) {
    readElements<MVEffect>(reader, chunk, effects, ReadEffect);
}

void WriteMaskList(MVModelWriter& writer, const MVMaskList& masks) {
    for (const MVMask& mask : masks.Masks()) {
        writeChunk(writer.file, kElement, [&] { WriteMask(writer, mask); });
    }
}

void ReadMaskList(MVModelReader& reader, const LChunk& chunk, MVMaskList& masks) {
    readElements<MVMask>(reader, chunk, masks, ReadMask);
}
