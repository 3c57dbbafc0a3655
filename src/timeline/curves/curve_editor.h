// The curve editor: shows how the edited property of the selected object changes over time, on the same time scale as
// the rows. Users drag keys and their handles here, and add a key by clicking beside the curve.
#pragma once

#include "editor/pane_refresh.h"
#include "editor_dialogs/gesture_control.h"
#include "timeline/curves/curves.h"

class MVCurveEditor : public MVGestureControl<LPaintControl> {
public:
    // The pane owns the scale, and calls Invalidate after changing it. The track begins MVCurvePlane::kLeft points from
    // the left edge.
    MVCurveEditor(MVEditorSession& session, MVTimeScale& scale);

    std::function<void()> onScaleChanged;  // called after the mouse wheel has changed the scale

    std::vector<int64_t> CollectSnapTimes() const;  // the times of the shown keys, in composition time

protected:
    void Paint(LPaintContext& context) override;
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override { OnLButtonDown(at); }
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonDown(platform::Point at) override;
    bool OnMouseWheel(platform::Point at, int delta) override;
    bool OnMouseHWheel(platform::Point at, int delta) override;

private:
    struct Shown {  // both are null if there is nothing to show
        MVObject* object = nullptr;
        MVAnimationBase* parameter = nullptr;
    };
    Shown FindShown() const;
    bool CanEdit(const Shown& shown) const;
    MVCurvePlane GetPlane(const MVObject& object) const;
    void ReadKeys();
    void PaintHint(LPaintContext& context, const MVAnimationBase* parameter) const;

    MVTimeScale& scale_;
    MVCurves curves_;
    MVValueRange values_;  // the visible range of values
    MVPaneRefresh refresh_;
};
