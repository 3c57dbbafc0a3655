#include "render/cached_image.h"

#include <algorithm>
#include <cmath>

#include "imaging/ops/premultiplied.h"
#include "imaging/ops/scale.h"
#include "imaging/ops/shrink_yuv.h"

namespace {

constexpr size_t kHalf = 4;        // copies from one size to half of it
constexpr int kSmallest = 64;      // length of a side in pixels; smaller images aren't reduced
constexpr double kLargePixel = 2;  // enlarged pixels below this size would look uneven
// Photos are painted from a copy that is still larger by a third. One of just their size would become soft where its
// pixels lie between those of the frame.
constexpr double kSharp = 0.75;
constexpr double kRounding = 1e-4;  // the scale of a turned image may be slightly larger than 0.5

LImageBuffer ToBgra(const LImageBuffer& image) {
    LImageFormat format(PixelBGRA32, image.GetWidth(), image.GetHeight(), LAlpha::Premultiplied);
    format.SetBottomUp(image.GetFormat().IsBottomUp());
    LImageBuffer converted(format);
    if (!converted.HasPixels() || !converted.ConvertFrom(image)) converted.Clear();
    return converted;
}

// True if half of the photo, or a quarter, is shown pixel by pixel.
bool IsHalvedExactly(const MVMatrix& place) {
    const auto isWhole = [](double value) { return value == std::floor(value); };
    return place.b == 0 && place.c == 0 && place.a == place.d && place.a > 0 && isWhole(std::log2(place.a)) &&
           isWhole(place.tx) && isWhole(place.ty);
}

}  // namespace

MVCachedImage::MVCachedImage(LImageBuffer image, LSize whole) : size_(whole == LSize() ? image.GetSize() : whole) {
    if (!image.HasPixels()) return;
    isOpaque_ = !HasAlpha(image.GetType()) || IsOpaque(image);
    bytes_ = image.GetFormat().GetByteSize();
    if (IsPlanarYuv(image.GetType())) {
        planes_ = std::move(image);
        return;
    }
    while (SizeOf(largest_).width > image.GetWidth() * 3 / 2) largest_ += kHalf;
    if (image.GetType() != PixelBGRA32) image = ToBgra(image);
    image.Premultiply();
    copies_[largest_].image = std::make_shared<const LImageBuffer>(std::move(image));
}

LSize MVCachedImage::GetNeededSize(LSize shown) {
    const auto needed = [](int length) {
        return std::max(2 * kSmallest, static_cast<int>(std::ceil(length / kSharp)));
    };
    return {needed(shown.width), needed(shown.height)};
}

void MVCachedImage::KeepFor(LSize shown) {
    if (!HasPixels()) return;
    const size_t copy = ChooseCopy(shown), largest = copy / kHalf * kHalf;
    if (largest > largest_) {
        bytes_ = GetCopy(largest)->GetFormat().GetByteSize();
        largest_ = largest;
        for (size_t i = 0; i < largest; ++i) copies_[i].image = nullptr;
        planes_.Clear();
    }
    GetCopy(std::max(copy, largest_));
}

LSize MVCachedImage::SizeOf(size_t copy) const {
    const double scale = std::exp2(-1.0 * static_cast<double>(copy) / kHalf);
    return {static_cast<int>(std::ceil(size_.width * scale)), static_cast<int>(std::ceil(size_.height * scale))};
}

// The frames of a video have a single copy each, in its size, a half, a quarter and so on, since they are shown once.
size_t MVCachedImage::ChooseCopy(double scale) const {
    const size_t step = planes_.HasPixels() ? kHalf : 1;
    const double most = (planes_.HasPixels() ? 1 : kSharp) + kRounding;
    size_t copy = 0;
    while (copy + step < copies_.size() && std::min(size_.width, size_.height) >> copy / kHalf > kSmallest &&
           scale * std::exp2(static_cast<double>(copy + step) / kHalf) <= most) {
        copy += step;
    }
    return copy;
}

size_t MVCachedImage::ChooseCopy(LSize shown) const {
    return ChooseCopy(std::max(1.0 * shown.width / size_.width, 1.0 * shown.height / size_.height));
}

bool MVCachedImage::IsLargeEnough(LSize shown) const { return largest_ == 0 || ChooseCopy(shown) >= largest_; }

const MVCachedImage::Pixels& MVCachedImage::GetCopy(size_t number) const {
    Copy& copy = copies_[number];
    if (number != largest_ || planes_.HasPixels()) std::call_once(copy.made, [&] { MakeCopy(number); });
    return copy.image;
}

void MVCachedImage::MakeCopy(size_t number) const {
    LImageBuffer image;
    if (!planes_.HasPixels()) {
        ScaleTo(*GetCopy((number - 1) / kHalf * kHalf), image, SizeOf(number), false);
    } else if (number == 0) {
        image = ToBgra(planes_);
    } else {
        ShrinkYuvToBgra(planes_, image, SizeOf(number));
    }
    bytes_ += image.HasPixels() ? image.GetFormat().GetByteSize() : 0;
    copies_[number].image = std::make_shared<const LImageBuffer>(std::move(image));
}

MVDrawing::Image MVCachedImage::GetFor(MVMatrix& place, double opacity, bool smooth) const {
    const double scale = std::max(std::hypot(place.a, place.b), std::hypot(place.c, place.d));
    size_t number = ChooseCopy(scale);
    if (IsHalvedExactly(place) && scale < 1) {
        number = std::min(static_cast<size_t>(-std::log2(scale)) * kHalf, copies_.size() - 1);
    }
    const Pixels& image = GetCopy(std::max(number, largest_));
    if (!image->HasPixels()) return {};
    const MVMatrix toFull = {.a = static_cast<double>(size_.width) / image->GetWidth(),
                             .d = static_cast<double>(size_.height) / image->GetHeight()};
    const double enlarged = scale * toFull.a;
    place = toFull * place;
    return {image, opacity, smooth || enlarged < kLargePixel, isOpaque_};
}
