// Adds, subtracts and intersects areas, such as the white and black parts of a mask. For the results, both fill rules
// are right; but what a rectangle leaves of another area keeps the rule of that.
#pragma once

#include "platform/path.h"

namespace platform {

struct Area {
    const Path& outline;
    bool winding;
};

Path unite(Area a, Area b);
Path subtract(Area from, Area hole);
Path intersect(Area a, Area b);

}  // namespace platform
