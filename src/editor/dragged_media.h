// Files that are dragged from the media bin. The canvas adds them to the composition.
#pragma once

#include <string>
#include <vector>

struct MVDraggedMedia {
    std::vector<std::string> paths;
};
