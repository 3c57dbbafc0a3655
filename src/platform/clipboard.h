// Clipboard text, and drag and drop between views and from other programs. Main thread only.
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

// Something that is dragged from a view. It can be dropped only inside this program. The format "text/uri-list" means
// files; drags from other programs have it, too.
struct DragItem {
    std::vector<std::pair<std::string, std::string>> data;  // pairs of format and bytes; the best format first
};

struct DragInfo {
    Point window;                                   // the place of the pointer in the window's content
    View* source = nullptr;                         // null if the drag comes from another program
    std::vector<std::vector<std::string>> formats;  // the formats of each item
    std::function<std::string(int item, const std::string& format)> data;
    std::vector<std::string> paths;  // the dragged local files, in order
};

// Call it while handling a Drag event of the left button; otherwise it does nothing. Returns after the drop; timers and
// posted calls run meanwhile. The result is 1 if a view has accepted the drop, otherwise 0.
int startDrag(View& source, std::vector<DragItem> items, const Image& image, Point hotSpot,
              std::function<void(Point screen)> moved = {});

std::optional<std::string> clipboardText();
void setClipboardText(const std::string& text);

}  // namespace platform
