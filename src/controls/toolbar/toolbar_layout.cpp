#include "controls/toolbar/toolbar_layout.h"

#include <algorithm>
#include <functional>
#include <numeric>

using platform::Rect;

namespace {

constexpr double kTabTop = 2;
constexpr double kTabGap = 4;
constexpr double kTabMinimum = 80;      // if there is enough room
constexpr double kTabPadding = 7;       // at each side of a title
constexpr double kTabLeast = 28;        // for the first letter of the title, and dots
constexpr double kStripIcon = 16;       // help and sharing
constexpr double kStripIconMargin = 4;  // at each side
constexpr double kStripIconStep = kStripIcon + kStripIconMargin;
constexpr double kStripIconTop = (kToolBarTabStripHeight - kStripIcon) / 2;
constexpr double kCaptionStart = 8, kCaptionStep = 24;
constexpr double kRowMargin = 4;  // at both ends of the buttons
constexpr double kSeparatorWidth = 10;
constexpr double kMenuButtonWidth = 22;

using Item = LToolBarContents::Item;

// Makes the tabs narrower by `excess` points in total, beginning with the last one. `least` returns the smallest width
// of a tab.
void Shrink(std::vector<double>& widths, double excess, const std::function<double(size_t)>& least) {
    for (size_t i = widths.size(); i-- > 0 && excess > 0;) {
        const double given = std::clamp(widths[i] - least(i), 0.0, excess);
        widths[i] -= given;
        excess -= given;
    }
}

std::vector<Rect> PlaceTabs(const std::vector<LToolBarContents::Tab>& tabs, double left, double right) {
    const auto withGaps = [](const std::vector<double>& widths) {
        double sum = kTabGap;
        for (const double width : widths) sum += width > 0 ? width + kTabGap : 0;
        return sum;
    };
    std::vector<double> widths;
    for (const auto& tab : tabs) {
        widths.push_back(tab.hidden ? 0 : std::max(kTabMinimum, tab.titleWidth + 2 * kTabPadding));
    }
    Shrink(widths, withGaps(widths) - (right - left),
           [&](size_t i) { return tabs[i].hidden ? 0 : tabs[i].titleWidth + 2 * kTabPadding; });
    Shrink(widths, withGaps(widths) - (right - left), [&](size_t i) { return tabs[i].hidden ? 0 : kTabLeast; });

    std::vector<Rect> places;
    double x = left + kTabGap;
    for (const double width : widths) {
        places.push_back(width > 0 ? Rect{x, kTabTop, width, kToolBarTabStripHeight - kTabTop} : Rect());
        if (width > 0) x += width + kTabGap;
    }
    return places;
}

// The width of each item; 0 if the item isn't placed. Separators are only placed between two buttons, and only one at a
// time.
std::vector<double> WidthsOf(const std::vector<Item>& items) {
    std::vector<double> widths(items.size());
    size_t separator = items.size();  // it is placed only if a button follows
    bool isFirst = true;
    for (size_t i = 0; i < items.size(); ++i) {
        if (items[i].kind == Item::Space) {
            separator = items.size();
            isFirst = true;
        } else if (items[i].kind == Item::Separator) {
            if (!isFirst && !items[i].hidden) separator = std::min(separator, i);
        } else if (!items[i].hidden) {
            if (separator < i) widths[separator] = kSeparatorWidth;
            separator = items.size();
            isFirst = false;
            widths[i] = items[i].width;
        }
    }
    return widths;
}

void PlaceItems(const std::vector<Item>& items, double top, double right, LToolBarLayout& layout) {
    const std::vector<double> widths = WidthsOf(items);
    const auto isSpace = [](const Item& item) { return item.kind == Item::Space; };
    const auto space = std::find_if(items.begin(), items.end(), isSpace) - items.begin();
    const double first = std::accumulate(widths.begin(), widths.begin() + space, 0.0);
    const double last = std::accumulate(widths.begin() + space, widths.end(), 0.0);

    double end = right - kRowMargin;
    if (kRowMargin + first + last > end) {
        end -= kMenuButtonWidth;
        layout.menuButton = {std::max(0.0, end), top, kMenuButtonWidth, kToolBarRowHeight};
    }
    layout.items.resize(items.size());
    const auto place = [&](size_t from, size_t to, double x, double limit) {
        size_t i = from;
        for (; i < to && x + widths[i] <= limit; x += widths[i++]) {
            if (widths[i] > 0) layout.items[i] = {x, top, widths[i], kToolBarRowHeight};
        }
        // A separator at the end isn't needed if the buttons after it are in the menu.
        while (i > from && (widths[i - 1] <= 0 || items[i - 1].kind == Item::Separator)) layout.items[--i] = {};
    };
    place(0, static_cast<size_t>(space), kRowMargin, end - last);
    place(static_cast<size_t>(space), items.size(), std::max(kRowMargin, end - last), end);
}

// Places the icons from right to left: help, and then those for sharing if the tabs leave enough room.
void PlaceStripIcons(int shareIcons, LToolBarLayout& layout) {
    double x = layout.help.x, tabsEnd = 0;
    for (const Rect& tab : layout.tabs) tabsEnd = std::max(tabsEnd, tab.right());
    if (x - shareIcons * kStripIconStep - kTabGap < tabsEnd) return;
    for (int i = 0; i < shareIcons; ++i) {
        x -= kStripIconStep;
        layout.shareIcons.push_back({x, kStripIconTop, kStripIcon, kStripIcon});
    }
}

}  // namespace

LToolBarLayout LayOutToolBar(const LToolBarContents& contents, double width) {
    const double beforeHelp = width - kStripIconStep - kStripIconMargin;
    LToolBarLayout layout;
    layout.help = {width - kStripIconStep, kStripIconTop, kStripIcon, kStripIcon};
    if (contents.hasTabStrip) {
        double left = 0;
        for (int i = 0; i < contents.captionButtons; ++i) {
            layout.captionButtons.push_back({kCaptionStart + i * kCaptionStep, kStripIconTop, kStripIcon, kStripIcon});
            left = layout.captionButtons.back().right() + kCaptionStart;
        }
        layout.tabs = PlaceTabs(contents.tabs, left, beforeHelp);
        PlaceStripIcons(contents.shareIcons, layout);
        PlaceItems(contents.items, kToolBarTabStripHeight, width, layout);
    } else {
        PlaceItems(contents.items, 0, beforeHelp, layout);
    }
    return layout;
}
