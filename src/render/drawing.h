// The contents of a frame as plain data, read from the model in one go. After that the model isn't needed, and several
// threads may paint parts of the frame. Steps are ordered from back to front.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <variant>
#include <vector>

#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"
#include "imaging/kernels/blend.h"
#include "model/values/matrix.h"
#include "platform/paint.h"
#include "render/path_parts.h"

class MVDrawing {
public:
    // Never changes, so that frames can share it.
    struct Fill {
        Fill(platform::Path outline, const platform::Rect& around, platform::Brush inside, bool isWinding);
        Fill(const platform::Path& outline, platform::Brush inside, bool isWinding)
            : Fill(outline, outline.box(), std::move(inside), isWinding) {}

        platform::Path path;
        platform::Rect box;  // of the path
        platform::Brush brush;
        bool winding;
        bool isLong;  // better painted in parts
        bool isOpaqueRectangle;
    };
    using FillRef = std::shared_ptr<const Fill>;
    struct Image {
        std::shared_ptr<const LImageBuffer> pixels;  // BGRA32
        double opacity = 1;
        bool smooth = true;     // interpolates between pixels
        bool isOpaque = false;  // no pixel is transparent
    };
    // Steps that are clipped or blended together.
    struct Group {
        std::unique_ptr<MVDrawing> content;
        platform::Rect inside;   // the visible area; empty: everywhere
        platform::Path outside;  // an invisible area
        bool isLayer = false;    // painted separately, then blended; AddGroup drops it where that makes no difference
        double opacity = 1;
        LBlendMode mode = LBlendMode::Normal;  // other modes need a layer
    };
    // An image that takes longer. Finish makes it, after the model has been read.
    struct Later {
        // False: stopped, or out of memory. `place` maps the image's pixels. Without an image nothing is drawn.
        std::function<bool(LTaskContext& task, MVMatrix& place, Image& image)> make;
        // What the image is made of; null: a file. Files are read first, then everything else is made, both on several
        // threads at once.
        MVDrawing* content = nullptr;
    };
    struct Step {
        MVMatrix place;     // of paths, brushes and images; not of a group's content
        LRectangle bounds;  // the pixels that it may change
        LRectangle hidden;  // the pixels that it covers completely
        std::variant<FillRef, Image, std::unique_ptr<Group>, Later> what;

        bool Hides(const LRectangle& area) const { return hidden.Intersected(area) == area; }
        bool Make(LTaskContext& task);  // the image of a Later. False: stopped, or out of memory
    };

    using Steps = std::span<const Step>;

    explicit MVDrawing(LSize pixels) : size_(pixels) {}
    LSize GetSize() const { return size_; }
    LRectangle GetArea() const { return {0, 0, size_.width, size_.height}; }
    Steps GetSteps() const { return steps_; }
    bool IsEmpty() const { return steps_.empty(); }
    LRectangle GetBounds() const;
    bool Overlaps() const;  // true if several steps may change the same pixel

    // Invisible steps are left out.
    void AddFill(const MVMatrix& place, FillRef fill);
    void AddFill(const MVMatrix& place, const platform::Path& path, platform::Brush brush, bool winding) {
        AddFill(place, std::make_shared<const Fill>(path, std::move(brush), winding));
    }
    void AddFill(const MVMatrix& place, std::span<const MVPathPart> parts, const platform::Brush& brush, bool winding);
    void AddImage(const MVMatrix& place, Image image);
    void AddGroup(const MVMatrix& place, Group group);
    void AddLater(const LRectangle& bounds, Later later);
    void Append(std::span<MVDrawing> others);  // adds drawings of the same size in front of this one, and empties them
    void Append(MVDrawing&& other) { Append({&other, 1}); }

    bool Hides(const LRectangle& area) const;  // true if it covers everything behind it
    bool Finish(LTaskContext& task);           // call it before painting. False: stopped, or out of memory
    void Clear();                              // on all cores, since thousands of steps take a while

private:
    void Add(Step step);
    bool ReadFrontFile(LTaskContext& task);  // and removes what it hides
    // Files in the contents of others are included. `others` may be null.
    void CollectLater(std::vector<Step*>& files, std::vector<Step*>* others);

    LSize size_;
    std::vector<Step> steps_;
};

LRectangle United(const LRectangle& a, const LRectangle& b);  // the box around both; empty ones don't count

// The pixels that the mapped rectangle touches.
LRectangle TouchedPixels(const MVMatrix& place, const platform::Rect& rectangle);
// The pixels completely inside the mapped rectangle; none if it is rotated.
LRectangle CoveredPixels(const MVMatrix& place, const platform::Rect& rectangle);
