/*
 * Opens the colour panel, works it with simulated input and compares the colour it returns.
 * choose() sets up an App, shows the panel with a start colour and an eyedropper that returns a
 * fixed colour, and runs the script of the test. The script has to close the panel itself, because
 * choose() waits for that before it returns. The result is empty if the panel was cancelled.
 */
#include <gmock/gmock.h>

#include "platform/loop.h"
#include "platform/panels.h"
#include "platform/testing.h"

using namespace platform;
using testing::HasSubstr;

namespace {

enum { Accept = 1, Cancel, Red, Green, Blue, Hex, Eyedropper };  // the panel's tags

std::optional<Colour> choose(Colour start, std::function<void(Driver&)> script) {
    const App app("test");
    std::optional<Colour> chosen;
    // A cancelled panel leaves chosen empty, so a separate flag has to tell that it has closed.
    bool done = false;
    EXPECT_EQ(runDriven([&](Driver& user) {
                  user.onMain([&] {
                      post([&] {
                          chosen = runColourPanel(start, nullptr, [](Window*) { return Colour{0, 0.6F, 0.2F}; });
                          done = true;
                      });
                  });
                  user.settle();
                  script(user);
                  EXPECT_TRUE(user.waitFor([&] { return done; }));
              }),
              0);
    return chosen;
}

void type(Driver& user, int field, const std::string& text) {
    user.click({.tag = field});
    // Selects the old text, so that typing replaces it.
    user.key("Ctrl+A");
    user.type(text);
}

}  // namespace

TEST(ColourPanel, TypedNumbersAreExact) {
    const Colour start{0.2F, 0.4F, 0.6F, 0.5F};
    const auto chosen = choose(start, [](Driver& user) {
        type(user, Red, "300");
        type(user, Blue, "51");
        // 300 is limited to 255, which is FF. Green is still 0.4 * 255 = 102, or 66, and blue is
        // 51, or 33.
        EXPECT_THAT(user.tree({.tag = Hex}), HasSubstr("\"FF6633\""));
        type(user, Hex, "#FF66");  // incomplete
        EXPECT_THAT(user.tree({.tag = Red}), HasSubstr("\"255\""));
        type(user, Hex, "#00ff80");
        EXPECT_THAT(user.tree({.tag = Green}), HasSubstr("\"255\""));
        user.key("Return");
    });
    // Hex 80 is 128. The fields don't touch the opacity, which stays at the 0.5 of the start
    // colour.
    EXPECT_EQ(chosen, (Colour{0, 1, 128 / 255.0F, 0.5F}));
}

TEST(ColourPanel, ByKeyboard) {
    const auto chosen = choose({1, 1, 1}, [](Driver& user) {
        // Nothing is selected by hand here: Tab has to select the text of the field it reaches, or
        // "0" would be added to the old "255".
        for (const char* part : {"0", "51", "102"}) {
            user.key("Tab");
            user.type(part);
        }
        user.key("Return");
    });
    EXPECT_EQ(chosen, (Colour{0, 0.2F, 0.4F}));
}

TEST(ColourPanel, ByMouse) {
    const auto chosen = choose({0, 0, 1}, [](Driver& user) {
        user.press({.at = Point{100, 60}});     // in the square: paler and darker
        user.moveTo({.at = Point{5000, -50}});  // beyond the corner of the square: the full colour
        user.releaseButton();
        EXPECT_THAT(user.tree({.tag = Hex}), HasSubstr("\"0000FF\""));
        user.click({.at = Point{21, 199.5}});     // black, which keeps its hue
        user.click({.at = Point{252, 20 + 60}});  // a third of the way down the hues
        // Black stays black whatever its hue, so the new hue shows once a click at the top right
        // of the square restores the full colour. A third of 360 degrees is 120, which is green.
        user.click({.at = Point{235.99, 20}});
        user.click({.tag = Accept});
    });
    ASSERT_TRUE(chosen);
    EXPECT_NEAR(chosen->r, 0, 0.01);
    EXPECT_NEAR(chosen->g, 1, 0.01);
    EXPECT_NEAR(chosen->b, 0, 0.01);
}

TEST(ColourPanel, FromTheScreen) {
    const auto chosen = choose({1, 1, 1, 0.5F}, [](Driver& user) {
        user.click({.tag = Eyedropper});
        // 0.6 * 255 = 153 is hex 99, and 0.2 * 255 = 51 is hex 33.
        EXPECT_THAT(user.tree({.tag = Hex}), HasSubstr("\"009933\""));
        user.key("Return");
    });
    EXPECT_EQ(chosen, (Colour{0, 0.6F, 0.2F, 0.5F}));
}

TEST(ColourPanel, ClosedWithoutAChoice) {
    EXPECT_FALSE(choose({1, 1, 1}, [](Driver& user) {
        type(user, Red, "0");
        user.key("Escape");
    }));
}
