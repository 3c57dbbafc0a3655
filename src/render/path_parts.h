// Long paths in parts that can be painted one after the other, such as lines of text and words in them: then nobody
// looks at all of a path to paint some of it. Most objects keep theirs from frame to frame, wherever they move.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "model/values/matrix.h"
#include "platform/path.h"

struct MVPathPart {
    platform::Path path;
    platform::Rect box;
};

class MVPathParts {
public:
    static bool IsLong(const platform::Path& path);

    void BeginFrame();  // what the last frame didn't use is forgotten

    using Parts = std::shared_ptr<const std::vector<MVPathPart>>;
    Parts Get(const platform::Path& path, const MVMatrix& place);  // on any thread. `place` leads to pixels

private:
    struct Entry {
        platform::Path whole;  // while it's kept, no other path has its elements' address
        MVMatrix place;
        Parts parts;
        bool isUsed = true;
    };
    std::mutex lock_;
    std::map<const platform::Path::Element*, Entry> entries_;
};
