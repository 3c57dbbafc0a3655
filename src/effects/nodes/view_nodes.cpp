/*
 * Shows a part of each frame or turns the frame in space. Crop and zoom share their classes, one
 * that draws with OpenGL and one that works on image buffers, and MakeCropZoomNode picks between
 * them. Both read the visible rectangle through ShownPart at the frame's time: crop leaves that
 * part at its place and the rest empty, while zoom enlarges it. Their constructors set the output
 * size once, before the first frame, though the rectangle may be animated. Rotation is drawn with
 * OpenGL, through a perspective camera.
 */
#include "effects/nodes/view_nodes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "effects/nodes/effect_filter.h"
#include "effects/nodes/gl_filter.h"
#include "effects/nodes/image_effects.h"
#include "imaging/ops/crop_turn.h"
#include "imaging/ops/scale.h"

namespace {

// The visible part of the image, relative to its size; y grows downwards.
struct ShownPart {
    // The corners are stored in percent and may come in either order: x1 = 75 and x2 = 25 give a
    // left of 0.25 and a right of 0.75.
    ShownPart(const MVEffectParams& params, double time) {
        const auto at = [&](const char* key) { return params.GetField(key).GetLimitedValueAtTime(time) / 100; };
        std::tie(left, right) = std::minmax({at("x1"), at("x2")});
        std::tie(top, bottom) = std::minmax({at("y1"), at("y2")});
    }
    double left, top, right, bottom;

    // Truncation can leave nothing of a narrow part: at a width of 100, 0.251 to 0.259 becomes 25
    // to 25. Callers have to test for an empty rectangle.
    LRectangle InPixels(LSize size) const {
        return {static_cast<int>(left * size.width), static_cast<int>(top * size.height),
                static_cast<int>(right * size.width), static_cast<int>(bottom * size.height)};
    }
};

bool KeepsShape(const MVEffectParams& params) { return params.GetField("maintainaspect").constant != 0; }

class LCropZoomFilterGL : public LVideoEffectFilterGL {
public:
    LCropZoomFilterGL(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params)
        : LVideoEffectFilterGL(std::move(upstream)), params_(std::move(params)) {
        if (!IsFailed()) format_.SetSize(params_->AdjustFrameSize(format_.GetSize()));
    }

private:
    void RenderGL(LGLContextLock&, const LGLTexture& texture, int64_t time) override {
        const ShownPart shown(*params_, static_cast<double>(time));
        // OpenGL counts y upwards, so a top of 0.1 and a bottom of 0.6 become 0.9 and 0.4.
        const LGLArea part = {shown.left, 1 - shown.bottom, shown.right, 1 - shown.top};
        if (shown.InPixels(upstream_->GetFormat().GetSize()).IsEmpty()) return;
        if (params_->EffectId() == EffectCrop) {
            // The target runs from -1 to 1, so 2 * v - 1 puts the part where it was: 0.25 becomes
            // -0.5.
            texture.Draw(part, {2 * part.left - 1, 2 * part.bottom - 1, 2 * part.right - 1, 2 * part.top - 1});
            return;
        }
        // These are fractions of the frame, so 1 means a part with the frame's own shape. A part
        // 0.5 wide and 0.25 high gives 2, thus x = 1 and y = 0.5, with free strips above and
        // below. The test for an empty part keeps the divisor from being 0.
        const double shape = KeepsShape(*params_) ? (part.right - part.left) / (part.top - part.bottom) : 1;
        const double x = std::min(1.0, shape), y = std::min(1.0, 1 / shape);
        texture.Draw(part, {-x, -y, x, y});
    }

    const std::unique_ptr<const MVEffectParams> params_;
};

class LCropZoomFilter : public LVideoEffectFilter32 {
public:
    LCropZoomFilter(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params)
        : LVideoEffectFilter32(std::move(upstream), LAlpha::Premultiplied), params_(std::move(params)) {
        if (!IsFailed()) format_.SetSize(params_->AdjustFrameSize(format_.GetSize()));
    }

private:
    LResult ChangeFrame(LTaskContext& task, LVideoFrame& frame) override {
        const LSize size = frame.image.GetSize();
        const LRectangle part = ShownPart(*params_, static_cast<double>(frame.time)).InPixels(size);
        LImageBuffer shown;
        if (params_->EffectId() == EffectCrop) {
            shown.Reformat(frame.image.GetFormat());
            if (!shown.Create(shown.GetFormat())) return LResult::NoMemory;
            // Only the visible part is copied, so without this the surroundings would hold
            // undefined pixels.
            shown.Erase();
            if (!part.IsEmpty()) shown.Part(part).CopyPixels(frame.image.Part(part));
        } else {
            shown.Reformat(LImageFormat(PixelBGRA32, format_.GetWidth(), format_.GetHeight(), LAlpha::Premultiplied));
            if (!shown.Create(shown.GetFormat())) return LResult::NoMemory;
            shown.Erase();
            const LResult result = part.IsEmpty() ? LResult::Done : Enlarge(task, frame.image, part, shown);
            if (result != LResult::Done) return result;
        }
        // The frame gets the new image once that is complete; the returns above leave it
        // untouched.
        frame.image = std::move(shown);
        return LResult::Done;
    }

    LResult Enlarge(LTaskContext& task, const LImageBuffer& image, const LRectangle& part, LImageBuffer& shown) const {
        LSize size = shown.GetSize();
        if (!KeepsShape(*params_)) {
            double width = 0, height = 0;
            FitSizeKeepingAspectF(part.Width(), part.Height(), size.width, size.height, width, height);
            size = {std::max(1, static_cast<int>(std::lround(width))),
                    std::max(1, static_cast<int>(std::lround(height)))};
        }
        LImageBuffer large;
        const LResult result = ScaleImageRectWithTask(task, image, part, large, size, false);
        if (result != LResult::Done) return result;
        // The rectangle has the size of `shown` and is centred on the scaled image. Where that is
        // narrower, say 320 pixels against 640, x is -160 and the rectangle runs to 480, beyond
        // both edges.
        const int x = (size.width - shown.GetWidth()) / 2, y = (size.height - shown.GetHeight()) / 2;
        return CropTurnImage(shown, large, {x, y, x + shown.GetWidth(), y + shown.GetHeight()}, 0);
    }

    const std::unique_ptr<const MVEffectParams> params_;
};

// The distance of the camera is such that an unrotated image exactly fills the view.
class LRotateFilterGL : public LVideoEffectFilterGL {
public:
    LRotateFilterGL(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params)
        : LVideoEffectFilterGL(std::move(upstream)), params_(std::move(params)) {}

private:
    void RenderGL(LGLContextLock& gl, const LGLTexture& texture, int64_t time) override {
        constexpr float kNear = 1, kFar = 10, kDistance = 6;
        // A corner at x = aspect is multiplied by 6, then divided by the aspect and by its
        // distance of 6, which gives 1, the edge of the view. The planes at 1 and 10 let parts of
        // the turned image come 5 units closer or go 4 further away before they are cut off.
        const float aspect = static_cast<float>(format_.GetWidth()) / static_cast<float>(format_.GetHeight());
        const LMatrix lens = {{{kNear / aspect, 0, 0, 0},
                               {0, kNear, 0, 0},
                               {0, 0, -(kFar + kNear) / (kFar - kNear), -1},
                               {0, 0, -2 * kFar * kNear / (kFar - kNear), 0}}};
        LMatrix view =
            LMatrix{{{kDistance, 0, 0, 0}, {0, kDistance, 0, 0}, {0, 0, 1, 0}, {0, 0, -kDistance, 1}}} * lens;
        const auto angle = [&](const char* axis, const char* path) {
            using Number = MVEffectParamNumber;
            // The path is a constant, not read at the frame's time: 1 takes the shorter way, 2 the
            // longer, and other numbers leave the angles as they are. An angle that isn't finite
            // counts as 0, since NaN would spoil the whole matrix.
            const double stored = std::trunc(params_->GetField(path).constant);
            const int way = stored == 1 ? Number::Shorter : stored == 2 ? Number::Longer : Number::AsTheyAre;
            const double degrees = params_->GetField(axis).GetAngleAtTime(static_cast<double>(time), way);
            return std::isfinite(degrees) ? static_cast<float>(-degrees * std::numbers::pi / 180) : 0;
        };
        // The order of the turns is part of the result: with more than one angle set, another
        // order gives another picture.
        view.RotateX(angle("x", "xpath"));
        view.RotateY(angle("y", "ypath"));
        view.RotateZ(angle("z", "zpath"));
        gl.SetProjection(view);
        texture.Draw({}, {-aspect, -1, aspect, 1});
    }

    const std::unique_ptr<const MVEffectParams> params_;
};

}  // namespace

LMediaSourceRef MakeCropZoomNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params,
                                 bool withOpenGL) {
    if (withOpenGL) return MakeCounted<LCropZoomFilterGL>(std::move(upstream), std::move(params));
    return MakeCounted<LCropZoomFilter>(std::move(upstream), std::move(params));
}

LMediaSourceRef MakeCropNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params) {
    // OpenGL is asked for when the node is made, and the node keeps that choice.
    return MakeCropZoomNode(std::move(upstream), std::move(params), IsOpenGLAvailable());
}

LMediaSourceRef MakeZoomNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params) {
    return MakeCropZoomNode(std::move(upstream), std::move(params), IsOpenGLAvailable());
}

LMediaSourceRef MakeRotateNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params) {
    return MakeCounted<LRotateFilterGL>(std::move(upstream), std::move(params));
}
