// Wipes parts of the selected object away, or brings them back.
#pragma once

#include "canvas/canvas_view.h"
#include "editor/edit.h"
#include "editor/gesture.h"

class MVErase : public MVGesture {
public:
    MVErase(const MVCanvasView& view, const MVPointer& pressed, bool restores);

    void Move(const MVPointer& pointer) override;
    void Paint(LPaintContext& context) const override;  // how far it reaches

private:
    const MVCanvasView& view_;
    const bool restores_;
    platform::Point last_;
    MVEdit edit_;
};
