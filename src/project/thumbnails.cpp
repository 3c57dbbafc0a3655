/*
 * Draws the small images in memory: pictures fitted onto a grid, waveforms made of vertical lines,
 * and stacks of object previews with a count. The functions that make thumbnails of media pass
 * their result through Finish, which adds the frame and replaces the extreme colours.
 * LoadItemThumbnail makes nothing new: it reads a thumbnail file that the caller's function finds,
 * or falls back to a built-in picture. A failure is passed on as an image without pixels, which
 * PlaceOnGrid and Finish accept.
 */
#include "project/thumbnails.h"

#include <algorithm>
#include <cmath>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "gui/paint/picture_ids.h"
#include "imaging/core/pixel_view.h"
#include "imaging/files/image_file.h"
#include "imaging/ops/scale.h"
#include "media/nodes.h"
#include "paint/image_painter.h"
#include "paint/line_batch.h"

namespace {

// Of the 48 rows of a thumbnail, this leaves 12 for the waveform.
constexpr int kFrameHeight = 36;  // above the waveform
// 192 / 64 = 3, by which the grid cells and the frame grow too, so that large thumbnails look like
// the small ones.
constexpr int kLarge = kLargeThumbnailSize.width / kThumbnailSize.width;

constexpr LGuiColor kWaveColor = {50, 58, 85};
// The text and outline colours are the same near-white and near-black that Finish puts in place of
// pure ones. The badge is drawn without Finish, so it has to avoid them itself.
constexpr LGuiColor kBadgeColor = {50, 100, 255}, kBadgeTextColor = {248, 248, 248}, kBadgeOutline = {1, 1, 1};
constexpr int kBadgeMargin = 4, kBadgeFont = 20;

// Limits the previews drawn, not the number on the badge.
constexpr size_t kMostStacked = 10;
constexpr int kStackStep = 8;

LImageBuffer LoadPicture(LPicture::Id number) {
    LImageBuffer image;
    LoadResourceImage(image, number);
    return image;
}

// The fill is opaque, alpha included.
LImageBuffer MakeCanvas(LSize size) {
    LImageBuffer image(PixelBGRA32, size.width, size.height);
    image.Fill(0xFFFFFFFF);
    return image;
}

void DrawImage(LPaintContext& context, const LImageBuffer& image, int x, int y) {
    context.DrawPixels(ViewPixels(image), x, y, image.GetWidth(), image.GetHeight());
}

// Fits the image into the middle, on a chequered grid that shows its transparency.
LImageBuffer PlaceOnGrid(const LImageBuffer& image, LSize room, int cell = 5) {
    if (!image.HasPixels()) return {};
    const LSize size = FitSizeKeepingAspect(image.GetSize(), room);
    LImageBuffer scaled, canvas = MakeCanvas(room);
    if (!ScaleTo(image, scaled, size, false)) return {};
    LImagePainter painter(canvas);
    if (!painter.IsValid()) return {};
    // The grid has to be painted first, as the image then covers it except where it is
    // transparent.
    painter->FillRect(CheckerboardBrush(cell, {175, 175, 175}, {220, 220, 220}), 0, 0, room.width, room.height);
    // Centres the image: one of 64x36 in a room of 64x48 is drawn at 0, 6.
    DrawImage(painter.Context(), scaled, (room.width - size.width) / 2, (room.height - size.height) / 2);
    return canvas;
}

// Needs at least kThumbnailSize.width peaks, because the loop reads one for each column without
// checking the span's size.
LImageBuffer MakeWaveform(MVSoundPeaks peaks, int height) {
    LImageBuffer canvas = MakeCanvas({kThumbnailSize.width, height});
    LImagePainter painter(canvas);
    if (!painter.IsValid()) return {};
    LLineBatch lines(kWaveColor);
    const int centre = height / 2;
    for (int x = 0; x < kThumbnailSize.width; ++x) {
        // A value of 255 spans the whole half. At height 48 the centre is 24, so above = 255
        // reaches y = 0, and below = 128 reaches 24 + 12 = 36.
        const auto [above, below] = peaks[static_cast<size_t>(x)];
        lines.Add(x, centre + below * centre / 255, x, centre - above * centre / 255);
    }
    // Keeps a line visible through columns whose peaks are zero.
    lines.Add(0, centre, kThumbnailSize.width, centre);
    lines.Flush(painter.Context());
    return canvas;
}

// Lists use pure black and white as mask colours, so these are replaced.
void Finish(LImageBuffer& image, int line = 1) {
    if (!image.HasPixels()) return;
    LImagePainter painter(image);
    const LSize size = image.GetSize();
    // The line is centred on the rectangle's edge, so half its width is the inset. With line = 3
    // and a width of 192, the rectangle runs from 1.5 to 190.5 and the frame covers 0 to 192.
    painter->FrameRect(SolidBrush(LGuiColor()), nullptr, line / 2.0, line / 2.0, size.width - line, size.height - line,
                       line);
    // The loop below reads the pixels directly, so the drawing has to be in them by then.
    painter.Flush();
    for (int y = 0; y < size.height; ++y) {
        uint32_t* const row = image.Row<uint32_t>(y);
        for (int x = 0; x < size.width; ++x) {
            const uint32_t color = row[x] & 0xFFFFFF;
            // Near-white counts as white if its darkest channel is at least 249: 0xFAFBFC is
            // replaced, 0xFFFFF0 with its 240 is not.
            const bool isWhite = std::min({color & 255, color >> 8 & 255, color >> 16}) >= 249;
            // Replaced pixels become opaque. The others keep their alpha.
            row[x] = color == 0 ? 0xFF010101 : isWhite ? 0xFFF8F8F8 : row[x];
        }
    }
}

// The node converts to the pixel format that the painting here works with. A failed read gives an
// empty image, which the callers pass on or test for.
LImageBuffer ReadFirstFrame(LTaskContext& task, const LMediaSourceRef& video) {
    LVideoFrame frame;
    return MakePixelFormatNode(video, PixelBGRA32)->ReadFrame(task, frame) ? std::move(frame.image) : LImageBuffer();
}

}  // namespace

LImageBuffer MakeImageThumbnail(const LImageBuffer& image) {
    LImageBuffer thumbnail = PlaceOnGrid(image, kThumbnailSize);
    Finish(thumbnail);
    return thumbnail;
}

LImageBuffer MakeLargeThumbnail(const LImageBuffer& image) {
    LImageBuffer thumbnail = PlaceOnGrid(image, kLargeThumbnailSize, 5 * kLarge);
    Finish(thumbnail, kLarge);
    return thumbnail;
}

bool SaveThumbnail(const LImageBuffer& thumbnail, const std::string& file) {
    std::string bytes;
    // Encodes in memory first, in the format of the file's extension, so that a failure there
    // leaves the file untouched.
    return thumbnail.HasPixels() && EncodeImageMemory(thumbnail, bytes, PathExtension(file)) &&
           WriteWholeFile(file, bytes, -1, false);
}

LImageBuffer MakeVideoThumbnail(LTaskContext& task, const LMediaSourceRef& video) {
    return MakeImageThumbnail(ReadFirstFrame(task, video));
}

LImageBuffer MakeSoundThumbnail(MVSoundPeaks peaks) {
    LImageBuffer thumbnail = MakeWaveform(peaks, kThumbnailSize.height);
    Finish(thumbnail);
    return thumbnail;
}

LImageBuffer MakeVideoThumbnail(LTaskContext& task, const LMediaSourceRef& video, MVSoundPeaks peaks) {
    const LImageBuffer frame = PlaceOnGrid(ReadFirstFrame(task, video), {kThumbnailSize.width, kFrameHeight});
    const LImageBuffer wave = MakeWaveform(peaks, kThumbnailSize.height - kFrameHeight);
    // Both halves are needed: if one fails, there is no thumbnail at all.
    if (!frame.HasPixels() || !wave.HasPixels()) return {};
    LImageBuffer thumbnail = MakeCanvas(kThumbnailSize);
    {
        // The block ends this painter before Finish opens another one on the same image.
        LImagePainter painter(thumbnail);
        DrawImage(painter.Context(), frame, 0, 0);
        DrawImage(painter.Context(), wave, 0, kFrameHeight);
    }
    Finish(thumbnail);
    return thumbnail;
}

LImageBuffer LoadItemThumbnail(const MVProjectItem& item, const MVFindThumbnail& find) {
    // This has to come before the cast below, which takes every other item for a media source.
    if (item.Type() == MVNodeType::CompositionItem) return LoadPicture(LPicture::CompositionThumbnail);
    LImageBuffer image;
    const std::string file = find(static_cast<const MVMediaSource&>(item).path);
    if (!file.empty()) LoadImageFile(image, file);
    // Decides by the pixels, so a missing file and one that can't be loaded both lead to the
    // built-in picture.
    if (image.HasPixels()) return image;
    return LoadPicture(item.Type() == MVNodeType::AudioItem ? LPicture::SoundThumbnail : LPicture::BinFile);
}

LImageBuffer MakeObjectPreview(const MVObject& object, const MVFindThumbnail& find) {
    // An object with a source looks like its item in the bin. The types below matter only for
    // objects without one.
    if (const MVProjectItem* const source = object.GetSource()) return LoadItemThumbnail(*source, find);
    switch (object.Type()) {
        case MVNodeType::ShapeObject: return LoadPicture(LPicture::ShapeThumbnail);
        case MVNodeType::TextObject: return LoadPicture(LPicture::TextThumbnail);
        case MVNodeType::NullObject: return LoadPicture(LPicture::ParentThumbnail);
        default: return LoadPicture(LPicture::SoundThumbnail);
    }
}

LImageBuffer MakeObjectsPreview(std::span<const MVObject* const> objects, const MVFindThumbnail& find) {
    if (objects.empty()) return {};
    if (objects.size() == 1) return MakeObjectPreview(*objects[0], find);
    const auto shown = objects.first(std::min(objects.size(), kMostStacked));
    // Two objects give 16, so a stack of 80x64. The second preview starts at 8, 8 and ends at 72,
    // 56, which leaves a strip of 8 pixels at the right and bottom.
    const int steps = kStackStep * static_cast<int>(shown.size());
    LImageBuffer stack(PixelBGRA32, kThumbnailSize.width + steps, kThumbnailSize.height + steps);
    stack.Fill(0xFFFFFFFF);
    LImagePainter painter(stack);
    if (!painter.IsValid()) return {};
    int place = 0;
    for (const MVObject* object : shown) {
        DrawImage(painter.Context(), MakeObjectPreview(*object, find), place, place);
        place += kStackStep;
    }
    // Counts all objects: for 25 of them, ten previews are drawn and the badge says 25.
    DrawCountBadge(painter.Context(), objects.size(), stack.GetSize());
    return stack;
}

void DrawCountBadge(LPaintContext& context, size_t count, LSize area) {
    const std::string text = FormatString("%d", count);
    // The font must be set before the text is measured, or the badge wouldn't fit it.
    context.SetFont(LFontDescription{.size = kBadgeFont, .bold = true});
    const platform::Size size = context.MeasureText(text);
    // Rounding up keeps the badge's edges on whole pixels. The half pixel added for the outline
    // below then makes its line cover exactly one row or column.
    const double width = std::ceil(size.w) + 2 * kBadgeMargin, height = std::ceil(size.h) + 2 * kBadgeMargin;
    const double x = area.width - width, y = area.height - height;
    context.FillRect(kBadgeColor, x, y, width, height);
    context.FrameRect(SolidBrush(kBadgeOutline), nullptr, x + 0.5, y + 0.5, width - 1, height - 1, 1);
    context.SetTextColor(kBadgeTextColor);
    context.DrawTextFormatted(text, {}, x + kBadgeMargin, y + kBadgeMargin, width, height);
}
