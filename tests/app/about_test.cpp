#include "tests/app/editor.h"
#include "tests/support/scratch.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::StartsWith;

using AboutBox = EditorTest;

TEST_F(AboutBox, GrowsForTheLicence) {
    Run({}, [](platform::Driver& user) {
        constexpr int kTabs = 108;
        user.pick("Morvane/О программе Morvane");
        EXPECT_THAT(user.tree({}), AllOf(StartsWith("0 LWindowView (0, 0, 340, 255)"), HasSubstr("Версия 7.55")));
        user.grab({}, GalleryPath("about"));
        user.click({.tag = kTabs, .at = platform::Point{160, 20}});
        EXPECT_THAT(user.tree({}), AllOf(StartsWith("0 LWindowView (0, 0, 500, 600)"), HasSubstr("как есть")));
        user.grab({}, GalleryPath("about-licence"));
        user.click({.tag = kTabs, .at = platform::Point{40, 20}});
        EXPECT_THAT(user.tree({}), StartsWith("0 LWindowView (0, 0, 340, 255)"));
        user.key("Escape");
        EXPECT_THAT(user.tree({}), StartsWith("0 LWindowView (0, 0, 1"));
    });
}
