/*
 * Stores ratios through one list and loads them into a second, so order, reduction and the limit
 * of five are checked in the settings themselves.
 */
#include "model/editor_presets.h"

#include <gmock/gmock.h>

#include "corelib/settings/settings.h"

TEST(RecentAspectRatios, LatestFirst) {
    RecentAspectRatioList list;
    list.Load();
    EXPECT_TRUE(list.GetRatios().empty());
    // Six ratios, 1:7 to 6:7, for five places: 1:7 falls out.
    for (int width = 1; width <= 6; ++width) list.Add({width * 2, 14});
    list.Add({12, 28});  // the same ratio as 3:7
    list.Add({0, 5});

    RecentAspectRatioList loaded;
    loaded.Load();
    const LAspectRatio expected[] = {{3, 7}, {6, 7}, {5, 7}, {4, 7}, {2, 7}};
    EXPECT_THAT(loaded.GetRatios(), testing::ElementsAreArray(expected));

    WriteSetting("RecentAspectRatiosList", "AspectRatio1", "x");
    loaded.Load();
    EXPECT_EQ(loaded.GetRatios().size(), 1u) << "ends at what can't be read";
}
