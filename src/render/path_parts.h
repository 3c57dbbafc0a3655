// Divides long paths into parts that can be painted separately, such as lines and words of a text, so that a tile needs
// only the parts inside it. The parts are kept from frame to frame while the path doesn't change.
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

    void BeginFrame();  // drops entries that the last frame didn't use

    using Parts = std::shared_ptr<const std::vector<MVPathPart>>;
    Parts Get(const platform::Path& path, const MVMatrix& place);  // on any thread; `place` maps the path to pixels

private:
    struct Key {
        const platform::Path::Element* elements;
        double a, b, c, d;  // of the place; parts can be moved
        auto operator<=>(const Key&) const = default;
    };
    struct Entry {
        platform::Path whole;  // keeps the elements alive, whose address is in the key
        Parts parts;
        bool isUsed = true;
    };
    std::mutex lock_;
    std::map<Key, Entry> entries_;
};
