/*
 * Opens the about box, goes to its second tab and back, and closes it, comparing the window tree
 * at each stage.
 */
#include "tests/app/editor.h"
#include "tests/support/scratch.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

using AboutBox = EditorTest;

TEST_F(AboutBox, GrowsForTheLicence) {
    Run({}, [](platform::Driver& user) {
        constexpr int kTabs = 108;
        // The prefix ends with the first digit of the window's third number, so the comparison
        // tells the small box from the grown one without fixing its exact size.
        constexpr char kSmall[] = "0 LWindowView (0, 0, 3";
        user.pick("Morvane/О программе Morvane");
        EXPECT_THAT(user.tree({}), AllOf(StartsWith(kSmall), HasSubstr("Версия 7.55")));
        user.grab({}, GalleryPath("about"));
        user.click({.tag = kTabs, .at = platform::Point{160, 20}});
        EXPECT_THAT(user.tree({}), AllOf(Not(StartsWith(kSmall)), HasSubstr("как есть")));
        user.grab({}, GalleryPath("about-licence"));
        user.click({.tag = kTabs, .at = platform::Point{40, 20}});
        EXPECT_THAT(user.tree({}), StartsWith(kSmall));
        user.key("Escape");
        EXPECT_THAT(user.tree({}), Not(HasSubstr("Версия 7.55")));
    });
}
