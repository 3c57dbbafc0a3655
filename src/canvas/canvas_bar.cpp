/*
 * Runs the strip of controls under the canvas and translates between them and the scene. Build
 * creates the controls with empty labels, and UpdateInfoBar then copies aspect, quality, zoom,
 * time and overlay into them. Clicks and menu choices arrive in OnCommand, which changes the scene
 * through an MVEdit or, for zoom and overlay, directly with a View notice. The grid is the
 * exception: its state is kept in the settings and passed on through onShowGrid.
 */
#include "canvas/canvas_bar.h"

#include <algorithm>
#include <cmath>

#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "editor/edit.h"
#include "gui/input/menu.h"
#include "gui/paint/picture_ids.h"
#include "model/time_math.h"
#include "model/timecode.h"

using platform::Rect;

namespace {

// Menu items take consecutive ids from kFirstAspect and kFirstQuality: 1902 to 1907 and 1913 to
// 1916. The ranges must not meet, so kAspects has room for 11 entries at most.
enum ControlId {
    kAspect = 1000,
    kQuality,
    kTimecode = 1004,
    kGrid,
    kZoomText = 1008,
    kZoomSlider,
    kZoomMoved,
    kPreviousKey,
    kFirstAspect = 1902,
    kFirstQuality = 1913,
};

constexpr LAspectRatio kAspects[] = {{16, 9}, {4, 3}, {1, 1}, {9, 16}, {21, 9}, {4, 5}};

struct Quality {
    double factor;
    const char* name;
};
// The factor is what the scene stores as previewQuality. UpdateInfoBar shows the first entry
// without a scene or for an unknown factor, so that entry has to keep the factor 1.
constexpr Quality kQualities[] = {{1, "Полный"}, {0.5, "Половина"}, {1.0 / 3, "Третий"}, {0.25, "Четверть"}};

// The steps of the slider.
constexpr double kZooms[] = {0.015, 0.031, 0.0625, 0.125, 0.25, 0.333, 0.5, 1, 2, 4, 8, 16, 32, 64, 100};

struct Toggle {
    int id;
    int offPicture, onPicture;
    const char *show, *hide;  // what it does next
};
constexpr Toggle kToggles[] = {
    {kPreviousKey, LPicture::PreviousKeyOff, LPicture::PreviousKeyOn, "Показать предыдущий ключ в качестве наложения",
     "Скрыть предыдущий ключ в качестве наложения"},
    {kGrid, LPicture::CanvasGridOff, LPicture::CanvasGridOn, "Показать сетку", "Скрыть сетку"},
};

std::string aspectText(LAspectRatio aspect) { return FormatString("%d : %d", aspect.width, aspect.height); }
std::string qualityText(const Quality& quality) { return FormatString("%s Качество", quality.name); }

// Shows fewer decimals as the zoom grows: 0.0625 gives 6.25%, 0.333 gives 33.3% and 2 gives 200%.
// From 100% on, the fraction is cut off, not rounded.
std::string zoomText(double zoom) {
    const double percent = zoom * 100;
    if (percent >= 100) return FormatString("%d%%", static_cast<int>(percent));
    return FormatString(percent >= 10 ? "%.1f%%" : "%.2f%%", percent);
}

// Multiplies crosswise, so equal ratios match whatever their numbers: 16:9 and 1920:1080 both give
// 17280. Widening to 64 bits keeps large sides from overflowing.
bool isSameAspect(LAspectRatio a, LAspectRatio b) { return int64_t{a.width} * b.height == int64_t{b.width} * a.height; }

const Quality* findQuality(double factor) {
    const auto found = std::ranges::find_if(kQualities, [=](const Quality& q) { return IsSame(q.factor, factor); });
    return found == std::end(kQualities) ? nullptr : found;
}

}  // namespace

void MVToolbarCanvas::Build() {
    player_.CreateAndFit(*this);
    CreateStaticText(kTimecode, "", {.align = LStaticTextFormat::Centre, .valign = LStaticTextFormat::Middle});
    for (const Toggle& toggle : kToggles) CreateButton(toggle.id, "", {.image = toggle.offPicture, .toggle = true});
    CreateButton(kAspect, "", {.flat = true, .text = LButtonFlags::Centred});
    CreateButton(kQuality, "", {.flat = true, .text = LButtonFlags::Centred});
    CreateTrackBar(kZoomSlider);
    SetTrackBarRange(kZoomSlider, 0, static_cast<int>(std::size(kZooms)) - 1);
    SetControlCommandId(kZoomSlider, kZoomMoved);
    CreateStaticText(kZoomText, "", {.align = LStaticTextFormat::Right, .valign = LStaticTextFormat::Middle});
    SetToolTip(kAspect, "Соотношение сторон композиции");
    SetToolTip(kQuality, "Предварительный просмотр качества отображения композиции");
    SetToolTip(kZoomSlider, "Масштаб отображения композиции");

    ShowToggle(kPreviousKey, false);
    // Passes the stored state on to onShowGrid as well, so a listener that needs it has to be set
    // before Build.
    ShowGrid(ReadSettingBool("Settings", "EnableCanvasGrid", false));
    UpdateInfoBar();
}

// From the right to the left; the time stands in the middle of the bar or, when it is short, of what is left.
void MVToolbarCanvas::Layout(Rect area) {
    constexpr double kGap = UnitX(1.25), kButton = 28, kZoomWidth = UnitX(7), kSliderWidth = UnitX(15);
    double right = area.right() - UnitX(1.5);
    // Puts a control at the right end of the free space and moves that end left by its width and a
    // gap. The order of the calls is therefore the order on screen.
    const auto place = [&](int id, double width, double height) {
        right -= width;
        SetControlRect(id, {right, area.y + std::floor((area.h - height) / 2), width, height});
        right -= kGap;
    };
    place(kZoomText, kZoomWidth, kButtonHeight);
    place(kZoomSlider, kSliderWidth, kButtonHeight);
    place(kQuality, GetButtonWidth(kQuality), kButton);
    place(kAspect, GetButtonWidth(kAspect), kButton);
    for (const Toggle& toggle : kToggles) {
        place(toggle.id, kButton, kButton);
        right += kGap / 2;
    }
    player_.MoveWindow({area.x + kGap, area.y, MVPlayer::GetWidth(), area.h});
    const double time = UnitX(14), middle = std::floor(area.x + (area.w - time) / 2);
    place(kTimecode, time, kButtonHeight);
    // The time now stands at the right end of what is left. In a bar from 0 to 1000 with a time
    // 140 wide, the middle position is 430: a time at 500 moves there, one at 400 stays.
    if (const Rect at = GetControlRect(kTimecode); at.x > middle) SetControlRect(kTimecode, {middle, at.y, at.w, at.h});
    ShowControl(kTimecode, GetControlRect(kTimecode).x >= area.x + MVPlayer::GetWidth() + kGap);
}

void MVToolbarCanvas::UpdateControls() {
    const bool isOpen = session_.GetScene();
    for (const int id : {kAspect, kQuality, kTimecode, kGrid, kZoomText, kZoomSlider, kPreviousKey}) {
        EnableControl(id, isOpen);
    }
}

// This comes with every step of a drag: only what is different is set.
void MVToolbarCanvas::UpdateInfoBar() {
    MVSourceComposition* const scene = session_.GetScene();
    const Quality* const quality = scene ? findQuality(scene->previewQuality) : nullptr;
    if (scene && !quality) scene->previewQuality = 1;  // nothing else is offered any more
    const std::string aspect = aspectText(scene ? scene->aspect : kAspects[0]);
    const std::string qualityName = qualityText(quality ? *quality : kQualities[0]);
    // The widths of both buttons depend on their labels, so a new text needs a new layout.
    if (aspect != GetLabelText(kAspect) || qualityName != GetLabelText(kQuality)) {
        SetButtonText(kAspect, aspect);
        SetButtonText(kQuality, qualityName);
        Relayout();
    }
    const double zoom = scene ? scene->viewZoom : 1;
    // Finds the first step that isn't below the zoom: 0.3 puts the slider at index 5, while the
    // text shows 30.0%. A zoom above 100 is held at the last index, 14. The search needs kZooms in
    // ascending order.
    const auto step = std::ranges::lower_bound(kZooms, zoom);
    SetTrackBarPos(kZoomSlider, static_cast<int>(std::min(step, std::end(kZooms) - 1) - std::begin(kZooms)));
    SetText(kZoomText, zoomText(zoom));
    SetText(kTimecode, scene ? FormatTimecode(scene->currentTime, scene->format.frameRate) : "00:00:00.00");
    const bool hasOverlay = scene && scene->previousKeyOverlay;
    if (hasOverlay != IsChecked(kPreviousKey)) ShowToggle(kPreviousKey, hasOverlay);
    // The slider stands for all the controls here, since UpdateControls enables them together.
    if (IsControlEnabled(kZoomSlider) != (scene != nullptr)) UpdateControls();
}

void MVToolbarCanvas::SetText(int id, const std::string& text) {
    if (text != GetLabelText(id)) SetStaticText(id, text);
}

// The id must be in kToggles, as the result of the search is used without a test.
void MVToolbarCanvas::ShowToggle(int id, bool on) {
    const Toggle& toggle = *std::ranges::find(kToggles, id, &Toggle::id);
    SetCheck(id, on);
    SetButtonImage(id, on ? toggle.onPicture : toggle.offPicture);
    SetToolTip(id, on ? toggle.hide : toggle.show);
}

void MVToolbarCanvas::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kAspect: return ShowAspectMenu();
        case kQuality: return ShowQualityMenu();
        case kZoomMoved: return SetZoom(kZooms[GetTrackBarPos(kZoomSlider)]);
        // The scene decides here, not the button: its flag is flipped, and UpdateInfoBar brings
        // the check mark into line.
        case kPreviousKey: return TogglePreviousKeyOverlay();
        case kGrid:
            WriteSetting("Settings", "EnableCanvasGrid", IsChecked(kGrid) ? "1" : "0");
            return ShowGrid(IsChecked(kGrid));
    }
    // Ids outside a range give a negative index or one past the table. 1905 is aspect 3, which is
    // 9:16, while 1914 gives 12 here, is passed over, and becomes quality 1 below.
    if (const int aspect = id - kFirstAspect; aspect >= 0 && aspect < std::ssize(kAspects)) {
        SetAspect(kAspects[aspect]);
    } else if (const int quality = id - kFirstQuality; quality >= 0 && quality < std::ssize(kQualities)) {
        SetQuality(kQualities[quality].factor);
    } else {
        LEmbeddedWindow::OnCommand(id, notifyCode);
    }
}

void MVToolbarCanvas::ShowGrid(bool show) {
    ShowToggle(kGrid, show);
    if (onShowGrid) onShowGrid(show);
}

void MVToolbarCanvas::TogglePreviousKeyOverlay() {
    MVSourceComposition* const scene = session_.GetScene();
    if (!scene) return;
    scene->previousKeyOverlay = !scene->previousKeyOverlay;
    session_.Notify({MVChange::View});
}

void MVToolbarCanvas::ShowAspectMenu() {
    const MVSourceComposition* const scene = session_.GetScene();
    if (!scene) return;
    LMenu menu;
    // The items must be numbered in the order of the table, since OnCommand turns the id back into
    // an index.
    int command = kFirstAspect;
    for (const LAspectRatio aspect : kAspects) {
        menu.AddItem(command, aspectText(aspect));
        menu.CheckItem(command++, isSameAspect(aspect, scene->aspect));
    }
    ShowPopupMenuBelowControl(menu, kAspect);
}

void MVToolbarCanvas::ShowQualityMenu() {
    const MVSourceComposition* const scene = session_.GetScene();
    if (!scene) return;
    LMenu menu;
    int command = kFirstQuality;
    for (const Quality& quality : kQualities) {
        menu.AddItem(command, qualityText(quality));
        menu.CheckItem(command++, IsSame(quality.factor, scene->previewQuality));
    }
    ShowPopupMenuBelowControl(menu, kQuality);
}

void MVToolbarCanvas::SetAspect(LAspectRatio aspect) {
    MVSourceComposition* const scene = session_.GetScene();
    if (!scene || isSameAspect(aspect, scene->aspect)) return;
    MVEdit edit(session_, "Изменить соотношение сторон композиции");
    edit.ChangeScene().aspect = aspect;
}

void MVToolbarCanvas::SetQuality(double quality) {
    MVSourceComposition* const scene = session_.GetScene();
    if (!scene || IsSame(quality, scene->previewQuality)) return;
    MVEdit edit(session_, "Изменить качество предварительного просмотра композиции");
    edit.ChangeScene(MVChange::View).previewQuality = quality;
}

void MVToolbarCanvas::SetZoom(double zoom) {
    MVSourceComposition* const scene = session_.GetScene();
    if (!scene) return;
    scene->viewZoom = zoom;
    // A zoom chosen with the slider also drops the offset that panning has left.
    scene->viewOffset = {};
    session_.Notify({MVChange::View});
}
