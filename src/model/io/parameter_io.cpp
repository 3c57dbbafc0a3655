/*
 * Stores a parameter as a few numeric fields plus a text with its value and keys; vertex paths add
 * binary fields beside that text. ReadParameter is the centre: it walks the fields in file order,
 * and is entered again through ReadPathField and ReadOldVertices for the nested parameters of old
 * paths. The parameter writers share the text buffer of MVModelWriter, so a text must go to the
 * file before the next one is made. Fields that are omitted at their default need a target that
 * starts with this default when read.
 */
#include "model/io/parameter_io.h"

#include <cmath>

#include "model/values/keyed_text.h"

namespace {

// These numbers are stored in files, so a changed one would no longer match the fields of existing
// files.
enum Tag : uint16_t {
    kElement = 4,  // an element of any list

    kRed = 33,
    kGreen = 34,
    kBlue = 35,

    kIdentity = 127,
    kText = 128,
    kAllowsKeys = 138,
    kMinimum = 154,
    kMaximum = 155,
    kDisplayScale = 156,
    kPropertyId = 157,
    kRichText = 158,

    kSelection = 73,
    kFlatLayout = 173,
    kCurveFlags = 174,
    kOpenPath = 176,
    kSmoothedStroke = 182,
    kFigureEnds = 183,
    kWinding = 184,

    // Paths of old files.
    kOldVertices = 69,
    kOldBefore = 70,
    kOldPoint = 71,
    kOldAfter = 72,
    kOldPath = 153,

    kFromX = 161,
    kFromY = 162,
    kToX = 163,
    kToY = 164,
    kStops = 165,
    kStopPosition = 166,
    kStopColor = 167,
    kGradientType = 172,
    kStopOpacity = 185,
    kSideX = 186,
    kSideY = 187,
};

// In old paths each vertex has its own keys. Damaged files could combine them to a huge path.
constexpr size_t kMostOldVertices = 1'000'000;

// Ends the text at the first null character; without one, find returns npos and substr takes
// everything. The result points into the chunk's data and must not outlive it.
std::string_view TextOf(const LChunk& chunk) { return chunk.data.substr(0, chunk.data.find('\0')); }

void WriteFields(MVModelWriter& writer, const MVAnimationBase& parameter) {
    writer.file.WriteInt32(kPropertyId, static_cast<int32_t>(parameter.Id()));
    writer.file.WriteDouble(kMinimum, parameter.range.minimum);
    writer.file.WriteDouble(kMaximum, parameter.range.maximum);
    writer.file.WriteDouble(kDisplayScale, parameter.range.displayScale);
    writer.file.WriteByte(kAllowsKeys, parameter.allowsKeys);
    writer.file.WriteInt64(kIdentity, writer.identities.IdentityOfRecord(parameter));
}

void WriteTextParameter(MVModelWriter& writer, const MVAnimationBase& parameter) {
    // The visitor gets the parameter as its concrete type, which selects the fitting WriteText.
    VisitParameter(parameter, [&](const auto& typed) { WriteText(typed, writer.text); });
    writer.file.WriteString(kText, writer.text);
}

// The first form is a view, so the vector must outlive its use; the second makes a copy that the
// model can keep.
std::string_view BytesOf(const std::vector<char>& bytes) { return {bytes.data(), bytes.size()}; }
std::vector<char> BytesOf(const LChunk& chunk) { return {chunk.data.begin(), chunk.data.end()}; }

// Values are divided by this field, so a 0 doesn't replace another value.
void ReadDivisor(const LChunk& chunk, double& divisor) {
    // A stored 0 leaves a divisor of 100 as it is, while a stored 5 replaces it.
    if (chunk.Number() != 0 || divisor == 0) divisor = chunk.Number();
}

// If the first key is at 0 or earlier, formatted text contains its value instead of the constant. Then the plain text
// provides the constant.
void ReadConstantBehindKeys(const LChunk& plainText, MVTextParameter& parameter) {
    if (!parameter.HasKeys() || parameter.Keys()[0].time > 0) return;
    // Parsed into a separate value, since only the constant is wanted and the formatted keys must
    // stay.
    MVKeyedValue<MVString> plain;
    ParseText(TextOf(plainText), plain);
    parameter.constant = std::move(plain.constant);
}

// Each vertex of an old path is three keyed points. The path gets the key times of the first vertex.
void ReadOldVertices(MVModelReader& reader, const LChunk& chunk, MVVertexPath& path) {
    struct Vertex {
        MVKeyedValue<MVPoint> before, point, after;
        MVPathVertex At(double time) const {
            return {before.GetValueAtTime(time), point.GetValueAtTime(time), after.GetValueAtTime(time)};
        }
    };
    std::vector<Vertex> vertices;
    for (const LChunk& element : chunk) {
        if (element.tag != kElement) continue;
        Vertex& vertex = vertices.emplace_back();
        for (const LChunk& field : element) {
            MVPointParameter point;
            // Each field has the format of a whole parameter, either a plain text or a container.
            ReadParameter(reader, field, point);
            if (field.tag == kOldBefore) vertex.before = point;
            if (field.tag == kOldPoint) vertex.point = point;
            if (field.tag == kOldAfter) vertex.after = point;
        }
    }
    const auto allAt = [&](double time) {
        MVVertices all;
        for (const Vertex& vertex : vertices) all.push_back(vertex.At(time));
        return all;
    };
    path.Reset();
    if (vertices.empty()) return;
    // Without keys the loop below adds nothing, so a sample at time 0 becomes the constant.
    if (!vertices[0].point.HasKeys()) path.constant = allAt(0);
    // Only the keys of the middle point in the first vertex count. If they are at 0 and 2 and
    // another vertex has a key at 1, that vertex is sampled at 0 and 2, and its own key is
    // dropped.
    for (const MVKey& key : vertices[0].point.Keys()) {
        // Checked before a key is added, so the limit can be passed by one key: with 1000
        // vertices, the loop stops once 1001 keys are set.
        if (path.Keys().size() * vertices.size() > kMostOldVertices) break;
        path.SetKeyAtTime(allAt(key.time), key.time);
    }
}

void ReadPathField(MVModelReader& reader, const LChunk& field, MVVertexPath& path) {
    switch (field.tag) {
        case kCurveFlags: path.curveFlags = BytesOf(field); break;
        case kFlatLayout: path.flatLayout = field.Integer(); break;
        case kOpenPath: path.openPath = field.Integer(); break;
        case kSmoothedStroke: path.smoothedStroke = field.Integer(); break;
        case kFigureEnds: path.figureEnds = BytesOf(field); break;
        case kWinding: path.winding = field.Integer(); break;
        // The chunk holds a complete parameter, whose fields go into this same path.
        case kOldPath: ReadParameter(reader, field, path); break;
        case kOldVertices: ReadOldVertices(reader, field, path); break;
    }
}

}  // namespace

void WriteParameter(MVModelWriter& writer, const MVAnimationBase& parameter) {
    WriteFields(writer, parameter);
    WriteTextParameter(writer, parameter);
    if (parameter.Type() != MVNodeType::VertexPath) return;
    const auto& path = static_cast<const MVVertexPath&>(parameter);
    std::vector<char> selection = path.GetSelection();
    // Missing flags become zeros, so 4 vertices with 2 flags give these two bytes and two zeros.
    selection.resize(path.GetVertexCount());  // it is shorter if the vertices were set all at once
    writer.file.WriteBytes(kSelection, BytesOf(selection));
    writer.file.WriteBytes(kCurveFlags, BytesOf(path.curveFlags));
    writer.file.WriteByte(kFlatLayout, path.flatLayout);
    writer.file.WriteByte(kOpenPath, path.openPath);
    writer.file.WriteByte(kSmoothedStroke, path.smoothedStroke);
    // Omitted when empty, like the winding when it is 0; the reader then leaves both as they are.
    if (!path.figureEnds.empty()) writer.file.WriteBytes(kFigureEnds, BytesOf(path.figureEnds));
    if (path.winding) writer.file.WriteByte(kWinding, path.winding);
}

void WriteParameterChunk(MVModelWriter& writer, uint16_t tag, const MVAnimationBase& parameter) {
    writer.file.WriteContainer(tag, [&] { WriteParameter(writer, parameter); });
}

// The formatted text must come first. Once ReadParameter has seen it, the plain text can only
// supply the constant. In the opposite order the formatted text would have the last word, and the
// constant would be lost if the first key is at 0 or earlier.
void WriteRichParameter(MVModelWriter& writer, const MVTextParameter& parameter) {
    WriteFields(writer, parameter);
    WriteRichText(parameter, writer.text);
    writer.file.WriteString(kRichText, writer.text);
    WriteTextParameter(writer, parameter);
}

void ReadParameter(MVModelReader& reader, const LChunk& chunk, MVAnimationBase& parameter) {
    const auto parse = [&](const LChunk& text) {
        VisitParameter(parameter, [&](auto& typed) { ParseText(TextOf(text), typed); });
    };
    // Such a chunk has no fields: its data is the text itself, and the parameter's range, identity
    // and id stay unchanged.
    if (chunk.kind != LChunkKind::Container) return parse(chunk);

    auto* const path = parameter.Type() == MVNodeType::VertexPath ? static_cast<MVVertexPath*>(&parameter) : nullptr;
    std::optional<std::vector<char>> selection;  // may be stored before the vertices
    bool isRich = false;  // true after formatted text was read; the plain text then only provides the constant
    for (const LChunk& field : chunk) {
        switch (field.tag) {
            case kPropertyId:  // only new parameters take the id; others keep the one by which their parent finds them
                if (parameter.Id() == MVPropertyId::None) parameter.SetId(static_cast<MVPropertyId>(field.Integer()));
                break;
            // This isn't a divisor, so a 0 is taken like any other number.
            case kMinimum: parameter.range.minimum = field.Number(); break;
            case kMaximum: ReadDivisor(field, parameter.range.maximum); break;
            case kDisplayScale: ReadDivisor(field, parameter.range.displayScale); break;
            case kAllowsKeys: parameter.allowsKeys = field.Integer(); break;
            case kIdentity: reader.identities.RegisterIdentity(field.Integer(), parameter); break;
            case kText:
                // The cast holds because isRich is set for text parameters alone.
                isRich ? ReadConstantBehindKeys(field, static_cast<MVTextParameter&>(parameter)) : parse(field);
                break;
            case kRichText:
                // Other types skip this field and still take their full value from the plain text.
                if (parameter.Type() != MVNodeType::Text) break;
                ParseRichText(TextOf(field), static_cast<MVTextParameter&>(parameter));
                isRich = true;
                break;
            case kSelection: selection = BytesOf(field); break;
            default:
                if (path) ReadPathField(reader, field, *path);
        }
    }
    // Set after the loop, when the vertices have been read. A nested old path has already done
    // this step on the same path; if there is no selection at this level, its result is kept.
    if (path) path->SetSelection(selection ? std::move(*selection) : path->GetSelection());
}

void WriteGradient(LChunkFile& file, const MVGradient& gradient) {
    file.WriteFloat(kFromX, gradient.fromX);
    file.WriteFloat(kFromY, gradient.fromY);
    file.WriteFloat(kToX, gradient.toX);
    file.WriteFloat(kToY, gradient.toY);
    file.WriteInt32(kGradientType, gradient.type);
    // A side of 0 is omitted and the reader then doesn't set it, so ReadGradient needs a gradient
    // whose sides start at 0.
    if (gradient.sideX != 0) file.WriteFloat(kSideX, gradient.sideX);
    if (gradient.sideY != 0) file.WriteFloat(kSideY, gradient.sideY);
    file.BeginChunk(kStops);
    WriteGradientStops(file, gradient.stops);
    file.CloseChunk();
}

void ReadGradient(const LChunk& chunk, MVGradient& gradient) {
    for (const LChunk& field : chunk) {
        const auto number = static_cast<float>(field.Number());
        switch (field.tag) {
            case kFromX: gradient.fromX = number; break;
            case kFromY: gradient.fromY = number; break;
            case kToX: gradient.toX = number; break;
            case kToY: gradient.toY = number; break;
            case kSideX: gradient.sideX = number; break;
            case kSideY: gradient.sideY = number; break;
            case kGradientType: gradient.type = static_cast<int32_t>(field.Integer()); break;
            case kStops: gradient.stops = ReadGradientStops(field); break;
        }
    }
}

void WriteGradientStops(LChunkFile& file, const std::vector<MVGradientStopColor>& stops) {
    for (const MVGradientStopColor& stop : stops) {
        const LGuiColor color = stop.color.ToGuiColor();
        file.BeginChunk(kElement);
        file.WriteFloat(kStopPosition, stop.position);
        // Packs 8 bits for each channel: 255, 128 and 0 give 0xFF8000, which is 16744448.
        // ReadGradientStops gets them back with shifts by 16, 8 and 0.
        file.WriteInt32(kStopColor, color.red << 16 | color.green << 8 | color.blue);
        // When read, a stop without this field keeps the opacity it was created with.
        if (stop.opacity < 1) file.WriteFloat(kStopOpacity, stop.opacity);
        file.CloseChunk();
    }
}

std::vector<MVGradientStopColor> ReadGradientStops(const LChunk& chunk) {
    std::vector<MVGradientStopColor> stops;
    for (const LChunk& element : chunk) {
        if (element.tag != kElement) continue;
        MVGradientStopColor& stop = stops.emplace_back(MVGradientStopColor{{}, 0.5});
        for (const LChunk& field : element) {
            const auto rgb = static_cast<uint32_t>(field.Integer());
            // The cast to uint8_t drops the bits of the channels above the wanted one.
            const auto byte = [&](int shift) { return static_cast<uint8_t>(rgb >> shift); };
            if (field.tag == kStopPosition) stop.position = static_cast<float>(field.Number());
            if (field.tag == kStopOpacity) stop.opacity = static_cast<float>(field.Number());
            if (field.tag == kStopColor) stop.color = MVColor::FromGuiColor({byte(16), byte(8), byte(0)});
        }
    }
    return stops;
}

void WriteColorTriple(LChunkFile& file, const MVColor& color) {
    // Stored as doubles, so the channels aren't rounded to 8 bits like those of gradient stops.
    file.WriteDouble(kRed, color.red);
    file.WriteDouble(kGreen, color.green);
    file.WriteDouble(kBlue, color.blue);
}

void ReadColorTriple(const LChunk& chunk, MVColor& color) {
    for (const LChunk& field : chunk) {
        if (field.tag == kRed) color.red = field.Number();
        if (field.tag == kGreen) color.green = field.Number();
        if (field.tag == kBlue) color.blue = field.Number();
    }
}
