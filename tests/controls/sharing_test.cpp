/*
 * Sends share commands for one page and checks the web addresses they open, with the hosts taken
 * from the settings and an opener that only notes each address.
 */
#include "controls/toolbar/sharing.h"

#include "controls/toolbar/tabbed_toolbar.h"
#include "corelib/settings/settings.h"
#include "platform/desktop.h"
#include "tests/controls/controls_window.h"

using testing::ElementsAre;

TEST(SharingTest, OpensThePageOfTheNetwork) {
    const platform::App app("test");
    std::vector<std::string> opened;
    // The opener refers to the local list, so it has to be reset before the test ends.
    platform::setUrlOpener([&](const std::string& address) { return opened.push_back(address), true; });
    WriteSetting("ServiceHosts", "Facebook", "one.example");
    WriteSetting("ServiceHosts", "Twitter", "two.example");
    WriteSetting("ServiceHosts", "LinkedIn", "three.example");
    WriteSetting("ServiceHosts", "MakerPage", "https://one.example/maker");
    LTabbedToolBar bar;
    for (const int command : {9310, 9311, 9316, 9320}) {
        EXPECT_TRUE(HandleShareCommand(command, bar, "morvane.example/start"));
    }
    // 9312 is refused and opens nothing, so the list keeps the four addresses of the commands
    // above, in their order.
    EXPECT_FALSE(HandleShareCommand(9312, bar, "morvane.example/start"));
    platform::setUrlOpener({});
    EXPECT_THAT(
        opened,
        ElementsAre("https://one.example/v4.0/dialog/share?app_id=100000000000001&display=page"
                    "&href=http%3A%2F%2Fmorvane.example/start&redirect_uri=https%3A%2F%2Fone.example",
                    testing::AllOf(testing::StartsWith("https://two.example/?status=%D0%AF%20"),
                                   testing::EndsWith("%3A%20morvane.example/start")),
                    "http://three.example/shareArticle?url=morvane.example/start&title=Tessaly+Software&mini=true",
                    "https://one.example/maker"));
}
