// The second half of rendering a frame, after the model has been read: files, effects and painting. It may run on
// another thread while the composition is edited.
#pragma once

#include <deque>
#include <set>

#include "render/object_effects.h"
#include "render/painter.h"
#include "render/render_cache.h"

class MVFrameJob {
public:
    // False: stopped, or out of memory. On any thread, but only one job at a time.
    bool Run(LTaskContext& task);

private:
    friend class MVManagerRender;

    // An object with effects or masks, which is first painted separately.
    struct ObjectWithEffects {
        MVObjectPlace place;
        LRectangle area;  // of the frame
        double opacity;
        MVDrawing content;
        std::shared_ptr<MVObjectEffects> effects;
        MVObjectRender render;  // has an image once it is made
        bool showsOlder;        // the frame shows an older image, and a thread applies the effects later
        bool isFinal = true;    // false: it shows older images of objects inside it
        MVDrawing miniature = MVDrawing(LSize());  // empty if the effects don't need it
        double miniatureScale = 1;
    };

    MVFrameJob(MVPainter& painter, LSize size, std::shared_ptr<LImageBuffer> frame)
        : painter_(painter), drawing_(size), frame_(std::move(frame)) {}
    // Any number of objects at once.
    static bool FinishObject(LTaskContext& task, ObjectWithEffects& object, MVMatrix& place, MVDrawing::Image& shown);

    MVPainter& painter_;
    std::set<std::shared_ptr<MVMediaFile>> files_;  // those that the frame shows
    MVDrawing drawing_;
    std::shared_ptr<LImageBuffer> frame_;
    bool isDone_ = false;
    double rest_ = 0;                        // what the time of the frame lacks, since it is cut to whole milliseconds
    double length_ = 1;                      // of the frame, in milliseconds; 1 if it belongs to no film
    int nested_ = 0;                         // nested compositions so far
    int olderShown_ = 0;                     // objects shown in an older state, since they are being rendered
    std::deque<ObjectWithEffects> objects_;  // the drawing refers to them
    std::vector<MVSerial> changed_;          // objects changed since the composition was read

    // Instead of being painted, the frame lists the photos that have to be read for it.
    bool isAhead_ = false;
    std::vector<std::pair<std::shared_ptr<MVMediaFile>, std::shared_ptr<MVMediaFile::Image>>> photosAhead_;

    // True if the frame looks as in the video, so that it may be cached for playing.
    struct Final {
        MVSerial composition;
        int64_t time;
        MVMatrix view;
    };
    std::optional<Final> final_;
};
