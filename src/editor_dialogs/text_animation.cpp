/*
 * Lets the user choose a text animation template and its duration. The preview control draws the
 * templates in a row and keeps the index of the selected one, which OnOK copies into the result
 * along with the duration. The field shows seconds, while the result and the composition's
 * duration are in milliseconds. If the animation would outlast the composition, a second question
 * settles which of the two is adjusted, and dismissing it refuses the OK.
 */
#include "editor_dialogs/text_animation.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "dialogs/command_link_dialog.h"
#include "gui/paint/paint_control.h"
#include "gui/paint/pictures.h"
#include "gui/windows/window_dialog.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;
using platform::Size;
namespace look = platform::look;

namespace {

enum Control { kDuration = 3000, kDurationLabel = 3002, kSeconds, kTitle, kPreview };
enum Answer { kFitAnimation = 100, kFitComposition };

struct Template {
    const char* name;
    int picture;
};
// The index in this table is returned as the `kind` of the result, so reordering the entries
// changes what callers receive.
constexpr Template kTemplates[] = {
    {"Печатная машинка", LPicture::TypewriterText}, {"Движение", LPicture::MotionText}, {"Волна", LPicture::WaveText}};
constexpr int kCount = std::size(kTemplates);

constexpr Size kWindow{80, 30};      // in character cells
constexpr double kLongest = 10'000;  // in seconds
constexpr int64_t kShortest = 100;   // in milliseconds
constexpr double kRowHeight = look::kHeight, kFieldWidth = UnitX(11);
constexpr Size kPicture{192, 128};
constexpr double kTileGap = 20, kNameHeight = 28, kRing = 3;

// A single tab stop for all templates: a click or an arrow key selects one, and a double click on
// one also confirms the dialog.
class LTextAnimationPreview : public LPaintControl {
public:
    LTextAnimationPreview() { isTabStop_ = true; }
    int GetSelected() const { return selected_; }

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(Size) override { Invalidate(); }
    void OnMouseMove(Point at) override;
    void OnLButtonDown(Point at) override { Select(HitTest(at)); }
    void OnLButtonDblClk(Point at) override {
        // Needs no Select, because the first click of the pair has already selected the tile.
        if (HitTest(at) >= 0) PostCommand(kCommandOK);
    }
    bool OnKeyDown(LKey key) override;

private:
    Rect GetTile(int index) const;  // the place of the image; its name is below
    int HitTest(Point at) const;
    void Select(int index);

    // Always a valid index of kTemplates, since Select refuses others. The dialog's result relies
    // on this.
    int selected_ = 0;
};

// All in one centred row, which shrinks in a narrow window.
Rect LTextAnimationPreview::GetTile(int index) const {
    // Space for one picture after a gap at both ends and between neighbours. A width of 800 leaves
    // 240 each, so pictures keep their 192 and start at 92, 304 and 516. A width of 380 leaves
    // 100, and they shrink to that. Below 80 the room is negative, which the next line turns into
    // a width of 0.
    const double room = (GetWidth() - (kCount + 1) * kTileGap) / kCount;
    const double width = std::max(0.0, std::min(kPicture.w, room)), height = width * kPicture.h / kPicture.w;
    const double left = (GetWidth() - kCount * width - (kCount - 1) * kTileGap) / 2;
    // Picture and name are centred vertically as one block. Rounding down starts each picture at
    // whole coordinates.
    return {std::floor(left + index * (width + kTileGap)), std::floor((GetHeight() - height - kNameHeight) / 2), width,
            height};
}

// Gives -1 between and outside the tiles, which Select ignores.
int LTextAnimationPreview::HitTest(Point at) const {
    for (int i = 0; i < kCount; ++i) {
        Rect tile = GetTile(i);
        tile.h += kNameHeight;  // people click on names, too
        if (tile.contains(at)) return i;
    }
    return -1;
}

void LTextAnimationPreview::Select(int index) {
    // Also stops the arrow keys at both ends: Left on the first template and Right on the last
    // change nothing, and the selection doesn't wrap around.
    if (index < 0 || index >= kCount) return;
    selected_ = index;
    Invalidate();
}

void LTextAnimationPreview::OnMouseMove(Point at) {
    SetCursor(HitTest(at) >= 0 ? platform::Cursor::Hand : platform::Cursor::Arrow);
}

bool LTextAnimationPreview::OnKeyDown(LKey key) {
    if (key != LKey::Left && key != LKey::Right) return false;
    Select(selected_ + (key == LKey::Left ? -1 : 1));
    // The arrow keys count as handled even at the ends of the row.
    return true;
}

void LTextAnimationPreview::Paint(LPaintContext& context) {
    look::drawPlate(context.Native(), {0, 0, GetWidth(), GetHeight()}, look::Plate::Field, {.focused = ShowsFocus()});
    for (int i = 0; i < kCount; ++i) {
        const Rect tile = GetTile(i);
        const bool isSelected = i == selected_;
        context.DrawImageScaled(LoadResourceImage(kTemplates[i].picture), tile.x, tile.y, tile.w, tile.h);
        if (isSelected) {
            const Rect ring{tile.x - kRing, tile.y - kRing, tile.w + 2 * kRing, tile.h + 2 * kRing};
            look::drawOutline(context.Native(), ring, look::kAccent, kRing, look::kRadius + kRing);
        }
        // The name may be wider than its picture by half a gap on each side, so neighbouring boxes
        // meet without overlapping: for tiles at 92 and 304 they span 82 to 294 and 294 to 506. It
        // starts below the ring, so the outline doesn't touch it.
        look::drawText(context.Native(), kTemplates[i].name,
                       {tile.x - kTileGap / 2, tile.bottom() + kRing, tile.w + kTileGap, kNameHeight},
                       platform::Font::system(13), isSelected ? look::kAccentHover : look::kText,
                       platform::TextBox::Centre);
    }
}

class LTextAnimationDialog : public LWindowDialog {
public:
    explicit LTextAnimationDialog(int64_t compositionDuration) : compositionDuration_(compositionDuration) {}

    // Build proposes the duration that this holds by default. It is meant for the caller only
    // after the dialog was accepted.
    MVTextAnimationChoice result;

protected:
    void Build() override;
    bool OnOK() override;

private:
    bool AskWhatToFit(int64_t duration);

    const int64_t compositionDuration_;
    LTextAnimationPreview preview_;
};

void LTextAnimationDialog::Build() {
    SetTitle("Шаблон текстовых анимаций");
    CreateStaticText(kTitle, "Выбрать текстовую анимацию");
    SetControlFont(kTitle, LGuiFont::System(16, true));
    preview_.Attach(*this, kPreview);
    CreateStaticText(kDurationLabel, "Длительность анимации:");
    CreateUpDownInput(kDuration);
    // Starts at 0 although shorter animations than 0.1 seconds aren't allowed, so that OnOK can
    // explain the limit to the user.
    SetSpinRange(kDuration, 0, kLongest, 1, 2);
    SetSpinValue(kDuration, static_cast<double>(result.duration) / 1000);
    CreateStaticText(kSeconds, "секунды");
    CreateOkCancelButtons(false);
    SetButtonText(kCommandOK, "Создать");

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    rows.AddControl(kTitle, {.height = kRowHeight, .verticalWeight = 0});
    rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
    rows.AddControl(kPreview, {.height = kPicture.h});
    rows.AddSpacer({.height = UnitY(0.94), .verticalWeight = 0});
    LGUILayoutTable& duration = rows.AddTable({.verticalWeight = 0});
    duration.AddLayoutItemsWithGaps({{kDurationLabel, {GetControlTextWidth(kDurationLabel), kRowHeight, 0, 0}},
                                     {kDuration, {kFieldWidth, kRowHeight, 0, 0}},
                                     {kSeconds, {GetControlTextWidth(kSeconds), kRowHeight, 0, 0}}});
    duration.AddSpacer({.verticalWeight = 0});
    table->AddDialogButtons({});
    SetLayout(std::move(table));
    GetNativeWindow()->setFocus(preview_.GetView());  // so that the arrow keys work at once
}

bool LTextAnimationDialog::OnOK() {
    // The cast drops fractions of a millisecond. 0.1 gives 100 and passes, 0.09 is refused.
    const auto duration = static_cast<int64_t>(GetDecimalValue(kDuration) * 1000);
    if (duration < kShortest) {
        ShowBubbleTip(kDuration, "Длительность анимации должна быть не менее 0,1 секунды");
        return false;
    }
    // Filled before the question, because AskWhatToFit then adjusts it. An animation exactly as
    // long as the composition needs no question.
    result = {.kind = preview_.GetSelected(), .duration = duration};
    return duration <= compositionDuration_ || AskWhatToFit(duration);
}

bool LTextAnimationDialog::AskWhatToFit(int64_t duration) {
    LCommandLinkDialog question{
        .title = "Длительность анимации текста",
        .message = "Длительность текстовой анимации больше, чем длительность композиции.",
        .detail = "Do you want to adjust the text animation duration?",
        .choices = {
            {kFitAnimation, "Да, сопоставить длительность анимации текста с длительностью композиции.",
             "Это настроит длительность анимации текста в зависимости от длительности композиции."},
            {kFitComposition, "Нет, настроить длительность композиции.", "Это изменит длительность композиции."}}};
    const int answer = question.DoModal(this);
    // Nothing was chosen. The result still holds the long duration, but the next OK writes it
    // anew.
    if (answer < 0) return false;
    // True means that the composition is to be changed, not the animation. With a composition of
    // 5000 and an animation of 8000, fitting the animation returns 5000 and false, and fitting the
    // composition returns 8000 and true.
    result.fitsComposition = answer == kFitComposition;
    result.duration = result.fitsComposition ? duration : compositionDuration_;
    return true;
}

}  // namespace

// `compositionDuration` is in milliseconds, like the duration returned.
std::optional<MVTextAnimationChoice> RunTextAnimationDialog(LWindow* owner, int64_t compositionDuration) {
    LTextAnimationDialog dialog(compositionDuration);
    const bool accepted = dialog.OpenAsWindow(owner, "TextAnimationDialog", kWindow, kWindow);
    return accepted ? std::optional(dialog.result) : std::nullopt;
}
