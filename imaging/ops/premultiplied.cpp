/*
 * Brings pictures to the kind of alpha that is needed, copying only where colours would change.
 */
#include "imaging/ops/premultiplied.h"

#include "imaging/core/alpha.h"

bool IsOpaque(const LImageBuffer& image) {
    if (image.GetType() != PixelBGRA32 && image.GetType() != PixelRGBA32) return !HasAlpha(image.GetType());
    for (int y = 0; y < image.GetHeight(); ++y)
        if (!IsOpaqueRow(image.Row<uint32_t>(y), image.GetWidth())) return false;
    return true;
}

// The result points to `image` or to `copy`, so both must outlive its use; null means that the
// copy failed.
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
    // A second buffer over the same memory, labelled with the alpha that was really written.
    // Converting it in place gives `image` the kind its own format states.
    LImageBuffer pixels;
    pixels.AttachStore(format, image.Row(0));
    written == LAlpha::Premultiplied ? pixels.Unpremultiply() : pixels.Premultiply();
}
