/*
 * Writes the items of a project as chunks and reads them back. Both directions handle the fields
 * that all items share, then branch into compositions and media; a video holds its sound as a
 * nested item, which passes through the same functions again. The objects of a composition are
 * converted in parallel, each with its own writer or reader, and joined in their order. References
 * to the edited object and property are only noted on reading, to be resolved when the tree is
 * complete.
 */
#include "model/io/item_io.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "corelib/text/strings.h"
#include "corelib/threads/parallel.h"
#include "model/composition.h"
#include "model/io/bookmark_io.h"
#include "model/io/field_io.h"
#include "model/io/node_io.h"

namespace {

// New fields of items take tags from 202 on.
enum Tag : uint16_t {
    kElement = 4,

    kSerial = 142,
    kName = 8,
    kDuration = 9,
    kFormat = 10,
    kIdentity = 11,

    // Fields of the format.
    kPixelType = 12,
    // Width and height need consecutive tags, as do the strides, because ReadSourceFormat computes
    // array indices from them.
    kWidth = 13,
    kHeight = 14,
    kStride = 15,  // the other planes use the next two tags
    kFrameRate = 18,
    kPixelAspect = 19,  // the numerator; the denominator has the next tag

    kPath = 21,
    kSound = 22,
    kSampleRate = 23,
    kChannels = 24,
    kSampleCount = 25,

    // Fields of compositions.
    kAspect = 144,
    kObjects = 29,
    kEditedObject = 30,
    kSelectionMode = 31,
    kEditedProperty = 131,
    kCurrentTime = 140,
    kBackground = 159,
    kBackgroundColor = 32,
    kBackgroundGradient = 160,
    kBackgroundImage = 175,
    kViewOffset = 36,
    kResetsZoom = 39,  // in old files
    kViewZoom = 40,
    kPreviewQuality = 41,
    kPreviousKeyOverlay = 179,
    kSelectionDetails = 201,  // older versions ignore it
};

constexpr int kLongestSide = 1 << 20;  // of an image; larger sizes could overflow the strides
constexpr uint64_t kFinestAspect = 10'000;
constexpr double kUsualFrameRate = 30;

void WriteSourceFormat(LChunkFile& file, const LMediaVideoFormat& format) {
    file.WriteInt32(kPixelType, format.GetType());
    file.WriteInt32(kWidth, format.GetWidth());
    file.WriteInt32(kHeight, format.GetHeight());
    for (uint16_t plane = 0; plane < 3; ++plane) {
        file.WriteInt32(kStride + plane, static_cast<int32_t>(format.GetStride(plane)));
    }
    file.WriteDouble(kFrameRate, format.frameRate);
    file.WriteInt32(kPixelAspect, format.GetPixelAspect().numerator);
    file.WriteInt32(kPixelAspect + 1, format.GetPixelAspect().denominator);
}

// Collects the raw numbers first and checks them after the loop, since the fields may come in any
// order and the strides only make sense together with type and size.
LMediaVideoFormat ReadSourceFormat(const LChunk& chunk) {
    int64_t type = PixelNone, size[2] = {}, strides[3] = {};
    LRational pixelAspect;
    double frameRate = kUsualFrameRate;
    for (const LChunk& field : chunk) {
        const int64_t value = field.Integer();
        switch (field.tag) {
            case kPixelType: type = value; break;
            case kWidth:
            case kHeight: size[field.tag - kWidth] = value; break;
            case kStride:
            case kStride + 1:
            case kStride + 2: strides[field.tag - kStride] = value; break;
            // Rates of 0 or below are replaced here as well, so the frame rate can be used as a
            // divisor.
            case kFrameRate: frameRate = ReadWithin(field, 0.001, 1000, kUsualFrameRate); break;
            case kPixelAspect: pixelAspect.numerator = static_cast<int>(value); break;
            case kPixelAspect + 1: pixelAspect.denominator = static_cast<int>(value); break;
        }
    }
    // Must come before the cast to LPixelType, which would accept numbers that no pixel type has.
    if (type < 0 || type >= kPixelTypes) type = PixelNone;
    const auto side = [](int64_t length) { return static_cast<int>(std::clamp<int64_t>(length, 0, kLongestSide)); };
    // The format with the strides that follow from type and size alone. It is the fallback if the
    // stored strides don't fit.
    const LImageFormat usual(static_cast<LPixelType>(type), side(size[0]), side(size[1]));
    LImageFormat image = usual;
    const auto stride = [&](int plane) { return static_cast<size_t>(std::max<int64_t>(strides[plane], 0)); };
    image.SetStrides(stride(0), stride(1), stride(2));
    if (!image.IsValid()) image = usual;
    image.SetPixelAspect(pixelAspect);
    return LMediaVideoFormat(image, frameRate);
}

void WriteMedia(MVModelWriter& writer, const MVMediaSource& media) {
    // Without a storePath function the path is written as it is; ReadMediaField treats readPath
    // likewise.
    writer.file.WriteString(kPath, writer.storePath ? writer.storePath(media.path) : media.path);
    if (media.Type() == MVNodeType::VideoItem) {
        const auto& sound = static_cast<const MVVideoSource&>(media).sound;
        // The sound is a full item record with a serial number and identity of its own. A video
        // without sound simply lacks the field.
        if (sound) writer.file.WriteContainer(kSound, [&] { WriteItemFields(writer, *sound); });
    } else if (media.Type() == MVNodeType::AudioItem) {
        const auto& sound = static_cast<const MVAudioSource&>(media);
        writer.file.WriteInt32(kSampleRate, sound.sampleRate);
        writer.file.WriteInt32(kChannels, sound.channels);
        WriteTime(writer.file, kSampleCount, sound.sampleCount);
    }
}

void ReadMediaField(MVModelReader& reader, const LChunk& field, MVMediaSource& media) {
    if (field.tag == kPath) {
        media.path = field.Text();
        if (reader.readPath) media.path = reader.readPath(media.path);
    } else if (media.Type() == MVNodeType::VideoItem && field.tag == kSound) {
        auto& sound = static_cast<MVVideoSource&>(media).sound;
        // Starts from a fresh source, so a repeated field replaces the earlier sound instead of
        // mixing with it.
        sound = std::make_unique<MVAudioSource>();
        ReadItemFields(reader, field, *sound);
    } else if (media.Type() == MVNodeType::AudioItem) {
        auto& sound = static_cast<MVAudioSource&>(media);
        if (field.tag == kSampleRate) sound.sampleRate = static_cast<int32_t>(field.Integer());
        if (field.tag == kChannels) sound.channels = static_cast<uint8_t>(field.Integer());
        if (field.tag == kSampleCount) sound.sampleCount = ReadDuration(field);
    }
}

// Writes a number of objects at once, on all cores.
void WriteObjects(MVModelWriter& writer, const MVSourceComposition& composition) {
    constexpr size_t atOnce = 128;
    const std::vector<MVObject*> objects = composition.ListObjects();
    std::vector<LChunkFile> records(std::min(atOnce, objects.size()));
    // Works in batches, which limits how many finished records are in memory. 300 objects are
    // written as 128, 128 and 44.
    for (size_t start = 0; start < objects.size(); start += atOnce) {
        const size_t count = std::min(atOnce, objects.size() - start);
        const auto write = [&](int first, int last) {
            for (auto i = static_cast<size_t>(first); i < static_cast<size_t>(last); ++i) {
                // Each object is written into its own record, so the threads share no output. The
                // identities passed along already know the edited property, as WriteComposition
                // asks for it before.
                MVModelWriter own{.file = records[i], .storePath = writer.storePath, .identities = writer.identities};
                WriteNodeRecord(own, kElement, *objects[start + i]);
            }
        };
        ParallelRows(static_cast<int>(count), write, 4);
        // Joins the records on one thread in the order of the objects, so the file doesn't depend
        // on which thread finished first.
        for (size_t i = 0; i < count; ++i) {
            const std::string& record = records[i].GetPiece();
            writer.file.WriteRaw(record.data(), record.size());
            writer.EndPiece(writer.identities.IdentityOf(objects[start + i]));
            // The next batch uses the same buffers and must not append to this record.
            records[i].EndPiece();
        }
    }
}

// Added to the identity of the composition. Its lower 32 bits are zero, so the sums stay distinct
// from each other.
enum Piece { BeforeObjects, BehindObjects, BackgroundImage };  // the parts in which a composition is written

void WriteBackgroundImage(MVModelWriter& writer, const MVSourceComposition& composition) {
    const int64_t identity = writer.identities.IdentityOf(&composition);
    const auto& image = composition.backgroundImage;
    if (image && !image->GetPng().empty()) {
        // Ends the piece with the fields before the image, so that the image gets a piece to
        // itself.
        writer.EndPiece(identity + BehindObjects);
        writer.file.WriteBytes(kBackgroundImage, image->GetPng());
        writer.EndPiece(identity + BackgroundImage);
    } else {
        // The background promises an image that can't be delivered. CheckBackground keeps
        // compositions that were read from getting here.
        writer.failed = true;
    }
}

void WriteComposition(MVModelWriter& writer, const MVSourceComposition& composition) {
    LChunkFile& file = writer.file;
    const int64_t identity = writer.identities.IdentityOf(&composition);
    const int64_t editedObject = writer.identities.IdentityOf(composition.GetEditedObject());
    const MVModelNode* property = composition.GetEditedProperty();
    const bool hasRecord =  // other groups aren't stored with an identity
        property && (IsParameter(property->Type()) || property->Type() == MVNodeType::Transform);
    // Has to be asked before WriteObjects. Only then does IdentityOfRecord give the property's
    // record this same identity; otherwise it would get a running number and the reference would
    // lead nowhere.
    const int64_t editedProperty = hasRecord ? writer.identities.IdentityOf(property) : 0;

    file.WriteDouble(kAspect, composition.GetAspect());
    file.WriteContainer(kObjects, [&] {
        // Closes the piece with all that was written so far, so that the first object starts a new
        // one.
        writer.EndPiece(identity + BeforeObjects);
        WriteObjects(writer, composition);
    });
    file.WriteInt64(kEditedObject, editedObject);
    file.WriteInt32(kSelectionMode, static_cast<int32_t>(composition.GetSelectionMode()));
    file.WriteInt64(kEditedProperty, editedProperty);
    WriteTime(file, kCurrentTime, composition.currentTime);
    file.WriteInt32(kBackground, composition.background);
    file.WriteContainer(kBackgroundColor, [&] { WriteColorTriple(file, composition.backgroundColor); });
    file.WriteContainer(kBackgroundGradient, [&] { WriteGradient(file, composition.backgroundGradient); });
    WritePoint(file, kViewOffset, composition.viewOffset);
    file.WriteDouble(kViewZoom, composition.viewZoom);
    file.WriteDouble(kPreviewQuality, composition.previewQuality);
    file.WriteByte(kPreviousKeyOverlay, composition.previousKeyOverlay);
    // Left out if zero; the reader then keeps the default of the new composition.
    if (composition.selectionDetails) file.WriteInt32(kSelectionDetails, composition.selectionDetails);
    WriteBookmarks(file, composition.bookmarks);
    if (composition.background == MVSourceComposition::Image) WriteBackgroundImage(writer, composition);
}

LAspectRatio ReadAspect(const LChunk& field) {
    // Negative numbers become 0 and end up as 16:9 below. A stored 1.5 becomes 3:2.
    LRational ratio = LRational::FromDouble(std::max(field.Number(), 0.0), kFinestAspect);
    ratio.Reduce();
    if (ratio.numerator <= 0 || ratio.denominator <= 0) return {16, 9};
    return {ratio.numerator, ratio.denominator};
}

// Reads the objects on all cores, each with its own reader. Newer programs with other types of objects have another
// format word, so what isn't an object is damaged.
void ReadObjects(MVModelReader& reader, const LChunk& chunk, MVSourceComposition& composition) {
    struct Element {
        LChunk chunk;
        MVModelReader reader;
        std::unique_ptr<MVModelNode> object;
        bool isDamaged = false;
    };
    // A deque doesn't move its elements while it grows.
    std::deque<Element> elements;
    // Each reader starts with nothing but the path function. What it collects is merged by Append
    // below.
    for (const LChunk& element : chunk) elements.push_back({element, {.readPath = reader.readPath}});
    ParallelRows(static_cast<int>(elements.size()), [&](int first, int last) {
        for (int i = first; i < last; ++i) {
            Element& element = elements[static_cast<size_t>(i)];
            // Redirects the damage mark to a flag of this element, so that threads don't write to
            // the shared one. The loop below combines the flags.
            element.chunk.damaged = &element.isDamaged;
            element.object = ReadObject(element.reader, element.chunk, IsObject);
        }
    });
    // A repeated field replaces the objects instead of adding to them. The identities of the
    // removed ones stay registered, which is why MVIdentityReader may hold pointers to destroyed
    // nodes.
    composition.RemoveChildren();
    for (Element& element : elements) {
        // Damage is reported, but an object that could be read in part is still kept.
        if (element.isDamaged || !element.object) *chunk.damaged = true;
        reader.Append(std::move(element.reader));
        // Appending in the order of the file preserves the order of the objects, whichever thread
        // read them.
        if (element.object) composition.AppendChild(std::move(element.object));
    }
}

void ReadCompositionField(MVModelReader& reader, const LChunk& field, MVSourceComposition& composition) {
    switch (field.tag) {
        case kAspect: composition.aspect = ReadAspect(field); break;
        case kObjects: ReadObjects(reader, field, composition); break;
        // The object can't be looked up yet, as the tree is incomplete. Only its number is noted,
        // under the composition as the source.
        case kEditedObject: reader.identities.AddReference(&composition, field.Integer()); break;
        // Sets only the mode. The edited object comes from the reference above once that is
        // resolved.
        case kSelectionMode: composition.SetEditedObject(nullptr, static_cast<MVSelectionMode>(field.Integer())); break;
        case kEditedProperty:
            reader.identities.AddReference(&composition, field.Integer(), MVIdentityReader::Property);
            break;
        case kCurrentTime: composition.currentTime = ReadTime(field); break;
        case kBackground: composition.background = static_cast<int32_t>(field.Integer()); break;
        case kBackgroundColor: ReadColorTriple(field, composition.backgroundColor); break;
        case kBackgroundGradient: ReadGradient(field, composition.backgroundGradient); break;
        case kBackgroundImage:
            // Copies the bytes, as the field only views them. They are decoded when the pixels are
            // first needed.
            composition.backgroundImage = std::make_shared<MVEmbeddedImage>(std::string(field.data));
            break;
        case kViewOffset: composition.viewOffset = ReadPoint(field); break;
        case kViewZoom: composition.viewZoom = ReadWithin(field, 1e-3, 1e3, 1); break;
        case kPreviewQuality: composition.previewQuality = ReadWithin(field, 1e-3, 1, 1); break;
        case kPreviousKeyOverlay: composition.previousKeyOverlay = field.Integer(); break;
        case kSelectionDetails: composition.selectionDetails = static_cast<int32_t>(field.Integer()); break;
        case kResetsZoom:
            // An empty field counts as set, like a number other than 0. It acts at its place in
            // the record, so a kViewZoom behind it still wins.
            if (field.Integer() || field.data.empty()) composition.viewZoom = 1;
            break;
        // ReadBookmark checks the tag itself, so unknown fields end here without effect.
        default: ReadBookmark(field, composition.bookmarks);
    }
}

// A composition with an image background but without an image couldn't be saved.
void CheckBackground(MVSourceComposition& composition) {
    const auto& image = composition.backgroundImage;
    // The same condition as in WriteBackgroundImage, which would otherwise mark the whole writing
    // as failed.
    const bool hasImage = image && !image->GetPng().empty();
    if (composition.background == MVSourceComposition::Image && !hasImage) {
        composition.background = MVSourceComposition::Solid;
    }
}

}  // namespace

void WriteItemFields(MVModelWriter& writer, const MVProjectItem& item) {
    LChunkFile& file = writer.file;
    file.WriteInt32(kSerial, static_cast<int32_t>(item.Serial()));
    file.WriteString(kName, CutText(item.name, kStoredNameBytes));
    WriteTime(file, kDuration, item.duration);
    file.WriteContainer(kFormat, [&] { WriteSourceFormat(file, item.format); });
    // Other records refer to the item by this number, which IdentityOf derives from the serial
    // number written above.
    file.WriteInt64(kIdentity, writer.identities.IdentityOf(&item));
    if (item.Type() == MVNodeType::CompositionItem) {
        WriteComposition(writer, static_cast<const MVSourceComposition&>(item));
    } else {
        WriteMedia(writer, static_cast<const MVMediaSource&>(item));
    }
}

// Reads into an existing item, whose type the caller has chosen to match the record. Fields that
// are missing leave the item's values as they are, except for the background colour.
void ReadItemFields(MVModelReader& reader, const LChunk& chunk, MVProjectItem& item) {
    const bool isComposition = item.Type() == MVNodeType::CompositionItem;
    // The colour for records that contain none.
    if (isComposition) static_cast<MVSourceComposition&>(item).backgroundColor = {};
    for (const LChunk& field : chunk) {
        switch (field.tag) {
            case kSerial:
                // A result of 0 is skipped, so the item keeps the number it got when it was
                // created.
                if (const int32_t serial = ReadSerial(field)) item.SetSerial(serial);
                break;
            case kName: item.name = field.Text(); break;
            case kDuration: item.duration = ReadDuration(field); break;
            case kFormat: item.format = ReadSourceFormat(field); break;
            case kIdentity: reader.identities.RegisterIdentity(field.Integer(), item); break;
            default:
                if (isComposition) {
                    ReadCompositionField(reader, field, static_cast<MVSourceComposition&>(item));
                } else {
                    ReadMediaField(reader, field, static_cast<MVMediaSource&>(item));
                }
        }
    }
    // Only after the loop is the serial number final, whether it was read or kept.
    CountSerial(reader, item);
    // Kind and image of the background are separate fields, so they can only be compared when all
    // have been read.
    if (isComposition) CheckBackground(static_cast<MVSourceComposition&>(item));
}
