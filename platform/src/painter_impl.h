// A painter's native side, for those who make painters: views.
//
//   void paintEvent(QPaintEvent*) {
//       QPainter native(this);
//       Painter painter(std::make_unique<Painter::Impl>(native));
//       ...
//   }
#pragma once

#include <QImage>
#include <QPainter>
#include <memory>

#include "platform/paint.h"

namespace platform {

struct Painter::Impl {
    // The way `native` stands now becomes the painter's own space: the transform is the identity there, and the clip
    // never grows beyond this one. `native` outlives the painter and gets its state back.
    explicit Impl(QPainter& native);
    Impl(const PixelView& pixels, Point origin);
    ~Impl();

    QImage memory;
    std::unique_ptr<QPainter> own;
    QPainter* target = nullptr;
    QTransform base;  // from the painter's space to the device
};

}  // namespace platform
