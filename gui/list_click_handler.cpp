/*
 * Posts a command for clicks on a list's rows. It keeps ids and looks up window and list at each
 * click, so a missing one just means no command.
 */
#include "gui/list_click_handler.h"

#include "gui/window.h"

LListControlClickHandler::LListControlClickHandler(LWindow& window, int listId)
    : window_(window.Id()), listId_(listId) {
    Watch(window);
}

// The click goes on to the list in any case.
bool LListControlClickHandler::Post(int command, platform::Point at) const {
    const LWindow* const window = FindWindow(window_);
    const platform::View* const list = window ? window->FindControl(listId_) : nullptr;
    if (!command || !list || !list->shown() || !list->enabled() || !window->IsActive()) return false;
    const platform::Point inList = list->fromWindow(window->GetView()->toWindow(at));
    // Clicks on the header, or on parts scrolled out of view, post nothing.
    if (list->visibleRect().contains(inList) && inList.y >= headerHeight) PostCommandToWindow(window_, command);
    return false;
}
