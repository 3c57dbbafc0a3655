// Saves a sheet with every effect on a photo and on a half transparent text, with default and with strong values:
//   GALLERY=folder render_tests --gtest_filter='Gallery.Effects'       PHOTO=file uses another photo
#include <algorithm>
#include <cstdlib>

#include <gtest/gtest.h>

#include "effects/nodes/video_nodes.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "imaging/ops/copy_rect.h"
#include "imaging/ops/scale.h"
#include "paint/image_painter.h"
#include "platform/loop.h"
#include "tests/project/full_composition.h"
#include "tests/support/scratch.h"

namespace {

constexpr LSize kPicture = {480, 270};
constexpr int kCaption = 24, kColumns = 3;  // effects in a row, each with four images

// Erased before drawing, so that the area around the letters is transparent and effects get real
// alpha to work on, besides the 0.6 of the text itself.
LImageBuffer MakeText() {
    LImageBuffer text(LImageFormat(PixelBGRA32, kPicture.width, kPicture.height, LAlpha::Premultiplied));
    text.Erase();
    LImagePainter painter(text);
    platform::TextLayout layout("Весна", platform::Font::system(110, true), {}, {0.85f, 0.3f, 0.1f, 0.6f});
    painter->Native().draw(layout, {30, 50});
    return text;
}

// Moves numbers to 80% of the way through their range, so -100 to 100 gives 60, and turns toggles
// on. The switch comes afterwards so that its hand-picked values replace these for effects where a
// uniform 80% isn't wanted. Effects without a case keep the 80%.
void MakeStrong(MVEffectParams& params) {
    for (MVEffectParamNumber& field : params.fields) {
        const MVEffectField& type = field.Type();
        if (type.kind == MVEffectField::Number) field.constant = type.range.maximum * 0.8 + type.range.minimum * 0.2;
        if (type.kind == MVEffectField::Toggle) field.constant = 1;
    }
    // Each key must name a field of the effect at hand, as the result of GetField is written to
    // directly.
    const auto set = [&](std::initializer_list<std::pair<const char*, double>> values) {
        for (const auto& [key, value] : values) params.GetField(key).constant = value;
    };
    switch (params.EffectId()) {
        case EffectCrop:
        case EffectZoom: return set({{"x1", 30}, {"y1", 20}, {"x2", 80}, {"y2", 70}});
        case EffectRotate: return set({{"x", 40}, {"y", 30}, {"z", 10}});
        case EffectColorCurves:
            return params.ParseText("rgbcount=3&rgbx0=0&rgby0=60&rgbx1=90&rgby1=30&rgbx2=255&rgby2=255");
        case EffectGreenScreen: return set({{"bg", 30}, {"fg", 60}, {"r", 40}, {"g", 90}, {"b", 200}, {"fe", 10}});
        case EffectColorAdjust: return set({{"brightness", -40}, {"contrast", 60}, {"gamma", 1.5}});
        case EffectShadow:
            return set({{"distance", 0.06}, {"angle", 45}, {"blurriness", 12}, {"r", 0}, {"g", 0}, {"b", 60}});
        case EffectSpotlight: return set({{"x", 10}, {"y", 5}, {"ra", 60}, {"s", 2}, {"r", 0}, {"g", 0}, {"b", 30}});
        case EffectBalloons:
            return set({{"randsize", 1},
                        {"pf", 12},
                        {"usedefaultcolor", 0},
                        {"c1", 0x30C0F0},
                        {"c2", 0xE08020},
                        {"c4", 0x40B040}});
        case EffectSnowflakes: return set({{"pf", 30}, {"scale", 0.5}});
        case EffectSnow: return set({{"pf", 300}, {"scale", 0.7}, {"f", 0.3}});
        default: return;
    }
}

}  // namespace

TEST(Gallery, Effects) {
    // Nothing here compares pictures, so an ordinary test run skips it unless GALLERY is set.
    if (!std::getenv("GALLERY")) GTEST_SKIP() << "for people to look at";
    const platform::App app("render_tests");
    RegisterImageCodecs();
    const char* const chosen = std::getenv("PHOTO");
    LImageBuffer file, photo;
    ASSERT_TRUE(LoadImageFile(file, chosen ? chosen : MakePhoto()));
    ASSERT_TRUE(ScaleTo(file, photo, kPicture, false));

    std::vector<int> ids;
    // Ids have gaps, and CreateEffectParams returns null for those without an effect.
    for (int id = 0; id < 100; ++id) {
        if (CreateEffectParams(id)) ids.push_back(id);
    }
    // Rounds up, so that a last row that isn't full still gets its space: 10 effects in 3 columns
    // need (10 + 2) / 3 = 4 rows.
    const int rows = (static_cast<int>(ids.size()) + kColumns - 1) / kColumns;
    // Two pictures side by side and two below each other, 970 x 564 pixels with the caption on
    // top. The extra 10 pixels keep neighbouring effects apart.
    const LSize cell = {2 * kPicture.width + 10, 2 * kPicture.height + kCaption};
    LImageBuffer sheet(PixelBGRA32, cell.width * kColumns, cell.height * rows);
    // An opaque tone, against which transparent parts of the results can be seen.
    sheet.Fill(0xFFB8C4C8);
    LPlainTaskContext task;
    for (size_t i = 0; i < ids.size(); ++i) {
        // Effect 4 lands in column 1 of row 1, at left 970 and top 564.
        const int left = static_cast<int>(i) % kColumns * cell.width,
                  top = static_cast<int>(i) / kColumns * cell.height;
        LImagePainter(sheet)->Native().draw(
            platform::TextLayout(std::to_string(ids[i]) + " " + GetEffectName(ids[i]), platform::Font::system(12)),
            {left + 4.0, top + 4.0});
        // The lowest bit picks strong values and the next one picks the text: 0 and 1 are the
        // photo, 2 and 3 the text. Parameters and input are made anew for each picture, because
        // the node takes both over.
        for (int picture = 0; picture < 4; ++picture) {
            auto params = CreateEffectParams(ids[i]);
            if (picture % 2) MakeStrong(*params);
            LImageBuffer before;
            // The comma with true gives the second branch a value, as assigning the text alone
            // would not fit the other branch of the conditional.
            picture < 2 ? before.CopyFrom(photo) : (void(before = MakeText()), true);
            const auto node = CreateVideoNode(MakeStillImageSource(std::move(before)), std::move(params));
            LVideoFrame frame;
            // A time well after the start, so that effects that develop or move are caught in
            // progress.
            node->Seek(2700);
            ASSERT_TRUE(node->ReadFrame(task, frame)) << GetEffectName(ids[i]);
            // Picture 3 is shifted by 480 to the right and by 24 + 270 = 294 downwards, below the
            // caption.
            const LPoint place = {left + picture % 2 * kPicture.width, top + kCaption + picture / 2 * kPicture.height};
            CopyImageRectAnyFormat(frame.image, {0, 0, kPicture.width, kPicture.height}, sheet, place);
        }
    }
    EXPECT_TRUE(SaveImageFile(sheet, GalleryPath("effects")));
}
