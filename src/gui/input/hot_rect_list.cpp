/*
 * Keeps a list of control ids with their commands and tests the pointer against the controls'
 * current rectangles on each press or move. A hit posts the area's command to the window, which is
 * stored by id and looked up for each test.
 */
#include "gui/input/hot_rect_list.h"

#include <algorithm>
#include <utility>

#include "gui/windows/window.h"

using platform::Cursor;
using platform::Point;

LHotRectList::LHotRectList(LWindow& window) : window_(window.Id()) { Attach(window); }

void LHotRectList::Add(int controlId, int clickCommand, int hoverCommand) {
    areas_.push_back({controlId, clickCommand, hoverCommand});
}

// Where areas overlap, the one added first wins. The result points into `areas_`, so it holds only
// until the next Add.
const LHotRectList::Area* LHotRectList::FindArea(Point at) const {
    const LWindow* const window = FindWindow(window_);
    const auto found = std::find_if(areas_.begin(), areas_.end(), [=](const Area& area) {
        return window && window->GetControlRect(area.controlId).contains(at);
    });
    return found == areas_.end() ? nullptr : &*found;
}

bool LHotRectList::OnLButtonDown(Point at) {
    const Area* const area = FindArea(at);
    if (area) PostCommandToWindow(window_, area->clickCommand);
    return area;
}

bool LHotRectList::OnMouseMove(Point at) {
    const Area* const area = FindArea(at);
    // 0 stands for no control. Moving over controls 5, 5 and 7 posts the hover commands of 5 and 7
    // once each.
    const int before = std::exchange(hovered_, area ? area->controlId : 0);
    if (area) {
        Cursor::set(Cursor::Hand);
        if (hovered_ != before && area->hoverCommand) PostCommandToWindow(window_, area->hoverCommand);
    } else if (before) {
        // Only on leaving an area, so that moves elsewhere don't override a cursor set by others.
        Cursor::set(Cursor::Arrow);
    }
    return area;
}
