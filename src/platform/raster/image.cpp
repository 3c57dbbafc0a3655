/*
 * Keeps a picture as QImages for several display scales and picks the one that suits each request.
 * Pixels enter through Impl::make, which brings them to one format, and addSize merges two lists
 * of scales. Both leave the list non-empty and sorted, so an Image has either no impl_ or at least
 * one size, and the other methods rely on that.
 */
#include "platform/image.h"

#include <QGuiApplication>
#include <QIcon>
#include <QPixmap>
#include <algorithm>
#include <cmath>

#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "platform/codecs/codecs.h"
#include "platform/raster/image_impl.h"
#include "platform/windows/qt_types.h"

namespace platform {

namespace {

// toQt uses PixelView::layout as the index, so the order has to follow the values of that enum.
constexpr QImage::Format kFormats[] = {QImage::Format_ARGB32, QImage::Format_ARGB32_Premultiplied, QImage::Format_RGB32,
                                       QImage::Format_BGR888};

}  // namespace

Image Image::Impl::make(const QImage& pixels, double scale) {
    Image image;
    if (pixels.isNull()) return image;
    const auto impl = std::make_shared<Impl>();
    impl->sizes.push_back({scale, pixels.convertToFormat(QImage::Format_ARGB32_Premultiplied)});
    image.impl_ = impl;
    return image;
}

const Image::Impl::Size& Image::Impl::at(double scale) const {
    // For a scale such as 1.5, an image is sharpest if it is made from one of twice that size.
    if (scale > 1 && scale != std::floor(scale)) scale = std::min(scale * 2, sizes.back().scale);
    // With scales 1, 2 and 3, a request for 1.25 has become 2.5 here and gets 3. With 1 and 2
    // only, it was capped at 2.
    const auto fits = std::find_if(sizes.begin(), sizes.end(), [&](const Size& s) { return s.scale >= scale; });
    return fits == sizes.end() ? sizes.back() : *fits;
}

QIcon iconOf(const Image& image) {
    QIcon icon;
    if (!image) return icon;
    const auto add = [&icon](const QImage& image, double scale) {
        QPixmap pixels = QPixmap::fromImage(image);
        pixels.setDevicePixelRatio(scale);
        icon.addPixmap(pixels);
    };
    for (const Image::Impl::Size& size : image.impl()->sizes) add(size.pixels, size.scale);
    const double scale = qGuiApp->devicePixelRatio();
    if (scale != std::floor(scale)) {  // Qt would take the image of a smaller scale
        const QSize size = (toQt(image.size()) * scale).toSize();
        add(image.impl()->at(scale).pixels.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), scale);
    }
    return icon;
}

Image::Image() = default;
// toQt can refer to the caller's memory, so the pixels are copied before they are kept; make
// wouldn't copy any that already have its format.
Image::Image(const PixelView& pixels, double scale) : Image(fromQt(toQt(pixels).copy(), scale)) {}

Image Image::load(const std::string& path) {
    const auto read = [](const std::string& name, double scale) {
        const auto file = ReadWholeFile(name);
        Decoded decoded;
        if (!file || decodeFile({reinterpret_cast<const uint8_t*>(file->data()), file->size()}, nullptr, decoded) !=
                         LResult::Done) {
            return Image();
        }
        return fromQt(decoded.image, scale);
    };
    Image image = read(path, 1);
    const size_t dot = std::min(path.rfind('.'), path.size());
    for (const int scale : {2, 3})
        image.addSize(read(path.substr(0, dot) + FormatString("@%dx", scale) + path.substr(dot), scale));
    return image;
}

void Image::addSize(const Image& other) {
    if (!other) return;
    // Other Images may share impl_, so a copy is changed and replaces it at the end.
    const auto joined = impl_ ? std::make_shared<Impl>(*impl_) : std::make_shared<Impl>();
    for (const Impl::Size& size : other.impl_->sizes) {
        std::erase_if(joined->sizes, [&](const Impl::Size& s) { return s.scale == size.scale; });
        joined->sizes.push_back(size);
    }
    std::sort(joined->sizes.begin(), joined->sizes.end(), [](auto& a, auto& b) { return a.scale < b.scale; });
    impl_ = joined;
}

Size Image::size() const {
    if (!impl_) return {};
    const Impl::Size& first = impl_->sizes.front();
    return {first.pixels.width() / first.scale, first.pixels.height() / first.scale};
}

PixelView Image::pixels(double scale) const { return impl_ ? viewOf(impl_->at(scale).pixels) : PixelView(); }

Image Image::scaledTo(int width, int height) const {
    if (!impl_ || width < 1 || height < 1) return {};
    // The larger ratio decides: 100 x 50 drawn as 300 x 100 asks for scale 3, not 2, so that
    // neither direction is enlarged if a big enough size exists.
    const double scale = std::max(width / size().w, height / size().h);
    return fromQt(impl_->at(scale).pixels.scaled(width, height, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

QImage toQt(const PixelView& pixels) {
    if (pixels.stride >= 0) return {pixels.data, pixels.width, pixels.height, pixels.stride, kFormats[pixels.layout]};
    PixelView upsideDown = pixels;
    // With a negative stride, data points to the row that lies last in memory. For 3 rows and a
    // stride of -400, it moves back 800 bytes to the lowest address.
    upsideDown.data += (pixels.height - 1) * pixels.stride;
    upsideDown.stride = -pixels.stride;
    return toQt(upsideDown).mirrored();
}

PixelView viewOf(const QImage& pixels) {
    // constBits() is used since bits() would detach a shared QImage and copy its pixels.
    return {const_cast<uint8_t*>(pixels.constBits()), pixels.width(), pixels.height(), pixels.bytesPerLine(),
            PixelView::BgraPremultiplied};
}

}  // namespace platform
