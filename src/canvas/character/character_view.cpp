/*
 * Scales a laid-out character into a rectangle and fills its parts one after another, for a single
 * preview and for the choice between man and woman. Both controls paint through PaintCharacter,
 * which lays the character out anew on each call, so a change shows at the next paint without any
 * cached geometry to update. In the choice, painting, the cursor and clicks all take the figures'
 * rectangles from GetPlace, so they agree at any size of the control.
 */
#include "canvas/character/character_view.h"

#include <algorithm>

#include "canvas/character/character_layout.h"
#include "gui/units.h"
#include "platform/look.h"

using platform::Rect;

namespace {

constexpr LGuiColor kBackground{0xc8, 0xc8, 0xc8}, kFrame{0xe1, 0xe1, 0xe1};

// The visible part of the drawing, with room for the tallest figure and the largest head.
constexpr Rect kFigureClip{-380, -220, 760, 1680};
// With the joint at (0, 100), the area shown runs from -266 to 254 across and from -356 to 264
// down.
constexpr Rect kHeadClip{-266, -456, 520, 620};  // relative to the joint of the face

// The head's area follows the joint, so the head stays in view when other proportions move it. It
// requires a Face part in the layout, since the search result is dereferenced directly.
Rect GetShownArea(const std::vector<LPlacedPart>& parts, LCharacterClip clip) {
    if (clip == LCharacterClip::Figure) return kFigureClip;
    const platform::Point chin = std::ranges::find(parts, LCharacterPart::Face, &LPlacedPart::part)->joint;
    return {chin.x + kHeadClip.x, chin.y + kHeadClip.y, kHeadClip.w, kHeadClip.h};
}

constexpr LCharacterBody kChoices[] = {LCharacterBody::Man, LCharacterBody::Woman};
// `kMark` is the width of the frame around the selected figure.
constexpr double kChoiceGap = UnitX(5), kCaptionHeight = UnitY(2), kMark = 4;

}  // namespace

void PaintCharacter(LPaintContext& context, const LCharacter& character, LCharacterClip clip, Rect area) {
    const std::vector<LPlacedPart> parts = LayOutCharacter(character);
    const Rect shown = GetShownArea(parts, clip);
    // The smaller ratio keeps the proportions and lets the whole shown area fit. A figure in an
    // area of 380 by 420 gets min(0.5, 0.25) = 0.25.
    const double scale = std::min(area.w / shown.w, area.h / shown.h);
    context.PushTransform();
    // Puts the centre of the shown area on the centre of `area`. The shown centre is multiplied by
    // the scale here because the translation comes before Scale.
    context.Translate(area.x + area.w / 2 - (shown.x + shown.w / 2) * scale,
                      area.y + area.h / 2 - (shown.y + shown.h / 2) * scale);
    context.Scale(scale, scale);
    // Later parts cover earlier ones, so the order of the layout is the order of depth.
    for (const LPlacedPart& part : parts) {
        LPathBuilder path;
        path.AddPolyline(part.outline);
        path.Close();
        context.FillPath(SolidBrush(character.GetColor(part.color)), path);
    }
    context.PopTransform();
}

void LCharacterView::Paint(LPaintContext& context) {
    context.FillRect(kBackground, 0, 0, GetWidth(), GetHeight());
    context.FrameRect(SolidBrush(kFrame), nullptr, 0, 0, GetWidth() - 1, GetHeight() - 1, 1);
    PaintCharacter(context, character_, clip_, {0, 0, GetWidth(), GetHeight()});
}

// The choice of a figure

Rect MVCharacterPreview::GetPlace(LCharacterBody body) const {
    // Three gaps: left, between and right. The cast makes the enum value the column, so the two
    // bodies must have the values 0 and 1.
    const double width = (GetWidth() - 3 * kChoiceGap) / 2, height = GetHeight() - kCaptionHeight - kChoiceGap;
    return {kChoiceGap + (width + kChoiceGap) * static_cast<int>(body), kChoiceGap / 2, width, height};
}

void MVCharacterPreview::Paint(LPaintContext& context) {
    context.FillRect(kBackground, 0, 0, GetWidth(), GetHeight());
    for (const LCharacterBody body : kChoices) {
        const LCharacter character(body);
        const Rect place = GetPlace(body);
        if (body == choice_) {
            // The mark is a larger rectangle beneath; the fill that follows leaves only its border
            // visible.
            context.FillRect(FromNativeColor(platform::look::kAccent), place.x - kMark, place.y - kMark,
                             place.w + 2 * kMark, place.h + 2 * kMark);
        }
        context.FillRect(kFrame, place.x, place.y, place.w, place.h);
        PaintCharacter(context, character, LCharacterClip::Figure, place);
        context.DrawTextFormatted(character.GetName(),
                                  {.align = LDrawTextFormat::Centre, .valign = LDrawTextFormat::Middle}, place.x,
                                  place.y + place.h + kMark, place.w, kCaptionHeight);
    }
}

void MVCharacterPreview::OnMouseMove(platform::Point at) {
    const bool isOver = std::ranges::any_of(kChoices, [&](LCharacterBody body) { return GetPlace(body).contains(at); });
    SetCursor(isOver ? platform::Cursor::Hand : platform::Cursor::Arrow);
}

void MVCharacterPreview::OnLButtonDown(platform::Point at) {
    for (const LCharacterBody body : kChoices) {
        if (GetPlace(body).contains(at)) return Choose(body);
    }
}

// The keys name a side and don't toggle: Left on the man keeps the man.
bool MVCharacterPreview::OnKeyDown(LKey key) {
    if (key != LKey::Left && key != LKey::Right) return false;
    Choose(key == LKey::Left ? LCharacterBody::Man : LCharacterBody::Woman);
    return true;
}

void MVCharacterPreview::Choose(LCharacterBody body) {
    choice_ = body;
    Invalidate();
}
