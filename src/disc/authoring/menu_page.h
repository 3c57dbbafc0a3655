// A page of a disc's menu as viewers see it: a background with texts and images on it. Its items are placed in
// pixels of the drawn page, whatever its size.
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
    enum Align { Top, Middle, Bottom, TopLeft, TopRight };  // centred unless its name says otherwise

    LRectangle area;
    std::string text;    // on one line; what doesn't fit ends in dots
    LImageBuffer image;  // fills the area; may be empty
    Align align = Middle;
    LGuiColorAlpha color{0, 255, 0};
    LGuiFont font = LGuiFont::System(32);

    void Draw(LImagePainter& painter) const;
};

class MVDiscMenuPage {
public:
    static constexpr LSize kBluraySize{1920, 1080};

    enum class Layout { Centre, Fill, Fit, Stretch };  // only the last one changes the background's shape

    virtual ~MVDiscMenuPage() = default;

    // Both draw a new, opaque image into `target`. False: there isn't enough memory.
    bool RenderPreview(LImageBuffer& target, LSize size = kBluraySize) const;
    virtual bool Render(LImageBuffer& target, LSize size = kBluraySize) const;  // with all that can be chosen
    [[nodiscard]] bool RenderToFile(const std::string& path) const;             // what lies behind the buttons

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
    // The item keeps its address when others are added.
    MVDiscMenuItem& AddItem(const LRectangle& area, const std::string& text, LImageBuffer image = {});
    bool Render(LImageBuffer& target, LSize size = kBluraySize) const override;

private:
    std::deque<MVDiscMenuItem> buttons_;
};
