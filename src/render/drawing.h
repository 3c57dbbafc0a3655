// What a frame shows, taken out of the model at once: from then on nobody needs the model, and painters may paint it
// in bands, by many threads. Its steps follow each other from the back to the front.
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
    struct Picture {
        std::shared_ptr<const LImageBuffer> image;  // BGRA32
        double opacity = 1;
        bool smooth = true;     // between its pixels
        bool isOpaque = false;  // all of its pixels
    };
    // Steps that are seen together.
    struct Group {
        std::unique_ptr<MVDrawing> content;
        platform::Rect inside;   // where they are seen; empty: everywhere
        platform::Path outside;  // where not
        bool isLayer = false;    // painted for themselves first, then put over what is there:
        double opacity = 1;
        LBlendMode mode = LBlendMode::Normal;  // others only within a layer
    };
    // A picture that takes longer. It is made by Finish, which is called when nobody needs the model any more.
    struct Later {
        // False: stopped, or no memory. `place` leads from the pixels of the picture; one without shows nothing.
        std::function<bool(LTaskContext& task, MVMatrix& place, Picture& picture)> make;
    };
    struct Step {
        MVMatrix place;     // of paths, brushes and pictures; not of a group's content
        LRectangle bounds;  // the pixels that it may touch
        LRectangle hidden;  // the pixels under it that nobody sees
        std::variant<FillRef, Picture, std::unique_ptr<Group>, Later> what;

        bool Hides(const LRectangle& area) const { return hidden.Intersected(area) == area; }
    };

    using Steps = std::span<const Step>;

    explicit MVDrawing(LSize pixels) : size_(pixels) {}
    LSize GetSize() const { return size_; }
    LRectangle GetArea() const { return {0, 0, size_.width, size_.height}; }
    Steps GetSteps() const { return steps_; }
    bool IsEmpty() const { return steps_.empty(); }
    LRectangle GetBounds() const;

    // What can't be seen is left out.
    void AddFill(const MVMatrix& place, FillRef fill);
    void AddFill(const MVMatrix& place, const platform::Path& path, platform::Brush brush, bool winding) {
        AddFill(place, std::make_shared<const Fill>(path, std::move(brush), winding));
    }
    void AddFill(const MVMatrix& place, std::span<const MVPathPart> parts, const platform::Brush& brush, bool winding);
    void AddPicture(const MVMatrix& place, Picture picture);
    void AddGroup(const MVMatrix& place, Group group);
    void AddLater(const LRectangle& bounds, Later later);
    void Append(std::span<MVDrawing> others);  // of the same size, each in front of the one before; they are empty then
    void Append(MVDrawing&& other) { Append({&other, 1}); }

    bool Hides(const LRectangle& area) const;  // what is under it
    bool Finish(LTaskContext& task);           // before it is painted. False: stopped, or no memory
    void Clear();                              // by all threads: thousands of steps take a while

private:
    void Add(Step step);

    LSize size_;
    std::vector<Step> steps_;
};

LRectangle United(const LRectangle& a, const LRectangle& b);  // the box around both; empty ones don't count

// The pixels in which the rectangle is seen once it is placed.
LRectangle TouchedPixels(const MVMatrix& place, const platform::Rect& rectangle);
