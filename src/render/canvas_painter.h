// Paints with the graphics card if the setting "RenderMode" names it, and if frames are ready sooner that way. That
// depends on the composition, so both ways are compared now and then.
#pragma once

#include <array>

#include "render/painter.h"

class MVCanvasPainter : public MVPainter {
public:
    using Clock = double (*)();  // in milliseconds
    static double Now();

    explicit MVCanvasPainter(std::unique_ptr<MVPainter> bitmaps = std::make_unique<MVPainterBitmap>(),
                             std::unique_ptr<MVPainter> card = std::make_unique<MVPainterOpenGL>(), Clock clock = Now)
        : ways_{{{std::move(bitmaps)}, {std::move(card)}}}, clock_(clock) {}

    bool Paint(const MVDrawing& drawing, LImageBuffer& target) override;

private:
    static constexpr int kFirstPause = 25;  // in frames

    struct Way {
        std::unique_ptr<MVPainter> painter;
        double milliseconds = 0;  // of the latest frames; 0: not known
    };
    void EndTrial();

    std::array<Way, 2> ways_;
    const Clock clock_;
    size_t used_ = 0;
    int untilTrial_ = kFirstPause, pause_ = kFirstPause;
    int trialFrames_ = 0;  // left in the present trial, whose frames are painted the other way
};
