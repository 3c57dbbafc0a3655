/*
 * Finds out whether images are opaque, and converts between plain and premultiplied colours. An
 * operation fetches a source that it can mix by channel, writes its result, and then has that
 * converted to the form its target declares.
 */
#include "imaging/ops/premultiplied.h"

#include <atomic>

#include "corelib/threads/parallel.h"
#include "imaging/core/alpha.h"

bool IsOpaque(const LImageBuffer& image) {
    if (image.GetType() != PixelBGRA32 && image.GetType() != PixelRGBA32) return !HasAlpha(image.GetType());
    std::atomic<bool> opaque = true;
    ParallelRows(image.GetHeight(), [&](int first, int last) {
        // The shared flag lets other bands stop at their next row once one has found a row that
        // isn't opaque.
        for (int y = first; y < last && opaque; ++y)
            if (!IsOpaqueRow(image.Row<uint32_t>(y), image.GetWidth())) opaque = false;
    });
    return opaque;
}

const LImageBuffer* WithPremultipliedColors(const LImageBuffer& image, LImageBuffer& copy) {
    if (image.IsPremultiplied() || IsOpaque(image)) return &image;
    if (!copy.CopyFrom(image)) return nullptr;
    copy.Premultiply();
    return &copy;
}

void AdoptAlpha(LImageBuffer& image, LAlpha written) {
    if (!HasAlpha(image.GetType()) || image.IsPremultiplied() == (written == LAlpha::Premultiplied)) return;
    LImageFormat format(image.GetType(), image.GetWidth(), image.GetHeight(), written);
    format.SetStrides(image.GetStride());
    // A second image over the same memory, labelled with the form that the pixels have now.
    // Converting it changes the pixels of `image` in place, and they then match the label that
    // `image` already has.
    LImageBuffer pixels;
    pixels.AttachStore(format, image.Row(0));
    written == LAlpha::Premultiplied ? pixels.Unpremultiply() : pixels.Premultiply();
}

void AdoptOvershotAlpha(LImageBuffer& image) {
    AdoptAlpha(image, LAlpha::Premultiplied);
    if (!image.IsPremultiplied()) return;  // unpremultiplying has limited the colours
    ParallelRows(image.GetHeight(), [&](int first, int last) {
        for (int y = first; y < last; ++y) LimitRowToAlpha(image.Row<uint32_t>(y), image.GetWidth());
    });
}
