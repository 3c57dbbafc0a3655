#include "model/io/embedded_image.h"

#include <algorithm>
#include <cstring>

#include "imaging/core/pixel_view.h"

namespace {

constexpr std::string_view kPngSignature = "\x89PNG\r\n\x1A\n";

class Memory : public platform::ByteSource {
public:
    explicit Memory(std::string_view bytes) : bytes_(bytes) {}
    uint64_t size() override { return bytes_.size(); }
    size_t readAt(uint64_t position, void* to, size_t count) override {
        const std::string_view part = bytes_.substr(std::min<uint64_t>(position, bytes_.size()), count);
        std::memcpy(to, part.data(), part.size());
        return part.size();
    }

private:
    std::string_view bytes_;
};

class Target : public platform::DecodeTarget {
public:
    explicit Target(LImageBuffer& image) : image_(image) {}
    platform::PixelView allocate(int width, int height) override {
        image_.Create(PixelBGRA32, width, height);
        return ViewPixels(image_);
    }

private:
    LImageBuffer& image_;
};

}  // namespace

MVEmbeddedImage::MVEmbeddedImage(const LImageBuffer& pixels) {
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
        Memory source(png_);
        Target target(pixels_);
        if (platform::decodeImage(source, target) != LResult::Done) pixels_.Clear();
    });
    return pixels_;
}

const std::string& MVEmbeddedImage::GetPng() const {
    std::call_once(encoded_, [this] {
        if (png_.empty()) platform::encodeImage(ViewPixels(pixels_), platform::FileKind::Png, -1, 0, png_);
    });
    return png_;
}
