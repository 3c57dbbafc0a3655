/*
 * Draws menu pages in layers: a plain colour, the background placed according to the layout, then
 * the items in the order of their list. RenderPreview and RenderToFile share the first two layers
 * and differ in the list that they draw; the Blu-ray page's Render puts its buttons on top of the
 * preview. DrawBackground has to come first, since it creates the image that DrawItems paints on,
 * and a step that fails stops the ones after it.
 */
#include "disc/authoring/menu_page.h"

#include <utility>

#include "imaging/files/image_file.h"
#include "imaging/ops/copy_rect.h"
#include "imaging/ops/scale.h"
#include "paint/image_painter.h"

namespace {

// Indexed by MVDiscMenuItem::Align, so the order has to match that enum: TopLeft is 3 and selects
// left and top.
constexpr LDrawTextFormat kTextFormats[] = {
    {.align = LDrawTextFormat::Centre, .valign = LDrawTextFormat::Top},
    {.align = LDrawTextFormat::Centre, .valign = LDrawTextFormat::Middle},
    {.align = LDrawTextFormat::Centre, .valign = LDrawTextFormat::Bottom},
    {.align = LDrawTextFormat::Left, .valign = LDrawTextFormat::Top},
    {.align = LDrawTextFormat::Right, .valign = LDrawTextFormat::Top},
};

bool DrawItems(LImageBuffer& target, const std::deque<MVDiscMenuItem>& items) {
    LImagePainter painter(target);
    if (!painter.IsValid()) return false;
    for (const MVDiscMenuItem& item : items) item.Draw(painter);
    return painter.Flush();
}

LRectangle Whole(LSize size) { return {0, 0, size.width, size.height}; }

// The offset is negative if `size` is larger than `of`: an image of 2400 x 1200 on a page of 1920
// x 1080 starts at -240, -60.
LRectangle InMiddle(LSize size, LSize of) {
    return Whole(size).Moved((of.width - size.width) / 2, (of.height - size.height) / 2);
}

}  // namespace

void MVDiscMenuItem::Draw(LImagePainter& painter) const {
    constexpr int kShadow = 2;
    if (image.HasPixels()) painter->DrawImageScaled(MakeImage(image), area.left, area.top, area.Width(), area.Height());
    LDrawTextFormat format = kTextFormats[align];
    format.trim = LDrawTextFormat::Ellipsis;
    painter->SetFont(font);
    painter->SetTextColor(LGuiColor());
    // The shadow is drawn first, 2 pixels to the right and down, so that the coloured text covers
    // it.
    painter->DrawTextFormatted(text, format, area.left + kShadow, area.top + kShadow, area.Width(), area.Height());
    painter->SetTextColor(color);
    painter->DrawTextFormatted(text, format, area.left, area.top, area.Width(), area.Height());
}

bool MVDiscMenuPage::DrawBackground(LImageBuffer& target, LSize size) const {
    if (!target.Create(PixelBGRA32, size.width, size.height)) return false;
    target.Fill(LGuiColorAlpha().ToArgb());
    if (!background.HasPixels()) return true;
    const LSize own = background.GetSize();
    if (layout == Layout::Centre) {
        const LRectangle place = InMiddle(own, size);
        return CopyImageRectAnyFormat(background, Whole(own), target, {place.left, place.top});
    }
    // Fill cuts the image to the page's aspect ratio before scaling: of 4000 x 3000 pixels, a page
    // of 1920 x 1080 shows the middle 4000 x 2250. Fit scales the same image to 1440 x 1080, which
    // leaves 240 pixels free on each side.
    const LRectangle shown = layout == Layout::Fill ? InMiddle(FitSizeKeepingAspect(size, own), own) : Whole(own);
    const LSize scaledSize = layout == Layout::Fit ? FitSizeKeepingAspect(own, size) : size;
    const LRectangle place = InMiddle(scaledSize, size);
    LImageBuffer scaled;
    return ScaleImageRect(background, shown, scaled, scaledSize, false) &&
           CopyImageRectAnyFormat(scaled, Whole(scaledSize), target, {place.left, place.top});
}

bool MVDiscMenuPage::RenderPreview(LImageBuffer& target, LSize size) const {
    return DrawBackground(target, size) && DrawItems(target, previewItems);
}

bool MVDiscMenuPage::Render(LImageBuffer& target, LSize size) const { return RenderPreview(target, size); }

bool MVDiscMenuPage::RenderToFile(const std::string& path) const {
    LImageBuffer image;
    return DrawBackground(image, kBluraySize) && DrawItems(image, backgroundItems) && SaveImageFile(image, path);
}

MVDiscMenuItem& MVBluRayMenuPage::AddItem(const LRectangle& area, const std::string& text, LImageBuffer image) {
    return buttons_.emplace_back(MVDiscMenuItem{.area = area, .text = text, .image = std::move(image)});
}

bool MVBluRayMenuPage::Render(LImageBuffer& target, LSize size) const {
    return RenderPreview(target, size) && DrawItems(target, buttons_);
}
