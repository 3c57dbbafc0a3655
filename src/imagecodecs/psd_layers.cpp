/*
 * Draws the layers of a document one over the other, for files without a merged image.
 * DrawPsdLayers first reads the records of all layers, then lets ApplyGroups pass on the settings
 * of groups, and finally calls DrawLayer from the bottom layer to the top one. The pixels follow
 * the records in the same order, so a single reader goes through both and each layer must consume
 * exactly its own channels. A layer isn't drawn at once: it waits in a Base, shared by the calls,
 * until the layers clipped to it have changed its colours.
 */
#include "imagecodecs/psd_layers.h"

#include <optional>
#include <span>
#include <vector>

#include "corelib/os/memory.h"
#include "imagecodecs/formats.h"
#include "imaging/core/pixels.h"
#include "imaging/kernels/blend.h"

namespace {

enum ChannelKind : int16_t { kMask = -2, kAlpha = -1, kRed = 0 };
enum class Group { None, IsTop, IsBottom };  // the records of a group enclose those of its layers

// One channel of a layer, or its mask.
struct Plane {
    LRectangle place;
    std::vector<uint8_t> values;
    uint8_t outside = 0;

    uint32_t At(LPoint point) const {
        // Also covers channels that weren't read. Alpha is 255 then, so a layer without it is
        // opaque.
        if (!place.Contains(point) || values.empty()) return outside;
        const size_t row = static_cast<size_t>(point.y - place.top) * static_cast<size_t>(place.Width());
        return values[row + static_cast<size_t>(point.x - place.left)];
    }
};

struct Layer {
    struct Channel {
        int16_t kind;
        uint32_t bytes;
    };

    LRectangle place;
    std::vector<Channel> channels;
    LBlendMode mode = LBlendMode::Normal;
    uint32_t opacity = 255;
    bool isClipped = false;  // to the layer below
    bool isHidden = false;
    Group group = Group::None;
    Plane mask = {.outside = 255};  // without its values
    bool hasMask = false;
};

// Unknown modes become Normal, so that their layers are still drawn.
LBlendMode FindBlendMode(uint32_t key) {
    switch (key) {
        case 0x6469'7373: return LBlendMode::Dissolve;  // "diss"
        case 0x6461'726B: return LBlendMode::Darken;    // "dark"
        case 0x6D75'6C20: return LBlendMode::Multiply;  // "mul "
        case 0x6C69'7465: return LBlendMode::Lighten;   // "lite"
        case 0x7363'726E: return LBlendMode::Screen;    // "scrn"
        case 0x6F76'6572: return LBlendMode::Overlay;   // "over"
        default: return LBlendMode::Normal;
    }
}

LRectangle ReadPlace(LByteReader& in) {
    const auto side = [&] { return static_cast<int>(in.Big(4)); };
    // The file has the top before the left side, unlike LRectangle. Sides can be negative, as
    // layers may reach beyond the image.
    const int top = side(), left = side(), bottom = side(), right = side();
    return {left, top, right, bottom};
}

// Reads the mask of a layer and the block that tells where groups begin and end.
void ReadDetails(std::string_view details, Layer& layer) {
    constexpr uint32_t groupMark = 0x6C73'6374;  // "lsct"
    LByteReader in(details);
    const uint32_t maskBytes = in.Big(4);
    // The place, the value outside and the flags take 16 + 1 + 1 = 18 bytes. Shorter blocks, such
    // as empty ones, mean that there is no mask.
    if (maskBytes >= 18) {
        layer.mask.place = ReadPlace(in);
        layer.mask.outside = in.Byte();
        layer.hasMask = (in.Byte() & 2) == 0;  // or else it is switched off
        in.Skip(maskBytes - 18);
    } else {
        in.Skip(maskBytes);
    }
    in.Skip(in.Big(4));                  // the tones that are blended
    // The length byte and the name together fill a multiple of 4 bytes: 3 letters take 7 / 4 * 4 =
    // 4, and 4 letters take 8.
    in.Skip((in.Peek() + 4u) / 4u * 4);  // the name
    // A block starts with 12 bytes: a signature, its mark and its length.
    while (in.Left() >= 12) {
        in.Skip(4);
        const uint32_t mark = in.Big(4), bytes = in.Big(4);
        if (mark != groupMark) {
            // Blocks are padded to even lengths. The sum needs 64 bits, as `bytes` may be the
            // largest 32-bit number.
            in.Skip(uint64_t{bytes} + bytes % 2);
            continue;
        }
        const uint32_t kind = in.Big(4);
        // Records of kind 0 are ordinary layers.
        if (kind > 0) layer.group = kind == 3 ? Group::IsBottom : Group::IsTop;
        return;
    }
}

std::optional<Layer> ReadLayer(LByteReader& in, std::string_view section) {
    Layer layer;
    layer.place = ReadPlace(in);
    for (uint32_t left = in.Big(2); left > 0 && !in.HasFailed(); --left) {
        const auto kind = static_cast<int16_t>(in.Big(2));
        layer.channels.push_back({kind, in.Big(4)});
    }
    in.Skip(4);
    layer.mode = FindBlendMode(in.Big(4));
    layer.opacity = in.Byte();
    layer.isClipped = in.Byte() != 0;
    layer.isHidden = in.Byte() & 2;
    in.Skip(1);
    const uint32_t bytes = in.Big(4);
    // Must come before the skip, because the position is worked out from what is left. If the
    // section is too short, the view is too, and the check below refuses the layer.
    const std::string_view details = section.substr(section.size() - in.Left(), bytes);
    in.Skip(bytes);
    if (in.HasFailed()) return {};
    ReadDetails(details, layer);
    return layer;
}

// Layers in hidden groups are hidden, too, and the opacity of a group applies to all of its layers.
void ApplyGroups(std::vector<Layer>& layers) {
    struct State {
        bool isHidden = false;
        uint32_t opacity = 255;
    };
    // The first entry stands for the image outside of all groups. It is never removed, so back()
    // is always valid.
    std::vector<State> groups = {{}};
    // The file lists layers from the bottom up. Going backwards meets the top record of a group
    // before its layers, and its bottom record after them.
    for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer) {
        layer->isHidden |= groups.back().isHidden;
        // Since the top record is changed before it is pushed, nested groups multiply: 128 in a
        // group of 128 gives 128 * 128 / 255 = 64.
        layer->opacity = layer->opacity * groups.back().opacity / 255;
        if (layer->group == Group::IsTop) groups.push_back({layer->isHidden, layer->opacity});
        if (layer->group == Group::IsBottom && groups.size() > 1) groups.pop_back();
    }
}

bool ReadPlane(std::string_view channel, LRectangle place, Plane& plane) {
    constexpr uint64_t mostInByte = 64;
    constexpr int longestSide = 30000;
    plane.place = place;
    plane.values.clear();
    // Not an error: Plane::At then gives the outside value everywhere.
    if (place.IsEmpty()) return true;
    LByteReader in(channel);
    const uint32_t packing = in.Big(2);
    // In 64 bits, because the difference of two extreme sides doesn't fit an int.
    const int64_t width = int64_t{place.right} - place.left, height = int64_t{place.bottom} - place.top;
    if (packing > 1 || width > longestSide || height > longestSide) return false;
    const auto pixels = static_cast<uint64_t>(width * height);
    if (packing == 1) in.Skip(static_cast<uint64_t>(height) * 2);  // how long each packed row is
    // Two packed bytes give at most 128, so 64 for each byte. Checking this before the resize
    // keeps a short file from claiming huge memory.
    if (pixels / mostInByte > in.Left() || !HasMemoryFor(pixels)) return false;
    plane.values.resize(pixels);
    return LPacketReader(in, packing == 1 ? ReadPackBits : nullptr).Read(plane.values.data(), pixels);
}

// The last layer that isn't clipped. It is drawn after those that are clipped to it have changed its colours.
struct Base {
    LRectangle seen;      // its part inside the image
    LImageBuffer pixels;  // empty if it isn't visible
    LBlendMode mode = LBlendMode::Normal;

    bool DrawOn(LImageBuffer& image) {
        if (!pixels.HasPixels()) return true;
        // May run only once for each base. Until then the pixels stay unpremultiplied, because
        // DrawClipped changes their colours without regard to alpha.
        pixels.Premultiply();
        LImageBuffer target = image.Part(seen);
        return BlendImages(mode, target, pixels, {seen.left, seen.top}) == LResult::Done;
    }
};

// Draws a clipped layer onto the colours of `target`, whose alpha doesn't change.
bool DrawClipped(LBlendMode mode, LImageBuffer& pixels, LImageBuffer target, LPoint origin) {
    constexpr uint32_t alphaBits = 0xFF000000;
    LImageBuffer colors(PixelBGRA32, target.GetWidth(), target.GetHeight());
    if (!colors.CopyPixels(target)) return false;
    for (uint32_t& color : DecodedPixels(colors)) color |= alphaBits;
    colors.Premultiply();
    pixels.Premultiply();
    if (BlendImages(mode, colors, pixels, origin) != LResult::Done) return false;
    for (int y = 0; y < target.GetHeight(); ++y) {
        const uint32_t* color = colors.Row<uint32_t>(y);
        for (uint32_t& pixel : std::span(target.Row<uint32_t>(y), static_cast<size_t>(target.GetWidth())))
            pixel = (pixel & alphaBits) | (*color++ & ~alphaBits);
    }
    return true;
}

// Reads the channels of a layer from `in`, and draws them.
LResult DrawLayer(LTaskContext& task, LByteReader& in, Layer& layer, bool isGrey, Base& base, LImageBuffer& image) {
    Plane colors[3], alpha = {.outside = 255};
    for (const auto& [kind, bytes] : layer.channels) {
        // Even hidden layers and groups must take their bytes from `in`, or the next layer would
        // start at the wrong place.
        const auto* const data = reinterpret_cast<const char*>(in.Bytes(bytes));
        if (!data) return LResult::Failed;
        if (layer.isHidden) continue;
        const bool isColor = kind >= kRed && kind < (isGrey ? 1 : 3);
        Plane* const plane = isColor ? &colors[kind] : kind == kAlpha ? &alpha : kind == kMask ? &layer.mask : nullptr;
        if (plane && !ReadPlane({data, bytes}, kind == kMask ? layer.mask.place : layer.place, *plane))
            return LResult::Failed;
    }
    if (layer.group != Group::None) return LResult::Done;
    // Happens for hidden layers, too: the base is then left empty, so that layers clipped to a
    // hidden one don't change the layer before it.
    if (!layer.isClipped) {
        if (!base.DrawOn(image)) return LResult::Failed;
        base = {};
    }
    const LRectangle room = layer.isClipped ? base.seen : LRectangle{0, 0, image.GetWidth(), image.GetHeight()};
    const LRectangle seen = layer.place.Intersected(room);
    if (layer.isHidden || seen.IsEmpty() || colors[0].values.empty()) return LResult::Done;

    LImageBuffer pixels(PixelBGRA32, seen.Width(), seen.Height());
    if (!pixels.HasPixels()) return LResult::Failed;
    LPoint point = {0, seen.top};
    const LResult result = ReadRows(task, pixels, [&](uint32_t* pixel) {
        for (point.x = seen.left; point.x < seen.right; ++point.x) {
            // With 128 for each of alpha, opacity and mask, this gives 64 and then 32.
            uint32_t opacity = alpha.At(point) * layer.opacity / 255;
            if (layer.hasMask) opacity = opacity * layer.mask.At(point) / 255;
            const uint32_t red = colors[0].At(point);
            *pixel++ = MakeArgb(opacity, red, isGrey ? red : colors[1].At(point), isGrey ? red : colors[2].At(point));
        }
        // `point` is a place in the image, so the rows must come in order from the top.
        ++point.y;
        return true;
    });
    if (result != LResult::Done) return result;
    if (!layer.isClipped) {
        base = {seen, std::move(pixels), layer.mode};
        return LResult::Done;
    }
    // From places in the image to places in the base: with a base at (10, 20), (15, 30) becomes
    // (5, 10). `seen` was cut to the base, so the part lies within its pixels.
    LImageBuffer target = base.pixels.Part(seen.Moved(-base.seen.left, -base.seen.top));
    return DrawClipped(layer.mode, pixels, std::move(target), {seen.left, seen.top}) ? LResult::Done : LResult::Failed;
}

}  // namespace

// From 0 to 127, one more byte than the number is copied. Negative numbers repeat the next byte:
// 0xFE is -2, so 3 times. -128 does nothing and has no byte after it.
LPacket ReadPackBits(LByteReader& in, size_t) {
    const auto count = static_cast<int8_t>(in.Byte());
    if (count >= 0) return {static_cast<size_t>(count) + 1};
    if (count == -128) return {};
    return {static_cast<size_t>(1 - count), in.Bytes(1)};
}

LResult DrawPsdLayers(LTaskContext& task, std::string_view section, bool isGrey, LImageBuffer& image) {
    LByteReader in(section);
    in.Skip(4);
    std::vector<Layer> layers;
    const int count = static_cast<int16_t>(in.Big(2));  // negative if the merged image has alpha
    for (int left = std::abs(count); left > 0; --left) {
        std::optional<Layer> layer = ReadLayer(in, section);
        if (!layer) return LResult::Failed;
        layers.push_back(std::move(*layer));
    }
    // After a failure, DecodePsdImage tries the merged image instead.
    if (layers.empty()) return LResult::Failed;
    ApplyGroups(layers);
    // The layers are blended with premultiplied colours, so the empty image has to change to them
    // first.
    image.Erase();
    image.Premultiply();
    Base base;
    LResult result = LResult::Done;
    for (size_t i = 0; i < layers.size() && result == LResult::Done; ++i) {
        const double share = 1.0 / static_cast<double>(layers.size());
        LRangeTaskContext part(task, static_cast<double>(i) * share, share);
        result = DrawLayer(part, in, layers[i], isGrey, base, image);
    }
    // No further layer follows to draw the last base.
    if (result == LResult::Done && !base.DrawOn(image)) result = LResult::Failed;
    // Also needed after a failure, because the caller goes on to use the same image.
    image.Unpremultiply();
    return result;
}
