/*
 * Paints a line from back to front: background, then captions, buttons and values, then the grid
 * lines, and last the bar or the keys in the track. PaintLine finds the object and the parameter
 * and hands them to the helpers, which take their places from GetSpotRect. The object is kept for
 * the next line, so a painter must not be used any longer once objects of the composition are
 * replaced. Frame grid and cursor are separate calls and use the coordinates of the panel, not
 * those of a line.
 */
#include "timeline/rows/row_painter.h"

#include <algorithm>
#include <cmath>

#include "corelib/settings/variants.h"
#include "corelib/text/format.h"
#include "editor_dialogs/row_buttons.h"
#include "gui/paint/picture_ids.h"
#include "model/time_math.h"
#include "timeline/keys/key_commands.h"
#include "timeline/rows/line_buttons.h"
#include "timeline/rows/property_values.h"

using platform::Rect;

namespace {

constexpr LGuiColor kLine{255, 255, 255}, kAnimated{255, 224, 224}, kSelectedLine{221, 230, 248};
constexpr LGuiColor kGrid{227, 230, 235}, kText{31, 35, 41}, kQuietText{99, 107, 120}, kLockedText{160, 166, 176};
constexpr LGuiColor kAccent{43, 107, 227}, kCursor{237, 59, 31};
constexpr LGuiColor kKey{78, 86, 99}, kSelectedKey{255, 200, 0}, kKeyOutline{255, 255, 255};
constexpr LGuiColor kTrimmed{203, 208, 216}, kNested{100, 106, 118}, kMissing{255, 200, 200};
constexpr double kBarRadius = 3;

struct BarColor {
    MVNodeType type;
    LGuiColor fill;
};
constexpr BarColor kBarColors[] = {
    {MVNodeType::CompositionObject, {202, 223, 102}}, {MVNodeType::VideoObject, {96, 154, 173}},
    {MVNodeType::ShapeObject, {81, 164, 78}},         {MVNodeType::TextObject, {176, 82, 82}},
    {MVNodeType::SoundObject, {105, 110, 130}},       {MVNodeType::NullObject, {155, 123, 158}},
    {MVNodeType::ImageObject, {215, 178, 112}},
};

// A type without an entry gets the colour at index 6, which is that of images, so the order of the
// table matters.
LGuiColor GetBarColor(MVNodeType type) {
    const auto* const found = std::ranges::find(kBarColors, type, &BarColor::type);
    return found == std::end(kBarColors) ? kBarColors[6].fill : found->fill;
}

// Halves each channel: {202, 223, 102} becomes {101, 111, 51}.
LGuiColor Darken(LGuiColor color) {
    const auto darken = [](uint8_t channel) { return static_cast<uint8_t>(channel / 2); };
    return {darken(color.red), darken(color.green), darken(color.blue)};
}

// Weighs red, green and blue 3 : 6 : 1 as a rough brightness. The weights add up to 10, so the
// limit of 150 is multiplied by 10 as well. The bar of a video, {96, 154, 173}, gives 288 + 924 +
// 173 = 1385 and gets white text; that of a composition, {202, 223, 102}, gives 2046 and gets dark
// text.
LGuiColor GetTextColorOn(LGuiColor color) {
    constexpr int kMiddle = 150 * 10;
    return 3 * color.red + 6 * color.green + color.blue > kMiddle ? kText : kLine;
}

}  // namespace

// For a clip with a source, the media runs from the origin over the full duration and can reach
// past the bar on both sides. Without a source there is no such duration to ask for, so the media
// extent equals the bar.
MVBarExtent GetBarExtent(const MVObject& object, const MVTimeScale& scale) {
    const auto toX = [&](int64_t time) { return kTimelineCaptionWidth + scale.ToX(static_cast<double>(time)); };
    const MVBarExtent bar{toX(object.GetStart()), toX(object.GetEnd()), toX(object.GetStart()), toX(object.GetEnd())};
    if (!IsClip(object) || !object.GetSource()) return bar;
    return {bar.left, bar.right, toX(object.origin), toX(object.origin + object.GetFullDuration())};
}

// The variants are read once here, so a change of them shows only with the next painter.
// Composition and scale are kept as references and must outlive it.
MVRowPainter::MVRowPainter(LPaintContext& context, const MVSourceComposition& composition, const MVTimeScale& scale,
                           Rect dirty)
    : context_(context),
      composition_(composition),
      scale_(scale),
      dirty_(dirty),
      hasNames_(IsVariantOn("Panelcaption")),
      hasWhiteWarnings_(IsVariantOn("Missingfilewhite")),
      hasNestedColor_(IsVariantOn("Nestedobjcolor")),
      tintsNumbers_(!IsVariantOn("Rembgcomppanelv2")) {}

void MVRowPainter::PaintLine(const MVTimelineLine& line, bool isUnfolded, double y, double width) {
    // Lines of one object usually follow each other, so the search runs only when the serial
    // changes. If the object isn't found, the line stays unpainted.
    if (!object_ || object_->Serial() != line.row.object) object_ = composition_.FindObject(line.row.object);
    if (!object_) return;
    const double height = line.height * kTimelineLineHeight;
    const bool isObject = line.IsObjectRow();
    // Null for rows. The branches below rely on this to tell property lines, which have values and
    // keys, from rows.
    auto* const parameter = line.IsRow() ? nullptr : FindParameter(object_, line);
    // From here on, the top of the line is 0. Each way out has to pop the transform, or the
    // following lines would be shifted.
    context_.PushTransform();
    context_.Translate(0, y);
    // Marks animated properties. With the variant on, lines with numbers stay white and only the
    // other editors are tinted.
    const bool isTinted = parameter && parameter->HasKeys() && (tintsNumbers_ || !IsNumber(line.editor));
    context_.FillRect(line.IsRow() && IsRowSelected(composition_, line.row) ? kSelectedLine
                      : isTinted                                            ? kAnimated
                                                                            : kLine,
                      0, 0, width, height);
    // Captions and values are skipped if the dirty area lies entirely in the tracks.
    if (dirty_.x < kTimelineCaptionWidth) {
        if (parameter) {
            PaintProperty(line, *object_, *parameter);
        } else if (isObject) {
            PaintObjectLine(line, *object_);
        } else {
            PaintCaption(line, kQuietText);
        }
        if (line.IsRow() && line.row.kind != MVRowId::Sound) PaintFold(line, isUnfolded);
        if (line.row.kind == MVRowId::Effects || line.row.kind == MVRowId::Masks) {
            PaintButton(line, MVLineSpot::GroupToggle, LPicture::Visible, LPicture::Hidden);
        }
    }
    // The grid takes the last point of the line's height, which is why the key marks are centred
    // in the height less 1.
    context_.FillRect(kGrid, 0, height - 1, width, 1);
    context_.FillRect(kGrid, kTimelineCaptionWidth - 1, 0, 1, height);
    if (areTracksCovered) return context_.PopTransform();  // the mark of a key at the start would stand out at the edge
    if (dirty_.right() >= kTimelineCaptionWidth && isObject) {
        // A bar may begin before the visible time, and without the clip it would cover the
        // captions. The clip is taken off again before the transform, so it doesn't reach the next
        // line.
        context_.ClipToRect(kTimelineCaptionWidth, 0, width - kTimelineCaptionWidth, kTimelineLineHeight);
        PaintBar(*object_);
        context_.ResetClip();
    } else if (parameter) {
        PaintKeys(*object_, *parameter);
    }
    context_.PopTransform();
}

// The warning uses one picture for both states, so it shows whether the row is folded or not. Uses
// object_ without a test, so call it only after PaintLine has found the object.
void MVRowPainter::PaintFold(const MVTimelineLine& line, bool isUnfolded) {
    const bool warns = line.row.kind == MVRowId::Object && lacksMemory && lacksMemory(*object_);
    PaintToggle(line, MVLineSpot::Fold, warns ? LPicture::NotEnoughCache : LPicture::RowUnfolded,
                warns ? LPicture::NotEnoughCache : LPicture::RowFolded, isUnfolded,
                IsButtonEnabled(composition_, line, MVLineSpot::Fold));
}

// The hover is compared by spot only, so the caller has to set hoveredButton anew for each line;
// otherwise the same button would light up on all of them.
void MVRowPainter::PaintToggle(const MVTimelineLine& line, MVLineSpot spot, int onPicture, int offPicture, bool on,
                               bool enabled) {
    PaintImageToggle(context_, {onPicture, offPicture, on, enabled}, GetSpotRect(line, spot), spot == hoveredButton);
}

void MVRowPainter::PaintButton(const MVTimelineLine& line, MVLineSpot spot, int onPicture, int offPicture) {
    // A spot can have a place on the line and still no button for this object, and its place is
    // then left empty.
    if (HasButton(composition_, line, spot)) {
        PaintToggle(line, spot, onPicture, offPicture, IsButtonOn(composition_, line, spot),
                    IsButtonEnabled(composition_, line, spot));
    }
}

void MVRowPainter::PaintCaption(const MVTimelineLine& line, LGuiColor color) {
    const Rect place = GetSpotRect(line, MVLineSpot::Name);
    context_.SetTextColor(color);
    context_.DrawTextFormatted(line.caption, {.valign = LDrawTextFormat::Middle, .trim = LDrawTextFormat::Ellipsis},
                               place.x, place.y, place.w, place.h);
}

void MVRowPainter::PaintObjectLine(const MVTimelineLine& line, const MVObject& object) {
    PaintCaption(line, object.Has(MVObject::Locked) ? kLockedText : kText);
    PaintButton(line, MVLineSpot::SoundToggle, LPicture::SoundOn, LPicture::SoundOff);
    PaintButton(line, MVLineSpot::VisibilityToggle, LPicture::Visible, LPicture::Hidden);
    PaintButton(line, MVLineSpot::SoloToggle, LPicture::SoloOn, LPicture::SoloOff);
    PaintButton(line, MVLineSpot::LockToggle, LPicture::Locked, LPicture::Unlocked);
    PaintButton(line, MVLineSpot::ParentButton, LPicture::ParentLink, LPicture::ParentLink);
}

void MVRowPainter::PaintBar(const MVObject& object) {
    const MVBarExtent bar = GetBarExtent(object, scale_);
    const double top = 2, height = kTimelineLineHeight - 5;
    // The whole media goes behind the bar as one shape, so that only the trimmed ends stick out.
    if (bar.mediaLeft < bar.left || bar.mediaRight > bar.right) {
        context_.FillRoundRect(SolidBrush(kTrimmed), bar.mediaLeft, top, bar.mediaRight - bar.mediaLeft, height,
                               kBarRadius);
    }
    const bool isNested = object.Type() == MVNodeType::ShapeObject && object.GetTransform().GetParentTransform();
    const bool isMissing = isFileMissing && isFileMissing(object);
    // Selection goes before nesting, and nesting before the type. The darkening for a missing file
    // comes last, so it works on whichever colour was chosen.
    LGuiColor color = object.selected ? kAccent : isNested && hasNestedColor_ ? kNested : GetBarColor(object.Type());
    if (isMissing) color = Darken(color);
    // Only the bar of a locked object fades. The opacity is set back before the text, which stays
    // fully readable.
    context_.SetOpacity(object.Has(MVObject::Locked) ? 0.5 : 1);
    // The least width of 2 points keeps a short object visible when a long time span is shown.
    context_.FillRoundRect(SolidBrush(color), bar.left, top, std::max(bar.right - bar.left, 2.0), height, kBarRadius);
    context_.SetOpacity(1);
    if (isMissing) {
        // isFileMissing may be true only for objects whose source is an MVMediaSource, since the
        // path is read from it without a further test.
        const std::string& path = static_cast<const MVMediaSource*>(object.GetSource())->path;
        PaintOnBar(FormatString("Отсутствует источник файлов: %s", path), hasWhiteWarnings_ ? kLine : kMissing,
                   bar.left, bar.right);
    } else if (hasNames_) {
        PaintOnBar(object.GetName(), GetTextColorOn(color), bar.left, bar.right);
    }
}

// Text begins where the bar becomes visible.
void MVRowPainter::PaintOnBar(const std::string& text, LGuiColor color, double left, double right) {
    // A visible bar of 40 points leaves 34 for the text. One of 17 leaves 11, less than kLeast,
    // and stays without text.
    constexpr double kGap = 6, kLeast = 12;
    left = std::max(left, kTimelineCaptionWidth) + kGap;
    if (right - left < kLeast) return;
    context_.SetTextColor(color);
    context_.DrawTextFormatted(text, {.valign = LDrawTextFormat::Middle, .trim = LDrawTextFormat::Ellipsis}, left, 1,
                               right - left, kTimelineLineHeight - 3);
}

void MVRowPainter::PaintProperty(const MVTimelineLine& line, const MVObject& object, const MVAnimationBase& parameter) {
    // Compares addresses, so only the line of this very parameter is marked, not one of the same
    // kind in another object.
    if (composition_.GetEditedProperty() == &parameter) {
        const Rect place = GetSpotRect(line, MVLineSpot::Name);
        context_.FillRoundRect(SolidBrush(kSelectedLine), place.x - 4, 2, place.w, kTimelineLineHeight - 5, 3);
    }
    PaintCaption(line, kText);
    if (parameter.allowsKeys) {
        // An arrow is enabled only if there is a key on its side. It has one picture for both
        // states, so the `true` passed for them changes nothing.
        const MVKeysAround keys = FindKeysAround(composition_, object, parameter);
        PaintToggle(line, MVLineSpot::PreviousKey, LPicture::PreviousKey, LPicture::PreviousKey, true,
                    keys.previous.has_value());
        PaintToggle(line, MVLineSpot::ToggleKey, LPicture::KeyOn, LPicture::KeyOff, keys.isOnKey);
        PaintToggle(line, MVLineSpot::NextKey, LPicture::NextKey, LPicture::NextKey, true, keys.next.has_value());
    }
    // Parameters are read in object time, so the current time of the composition has to be
    // converted first.
    PaintPropertyValues(context_, line, object, parameter, object.GetLocalTime(composition_.currentTime),
                        hoveredButton);
}

void MVRowPainter::PaintKeys(const MVObject& object, MVAnimationBase& parameter) {
    // Two discs are faster to paint than one disc with an outline.
    constexpr double kSize = kKeyMarkWidth + 1, kInner = kKeyMarkWidth - 1;
    // The outer disc measures 9 + 1 = 10 points and the inner one 9 - 1 = 8, which leaves a ring
    // of 1 point around the mark.
    const auto paintDisc = [&](double x, LGuiColor color, double size) {
        context_.FillEllipse(SolidBrush(color), x - size / 2, (kTimelineLineHeight - 1 - size) / 2, size, size);
    };
    for (const MVKey& key : parameter.KeyList()) {
        // Key times count from the object's origin, not from the start of its bar.
        const double x = ToX(static_cast<double>(object.origin) + key.time);
        // The margin of kSize lets a mark be painted whose centre lies just outside the dirty
        // area. The loop goes on after a skipped key, so it doesn't depend on the order of the
        // keys.
        if (x < std::max(dirty_.x - kSize, kTimelineCaptionWidth + kFirstKeyX) || x > dirty_.right() + kSize) continue;
        paintDisc(x, kKeyOutline, kSize);
        paintDisc(x, key.Has(MVKey::Selected) ? kSelectedKey : kKey, kInner);
    }
}

// Rounding down puts the cursor on a whole point, so its width of 1 isn't spread over two.
double MVRowPainter::GetCursorX(const MVTimeScale& scale, int64_t time) {
    return kTimelineCaptionWidth + std::floor(scale.ToX(static_cast<double>(time)));
}

void MVRowPainter::PaintFrameGrid(double height, double width) {
    constexpr double kMostFrames = 89;
    static const LLineStyle dashes = {.dash = LLineStyle::Custom, .customDash = {3, 2}};
    const double rate = composition_.format.frameRate, length = FrameLength(rate);
    // A length of 0 or less is turned away before it is used as a divisor. For a frame length of
    // 40, a span of 3000 holds 75 frames and gets the grid, while one of 4000 holds 100 and
    // doesn't.
    if (length <= 0 || static_cast<double>(scale_.GetSpan()) / length > kMostFrames) return;
    if (!IsVariantOn("Frametimeline")) return;
    // The loop has no condition of its own: it ends at the first frame past the end of the scale
    // or past the right end of the painted area. Frames to the left of that area are passed over
    // without a line.
    for (int64_t frame = FrameAt(static_cast<double>(scale_.start), rate);; ++frame) {
        // Each time comes from the frame number instead of adding up lengths, so rounding errors
        // don't grow along the timeline.
        const int64_t time = TimeOfFrame(frame, rate);
        if (time > scale_.end) return;
        const double x = std::floor(ToX(static_cast<double>(time)));
        if (x >= std::min(width, dirty_.right())) return;
        if (x >= std::max(kTimelineCaptionWidth, dirty_.x)) {
            context_.StrokeLine(SolidBrush(kTrimmed), &dashes, x, 0, x, height, 1);
        }
    }
}

void MVRowPainter::PaintCursor(double height) {
    const double x = GetCursorX(scale_, composition_.currentTime);
    // A time before the visible part would put the cursor over the captions, so it isn't painted
    // then.
    if (x >= kTimelineCaptionWidth) context_.FillRect(kCursor, x, 0, 1, height);
}
