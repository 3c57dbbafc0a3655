// What is dragged from the media bin: the canvas adds it to the composition.
#pragma once

#include <string>
#include <vector>

struct MVDraggedMedia {
    std::vector<std::string> paths;
};
