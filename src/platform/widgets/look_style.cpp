/*
 * Gives Qt's own widgets the look of our controls. The style is a proxy for Fusion: each method
 * handles the parts that should differ and passes the rest on. For drawing, stateOf() translates
 * Qt's flags into look::State, and OurPainter wraps Qt's painter for the functions of look.h.
 * Sizes and drawing have to agree, so the scroll bar is drawn from the same subControlRect() that
 * Qt asks for its geometry.
 */
#include "platform/widgets/look_style.h"

#include <QPainter>
#include <QStyleFactory>
#include <QStyleOption>
#include <QWidget>
#include <algorithm>
#include <cmath>

#include "platform/look.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"

namespace platform {

namespace {

constexpr int kScrollBar = 15;  // the thickness in points, as in ScrollView
constexpr int kArrowZone = 20;  // at the right end of a date field
constexpr int kRowHeight = 24;  // of lists, at least

look::State stateOf(const QStyleOption* option) {
    const QStyle::State state = option->state;
    return {.enabled = (state & QStyle::State_Enabled) != 0,
            .hovered = (state & QStyle::State_MouseOver) != 0,
            .pressed = (state & QStyle::State_Sunken) != 0,
            .focused = (state & QStyle::State_HasFocus) != 0};
}

bool isSelected(const QStyleOption* option) { return option->state & QStyle::State_Selected; }

// The list that has the keyboard shows its selection in colour, the others in grey.
bool isStrong(const QStyleOption* option, const QWidget* list) {
    // Without a widget, the list counts as one that doesn't have the keyboard.
    return option->state & QStyle::State_Active && list && list->hasFocus();
}

Colour textInRow(const QStyleOption* option, const QWidget* list) {
    return isSelected(option) && isStrong(option, list) ? look::kControl : look::kText;
}

void drawRow(const QStyleOptionViewItem* item, QPainter* native, const QWidget* list) {
    OurPainter painter(native);
    Rect row = fromQt(QRectF(item->rect));
    // The item's own background comes first, so that the selection is painted over it and stays
    // visible.
    if (item->backgroundBrush.style() != Qt::NoBrush)
        painter.fill(row, Brush::solid(fromQt(item->backgroundBrush.color())));
    if (!isSelected(item)) return;
    painter.fill(row, Brush::solid(isStrong(item, list) ? look::kAccentLight : look::kRowSelection));
}

void drawScrollBar(const QStyle& style, const QStyleOptionSlider* bar, QPainter* native, const QWidget* widget) {
    OurPainter painter(native);
    painter.fill(fromQt(QRectF(bar->rect)), Brush::solid(fromQt(bar->palette.color(QPalette::Window))));
    // With nothing to scroll, only the background is drawn, without a knob.
    if (bar->maximum <= bar->minimum) return;
    const QRect knob = style.subControlRect(QStyle::CC_ScrollBar, bar, QStyle::SC_ScrollBarSlider, widget);
    const bool here = bar->activeSubControls & QStyle::SC_ScrollBarSlider;
    look::State state = stateOf(bar);
    // Qt's flags are for the whole bar. The knob changes its colour only if it is itself the
    // active part, not when the pointer is beside it.
    state.hovered &= here;
    state.pressed &= here;
    look::drawScroller(painter, fromQt(QRectF(knob)), bar->orientation == Qt::Vertical, state);
}

void drawDateField(const QStyleOptionComboBox* field, QPainter* native) {
    OurPainter painter(native);
    const Rect area = fromQt(QRectF(field->rect));
    const look::State state = stateOf(field);
    look::drawPlate(painter, area, look::Plate::Field, state);
    // The centre of the arrow is 12 points from the right edge: half of the zone and 2 more. Its
    // height is rounded down to a whole point.
    look::drawChevron(painter, {area.right() - kArrowZone / 2.0 - 2, std::floor(area.y + area.h / 2)},
                      look::Direction::Down, state.enabled ? look::kGlyph : look::kDisabledText);
}

// Changes the text colour of an option, for parts that Fusion draws.
template <class Option>
Option withText(const Option& option, QPalette::ColorRole role, Colour colour) {
    // Qt passes options as const, so a copy is changed. The template keeps the full type of the
    // option; a copy of the base class would lose the fields that Fusion reads.
    Option changed = option;
    changed.palette.setColor(role, toQt(colour));
    return changed;
}

}  // namespace

// The proxy takes ownership of the Fusion style.
LookStyle::LookStyle() : QProxyStyle(QStyleFactory::create("Fusion")) {}

void LookStyle::polish(QWidget* widget) {
    QProxyStyle::polish(widget);
    // Repaints Qt's widgets when the pointer enters or leaves. Our own views do this themselves, if necessary.
    widget->setAttribute(Qt::WA_Hover, !widget->isWindow() && !dynamic_cast<ViewWidget*>(widget));
}

int LookStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
    switch (metric) {
        case PM_ScrollBarExtent: return kScrollBar;
        // subControlRect() asks for this value, too, as the shortest length of the knob.
        case PM_ScrollBarSliderMin: return 32;
        case PM_DefaultFrameWidth: return 1;
        case PM_MenuPanelWidth: return 1;
        case PM_MenuHMargin:
        case PM_MenuVMargin: return 4;
        case PM_MenuScrollerHeight: return 20;
        case PM_MenuBarHMargin: return 4;
        case PM_MenuBarVMargin:
        case PM_MenuBarItemSpacing:
        case PM_MenuBarPanelWidth: return 0;
        case PM_FocusFrameHMargin:  // beside the texts in lists
            return 3;
        case PM_ToolTipLabelFrameWidth: return 4;
        default: return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int LookStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                         QStyleHintReturn* more) const {
    switch (hint) {
        case SH_EtchDisabledText:
        case SH_UnderlineShortcut:
        // The three cases share the comparison: it gives 1 for this hint and 0 for the two above.
        // Thus the selection also covers the icon of an item, while disabled texts aren't etched
        // and shortcuts aren't underlined.
        case SH_ItemView_ShowDecorationSelected: return hint == SH_ItemView_ShowDecorationSelected;
        case SH_Menu_Scrollable:
        case SH_Menu_KeyboardSearch: return true;
        case SH_ToolTipLabel_Opacity: return 255;
        case SH_LineEdit_PasswordCharacter: return 0x2022;  // Fusion's dot is as large as a letter
        default: return QProxyStyle::styleHint(hint, option, widget, more);
    }
}

QRect LookStyle::subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const {
    const QRect rect = QProxyStyle::subElementRect(element, option, widget);
    const auto* frame = element == SE_LineEditContents ? qstyleoption_cast<const QStyleOptionFrame*>(option) : nullptr;
    // Only fields with a frame get the space beside the text. drawPrimitive() draws our plate
    // under the same condition, so an editor without a frame keeps Fusion's geometry.
    return frame && frame->lineWidth > 0 ? rect.adjusted(5, 0, -5, 0) : rect;
}

QSize LookStyle::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                                  const QWidget* widget) const {
    if (const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option)) {
        if (type == CT_MenuItem) return menuItemSize(*item);
        if (type == CT_MenuBarItem) return menuTitleSize(*item);
    }
    const QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
    // Only the height has a lower limit; the 0 leaves the width as it is.
    return type == CT_ItemViewItem ? size.expandedTo({0, kRowHeight}) : size;
}

// Scroll bars have no buttons.
QRect LookStyle::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                                const QWidget* widget) const {
    if (control == CC_ScrollBar) {
        if (const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option)) {
            const bool upright = bar->orientation == Qt::Vertical;
            const int length = upright ? bar->rect.height() : bar->rect.width();
            // In 64 bits, because the difference of two int values, and the product of length and
            // page below, may not fit into an int.
            const int64_t range = int64_t{bar->maximum} - bar->minimum;
            const int shortest = std::min(length, pixelMetric(PM_ScrollBarSliderMin, option, widget));
            // The knob has the same share of the bar as the page has of the whole content, but it
            // stays long enough to grab. With length 200, values from 0 to 900 and a page of 100,
            // it would be 20 long and becomes 32. In a bar shorter than 32, `shortest` is the
            // bar's length, which keeps the limits of the clamp in order.
            const int knob =
                range <= 0 ? length
                           : std::clamp(static_cast<int>(int64_t{length} * bar->pageStep / (range + bar->pageStep)),
                                        shortest, length);
            // The knob can move only within the length that it leaves free. In the example,
            // position 450 of 900 gives 84 of 168, so the areas for paging go from 0 to 84 and
            // from 116 to 200.
            const int at = sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, length - knob,
                                                   bar->upsideDown);
            const auto along = [&](int from, int size) {
                return upright ? QRect(0, from, bar->rect.width(), size) : QRect(from, 0, size, bar->rect.height());
            };
            switch (part) {
                case SC_ScrollBarSlider: return along(at, knob);
                case SC_ScrollBarSubPage: return along(0, at);
                case SC_ScrollBarAddPage: return along(at + knob, length - at - knob);
                case SC_ScrollBarGroove: return along(0, length);
                // The buttons for single steps end here; their empty rectangles take no room and
                // can't be hit.
                default: return {};
            }
        }
    }
    // In a field 100 wide, the text goes from 6 to 75 and the arrow from 79 to 98, so a long text
    // can't run under the arrow.
    if (control == CC_ComboBox && part == SC_ComboBoxEditField)  // for a date field
        return option->rect.adjusted(6, 1, -kArrowZone - 4, -1);
    if (control == CC_ComboBox && part == SC_ComboBoxArrow)
        return {option->rect.right() - kArrowZone, option->rect.top(), kArrowZone, option->rect.height()};
    return QProxyStyle::subControlRect(control, option, part, widget);
}

void LookStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* native,
                              const QWidget* widget) const {
    const Rect area = fromQt(QRectF(option->rect));
    switch (element) {
        case PE_PanelButtonTool: {
            OurPainter painter(native);
            look::drawPlate(painter, area, look::Plate::Flat, stateOf(option));
            return;
        }
        case PE_PanelLineEdit: {
            const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
            // Leaving the switch passes the part on to Fusion, here for editors without a frame.
            if (!frame || frame->lineWidth <= 0) break;
            OurPainter painter(native);
            look::State state = stateOf(option);
            // Otherwise, drawPlate() would darken the outline under the pointer.
            state.hovered = false;
            look::drawPlate(painter, area, look::Plate::Field, state);
            return;
        }
        // Both parts are painted alike, so a selected row has one colour across its whole width.
        case PE_PanelItemViewItem:
        case PE_PanelItemViewRow:
            if (const auto* item = qstyleoption_cast<const QStyleOptionViewItem*>(option))
                return drawRow(item, native, widget);
            break;
        case PE_PanelMenu: OurPainter(native).fill(area, Brush::solid(look::kControl)); return;
        case PE_Frame:
        case PE_FrameMenu:
        case PE_PanelTipLabel: {
            OurPainter painter(native);
            look::drawOutline(painter, area, look::kOutline, 1, 0);
            return;
        }
        case PE_FrameFocusRect: return;  // controls show the focus themselves
        default: break;
    }
    QProxyStyle::drawPrimitive(element, option, native, widget);
}

void LookStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* native,
                            const QWidget* widget) const {
    // Menus come first; a part that was drawn there must not be drawn again by Fusion.
    if (drawMenuPart(element, *option, native)) return;
    if (element == CE_ItemViewItem && isSelected(option)) {
        if (const auto* item = qstyleoption_cast<const QStyleOptionViewItem*>(option)) {
            // Fusion writes the text of selected items in HighlightedText. The colour has to suit
            // the background from drawRow(), which depends on whether the list has the keyboard.
            const auto changed = withText(*item, QPalette::HighlightedText, textInRow(option, widget));
            return QProxyStyle::drawControl(element, &changed, native, widget);
        }
    }
    QProxyStyle::drawControl(element, option, native, widget);
}

void LookStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* native,
                                   const QWidget* widget) const {
    if (control == CC_ScrollBar) {
        if (const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option))
            return drawScrollBar(*this, bar, native, widget);
    }
    if (control == CC_ToolButton) {  // in Qt's calendar, the arrow would cover the name of the month
        if (const auto* button = qstyleoption_cast<const QStyleOptionToolButton*>(option)) {
            // Only the copy loses the menu's arrow; the button itself keeps its menu.
            QStyleOptionToolButton plain = *button;
            plain.features &= ~QStyleOptionToolButton::HasMenu;
            return QProxyStyle::drawComplexControl(control, &plain, native, widget);
        }
    }
    // Draws just the plate and the arrow; the text goes into the rectangle that subControlRect()
    // returns for the edit field.
    if (control == CC_ComboBox) {
        if (const auto* field = qstyleoption_cast<const QStyleOptionComboBox*>(option))
            return drawDateField(field, native);
    }
    QProxyStyle::drawComplexControl(control, option, native, widget);
}

}  // namespace platform
