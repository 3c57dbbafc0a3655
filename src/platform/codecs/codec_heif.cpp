/*
 * Decodes the main image of a HEIF file in memory to 8-bit RGBA with libheif. The context opens
 * the bytes and gives a handle with the image's properties. The handle then gives the decoded
 * pixels, which are copied to a QImage along with the colour profile. Without the library,
 * decoding fails.
 */
#include "platform/codecs/codecs.h"

#ifdef HAVE_LIBHEIF

#include <QColorSpace>
#include <algorithm>
#include <memory>

#include <libheif/heif.h>

namespace platform {

namespace {

struct Free {
    void operator()(heif_context* context) const { heif_context_free(context); }
    void operator()(heif_image_handle* handle) const { heif_image_handle_release(handle); }
    void operator()(heif_image* image) const { heif_image_release(image); }
};

}  // namespace

LResult decodeHeif(FileBytes file, Decoded& to) {
    // Destroyed last, after the image and the handle that come from it. The context reads straight
    // from `file`, so those bytes have to stay valid until then.
    const std::unique_ptr<heif_context, Free> context(heif_context_alloc());
    if (heif_context_read_from_memory_without_copy(context.get(), file.data(), file.size(), nullptr).code) {
        return LResult::Failed;
    }
    heif_image_handle* primary = nullptr;
    if (heif_context_get_primary_image_handle(context.get(), &primary).code) return LResult::Failed;
    const std::unique_ptr<heif_image_handle, Free> handle(primary);
    // A negative length counts as 0, since the cast alone would turn it into a huge number.
    const auto side = [](int length) { return static_cast<uint64_t>(std::max(length, 0)); };
    const uint64_t pixels = side(heif_image_handle_get_width(primary)) * side(heif_image_handle_get_height(primary));
    if (!hasMemoryForImage(pixels, 16)) return LResult::NoMemory;
    heif_image* decoded = nullptr;
    if (heif_decode_image(primary, &decoded, heif_colorspace_RGB, heif_chroma_interleaved_RGBA, nullptr).code) {
        return LResult::Failed;
    }
    const std::unique_ptr<heif_image, Free> image(decoded);

    int stride = 0;
    const uint8_t* const rows = heif_image_get_plane_readonly(decoded, heif_channel_interleaved, &stride);
    const int width = heif_image_get_width(decoded, heif_channel_interleaved);
    const int height = heif_image_get_height(decoded, heif_channel_interleaved);
    if (!rows) return LResult::Failed;
    const bool multiplied = heif_image_handle_is_premultiplied_alpha(primary);
    const auto format = multiplied ? QImage::Format_RGBA8888_Premultiplied : QImage::Format_RGBA8888;
    // The inner QImage borrows the library's rows, with their stride, so `to` needs a copy that
    // outlives `image`.
    to.image = QImage(rows, width, height, stride, format).copy();
    if (to.image.isNull()) return LResult::NoMemory;
    QByteArray profile(static_cast<qsizetype>(heif_image_handle_get_raw_color_profile_size(primary)), '\0');
    if (!profile.isEmpty() && heif_image_handle_get_raw_color_profile(primary, profile.data()).code == 0)
        to.image.setColorSpace(QColorSpace::fromIccProfile(profile));
    const int bits = heif_image_handle_get_luma_bits_per_pixel(primary);
    // A 10-bit image with alpha gives 40. If the library can't tell the depth, it counts as 8
    // bits.
    to.bits = (bits > 0 ? bits : 8) * (heif_image_handle_has_alpha_channel(primary) ? 4 : 3);
    return LResult::Done;
}

}  // namespace platform

#else

namespace platform {

LResult decodeHeif(FileBytes, Decoded&) { return LResult::Failed; }

}  // namespace platform

#endif
