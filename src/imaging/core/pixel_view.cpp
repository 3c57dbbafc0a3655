/*
 * Passes images between LImageBuffer and PixelView by sharing the pixel memory: each direction
 * only translates size, layout, first row and stride. A bottom-up buffer corresponds to a view
 * with a negative stride.
 */
#include "imaging/core/pixel_view.h"

using platform::PixelView;

PixelView ViewPixels(const LImageBuffer& image) {
    PixelView view;
    if (!image.HasPixels() || (image.GetType() != PixelBGRA32 && image.GetType() != PixelBGR24)) return view;
    view.width = image.GetWidth();
    view.height = image.GetHeight();
    view.layout = image.GetType() == PixelBGR24 ? PixelView::Bgr
                  : image.IsPremultiplied()     ? PixelView::BgraPremultiplied
                                                : PixelView::Bgra;
    const bool bottomUp = image.GetFormat().IsBottomUp();
    // The top row of a bottom-up image is the last one in memory, so the view starts there and
    // steps backwards.
    view.data = const_cast<uint8_t*>(image.Row(bottomUp ? view.height - 1 : 0));
    view.stride = static_cast<ptrdiff_t>(image.GetStride()) * (bottomUp ? -1 : 1);
    return view;
}

LImageBuffer WrapPixels(const PixelView& view) {
    const bool premultiplied = view.layout == PixelView::BgraPremultiplied;
    LImageFormat format(view.layout == PixelView::Bgr ? PixelBGR24 : PixelBGRA32, view.width, view.height,
                        premultiplied ? LAlpha::Premultiplied : LAlpha::Straight);
    format.SetBottomUp(view.stride < 0);
    format.SetStrides(static_cast<size_t>(view.stride < 0 ? -view.stride : view.stride));
    LImageBuffer image;
    // The buffer needs the lowest address: with 3 rows and a stride of -400, that is data - 800,
    // the bottom row.
    image.AttachStore(format, view.stride < 0 ? view.data + (view.height - 1) * view.stride : view.data);
    return image;
}
