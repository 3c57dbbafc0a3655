/*
 * Shows the view settings of the open composition in a bar below the transport buttons' row of
 * controls, and changes them on command. UpdateInfoBar carries values from the composition to the
 * controls, while OnCommand sends the user's choices the other way. Aspect and quality are changed
 * through an MVEdit; zoom and the key overlay are set directly and announced with Notify. Grid and
 * snapping belong to the settings instead, so they work the same for each composition.
 */
#include "canvas/bars/canvas_bar.h"

#include <algorithm>
#include <cmath>

#include "controls/command_control.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/variants.h"
#include "corelib/text/format.h"
#include "editor/commands/composition_commands.h"
#include "editor/edit.h"
#include "editor_dialogs/composition/aspect_ratio_dialog.h"
#include "gui/input/menu.h"
#include "gui/paint/picture_ids.h"
#include "imaging/core/rational.h"
#include "model/editor_presets.h"
#include "model/time_math.h"
#include "platform/textcontrols.h"
#include "project/project_items.h"

using platform::Rect;

namespace {

// kZoomMoved isn't a control but the command that the slider sends when it moves.
enum ControlId {
    kAspect = 1000,
    kQuality,
    kGrid = 1005,
    kSnapping,
    kZoomText = 1008,
    kZoomSlider,
    kZoomMoved,
    kPreviousKey,
};

// The steps of the slider.
constexpr double kZooms[] = {0.015, 0.031, 0.0625, 0.125, 0.25, 0.333, 0.5, 1, 2, 4, 8, 16, 32, 64, 100};

constexpr double kTipSeconds = 2;

// The tool tip names what a click would do, so it is the opposite of the state that the picture
// shows.
struct Toggle {
    int id;
    int offPicture, onPicture;
    const char *show, *hide;  // tool tips for switching it on and off
};
constexpr Toggle kToggles[] = {
    // from left to right, as the keyboard walks through them
    {kGrid, LPicture::CanvasGridOff, LPicture::CanvasGridOn, "Показать сетку", "Скрыть сетку"},
    {kSnapping, LPicture::CanvasSnappingOff, LPicture::CanvasSnappingOn, "Включить привязку к сетке холста",
     "Отключить привязку к сетке холста"},
    {kPreviousKey, LPicture::PreviousKeyOff, LPicture::PreviousKeyOn, "Показать предыдущий ключ в качестве наложения",
     "Скрыть предыдущий ключ в качестве наложения"},
};

std::string AspectText(LAspectRatio aspect) { return FormatString("%d : %d", aspect.width, aspect.height); }
std::string QualityText(const PreviewQualityPreset& quality) { return FormatString("%s Качество", quality.name); }

// Small values get more decimals: 0.0625 gives "6.25%", 0.333 gives "33.3%" and 2 gives "200%".
// From 100 percent on, the fraction is cut off, not rounded.
std::string ZoomText(double zoom) {
    const double percent = zoom * 100;
    if (percent >= 100) return FormatString("%d%%", static_cast<int>(percent));
    return FormatString(percent >= 10 ? "%.1f%%" : "%.2f%%", percent);
}

// Compares with IsSame because the scales are fractions. Returns null for a scale that isn't among
// the presets.
const PreviewQualityPreset* FindQuality(double scale) {
    const auto found =
        std::ranges::find_if(PreviewQualityPresets, [=](const auto& quality) { return IsSame(quality.scale, scale); });
    return found == std::end(PreviewQualityPresets) ? nullptr : found;
}

}  // namespace

void MVCanvasBar::Build() {
    transport_.CreateAndFit(*this);
    times_.Create();
    // The function is copied here, so onTyped has to be set before Build for the times to use it.
    times_.onTyped = onTyped;
    for (const Toggle& toggle : kToggles) CreateButton(toggle.id, "", {.image = toggle.offPicture, .toggle = true});
    CreateButton(kAspect, "", {.flat = true, .text = LButtonFlags::Centred});
    CreateButton(kQuality, "", {.flat = true, .text = LButtonFlags::Centred});
    CreateTrackBar(kZoomSlider);
    FindControl<LCommandTable>(kZoomSlider)->takesFocusOnClick = false;
    // The positions of the slider are indexes into kZooms, here 0 to 14, so steps of equal width
    // stand for unequal zooms.
    SetTrackBarRange(kZoomSlider, 0, static_cast<int>(std::size(kZooms)) - 1);
    SetControlCommandId(kZoomSlider, kZoomMoved);
    CreateStaticText(kZoomText, "", {.align = LStaticTextFormat::Right, .valign = LStaticTextFormat::Middle});
    SetToolTip(kAspect, "Соотношение сторон композиции");
    SetToolTip(kQuality, "Предварительный просмотр качества отображения композиции");
    SetToolTip(kZoomSlider, "Масштаб отображения композиции");

    // The overlay belongs to the composition, so it starts switched off here and UpdateInfoBar
    // sets it if needed.
    ShowToggle(kPreviousKey, false);
    ShowToggle(kSnapping, ReadSettingBool("Settings", "EnableCanvasSnapping", false));
    // Goes through ShowGrid, and not just ShowToggle, so that onShowGrid also learns the stored
    // state.
    ShowGrid(ReadSettingBool("Settings", "EnableCanvasGrid", false));
    UpdateInfoBar();
}

// Places the controls from right to left, and gives the rest of the width to the times. In a narrow window some
// controls are hidden.
void MVCanvasBar::Layout(Rect area) {
    constexpr double kGap = UnitX(1.25), kButton = 28;
    struct Item {
        int id;
        double width, height = kButton, gap = kGap;  // `gap` is the space to the left
        bool isShown = true;
    };
    // Listed from right to left, the order in which they are placed below. The two buttons with
    // text are as wide as their present texts need.
    Item items[] = {{kZoomText, UnitX(7), kButtonHeight},       {kZoomSlider, UnitX(15), kButtonHeight},
                    {kQuality, GetButtonWidth(kQuality)},       {kAspect, GetButtonWidth(kAspect)},
                    {kPreviousKey, kButton, kButton, kGap / 2}, {kSnapping, kButton, kButton, kGap / 2},
                    {kGrid, kButton, kButton, kGap / 2}};
    const double left = area.x + MVTransportBar::GetWidth() + 2 * kGap;
    // `room` is the width left for the times once all controls are placed; below zero, something
    // has to go.
    double right = area.right() - UnitX(1.5), room = right - left;
    for (const Item& item : items) room -= item.width + item.gap;
    // Hides the least needed controls first, and stops as soon as the rest fits. With room at -30
    // and a quality button that takes 100 with its gap, hiding it leaves 70 and the other three
    // stay. The toggles aren't in this list, so they are shown at any width.
    for (const int leastNeeded : {kQuality, kZoomText, kAspect, kZoomSlider}) {
        Item& item = *std::ranges::find(items, leastNeeded, &Item::id);
        item.isShown = room >= 0;
        if (!item.isShown) room += item.width + item.gap;
    }
    for (const Item& item : items) {
        ShowControl(item.id, item.isShown);
        // A hidden control doesn't move `right`, so the next one closes the gap.
        if (!item.isShown) continue;
        right -= item.width;
        // Centres the control vertically on a whole coordinate: in an area 35 high, a button of 28
        // starts at 3 rather than 3.5.
        SetControlRect(item.id, {right, area.y + std::floor((area.h - item.height) / 2), item.width, item.height});
        right -= item.gap;
    }
    transport_.MoveWindow({area.x + kGap, area.y, MVTransportBar::GetWidth(), area.h});
    times_.Layout(area, left, right - kGap / 2);
}

const platform::View* MVCanvasBar::GetPreviousKeyButton() const { return FindControl(kPreviousKey); }

// Without a composition there is nothing to set, so the whole bar apart from the transport buttons
// is switched off.
void MVCanvasBar::UpdateControls() {
    const bool isOpen = session_.GetComposition();
    for (const int id : {kAspect, kQuality, kGrid, kSnapping, kZoomText, kZoomSlider, kPreviousKey}) {
        EnableControl(id, isOpen);
    }
    times_.Enable(isOpen);
}

// Called for every step of a drag, so it sets only values that have changed.
void MVCanvasBar::UpdateInfoBar() {
    MVSourceComposition* const composition = session_.GetComposition();
    const PreviewQualityPreset* const quality = composition ? FindQuality(composition->previewQuality) : nullptr;
    if (composition && !quality) composition->previewQuality = 1;  // a quality that the bar doesn't offer is replaced
    // Without a composition the first preset is shown, so that the buttons keep a text and a
    // width.
    const std::string aspect = AspectText(composition ? composition->aspect : AspectRatioPresets[0].ratio);
    const std::string qualityName = QualityText(quality ? *quality : PreviewQualityPresets[0]);
    // New texts change the widths of the buttons, so the bar is laid out again. That is too much
    // work for each step of a drag.
    if (aspect != GetLabelText(kAspect) || qualityName != GetLabelText(kQuality)) {
        SetButtonText(kAspect, aspect);
        SetButtonText(kQuality, qualityName);
        Relayout();
    }
    const double zoom = composition ? composition->viewZoom : 1;
    // Finds the first step that isn't below the zoom, which needs kZooms in ascending order. A
    // zoom of 0.3 puts the slider at 5, the step 0.333, and one of 150 at the last step. The text
    // still shows the exact zoom.
    const auto step = std::ranges::lower_bound(kZooms, zoom);
    SetTrackBarPos(kZoomSlider, static_cast<int>(std::min(step, std::end(kZooms) - 1) - std::begin(kZooms)));
    if (const std::string text = ZoomText(zoom); text != GetLabelText(kZoomText)) SetStaticText(kZoomText, text);
    times_.Update();
    const bool hasOverlay = composition && composition->previousKeyOverlay;
    if (hasOverlay != IsChecked(kPreviousKey)) ShowToggle(kPreviousKey, hasOverlay);
    // UpdateControls switches all controls together, so the slider can stand for the rest, and the
    // work is done only when a composition opens or closes.
    if (IsControlEnabled(kZoomSlider) != (composition != nullptr)) UpdateControls();
}

// `id` has to be one of kToggles, because the result of the search is used without a check.
void MVCanvasBar::ShowToggle(int id, bool on) {
    const Toggle& toggle = *std::ranges::find(kToggles, id, &Toggle::id);
    SetCheck(id, on);
    // Only the grid has a third picture, which replaces the usual one while it is on.
    const bool isWhite = id == kGrid && IsVariantOn("Whitegrid");
    SetButtonImage(id, !on ? toggle.offPicture : isWhite ? LPicture::CanvasGridWhite : toggle.onPicture);
    SetToolTip(id, on ? toggle.hide : toggle.show);
}

void MVCanvasBar::OnCommand(int id, int notifyCode) {
    // The times come first, since their fields send commands through the same window.
    if (times_.OnCommand(id)) return;
    switch (id) {
        case kAspect: return ShowAspectMenu();
        case kQuality: return ShowQualityMenu();
        // The position comes from the range set in Build, so it is a valid index.
        case kZoomMoved: return SetZoom(kZooms[GetTrackBarPos(kZoomSlider)]);
        case kPreviousKey: return TogglePreviousKeyOverlay();
        case kGrid:
            // The button has already switched when the command arrives, so its check is the new
            // state.
            WriteSetting("Settings", "EnableCanvasGrid", IsChecked(kGrid) ? "1" : "0");
            return ShowGrid(IsChecked(kGrid));
        case kSnapping:
            WriteSetting("Settings", "EnableCanvasSnapping", IsChecked(kSnapping) ? "1" : "0");
            return ShowToggle(kSnapping, IsChecked(kSnapping));
        default: LEmbeddedWindow::OnCommand(id, notifyCode);
    }
}

// Escape leaves only the field, and not the text or path that is being edited.
bool MVCanvasBar::OnKeyDown(LKey key) {
    // The cast gives null both when nothing has the focus and when something other than a text
    // field has it; the key then takes its usual way.
    const bool isInField = dynamic_cast<const platform::TextField*>(GetNativeWindow()->focus());
    if (key != LKey::Escape || !isInField || !onTyped) return LEmbeddedWindow::OnKeyDown(key);
    onTyped();
    return true;
}

void MVCanvasBar::ShowGrid(bool show) {
    ShowToggle(kGrid, show);
    if (onShowGrid) onShowGrid(show);
}

void MVCanvasBar::TogglePreviousKeyOverlay() {
    MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    // Changes only the composition. The button follows when UpdateInfoBar finds that the two
    // differ.
    composition->previousKeyOverlay = !composition->previousKeyOverlay;
    session_.Notify({MVChange::View});
}

void MVCanvasBar::ShowAspectMenu() {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    LMenu menu;
    bool isListed = false;
    const auto add = [&](LAspectRatio aspect) {
        const bool isChosen = IsSameRatio(aspect, composition->aspect);
        // The action runs when the entry is chosen, after `add` has returned, so it holds its own
        // copy of the ratio.
        menu.Add(AspectText(aspect), [=, this] { SetAspect(aspect); }).on = isChosen;
        isListed |= isChosen;
    };
    for (const AspectRatioPreset& preset : AspectRatioPresets) add(preset.ratio);
    menu.AddSeparator();
    menu.Add("Пользовательский", [this] { AskForAspect(); });
    // Loaded each time the menu opens, so that ratios which SetAspect has added appear.
    RecentAspectRatioList recent;
    recent.Load();
    for (const LAspectRatio ratio : recent.GetRatios()) add(ratio);
    menu.AddSeparator();
    // Checked if the present ratio is in neither list, so the menu always shows a choice.
    menu.Add("Подогнать контент", [this] { FitCompositionToObjects(session_); }).on = !isListed;
    ShowPopupMenuBelowControl(menu, kAspect);
}

void MVCanvasBar::ShowQualityMenu() {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    LMenu menu;
    for (const PreviewQualityPreset& quality : PreviewQualityPresets) {
        // The action keeps only the scale, which is all that SetQuality needs.
        menu.Add(QualityText(quality), [this, scale = quality.scale] { SetQuality(scale); }).on =
            IsSame(quality.scale, composition->previewQuality);
    }
    ShowPopupMenuBelowControl(menu, kQuality);
}

void MVCanvasBar::SetAspect(LAspectRatio aspect) {
    const MVSourceComposition* const composition = session_.GetComposition();
    // Besides sizes that aren't positive, a ratio equal to the present one is refused, so that
    // choosing it again makes no edit.
    if (!composition || aspect.width < 1 || aspect.height < 1 || IsSameRatio(aspect, composition->aspect)) return;
    LRational reduced = {aspect.width, aspect.height};
    reduced.Reduce();
    {
        // The block ends the edit before the list of recent ratios and the tip are dealt with.
        MVEdit edit(session_, "Изменить соотношение сторон композиции");
        MVProject& project = edit.ChangeProject();
        SetCompositionAspect(project, *project.GetActiveComposition(), {reduced.numerator, reduced.denominator});
    }
    const auto isSame = [=](const AspectRatioPreset& preset) { return IsSameRatio(preset.ratio, aspect); };
    // Presets are already in the menu, so only other ratios are remembered, in the form in which
    // they were entered.
    if (std::ranges::none_of(AspectRatioPresets, isSame)) {
        RecentAspectRatioList recent;
        recent.Load();
        recent.Add(aspect);
    }
    // Both sides are divided by the same number, so comparing one is enough. 1920 : 1080 becomes
    // 16 : 9 and shows the tip, while 16 : 9 stays as it is and shows none.
    if (reduced.numerator == aspect.width) return;
    ShowBubbleTip(kAspect, "Соотношение сторон упрощено");
    tipEnds_.start(kTipSeconds);
}

void MVCanvasBar::AskForAspect() {
    const MVSourceComposition* const composition = session_.GetComposition();
    // No composition and a dialog without a result both give an empty value, and nothing changes.
    const auto aspect = composition ? RunCustomAspectRatioDialog(this, composition->aspect) : std::nullopt;
    if (aspect) SetAspect(*aspect);
}

void MVCanvasBar::SetQuality(double quality) {
    MVSourceComposition* const composition = session_.GetComposition();
    // Choosing the present quality returns early, so that no edit is made for it.
    if (!composition || IsSame(quality, composition->previewQuality)) return;
    MVEdit edit(session_, "Изменить качество предварительного просмотра композиции");
    edit.ChangeSelection(MVChange::View).previewQuality = quality;
}

void MVCanvasBar::SetZoom(double zoom) {
    MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    composition->viewZoom = zoom;
    // The offset is reset with the zoom, so a new zoom always begins from the unshifted view.
    composition->viewOffset = {};
    session_.Notify({MVChange::View});
}
