// A page of a disc's menu: a background with texts and images. The positions of items are in pixels of the drawn page;
// they don't adapt to its size.
//
//   MVBluRayMenuPage page;
//   page.background = std::move(photo);
//   page.AddItem({100, 900, 600, 960}, "Смотреть");
//   if (!page.RenderToFile(folder + "/Background.jpg")) ...
#pragma once

#include <deque>
#include <string>

#include "corelib/base/color.h"
#include "imaging/core/image_buffer.h"
#include "paint/font.h"

class LImagePainter;

struct MVDiscMenuItem {
    // Items are centred in each direction that the name doesn't mention.
    enum Align { Top, Middle, Bottom, TopLeft, TopRight };

    LRectangle area;
    std::string text;    // shown on one line; texts that are too long end with an ellipsis
    LImageBuffer image;  // scaled to fill the area; may be empty
    Align align = Middle;
    LGuiColorAlpha color{0, 255, 0};
    LGuiFont font = LGuiFont::System(32);

    void Draw(LImagePainter& painter) const;
};

class MVDiscMenuPage {
public:
    static constexpr LSize kBluraySize{1920, 1080};

    enum class Layout { Centre, Fill, Fit, Stretch };  // only Stretch changes the aspect ratio of the background

    virtual ~MVDiscMenuPage() = default;

    // Both functions create a new, opaque image in `target`. They return false if there isn't enough memory.
    bool RenderPreview(LImageBuffer& target, LSize size = kBluraySize) const;
    // Includes the items that viewers can choose.
    virtual bool Render(LImageBuffer& target, LSize size = kBluraySize) const;
    [[nodiscard]] bool RenderToFile(const std::string& path) const;  // draws only what lies behind the buttons

    LImageBuffer background;
    Layout layout = Layout::Centre;
    std::deque<MVDiscMenuItem> previewItems, backgroundItems;

protected:
    MVDiscMenuPage() = default;
    MVDiscMenuPage(MVDiscMenuPage&&) = default;
    MVDiscMenuPage& operator=(MVDiscMenuPage&&) = default;

private:
    bool DrawBackground(LImageBuffer& target, LSize size) const;
};

class MVBluRayMenuPage : public MVDiscMenuPage {
public:
    // The reference stays valid when more items are added.
    MVDiscMenuItem& AddItem(const LRectangle& area, const std::string& text, LImageBuffer image = {});
    bool Render(LImageBuffer& target, LSize size = kBluraySize) const override;

private:
    std::deque<MVDiscMenuItem> buttons_;
};
