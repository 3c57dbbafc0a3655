#include "timeline/timeline_pane.h"

#include <algorithm>

namespace {

enum ControlId { kRows = 320 };

constexpr double kTopHeight = UnitY(2.2);

}  // namespace

MVControlComposition::MVControlComposition(MVEditorSession& session)
    : session_(session), refresh_(session, [this](const MVChange& change) { ShowComposition(change); }) {}

void MVControlComposition::Build() { rows_.Attach(*this, kRows); }

void MVControlComposition::Layout(platform::Rect area) {
    SetControlRect(kRows, {area.x, area.y + kTopHeight, area.w, std::max(area.h - kTopHeight, 0.0)});
    scale_.width = std::max(area.w - kTimelineCaptionWidth, 0.0);
    rows_.Invalidate();
}

void MVControlComposition::ShowComposition(const MVChange& change) {
    const MVSourceComposition* const scene = session_.GetScene();
    const MVSerial serial = scene ? scene->Serial() : 0;
    if (std::exchange(shown_, serial) != serial) scale_ = {.width = scale_.width};
    if (scene && change.kind >= MVChange::Object) scale_.SetDuration(scene->duration, scene->format.frameRate);
    if (scene && change.kind == MVChange::Time) scale_.ScrollTo(scene->currentTime);
}
