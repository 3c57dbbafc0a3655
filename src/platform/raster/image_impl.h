#pragma once

#include <QImage>
#include <vector>

#include "platform/image.h"

class QIcon;

namespace platform {

struct Image::Impl {
    struct Size {
        double scale;
        QImage pixels;  // ARGB32_Premultiplied
    };
    std::vector<Size> sizes;  // smallest scale first

    const Size& at(double scale) const;  // the smallest that is fine enough, else the finest
    static Image make(const QImage& picture, double scale);
};

// Over the same memory, not a copy; null when the view makes no sense.
QImage toQt(const PixelView& pixels);
PixelView viewOf(const QImage& picture);  // multiplied by its alpha; to read only

inline Image fromQt(const QImage& picture, double scale = 1) { return Image::Impl::make(picture, scale); }
QIcon iconOf(const Image& image);

}  // namespace platform
