/*
 * Stores the fields of objects: first those that all kinds share, then those that WriteKind adds
 * for the kind at hand. Reading handles the shared tags in ReadObjectFields and passes the others
 * to ReadFieldOfKind, which looks at the object's type. Links to parents and compositions are
 * stored as numbers from writer.identities, and reading hands these numbers to reader.identities
 * instead of setting pointers here. Work that depends on several fields, such as giving erased
 * discs their radii, waits until all fields are read.
 */
#include "model/io/object_io.h"

#include <algorithm>

#include "corelib/text/strings.h"
#include "model/io/field_io.h"
#include "model/io/item_io.h"
#include "model/io/node_io.h"
#include "model/io/older_effects_io.h"
#include "model/io/text_object_io.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/time_math.h"

namespace {

// New fields of objects, also those in text_object_io.cpp, take tags from 202 on.
enum Tag : uint16_t {
    kElement = 4,

    kSerial = 142,
    kName = 43,
    kInPoint = 44,
    kOrigin = 45,
    kDuration = 46,
    kTransform = 47,
    kMasks = 49,
    kVolume = 50,
    kSelected = 51,
    kFlags = 52,
    kIdentity = 53,
    kBlendMode = 143,
    kSpeed = 152,
    kEffects = 158,

    kEraserPoints = 177,
    kEraserSizes = 178,
    kIsSketch = 201,   // only if it is one; older versions ignore it
    kStillFrom = 202,  // the same
    kLostEnd = 203,    // the same

    // Fields of the transform.
    kTransformIdentity = 54,
    kAnchor = 55,
    kPosition = 56,
    kScale = 57,
    kKeepsProportions = 58,
    kRotation = 59,
    kOpacity = 60,
    kParent = 61,
    kParentLead = 200,  // older versions ignore it

    // Fields of certain kinds of objects.
    kComposition = 100,
    kImageItem = 146,
    kOlderImageItem = 74,
    kSoundItem = 147,
    kVideoItem = 148,
    kFillKind = 168,
    kFillColor = 75,
    kGradient = 169,
    kGradientStops = 165,
    kVertexPath = 76,
    kStroke = 77,
    kStrokeFields = 78,  // also uses the next two tags
};

// Limits the speed in both directions, so the accepted range is -1000 to 1000.
constexpr double kFastest = 1000;  // far beyond the dialog's limit

void WriteTransform(MVModelWriter& writer, const MVTransform& transform) {
    // The transform has a number of its own besides the object's kIdentity, because a parent link
    // points to a transform and not to an object.
    writer.file.WriteInt64(kTransformIdentity, writer.identities.IdentityOf(&transform));
    WriteParameterChunk(writer, kAnchor, transform.GetAnchor());
    WriteParameterChunk(writer, kPosition, transform.GetPosition());
    WriteParameterChunk(writer, kScale, transform.GetScale());
    writer.file.WriteByte(kKeepsProportions, transform.keepsProportions);
    WriteParameterChunk(writer, kRotation, transform.GetRotation());
    WriteParameterChunk(writer, kOpacity, transform.GetOpacity());
    writer.file.WriteInt64(kParent, writer.identities.IdentityOf(transform.GetParentTransform()));
    // A lead of zero is not written; reading then leaves parentDelay as it was.
    if (const int64_t lead = transform.GetParentLead()) WriteTime(writer.file, kParentLead, lead);
}

void ReadTransform(MVModelReader& reader, const LChunk& chunk, MVTransform& transform) {
    for (const LChunk& field : chunk) {
        switch (field.tag) {
            case kTransformIdentity: reader.identities.RegisterIdentity(field.Integer(), transform); break;
            case kAnchor: ReadParameter(reader, field, transform.GetAnchor()); break;
            case kPosition: ReadParameter(reader, field, transform.GetPosition()); break;
            case kScale: ReadParameter(reader, field, transform.GetScale()); break;
            case kKeepsProportions: transform.keepsProportions = field.Integer(); break;
            case kRotation: ReadParameter(reader, field, transform.GetRotation()); break;
            case kOpacity: ReadParameter(reader, field, transform.GetOpacity()); break;
            // Only the number of the parent is known here, so the link is left to
            // reader.identities.
            case kParent: reader.identities.AddReference(&transform, field.Integer()); break;
            case kParentLead: transform.parentDelay = ReadTime(field); break;  // see LinkObjects in project_io.cpp
        }
    }
}

// Centres and radii go into two parallel lists that belong together by position alone, so both
// must be written in the same order and with the same length. Radii are stored as floats and lose
// some precision: 0.1 comes back as about 0.1000000015.
void WriteErasedDiscs(LChunkFile& file, const std::vector<MVObject::ErasedDisc>& discs) {
    file.WriteContainer(kEraserPoints, [&] {
        for (const auto& disc : discs) {
            WritePoint(file, kElement, disc.centre);
        }
    });
    file.WriteContainer(kEraserSizes, [&] {
        for (const auto& disc : discs) file.WriteFloat(kElement, static_cast<float>(disc.radius));
    });
}

// Fields of certain kinds of objects

void WriteShape(MVModelWriter& writer, const MVObjectShape& shape) {
    writer.file.WriteInt32(kFillKind, shape.fillKind);
    WriteParameterChunk(writer, kFillColor, shape.GetFillColor());
    WriteParameterChunk(writer, kGradient, shape.GetGradient());
    // The stops follow the gradient parameter, so when the fields are read in file order they have
    // the last word over the stops that the parameter may have set.
    writer.file.WriteContainer(kGradientStops,
                               [&] { WriteGradientStops(writer.file, shape.GetGradient().constant.stops); });
    WriteParameterChunk(writer, kVertexPath, shape.GetVertexPath());
    // The stroke has its own container, so the tags counted from kStrokeFields need to be unique
    // only inside it. ReadShapeField must pass the same first tag.
    writer.file.WriteContainer(
        kStroke, [&] { WriteStroke(writer, kStrokeFields, shape.GetStrokeColor(), shape.GetStrokeWidth()); });
}

void ReadShapeField(MVModelReader& reader, const LChunk& field, MVObjectShape& shape) {
    switch (field.tag) {
        case kFillKind: shape.fillKind = static_cast<int32_t>(field.Integer()); break;
        case kFillColor: ReadParameter(reader, field, shape.GetFillColor()); break;
        case kGradient: ReadParameter(reader, field, shape.GetGradient()); break;
        case kGradientStops:
            // An empty list is ignored, so the gradient keeps the stops it has.
            if (auto stops = ReadGradientStops(field); !stops.empty()) {
                shape.GetGradient().constant.stops = std::move(stops);
            }
            break;
        case kVertexPath: ReadParameter(reader, field, shape.GetVertexPath()); break;
        case kStroke: ReadStroke(reader, field, kStrokeFields, shape.GetStrokeColor(), shape.GetStrokeWidth()); break;
    }
}

void WriteKind(MVModelWriter& writer, const MVObject& object) {
    // Media objects carry the complete fields of their source inside their own record. The source
    // is dereferenced without a test, so these kinds must have one.
    const auto writeItem = [&](uint16_t tag) {
        writer.file.WriteContainer(tag, [&] { WriteItemFields(writer, *object.GetSource()); });
    };
    switch (object.Type()) {
        case MVNodeType::CompositionObject:
            // A composition is stored with all its objects as an item, so an object that shows it
            // stores only its number. Writing the source in full would repeat the whole contents
            // at each use.
            writer.file.WriteInt64(kComposition, writer.identities.IdentityOf(object.GetSource()));
            break;
        case MVNodeType::ImageObject: writeItem(kImageItem); break;
        case MVNodeType::VideoObject: writeItem(kVideoItem); break;
        case MVNodeType::SoundObject: writeItem(kSoundItem); break;
        case MVNodeType::ShapeObject: WriteShape(writer, static_cast<const MVObjectShape&>(object)); break;
        case MVNodeType::TextObject: WriteTextFields(writer, static_cast<const MVObjectText&>(object)); break;
        // Other kinds, such as null objects, have only the shared fields.
        default: break;
    }
}

// Called once for each field that ReadObjectFields doesn't know. The fields of a kind lie beside
// the shared ones in the same chunk, so a tag that ReadObjectFields handles never gets here. Tags
// that don't fit the object's kind are ignored.
void ReadFieldOfKind(MVModelReader& reader, const LChunk& field, MVObject& object) {
    const auto readItem = [&](uint16_t tag) {
        // Fills the source that the object was created with, rather than making a new one.
        if (field.tag == tag) ReadItemFields(reader, field, *object.GetSource());
    };
    switch (object.Type()) {
        case MVNodeType::CompositionObject:
            if (field.tag == kComposition) reader.identities.AddReference(&object, field.Integer());
            break;
        case MVNodeType::ImageObject:
            readItem(kImageItem);
            // This form holds the number of an image item instead of its fields. It is read but
            // not written here.
            if (field.tag == kOlderImageItem) reader.identities.AddReference(&object, field.Integer());
            break;
        case MVNodeType::VideoObject: readItem(kVideoItem); break;
        case MVNodeType::SoundObject: readItem(kSoundItem); break;
        case MVNodeType::ShapeObject: ReadShapeField(reader, field, static_cast<MVObjectShape&>(object)); break;
        case MVNodeType::TextObject: ReadTextField(reader, field, static_cast<MVObjectText&>(object)); break;
        default: break;
    }
}

// A speed too close to zero becomes 1, so a stored 0 gives normal speed. Negative speeds such as
// -2 are within the range and keep their sign.
double ReadSpeed(const LChunk& field) {
    const double speed = ReadWithin(field, -kFastest, kFastest, 1);
    return IsNearZero(speed) ? 1 : speed;
}

}  // namespace

void WriteObjectFields(MVModelWriter& writer, const MVObject& object) {
    LChunkFile& file = writer.file;
    writer.identities.BeginObject(object);
    file.WriteInt32(kSerial, static_cast<int32_t>(object.Serial()));
    // The limit applies to the file only; the object keeps its full name.
    file.WriteString(kName, CutText(object.GetName(), kStoredNameBytes));
    WriteTime(file, kInPoint, object.inPoint);
    WriteTime(file, kOrigin, object.origin);
    WriteTime(file, kDuration, object.duration);
    file.WriteContainer(kTransform, [&] { WriteTransform(writer, object.GetTransform()); });
    file.WriteContainer(kEffects, [&] { WriteEffectList(writer, object.GetEffects()); });
    file.WriteContainer(kMasks, [&] { WriteMaskList(writer, object.GetMasks()); });
    WriteParameterChunk(writer, kVolume, object.GetVolume());
    file.WriteInt32(kBlendMode, object.blendMode);
    file.WriteDouble(kSpeed, object.speed);
    file.WriteByte(kSelected, object.selected);
    file.WriteInt32(kFlags, static_cast<int32_t>(object.flags));
    file.WriteInt64(kIdentity, writer.identities.IdentityOf(&object));
    WriteErasedDiscs(file, object.erasedDiscs);
    if (object.isSketch) file.WriteByte(kIsSketch, true);
    // Zero and negative times are left out here and in the next line. An object read without these
    // fields keeps the values it was created with.
    if (object.stillFrom > 0) WriteTime(file, kStillFrom, object.stillFrom);
    if (object.lostEnd > 0) WriteTime(file, kLostEnd, object.lostEnd);
    WriteKind(writer, object);
}

void ReadObjectFields(MVModelReader& reader, const LChunk& chunk, MVObject& object) {
    std::vector<double> eraserSizes;
    for (const LChunk& field : chunk) {
        switch (field.tag) {
            case kSerial:
                // Zero counts as no serial, and the object then keeps the one it has.
                if (const int32_t serial = ReadSerial(field)) object.SetSerial(serial);
                break;
            // The qualified call runs MVObject's own SetName, even if the class of the object has
            // another one.
            case kName: object.MVObject::SetName(field.Text()); break;
            case kInPoint: object.inPoint = ReadTime(field); break;
            case kOrigin: object.origin = ReadTime(field); break;
            case kDuration: object.duration = ReadDuration(field); break;
            case kTransform: ReadTransform(reader, field, object.GetTransform()); break;
            case kEffects: ReadEffectList(reader, field, object.GetEffects()); break;
            // WriteObjectFields doesn't write these two tags. Their contents end up in the same
            // effect list that kEffects fills, so after saving they are stored in the current
            // form.
            case kOlderEffects:
            case kOlderClipTexts: ReadOlderEffects(reader, field, object.GetEffects()); break;
            case kMasks: ReadMaskList(reader, field, object.GetMasks()); break;
            case kVolume: ReadParameter(reader, field, object.GetVolume()); break;
            case kBlendMode: object.blendMode = static_cast<int32_t>(field.Integer()); break;
            case kSpeed: object.speed = ReadSpeed(field); break;
            case kSelected: object.selected = field.Integer(); break;
            // Flags are written as a signed number, and this cast restores all 32 bits: 0x80000000
            // is stored as -2147483648 and comes back as 0x80000000.
            case kFlags: object.flags = static_cast<uint32_t>(field.Integer()); break;
            case kIdentity: reader.identities.RegisterIdentity(field.Integer(), object); break;
            case kEraserPoints:
                for (const LChunk& point : field) {
                    // The radius is provisional: the object's eraserSize stands in until the
                    // stored sizes are applied after the loop.
                    if (point.tag == kElement) object.erasedDiscs.push_back({ReadPoint(point), object.eraserSize});
                }
                break;
            case kEraserSizes:
                for (const LChunk& size : field) {
                    // Sizes are collected first and not put into the discs at once, so the two
                    // lists may come in either order.
                    if (size.tag == kElement) eraserSizes.push_back(size.Number());
                }
                break;
            case kIsSketch: object.isSketch = field.Integer(); break;
            case kStillFrom: object.stillFrom = ReadTime(field); break;
            case kLostEnd: object.lostEnd = ReadTime(field); break;
            default: ReadFieldOfKind(reader, field, object);
        }
    }
    // Comes after the loop so that it sees the final serial, wherever that field was stored.
    CountSerial(reader, object);
    // Pairs sizes with discs by position up to the end of the shorter list. With 5 points and 3
    // sizes, the first 3 discs get their stored radii and the last 2 keep eraserSize; surplus
    // sizes are dropped.
    for (size_t i = 0; i < std::min(eraserSizes.size(), object.erasedDiscs.size()); ++i) {
        object.erasedDiscs[i].radius = eraserSizes[i];
    }
}
