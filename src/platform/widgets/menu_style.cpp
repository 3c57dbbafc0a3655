// Draws menus and menu bars.
#include <QApplication>
#include <QIcon>
#include <QPainter>
#include <QStyleOption>
#include <cmath>

#include "platform/look.h"
#include "platform/widgets/look_style.h"
#include "platform/windows/qt_types.h"

namespace platform {

namespace {

// With these values a separator 9 high has its middle at 4.5, and the line drawn at floor(4.5) = 4
// leaves 4 free on both sides.
constexpr int kRowHeight = 24, kSeparatorHeight = 9;
constexpr int kSide = 6;               // between the ends of a row and its content
constexpr int kMark = 16, kIcon = 16;  // columns for the check mark and the icon
constexpr int kGap = 6;                // between columns
constexpr int kBeforeShortcut = 24;
constexpr int kBarHeight = 28, kBarSide = 10;
constexpr double kRowRadius = 4;

// Measures with the usual font, as no other is passed, and rounds up so that a fraction of a pixel
// isn't cut off the text.
int widthOf(const QString& text) { return static_cast<int>(std::ceil(TextLayout(fromQt(text)).used().w)); }

// The title and the shortcut. In the title, "&&" becomes "&".
std::pair<QString, QString> textsOf(const QStyleOptionMenuItem& item) {
    // A tab divides the text: "Cut && Paste\tCtrl+X" gives "Cut & Paste" and "Ctrl+X". Without a
    // tab the shortcut is empty.
    QString title = item.text.section('\t', 0, 0);
    return {title.replace("&&", "&"), item.text.section('\t', 1)};
}

// True if the item has its own font family. All others are drawn with our usual font.
bool hasOwnFont(const QStyleOptionMenuItem& item) { return item.font.family() != QApplication::font("QMenu").family(); }

// Takes just the family from the item. Its size and weight are ignored, so that the text still
// suits the fixed row height.
Font fontOf(const QStyleOptionMenuItem& item) {
    return hasOwnFont(item) ? Font::make({.family = fromQt(item.font.family())}) : Font();
}

int textStart(const QStyleOptionMenuItem& item) {
    // The column for the check mark is there even if nothing is checked. maxIconWidth belongs to
    // the whole menu, so titles line up whether or not their own item has an icon: they start at 6
    // + 16 + 6 = 28, or at 28 + 16 + 6 = 50 with icons.
    return kSide + kMark + kGap + (item.maxIconWidth > 0 ? kIcon + kGap : 0);
}

bool isChosen(const QStyleOption& option) {
    // A disabled item can be selected too, but mustn't look as if it could be activated.
    return option.state & QStyle::State_Selected && option.state & QStyle::State_Enabled;
}

void drawRow(const QStyleOptionMenuItem& item, QPainter* native) {
    const Rect row = fromQt(QRectF(item.rect));
    const double middle = row.y + row.h / 2;
    const bool enabled = item.state & QStyle::State_Enabled, chosen = isChosen(item);
    {
        // The enclosing block ends our painter before the icon is painted directly with the native
        // one.
        OurPainter painter(native);
        if (item.menuItemType == QStyleOptionMenuItem::Separator)
            return painter.fill({row.x + kSide, std::floor(middle), row.w - 2 * kSide, 1}, Brush::solid(look::kLine));
        if (chosen) painter.fill(look::rounded(row, kRowRadius), true, Brush::solid(look::kAccent));

        const auto [title, shortcut] = textsOf(item);
        const Colour text = chosen ? look::kControl : enabled ? look::kText : look::kDisabledText;
        const Colour sign = chosen ? look::kControl : enabled ? look::kGlyph : look::kDisabledText;
        // The title and the shortcut share this space, one from the left and the other from the
        // right. What keeps them apart is the gap that menuItemSize() adds.
        const double from = row.x + textStart(item), to = row.right() - kSide;
        if (item.checked) look::drawCheckMark(painter, {row.x + kSide + kMark / 2.0, middle}, sign);
        look::drawText(painter, fromQt(title), {from, row.y, to - from, row.h}, fontOf(item), text);
        // The arrow takes the place of the shortcut, so a submenu's text after the tab isn't
        // drawn.
        if (item.menuItemType == QStyleOptionMenuItem::SubMenu) {
            look::drawChevron(painter, {to - 4, middle}, look::Direction::Right, sign);
        } else if (!shortcut.isEmpty()) {
            // The quieter colour is for normal rows only. On the accent colour, or in a disabled
            // row, the shortcut looks like the title.
            const Colour quiet = chosen || !enabled ? text : look::kQuietText;
            look::drawText(painter, fromQt(shortcut), {from, row.y, to - from, row.h}, {}, quiet, TextBox::Right);
        }
    }
    if (item.icon.isNull()) return;
    // QRect::center() rounds down, so 1 is added: in a row 24 high it gives 11, and 11 - 8 + 1 = 4
    // leaves 4 above and below the icon.
    const QRect place(item.rect.x() + kSide + kMark + kGap, item.rect.center().y() - kIcon / 2 + 1, kIcon, kIcon);
    item.icon.paint(native, place, Qt::AlignCenter, enabled ? QIcon::Normal : QIcon::Disabled);
}

void drawTitle(const QStyleOptionMenuItem& item, QPainter* native) {
    const bool enabled = item.state & QStyle::State_Enabled;
    // Either state lights the title, but only Sunken also makes it look pressed.
    const bool lit = enabled && item.state & (QStyle::State_Selected | QStyle::State_Sunken);
    const Rect area = fromQt(QRectF(item.rect));
    OurPainter painter(native);
    // The plate is 2 smaller than the bar at the top and at the bottom, 24 of 28.
    look::drawPlate(painter, {area.x, area.y + 2, area.w, area.h - 4}, look::Plate::Flat,
                    {.enabled = enabled, .hovered = lit, .pressed = lit && item.state & QStyle::State_Sunken},
                    kRowRadius);
    look::drawText(painter, fromQt(textsOf(item).first), area, {}, enabled ? look::kText : look::kDisabledText,
                   TextBox::Centre);
}

}  // namespace

QSize menuItemSize(const QStyleOptionMenuItem& item) {
    // The width hardly matters, since a menu is as wide as its widest item.
    if (item.menuItemType == QStyleOptionMenuItem::Separator) return {1, kSeparatorHeight};
    // The reserved width is that of the whole menu, so items without a shortcut leave the gap as
    // well. A title 80 wide without icons needs 28 + 80 + 24 + 6 = 138 with the gap, and 28 + 80 +
    // 6 + 6 = 120 without it.
    const bool more = item.reservedShortcutWidth > 0 || item.menuItemType == QStyleOptionMenuItem::SubMenu;
    int title = widthOf(textsOf(item).first);
    if (hasOwnFont(item)) title += title / 4;  // an estimate, since loading hundreds of fonts would take too long
    return {textStart(item) + title + (more ? kBeforeShortcut : kSide) + kSide, kRowHeight};
}

QSize menuTitleSize(const QStyleOptionMenuItem& item) {
    return {widthOf(textsOf(item).first) + 2 * kBarSide, kBarHeight};
}

bool drawMenuPart(QStyle::ControlElement part, const QStyleOption& option, QPainter* native) {
    // Null if the option is of another type. The two item cases then draw nothing and return
    // false.
    const auto* const item = qstyleoption_cast<const QStyleOptionMenuItem*>(&option);
    const Rect area = fromQt(QRectF(option.rect));
    switch (part) {
        case QStyle::CE_MenuItem:
            if (item) drawRow(*item, native);
            return item;
        case QStyle::CE_MenuBarItem:
            if (item) drawTitle(*item, native);
            return item;
        // Counts as drawn although nothing is painted, so the background of the bar stays as it
        // is.
        case QStyle::CE_MenuBarEmptyArea: return true;
        case QStyle::CE_MenuScroller: {
            OurPainter painter(native);
            painter.fill(area, Brush::solid(look::kControl));
            const bool down = option.state & QStyle::State_DownArrow;
            look::drawChevron(painter, {std::round(area.x + area.w / 2), area.y + area.h / 2},
                              down ? look::Direction::Down : look::Direction::Up, look::kGlyph);
            return true;
        }
        default: return false;
    }
}

}  // namespace platform
