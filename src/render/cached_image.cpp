#include "render/cached_image.h"

#include <algorithm>
#include <cmath>

#include "imaging/ops/premultiplied.h"
#include "imaging/ops/scale.h"
#include "imaging/ops/shrink_yuv.h"

namespace {

constexpr int kSmallest = 64;       // length of a side in pixels; smaller images aren't halved
constexpr double kLargePixel = 2;   // enlarged pixels below this size would look uneven
constexpr double kRounding = 1e-4;  // a scale of 0.5 may have become slightly larger

LImageBuffer ToBgra(const LImageBuffer& image) {
    LImageFormat format(PixelBGRA32, image.GetWidth(), image.GetHeight(), LAlpha::Premultiplied);
    format.SetBottomUp(image.GetFormat().IsBottomUp());
    LImageBuffer converted(format);
    if (!converted.HasPixels() || !converted.ConvertFrom(image)) converted.Clear();
    return converted;
}

LSize Halved(LSize size) { return {(size.width + 1) / 2, (size.height + 1) / 2}; }

}  // namespace

MVCachedImage::MVCachedImage(LImageBuffer image, LSize whole) : size_(whole == LSize() ? image.GetSize() : whole) {
    if (!image.HasPixels()) return;
    isOpaque_ = !HasAlpha(image.GetType()) || IsOpaque(image);
    bytes_ = image.GetFormat().GetByteSize();
    if (IsPlanarYuv(image.GetType())) {
        planes_ = std::move(image);
        return;
    }
    for (LSize size = size_; size.width > image.GetWidth() * 3 / 2; size = Halved(size)) ++largest_;
    if (image.GetType() != PixelBGRA32) image = ToBgra(image);
    image.Premultiply();
    sizes_[largest_].image = std::make_shared<const LImageBuffer>(std::move(image));
}

void MVCachedImage::KeepFor(LSize shown) {
    const size_t largest = CountHalvings(shown);
    if (!HasPixels() || largest <= largest_) return;
    bytes_ = GetHalved(largest)->GetFormat().GetByteSize();
    largest_ = largest;
    for (size_t i = 0; i < largest; ++i) sizes_[i].image = nullptr;
    planes_.Clear();
}

size_t MVCachedImage::CountHalvings(double scale) const {
    size_t halvings = 0;
    for (; scale <= 0.5 + kRounding && halvings + 1 < sizes_.size(); scale *= 2) {
        if (std::min(size_.width, size_.height) >> halvings <= kSmallest) break;
        ++halvings;
    }
    return halvings;
}

size_t MVCachedImage::CountHalvings(LSize shown) const {
    return CountHalvings(std::max(1.0 * shown.width / size_.width, 1.0 * shown.height / size_.height));
}

bool MVCachedImage::IsLargeEnough(LSize shown) const { return largest_ == 0 || CountHalvings(shown) >= largest_; }

const MVCachedImage::Pixels& MVCachedImage::GetHalved(size_t times) const {
    Copy& copy = sizes_[times];
    if (times != largest_ || planes_.HasPixels()) std::call_once(copy.made, [&] { MakeHalved(times); });
    return copy.image;
}

void MVCachedImage::MakeHalved(size_t times) const {
    LImageBuffer image;
    if (!planes_.HasPixels()) {
        const Pixels& larger = GetHalved(times - 1);
        ScaleTo(*larger, image, Halved(larger->GetSize()), false);
    } else if (times == 0) {
        image = ToBgra(planes_);
    } else {
        LSize size = size_;
        for (size_t i = 0; i < times; ++i) size = Halved(size);
        ShrinkYuvToBgra(planes_, image, size);
    }
    bytes_ += image.HasPixels() ? image.GetFormat().GetByteSize() : 0;
    sizes_[times].image = std::make_shared<const LImageBuffer>(std::move(image));
}

MVDrawing::Image MVCachedImage::GetFor(MVMatrix& place, double opacity, bool smooth) const {
    const double scale = std::max(std::hypot(place.a, place.b), std::hypot(place.c, place.d));
    const size_t halvings = std::max(CountHalvings(scale), largest_);
    const Pixels& image = GetHalved(halvings);
    if (!image->HasPixels()) return {};
    const MVMatrix toFull = {.a = static_cast<double>(size_.width) / image->GetWidth(),
                             .d = static_cast<double>(size_.height) / image->GetHeight()};
    place = toFull * place;
    return {image, opacity, smooth || scale * std::exp2(halvings) < kLargePixel, isOpaque_};
}
