#include "gui/paint/pictures.h"

#include <algorithm>
#include <array>
#include <map>
#include <vector>

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/format.h"

using platform::Image;
using platform::PixelView;
using platform::Point;

namespace {

struct HotSpot {
    LPicture::Id cursor;
    Point point;
};
constexpr HotSpot kHotSpots[] = {
    {LPicture::CursorGrab, {12, 12}},      {LPicture::CursorMove, {12, 12}},
    {LPicture::CursorPencil, {3, 21}},     {LPicture::CursorRotate, {12, 12}},
    {LPicture::CursorSlipMedia, {12, 12}}, {LPicture::CursorResizeDiagonally, {12, 12}},
    {LPicture::CursorBusy, {12, 12}},      {LPicture::CursorResizeUpwards, {12, 12}},
    {LPicture::CursorFill, {20, 20}},
};

using Channels = std::array<float, 3>;  // from 0 to 1; not premultiplied

float LumaOf(const Channels& c) { return 0.11F * c[0] + 0.59F * c[1] + 0.3F * c[2]; }  // the first channel is blue

template <class Recolor>
Image RecoloredSize(const PixelView& from, double scale, float opacity, Recolor recolor) {
    std::vector<uint8_t> pixels(static_cast<size_t>(from.width) * static_cast<size_t>(from.height) * 4);
    uint8_t* to = pixels.data();
    for (int y = 0; y < from.height; ++y) {
        const uint8_t* at = from.data + y * from.stride;
        for (int x = 0; x < from.width; ++x, at += 4, to += 4) {
            const float alpha = at[3] / 255.0F;
            if (alpha == 0) continue;
            Channels color;
            for (size_t i = 0; i < 3; ++i) color[i] = at[i] / 255.0F / alpha;
            color = recolor(color);
            for (size_t i = 0; i < 3; ++i) {
                to[i] = static_cast<uint8_t>(std::clamp(color[i], 0.0F, 1.0F) * alpha * opacity * 255 + 0.5F);
            }
            to[3] = static_cast<uint8_t>(at[3] * opacity + 0.5F);
        }
    }
    return Image({pixels.data(), from.width, from.height, from.width * 4, PixelView::BgraPremultiplied}, scale);
}

template <class Recolor>
Image Recolored(const Image& image, float opacity, Recolor recolor) {
    Image result;
    for (const double scale : {1.0, 2.0, 3.0}) {
        const PixelView pixels = image.pixels(scale);
        if (!pixels.data || pixels.width != image.size().w * scale) continue;  // the image doesn't have this size
        result.addSize(RecoloredSize(pixels, scale, opacity, recolor));
    }
    return result;
}

}  // namespace

Image LoadResourceImage(int number) {
    static std::map<int, Image> loaded;
    const auto found = loaded.find(number);
    if (found != loaded.end()) return found->second;
    const std::string path = JoinPath(JoinPath(GetResourcesFolder(), "png"), FormatString("%d.png", number));
    return loaded[number] = Image::load(path);
}

Image MakeGreyedImage(const Image& image) {
    return Recolored(image, 0.5F, [](const Channels& color) {
        const float grey = LumaOf(color);
        return Channels{grey, grey, grey};
    });
}

Image MakeDimmedImage(const Image& image) {
    constexpr float kSaturation = 0.25F, kBrightness = -0.35F, kContrast = 0.25F;
    return Recolored(image, 1, [=](Channels color) {
        const float grey = LumaOf(color);
        for (float& c : color) c = (grey + (c - grey) * kSaturation + kBrightness - 0.5F) * kContrast + 0.5F;
        return color;
    });
}

const platform::Cursor& GetResourceCursor(LPicture::Id number) {
    static std::map<int, platform::Cursor> made;
    const auto found = made.find(number);
    if (found != made.end()) return found->second;
    const auto* spot = std::find_if(std::begin(kHotSpots), std::end(kHotSpots),
                                    [=](const HotSpot& row) { return row.cursor == number; });
    return made.emplace(number, platform::Cursor(LoadResourceImage(number), spot->point)).first->second;
}
