// Converts our points, colours and texts to Qt's types, and back.
#pragma once

#include <QColor>
#include <QPointF>
#include <QRectF>
#include <QString>
#include <QTransform>
#include <algorithm>
#include <string>
#include <string_view>

#include "platform/geometry.h"

namespace platform {

inline QPointF toQt(Point p) { return {p.x, p.y}; }
inline QSizeF toQt(Size s) { return {s.w, s.h}; }
inline QRectF toQt(Rect r) { return {r.x, r.y, r.w, r.h}; }
inline QTransform toQt(const Affine& m) { return {m.a, m.b, m.c, m.d, m.tx, m.ty}; }
inline QColor toQt(Colour c) {
    const auto part = [](float v) { return v > 0 ? std::min(v, 1.0f) : 0.0f; };  // turns NaN into 0
    return QColor::fromRgbF(part(c.r), part(c.g), part(c.b), part(c.a));
}
QString toQt(std::string_view text);  // text that isn't UTF-8 is read as Mac Roman, which older programs wrote

inline Point fromQt(QPointF p) { return {p.x(), p.y()}; }
inline Size fromQt(QSizeF s) { return {s.width(), s.height()}; }
inline Rect fromQt(QRectF r) { return {r.x(), r.y(), r.width(), r.height()}; }
inline Affine fromQt(const QTransform& m) { return {m.m11(), m.m12(), m.m21(), m.m22(), m.dx(), m.dy()}; }
inline Colour fromQt(const QColor& c) { return {c.redF(), c.greenF(), c.blueF(), c.alphaF()}; }
inline std::string fromQt(const QString& text) { return text.toStdString(); }

}  // namespace platform
