#pragma once

#include <QImage>
#include <vector>

#include "platform/image.h"

class QIcon;

namespace platform {

struct Image::Impl {
    struct Size {
        double scale;
        QImage pixels;  // in the format ARGB32_Premultiplied
    };
    std::vector<Size> sizes;  // smallest scale first

    const Size& at(double scale) const;  // the best size to be drawn at that scale
    static Image make(const QImage& pixels, double scale);
};

// Images and views share the memory of the pixels. The image is null if the view isn't valid.
QImage toQt(const PixelView& pixels);
PixelView viewOf(const QImage& pixels);  // premultiplied; only for reading

inline Image fromQt(const QImage& pixels, double scale = 1) { return Image::Impl::make(pixels, scale); }
QIcon iconOf(const Image& image);

}  // namespace platform
