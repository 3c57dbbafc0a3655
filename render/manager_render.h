// Turns a composition at a time into a picture.
//
//   MVManagerRender render;
//   MVMatrix view;
//   view.SetUnitsToPixels(size, composition.GetAspect());
//   LImageBuffer frame;
//   if (!render.RenderFrame(task, composition, time, view, size, frame)) ...   stopped, or no memory
//
// It reads the composition at once, before it asks the task for the first time: what events change meanwhile does no
// harm. On other threads than the main one give it a private copy (MVProject::MakePrivateCopy).
#pragma once

#include "model/composition.h"
#include "render/painter.h"
#include "render/render_cache.h"

class MVObjectShape;
class MVObjectText;

class MVManagerRender {
public:
    explicit MVManagerRender(std::unique_ptr<MVPainter> painter = std::make_unique<MVPainterBitmap>());
    ~MVManagerRender();

    // The view leads from composition units to the pixels of the frame, which becomes BGRA32 and premultiplied.
    bool RenderFrame(LTaskContext& task, const MVSourceComposition& composition, int64_t time, const MVMatrix& view,
                     LSize size, LImageBuffer& frame);

private:
    // How what is being drawn is seen.
    struct View {
        MVMatrix toPixels;
        double opacity = 1;
        uint64_t shownBy = 0;  // as in MVObjectPlace
    };

    void DrawBackground(MVDrawing& drawing, const MVSourceComposition& composition);
    void DrawObjects(MVDrawing& drawing, const MVSourceComposition& composition, double time, const View& view);
    void DrawObject(MVDrawing& drawing, const MVObject& object, double time, const View& view);

    // Times are the object's own; `view` leads from it to the pixels.
    void DrawNestedComposition(MVDrawing& drawing, const MVObject& object, double time, const View& view);
    void DrawImageObject(MVDrawing& drawing, const MVObject& object, double time, const View& view);
    void DrawShapeObject(MVDrawing& drawing, const MVObjectShape& shape, double time, const View& view) const;
    void DrawTextObject(MVDrawing& drawing, const MVObjectText& text, double time, const View& view) const;

    std::unique_ptr<MVPainter> painter_;
    MVManagerRenderCache cache_;
    bool smoothsPictures_;
    std::shared_ptr<const MVEmbeddedImage> backgroundImage_;  // the last one, ready to be painted:
    platform::Image backgroundTile_;
};
