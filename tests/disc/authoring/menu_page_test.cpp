/*
 * Renders disc menu pages into images and checks single pixels or counts them by colour. The test
 * backgrounds are blue with red edges, so a pixel near the border tells whether an image was cut,
 * scaled or surrounded by black. One test goes through the layouts, the other through texts,
 * pictures and the background file.
 */
#include "disc/authoring/menu_page.h"

#include <gtest/gtest.h>

#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "platform/loop.h"
#include "tests/support/scratch.h"

namespace {

// Opaque colours, with alpha in the highest byte.
constexpr uint32_t kBlack = 0xFF000000, kRed = 0xFFFF0000, kBlue = 0xFF0000FF;
constexpr LSize kPage{160, 90};

// Blue with a red edge, 10 pixels wide, on the left and on the right.
LImageBuffer MakeBackground(int width, int height) {
    LImageBuffer image(PixelBGRA32, width, height);
    image.Fill(kRed);
    // Part refers to the pixels of the image itself, so this fill changes the image. The rectangle
    // is given by its edges, not by its width.
    image.Part({10, 0, width - 10, height}).Fill(kBlue);
    return image;
}

// The right and bottom edges of the area don't belong to it.
int CountPixels(const LImageBuffer& image, const LRectangle& area, uint32_t color) {
    int count = 0;
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x) count += image.Row<uint32_t>(y)[x] == color;
    return count;
}

}  // namespace

TEST(DiscMenuPage, LaysOutItsBackground) {
    using enum MVDiscMenuPage::Layout;
    // Centre puts 80 x 60 at 40 to 120 and 15 to 75, so the left and the top stay black. Fit
    // leaves 20 black pixels on each side of 120 x 90. Fill enlarges a width of 30 to 160, so the
    // red edges grow from 10 to about 53 pixels and the middle is still blue.
    const struct {
        MVDiscMenuPage::Layout layout;
        LSize background;
        uint32_t left, middle, top;  // the colours at these edges and in the centre
    } kRows[] = {
        {Centre, {160, 90}, kRed, kBlue, kBlue},     // all layouts are equal for an image of the page's size
        {Fill, {160, 90}, kRed, kBlue, kBlue},       //
        {Fit, {160, 90}, kRed, kBlue, kBlue},        //
        {Stretch, {160, 90}, kRed, kBlue, kBlue},    //
        {Centre, {80, 60}, kBlack, kBlue, kBlack},   //
        {Centre, {320, 180}, kBlue, kBlue, kBlue},   // the red edges are cut off
        {Fill, {640, 90}, kBlue, kBlue, kBlue},      // here, too
        {Fit, {120, 90}, kBlack, kBlue, kBlue},      //
        {Stretch, {120, 1000}, kRed, kBlue, kBlue},  //
        {Fill, {30, 4000}, kRed, kBlue, kBlue},      //
    };
    for (const auto& row : kRows) {
        SCOPED_TRACE(testing::Message() << static_cast<int>(row.layout) << ", " << row.background.width);
        MVBluRayMenuPage page;
        page.background = MakeBackground(row.background.width, row.background.height);
        page.layout = row.layout;
        LImageBuffer image;
        ASSERT_TRUE(page.Render(image, kPage));
        ASSERT_EQ(image.GetSize(), kPage);
        // One pixel inside the border, halfway down the page.
        EXPECT_EQ(image.Row<uint32_t>(45)[1], row.left);
        EXPECT_EQ(image.Row<uint32_t>(45)[80], row.middle);
        EXPECT_EQ(image.Row<uint32_t>(1)[80], row.top);
    }
}

TEST(DiscMenuPage, DrawsItsItemsWithinTheirPlaces) {
    const platform::App app("disc_tests");
    RegisterImageCodecs();
    constexpr LRectangle kText{10, 10, 110, 60};
    const uint32_t textColor = MVDiscMenuItem().color.ToArgb();
    MVBluRayMenuPage page;
    MVDiscMenuItem& item = page.AddItem(kText, "Очень длинное название фильма");
    // Too large for the text to fit into a width of 100 pixels.
    item.font = LGuiFont::System(24, true);
    // The picture is twice as large as its place. Scaled to 30 x 10, it has its blue centre at
    // 135, 15.
    page.AddItem({120, 10, 150, 20}, "", MakeBackground(60, 20));
    LImageBuffer image;
    ASSERT_TRUE(page.Render(image, kPage));
    EXPECT_GT(CountPixels(image, kText, textColor), 20);
    // The gap between the two items stays black over the whole height, as the page has no
    // background yet.
    EXPECT_EQ(CountPixels(image, {kText.right, 0, 120, 90}, kBlack), 10 * 90) << "a text that is too long is cut";
    EXPECT_EQ(image.Row<uint32_t>(15)[135], kBlue);

    const std::string path = ScratchFolder() + "/Background.jpg";
    page.background = MakeBackground(1920, 1080);
    ASSERT_TRUE(page.RenderToFile(path));
    LImageBuffer saved;
    ASSERT_TRUE(LoadImageFile(saved, path));
    EXPECT_EQ(saved.GetSize(), MVDiscMenuPage::kBluraySize);
    // The page still has its text item, but the file gets the background alone.
    EXPECT_EQ(CountPixels(saved, {0, 0, 1920, 1080}, textColor), 0) << "buttons aren't part of it";
    // The folder doesn't exist, and the failure is reported by the result.
    EXPECT_FALSE(page.RenderToFile("/nowhere/Background.jpg"));
}
