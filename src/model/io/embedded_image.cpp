/*
 * Holds an image as pixels, as PNG or as both. A constructor fills one side, and a getter derives
 * the other under its own once flag, so threads that ask together wait for a single conversion. A
 * failed conversion leaves the result empty and isn't tried again.
 */
#include "model/io/embedded_image.h"

#include "imagecodecs/formats.h"
#include "imaging/core/pixel_view.h"

namespace {

constexpr std::string_view kPngSignature = "\x89PNG\r\n\x1A\n";

}  // namespace

MVEmbeddedImage::MVEmbeddedImage(const LImageBuffer& pixels) {
    // GetPng encodes through such a view, so pixels that have none are converted to BGRA32 first.
    if (ViewPixels(pixels).data) {
        pixels_.CopyFrom(pixels);
    } else if (pixels.HasPixels()) {
        LImageFormat format(PixelBGRA32, pixels.GetWidth(), pixels.GetHeight());
        format.SetBottomUp(pixels.GetFormat().IsBottomUp());
        if (!pixels_.Create(format) || !pixels_.ConvertFrom(pixels)) pixels_.Clear();
    }
}

MVEmbeddedImage::MVEmbeddedImage(std::string png) : png_(std::move(png)) {}

const LImageBuffer& MVEmbeddedImage::GetPixels() const {
    std::call_once(decoded_, [this] {
        if (pixels_.HasPixels() || !png_.starts_with(kPngSignature)) return;
        LPlainTaskContext task;
        if (DecodeImageData(task, png_, pixels_) != LResult::Done) pixels_.Clear();
    });
    return pixels_;
}

const std::string& MVEmbeddedImage::GetPng() const {
    std::call_once(encoded_, [this] {
        if (png_.empty()) platform::encodeImage(ViewPixels(pixels_), platform::FileKind::Png, -1, 0, png_);
    });
    return png_;
}
