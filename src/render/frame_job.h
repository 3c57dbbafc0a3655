// A frame of which everything has been read out of the model. What is left takes longer, and may be done on another
// thread while the scene is edited: reading files, applying effects, painting.
#pragma once

#include "render/frame_files.h"
#include "render/object_effects.h"
#include "render/painter.h"

class MVFrameJob {
public:
    // False: stopped, or no memory. On any thread, but one job at a time.
    bool Run(LTaskContext& task);

private:
    friend class MVManagerRender;

    // An object with effects or masks, painted by itself first.
    struct ObjectWithEffects {
        MVObjectPlace place;
        LRectangle area;  // of the frame
        double opacity;
        std::shared_ptr<MVDrawing> content;
        std::shared_ptr<const MVObjectEffects> effects;
        MVObjectRender older, render;  // the first without a picture: there is none
        bool showsOlder, isRendering;  // meanwhile
    };
    // What has been learnt about one: its picture as it is seen or, with effects, as they are still to be applied.
    struct Result {
        MVObjectPlace place;
        MVObjectRender render;
        std::shared_ptr<const MVObjectEffects> effects;
    };

    MVFrameJob(MVPainter& painter, MVManagerRenderCache& cache, LSize size, std::shared_ptr<LImageBuffer> frame)
        : painter_(painter), files_(cache), drawing_(size), frame_(std::move(frame)) {}
    bool FinishObject(LTaskContext& task, const ObjectWithEffects& object, MVMatrix& place,
                      MVDrawing::Picture& picture);

    MVPainter& painter_;
    MVFrameFiles files_;
    MVDrawing drawing_;
    std::shared_ptr<LImageBuffer> frame_;
    bool isDone_ = false;
    int nested_ = 0;      // compositions that objects show, so far
    int olderShown_ = 0;  // pictures of objects that are being rendered anew
    std::vector<Result> results_;
    std::vector<MVSerial> changed_;  // objects, since the scene was read

    // A frame that looks as it does in the film, and may be kept to be played from memory.
    struct Final {
        MVSerial composition;
        int64_t time;
        MVMatrix view;
    };
    std::optional<Final> final_;
};
