// The sketch window: the user draws an image, which becomes an object of the composition.
//
//   LSketchDialog dialog(composition.GetAspect());
//   if (dialog.Run(&window)) Add(dialog.GetSketchImage());
#pragma once

#include "canvas/sketch/sketch_canvas.h"
#include "canvas/tools/brush_rows.h"
#include "controls/toolbar/status_bar.h"
#include "controls/toolbar/tabbed_toolbar.h"
#include "gui/windows/modeless_dialog.h"

// The panel with the settings of the brush. It opens below the tool's button, and closes when the user continues to
// draw.
class LSketchBrushPanel : public LModelessDialog {
public:
    explicit LSketchBrushPanel(std::function<void()> onChange) { brush_.onChange = std::move(onChange); }
    ~LSketchBrushPanel() override { DestroyWindow(); }

    void Open(LWindow& owner, LSketchBrush::Tool tool, platform::Point topLeft);
    void ShowSettings() { brush_.ShowSettings(); }
    MVToolSettings settings;

    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnKeyDown(LKey key) override;
    bool OnKeyRepeat(LKey key) override { return OnKeyDown(key); }
    void OnDeactivate() override;

private:
    LSketchBrush::Tool tool_ = LSketchBrush::Pencil;
    MVBrushRows brush_{settings};
};

class LSketchDialog : public LTabbedToolBarDialog {
public:
    explicit LSketchDialog(double aspect) : aspect_(aspect), canvas_(aspect) {}
    ~LSketchDialog() override { DestroyWindow(); }

    bool Run(LWindow* owner);  // false if the user cancels
    const LImageBuffer& GetSketchImage() const { return canvas_.GetSketchImage(); }

    void Build() override;
    void Layout(platform::Rect area) override;
    void OnCommand(int id, int notifyCode) override;
    bool OnMessage(const LWindowMessage& message) override;
    bool OnKeyDown(LKey key) override;
    bool OnKeyRepeat(LKey key) override { return OnKeyDown(key); }
    bool CanCancel() override;

private:
    void ChooseTool(LSketchBrush::Tool tool);
    void TakeBrush();
    void ChangeSize(int difference);
    void StepHistory(int distance);
    void ClearSketch();
    void SetDrawnOn(bool isDrawnOn);

    const double aspect_;
    LSketchCanvas canvas_;
    LStatusBar statusBar_;
    LSketchBrushPanel panel_{[this] { TakeBrush(); }};
    LSketchBrush::Tool tool_ = LSketchBrush::Pencil;
    bool isDrawnOn_ = false;
};
