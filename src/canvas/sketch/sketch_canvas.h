// The drawing area of the sketch window: an image with the composition's proportions, a round pencil and an eraser.
#pragma once

#include "canvas/sketch/sketch_snapshots.h"
#include "gui/paint/paint_control.h"
#include "paint/image_painter.h"

struct SketchPressed {};  // sent to the window when the user begins to draw

struct LSketchBrush {
    enum Tool { Pencil, Eraser };

    Tool tool = Pencil;
    double size = 10;  // 1400 is the width of the whole sketch
    double smoothing = 1;
    LGuiColor color;
};

class LSketchCanvas : public LPaintControl {
public:
    explicit LSketchCanvas(double aspect);

    void SetBrush(const LSketchBrush& brush);

    void Clear();                    // can be taken back, too
    bool StepHistory(int distance);  // -1 for undo, 1 for redo; false if there is no such step

    const LImageBuffer& GetSketchImage() const { return image_; }

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size) override;
    void OnBackingScaleChanged(double) override { UpdateCursor(); }
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override { OnLButtonDown(at); }
    void OnMouseMove(platform::Point at) override;
    void OnLButtonUp(platform::Point at) override;
    void OnCaptureLost() override { EndStroke(); }

private:
    double GetRadius() const;  // in pixels of the sketch
    void Stamp(platform::Point at);
    void Draw(platform::Point centre);
    void Erase(platform::Point centre);
    void EndStroke();
    void UpdateCursor();

    LImageBuffer image_;
    LImagePainter painter_{image_};
    LSketchSnapshots snapshots_;
    LSketchBrush brush_;

    bool isStroking_ = false;
    platform::Point last_;  // the last point of the stroke
    double carried_ = 0;    // the distance since the last stamp of the brush
};
