/*
 * Draws photos as OpenGL textures and leaves the steps between them to the bitmap painter, whose
 * image is drawn as a texture, too. Paint begins the frame and passes the steps to DrawSteps,
 * which distributes them; DrawClipped calls DrawSteps again for the content of a clip. The stencil
 * and clips_ must agree throughout. If anything fails, the bitmap painter paints the whole drawing
 * again.
 */
#include "imaging/gl/functions.h"
#include "render/painter.h"

namespace {

constexpr int kSamples = 4;  // samples for each pixel, for the edges of photos

LMatrix ToMatrix(const MVMatrix& m) {
    const auto part = [](double value) { return static_cast<float>(value); };
    return {{{part(m.a), part(m.b), 0, 0}, {part(m.c), part(m.d), 0, 0}, {0, 0, 1, 0}, {part(m.tx), part(m.ty), 0, 1}}};
}

LGLArea AreaOf(LSize size) { return {0, static_cast<double>(size.height), static_cast<double>(size.width), 0}; }

void DrawRectangle(const platform::Rect& area) {
    const LGLFunctions& gl = GL();
    gl.Begin(GL_TRIANGLE_STRIP);
    gl.Vertex2d(area.x, area.y);
    gl.Vertex2d(area.right(), area.y);
    gl.Vertex2d(area.x, area.bottom());
    gl.Vertex2d(area.right(), area.bottom());
    gl.End();
}

}  // namespace

bool MVPainterOpenGL::Paint(const MVDrawing& drawing, LImageBuffer& target) {
    const LImageFormat format(PixelBGRA32, drawing.GetSize().width, drawing.GetSize().height, LAlpha::Premultiplied);
    if (!gl_.Begin(format, kSamples)) return MVPainterBitmap().Paint(drawing, target);
    size_ = drawing.GetSize();
    clips_ = 0;
    GL().ClearStencil(0);
    GL().Clear(GL_STENCIL_BUFFER_BIT);
    for (auto& [pixels, photo] : photos_) photo.isUsed = false;
    const bool done = DrawSteps(drawing.GetSteps());
    std::erase_if(photos_, [](const auto& entry) { return !entry.second.isUsed; });
    target.Reformat(format);
    // The graphics card may not have enough memory for a large photo.
    return (gl_.ReadBack(target) && done) || MVPainterBitmap().Paint(drawing, target);
}

// Maps pixels of the frame, with y downwards, to OpenGL's coordinates.
void MVPainterOpenGL::SetPlace(const MVMatrix& place) {
    // `place` is applied first. In a frame of 200 x 100 pixels, the point (50, 25) becomes (50 *
    // 0.01 - 1, 25 * -0.02 + 1) = (-0.5, 0.5).
    gl_.SetProjection(ToMatrix(place * MVMatrix{2.0 / size_.width, 0, 0, -2.0 / size_.height, -1, 1}));
}

// All steps between two photos are painted as one image.
bool MVPainterOpenGL::DrawSteps(MVDrawing::Steps steps) {
    size_t first = 0;
    // The extra round at the end paints what follows the last photo. With fill, fill, photo, fill,
    // steps 0 and 1 are painted at i = 2, before the photo that covers them, and step 3 at i = 4.
    for (size_t i = 0; i <= steps.size(); ++i) {
        const auto* const image = i < steps.size() ? std::get_if<MVDrawing::Image>(&steps[i].what) : nullptr;
        const auto* const group =
            i < steps.size() ? std::get_if<std::unique_ptr<MVDrawing::Group>>(&steps[i].what) : nullptr;
        // Other groups need a layer, an opacity or a cut-out, which the stencil can't give, so the
        // bitmap painter paints them with the photos inside them.
        const bool isClip = group && !(*group)->isLayer && !((*group)->opacity < 1) && (*group)->outside.empty();
        if (i < steps.size() && !image && !isClip) continue;
        if (!DrawByBitmap(steps.subspan(first, i - first))) return false;
        if (image && !DrawImage(steps[i], *image)) return false;
        if (isClip && !DrawClipped(steps[i], **group)) return false;
        first = i + 1;
    }
    return true;
}

bool MVPainterOpenGL::DrawByBitmap(MVDrawing::Steps steps) {
    LRectangle area;
    for (const auto& step : steps) area = United(area, step.bounds);
    // This also ends the call for an empty run, as between two adjacent photos.
    if (area.IsEmpty()) return true;
    LImageBuffer image;
    if (!MVPainterBitmap::PaintSteps(steps, area, image)) return false;
    LGLTexture texture(gl_);
    if (!texture.Upload(image, LScaleMode::Nearest)) return false;
    SetPlace({.tx = 1.0 * area.left, .ty = 1.0 * area.top});
    texture.Draw({}, AreaOf(image.GetSize()));
    return true;
}

bool MVPainterOpenGL::DrawImage(const MVDrawing::Step& step, const MVDrawing::Image& image) {
    Photo& photo = photos_[image.pixels.get()];
    // A new image may get the address of a deleted one, so the address alone doesn't identify a
    // photo. The weak pointer tells them apart without keeping the pixels alive. The scale mode is
    // set by the upload, so another mode needs a new one.
    if (photo.image.lock() != image.pixels || photo.isSmooth != image.smooth) {
        photo = {image.pixels, std::make_unique<LGLTexture>(gl_), image.smooth};
        const LScaleMode mode = image.smooth ? LScaleMode::Smooth : LScaleMode::Nearest;
        if (!photo.texture->Upload(*image.pixels, mode)) {
            photos_.erase(image.pixels.get());  // else the next frame would show nothing
            return false;
        }
    }
    photo.isUsed = true;
    SetPlace(step.place);
    photo.texture->Draw({}, AreaOf(image.pixels->GetSize()), image.opacity);
    return true;
}

// The stencil counts the clips that contain a pixel.
bool MVPainterOpenGL::DrawClipped(const MVDrawing::Step& step, const MVDrawing::Group& group) {
    const LGLFunctions& gl = GL();
    const auto count = [&](int from, GLenum change) {
        gl.StencilFunc(GL_EQUAL, from, 255);
        gl.StencilOp(GL_KEEP, GL_KEEP, change);
        gl.ColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        SetPlace(step.place);
        DrawRectangle(group.inside);
        gl.ColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        gl.StencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
    };
    gl.Enable(GL_STENCIL_TEST);
    // Only pixels that lie in all outer clips are raised. In a second, nested clip, those with 1
    // become 2 inside its rectangle, and the content is then drawn only where the stencil is 2.
    count(clips_, GL_INCR);
    gl.StencilFunc(GL_EQUAL, ++clips_, 255);
    const bool done = DrawSteps(group.content->GetSteps());
    // This must run even if the content failed, with the same rectangle, so that the outer clip
    // finds its own count again.
    count(clips_, GL_DECR);
    gl.StencilFunc(GL_EQUAL, --clips_, 255);
    if (clips_ == 0) gl.Disable(GL_STENCIL_TEST);
    return done;
}
