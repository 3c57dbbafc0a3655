// Shows how the edited property of the selected object changes over time, on the time scale of the rows. Keys and the
// handles between them are dragged there; a click beside the curve adds a key.
#pragma once

#include "editor/gesture.h"
#include "editor/pane_refresh.h"
#include "gui/paint/paint_control.h"
#include "timeline/curves/curves.h"
#include "timeline/rows/lines.h"

class MVControlAnimationCurve : public LPaintControl {
public:
    // The scale belongs to the pane; Invalidate when it has changed. The track begins MVCurvePlane::kLeft points from
    // the left.
    MVControlAnimationCurve(MVEditorSession& session, MVTimeScale& scale);

    std::function<void()> onScaleChanged;  // by the wheel

    std::vector<int64_t> CollectSnapTimes() const;  // of what it shows, in the time of the composition

protected:
    void Paint(LPaintContext& context) override;
    void OnMouseMove(platform::Point at) override;
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override { OnLButtonDown(at); }
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonDown(platform::Point at) override;
    bool OnMouseWheel(platform::Point at, int delta) override;
    bool OnMouseHWheel(platform::Point at, int delta) override;
    void OnCaptureLost() override { gesture_.Cancel(); }
    void OnCommand(int id, int) override;

private:
    struct Shown {  // null: there is nothing to show
        MVObject* object = nullptr;
        MVAnimationBase* parameter = nullptr;
    };
    Shown FindShown() const;
    bool CanEdit(const Shown& shown) const;
    MVCurvePlane GetPlane(const MVObject& object) const;
    void ReadKeys();
    void PaintHint(LPaintContext& context, const MVAnimationBase* parameter) const;

    MVEditorSession& session_;
    MVTimeScale& scale_;
    MVCurves curves_;
    MVValueRange values_;      // what shows of them
    MVTimelineLine menuLine_;  // of the property whose menu was opened
    MVGestureHolder gesture_;
    MVPaneRefresh refresh_;
};
