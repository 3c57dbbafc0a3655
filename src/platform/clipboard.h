// Clipboard text, and dragging out of and into views. Main thread only.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/geometry.h"
#include "platform/image.h"

namespace platform {

class View;

// Formats of our own stay inside the program; files come from anywhere as "text/uri-list".
struct DragItem {
    std::vector<std::pair<std::string, std::string>> data;  // format, bytes; the best first
};

struct DragInfo {
    Point window;                                   // where the pointer is
    View* source = nullptr;                         // null: another program
    std::vector<std::vector<std::string>> formats;  // of each item
    std::function<std::string(int item, const std::string& format)> data;
    std::vector<std::string> paths;  // local files only, in the order of the drop
};

// Works only within a left Drag event. Blocks until the drop; timers and posted calls go on. 0 none, 1 copy.
int startDrag(View& source, std::vector<DragItem> items, const Image& image, Point hotSpot,
              std::function<void(Point screen)> moved = {});

std::optional<std::string> clipboardText();
void setClipboardText(const std::string& text);

}  // namespace platform
