/*
 * Stores what belongs to a text object: its text, fill, font, layout, stroke and animation, each
 * in a chunk of its own. WriteTextFields writes them all at once, while ReadTextField takes one
 * field per call and returns whether it was one of these, so the caller can handle others. The
 * table of animation parameters serves both directions: the writer filters it by mode, the reader
 * searches it by tag.
 */
#include "model/io/text_object_io.h"

#include "corelib/text/strings.h"
#include "model/io/field_io.h"

namespace {

enum Tag : uint16_t {
    kCustomName = 141,
    kText = 82,
    kFillColor = 83,

    kFont = 84,
    kFontFace = 85,
    kFontSize = 86,
    kFontStyle = 87,

    kLayout = 88,
    kAlignment = 89,
    kFurtherLayout = 90,  // also uses the next two tags
    kLayoutFlag = 93,
    kAlignedEdge = 200,  // only if it is set

    kStroke = 94,
    kStrokeFields = 95,  // also uses the next two tags

    kAnimation = 190,
    kAnimationMode = 191,
};

// Bits of one stored number: bold and underline together are 1 + 4 = 5.
enum FontStyle : int32_t { Bold = 1, Italic = 2, Underline = 4, Strikethrough = 8 };

// The tags of the animation parameters, in the order of the file.
constexpr struct {
    // Only the writer looks at the mode. Tag 192 is shared by three modes and needs the same id in
    // each, because the reader takes the first entry with a matching tag.
    MVTextAnimation::Mode mode;
    uint16_t tag;
    MVPropertyId id;
} kAnimationParameters[] = {
    {MVTextAnimation::Motion, 192, MVPropertyId::TextAnimation},
    {MVTextAnimation::Motion, 193, MVPropertyId::TextMotionStart},
    {MVTextAnimation::Motion, 194, MVPropertyId::TextMotionEnd},
    {MVTextAnimation::Wave, 192, MVPropertyId::TextAnimation},
    {MVTextAnimation::Wave, 195, MVPropertyId::TextWaveLength},
    {MVTextAnimation::Wave, 196, MVPropertyId::TextWaveHeight},
    {MVTextAnimation::Typewriter, 192, MVPropertyId::TextAnimation},
};

void ReadFont(const LChunk& chunk, LFontDescription& font) {
    for (const LChunk& field : chunk) {
        if (field.tag == kFontFace) font.face = field.Text();
        // A size of 0 or less leaves the font's size as it was.
        if (field.tag == kFontSize && field.Number() > 0) font.size = field.Number();
        if (field.tag != kFontStyle) continue;
        const int64_t style = field.Integer();
        // All four are assigned, so a style whose bit is missing is switched off; 5 gives bold and
        // underline alone.
        font.bold = style & Bold;
        font.italic = style & Italic;
        font.underline = style & Underline;
        font.strikethrough = style & Strikethrough;
    }
}

void ReadLayout(const LChunk& chunk, MVObjectText& text) {
    for (const LChunk& field : chunk) {
        const auto value = static_cast<int32_t>(field.Integer());
        if (field.tag == kAlignment) text.alignment = static_cast<MVTextAlign>(value);
        // Tags 90 to 92 give the indexes 0 to 2. kLayoutFlag, 93, ends the range, so a new tag
        // can't be put between them without changing this check.
        if (field.tag >= kFurtherLayout && field.tag < kLayoutFlag)
            text.furtherLayout[field.tag - kFurtherLayout] = value;
        if (field.tag == kLayoutFlag) text.layoutFlag = value;
        if (field.tag == kAlignedEdge) text.alignedEdge = field.Number();
    }
}

void ReadAnimation(MVModelReader& reader, const LChunk& chunk, MVObjectText& text) {
    for (const LChunk& field : chunk) {
        if (field.tag == kAnimationMode) text.animationMode = static_cast<MVTextAnimation::Mode>(field.Integer());
        for (const auto& parameter : kAnimationParameters) {
            if (parameter.tag != field.tag) continue;
            ReadParameter(reader, field, text.GetTextAnimParam(parameter.id));
            // Ends the search, so that a field with tag 192 is read once and not three times.
            break;
        }
    }
}

}  // namespace

void WriteTextFields(MVModelWriter& writer, const MVObjectText& text) {
    LChunkFile& file = writer.file;
    file.WriteByte(kCustomName, text.customName);
    writer.file.WriteContainer(kText, [&] { WriteRichParameter(writer, text.GetText()); });
    WriteParameterChunk(writer, kFillColor, text.GetFillColor());
    writer.file.WriteContainer(kFont, [&] {
        const LFontDescription& font = text.font;
        // A long font name is cut to kStoredNameBytes, so it may come back shorter.
        file.WriteString(kFontFace, CutText(font.face, kStoredNameBytes));
        file.WriteFloat(kFontSize, static_cast<float>(font.size));
        file.WriteInt32(kFontStyle, (font.bold ? Bold : 0) | (font.italic ? Italic : 0) |
                                        (font.underline ? Underline : 0) | (font.strikethrough ? Strikethrough : 0));
    });
    writer.file.WriteContainer(kLayout, [&] {
        file.WriteInt32(kAlignment, static_cast<int32_t>(text.alignment));
        for (uint16_t i = 0; i < 3; ++i) file.WriteInt32(kFurtherLayout + i, text.furtherLayout[i]);
        file.WriteByte(kLayoutFlag, text.layoutFlag);
        // Tests whether there is an edge, not its value, so an edge at 0 is written too.
        if (text.alignedEdge) file.WriteDouble(kAlignedEdge, *text.alignedEdge);
    });
    writer.file.WriteContainer(
        kStroke, [&] { WriteStroke(writer, kStrokeFields, text.GetStrokeColor(), text.GetStrokeWidth()); });
    writer.file.WriteContainer(kAnimation, [&] {
        file.WriteInt32(kAnimationMode, text.animationMode);
        for (const auto& parameter : kAnimationParameters) {
            // Just the parameters of the current mode go to the file: for Wave, those with tags
            // 192, 195 and 196. Values that belong only to another mode are not saved.
            if (parameter.mode != text.animationMode) continue;
            WriteParameterChunk(writer, parameter.tag, text.GetTextAnimParam(parameter.id));
        }
    });
}

bool ReadTextField(MVModelReader& reader, const LChunk& field, MVObjectText& text) {
    switch (field.tag) {
        case kCustomName: text.customName = field.Integer(); return true;
        case kText: ReadParameter(reader, field, text.GetText()); return true;
        case kFillColor: ReadParameter(reader, field, text.GetFillColor()); return true;
        case kFont: ReadFont(field, text.font); return true;
        case kLayout: ReadLayout(field, text); return true;
        case kStroke:
            ReadStroke(reader, field, kStrokeFields, text.GetStrokeColor(), text.GetStrokeWidth());
            // Must follow ReadStroke, which could otherwise replace this scale with the one from
            // the file.
            text.GetStrokeWidth().range.displayScale = 1;  // older files have another one
            return true;
        case kAnimation: ReadAnimation(reader, field, text); return true;
        default: return false;
    }
}
