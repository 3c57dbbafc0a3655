#include "render/cached_image.h"

#include <algorithm>
#include <cmath>

#include "imaging/ops/premultiplied.h"
#include "imaging/ops/scale.h"

namespace {

constexpr int kSmallest = 64;      // length of a side in pixels; smaller images aren't halved
constexpr double kLargePixel = 2;  // enlarged pixels below this size would look uneven

}  // namespace

MVCachedImage::MVCachedImage(LImageBuffer image) {
    if (image.HasPixels() && image.GetType() != PixelBGRA32) {
        LImageFormat format(PixelBGRA32, image.GetWidth(), image.GetHeight(), LAlpha::Premultiplied);
        format.SetBottomUp(image.GetFormat().IsBottomUp());
        LImageBuffer converted(format);
        if (!converted.HasPixels() || !converted.ConvertFrom(image)) converted.Clear();
        image = std::move(converted);
    }
    image.Premultiply();
    size_ = image.GetSize();
    isOpaque_ = image.HasPixels() && IsOpaque(image);
    sizes_[0].image = std::make_shared<const LImageBuffer>(std::move(image));
}

MVCachedImage::MVCachedImage(const MVCachedImage& whole, size_t largest)
    : size_(whole.size_), isOpaque_(whole.isOpaque_), largest_(largest) {
    sizes_[largest].image = whole.GetHalved(largest);
}

std::shared_ptr<const MVCachedImage> MVCachedImage::KeepUsedSizes() const {
    const auto used = std::ranges::find_if(sizes_, [](const Size& size) { return size.isUsed.load(); });
    const size_t largest = used == sizes_.end() ? largest_ : static_cast<size_t>(used - sizes_.begin());
    return std::shared_ptr<const MVCachedImage>(new MVCachedImage(*this, largest));
}

size_t MVCachedImage::GetByteSize() const {
    return HasPixels() ? sizes_[largest_].image->GetFormat().GetByteSize() * 4 / 3 : 0;
}

const std::shared_ptr<const LImageBuffer>& MVCachedImage::GetHalved(size_t times) const {
    Size& size = sizes_[times];
    if (times == largest_) return size.image;
    std::call_once(size.made, [&] {
        const auto& larger = GetHalved(times - 1);
        LImageBuffer half;
        ScaleTo(*larger, half, {(larger->GetWidth() + 1) / 2, (larger->GetHeight() + 1) / 2}, false);
        size.image = half.HasPixels() ? std::make_shared<const LImageBuffer>(std::move(half)) : larger;
    });
    return size.image;
}

MVDrawing::Image MVCachedImage::GetFor(MVMatrix& place, double opacity, bool smooth) const {
    const LSize full = GetSize();
    double scale = std::max(std::hypot(place.a, place.b), std::hypot(place.c, place.d));
    size_t halvings = 0;
    while (scale <= 0.5 && halvings + 1 < sizes_.size() && std::min(full.width, full.height) >> halvings > kSmallest) {
        scale *= 2;
        ++halvings;
    }
    if (halvings < largest_) return {};
    sizes_[halvings].isUsed = true;
    const std::shared_ptr<const LImageBuffer>& image = GetHalved(halvings);
    const MVMatrix toFull = {.a = static_cast<double>(full.width) / image->GetWidth(),
                             .d = static_cast<double>(full.height) / image->GetHeight()};
    place = toFull * place;
    return {image, opacity, smooth || scale < kLargePixel, isOpaque_};
}
