#include "app/main_controls.h"

#include "corelib/settings/settings.h"
#include "corelib/text/format.h"

namespace {

enum ControlId { kTimelineBar = 1555, kObjectsBar };

// Settings: where the bars stand, in percent.
constexpr char kTimelineBarShare[] = "MoveBarCompositionRatio", kObjectsBarShare[] = "MoveBarTabsRatio";

double LoadShare(const char* key, int initial) { return ReadSettingInt("Settings", key, initial) / 100.0; }
void SaveShare(const char* key, const LMoveBar& bar) {
    WriteSetting("Settings", key, FormatString("%.0f", bar.GetRatio() * 100));
}

}  // namespace

MVMainControls::MVMainControls(MVEditorSession& session) : objects_(session), canvas_(session), timeline_(session) {
    timelineBar_.SetLimits(0.5, 0.85);
    timelineBar_.SetRatio(LoadShare(kTimelineBarShare, 70));
    objectsBar_.SetLimits(0.15, 0.65);
    objectsBar_.SetRatio(LoadShare(kObjectsBarShare, 25));
}

MVMainControls::~MVMainControls() {
    SaveShare(kTimelineBarShare, timelineBar_);
    SaveShare(kObjectsBarShare, objectsBar_);
}

void MVMainControls::BuildViews(LWindow& window) {
    objects_.CreateAndFit(window);
    canvas_.CreateAndFit(window);
    timeline_.CreateAndFit(window);
    timelineBar_.Attach(window, kTimelineBar);
    objectsBar_.Attach(window, kObjectsBar);
}

void MVMainControls::DestroyViews() {
    objectsBar_.DetachView();
    timelineBar_.DetachView();
    timeline_.DestroyWindow();
    canvas_.DestroyWindow();
    objects_.DestroyWindow();
}

void MVMainControls::Layout(platform::Rect area) {
    timelineBar_.Place(area);
    const double upper = timelineBar_.GetPosition();
    objectsBar_.Place({area.x, area.y, area.w, upper});
    objects_.MoveWindow({area.x, area.y, objectsBar_.GetPosition(), upper});
    const double left = objectsBar_.GetPosition() + LMoveBar::kThickness;
    canvas_.MoveWindow({area.x + left, area.y, area.w - left, upper});
    const double lower = upper + LMoveBar::kThickness;
    timeline_.MoveWindow({area.x, area.y + lower, area.w, area.h - lower});
}
