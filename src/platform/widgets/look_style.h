// Gives Qt's widgets our look: text fields, lists, menus, scroll bars and others. Qt's style Fusion draws the rest.
#pragma once

#include <QProxyStyle>

#include "platform/raster/painter_impl.h"

class QStyleOptionMenuItem;

namespace platform {

// Our painter on top of a painter of Qt, for drawing one element.
class OurPainter : public Painter {
public:
    explicit OurPainter(QPainter* native) : Painter(std::make_unique<Impl>(*native)) {}
};

class LookStyle : public QProxyStyle {
public:
    LookStyle();

    void polish(QWidget* widget) override;
    using QProxyStyle::polish;
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* more) const override;
    QRect subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const override;
    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                           const QWidget* widget) const override;
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override;

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override;
};

// The menu part of LookStyle.
QSize menuItemSize(const QStyleOptionMenuItem& item);
QSize menuTitleSize(const QStyleOptionMenuItem& item);  // for titles in a menu bar
// False if `part` doesn't belong to a menu.
bool drawMenuPart(QStyle::ControlElement part, const QStyleOption& option, QPainter* native);

}  // namespace platform
