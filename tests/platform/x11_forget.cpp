// Each test connects to the screen anew, and its first window can get the number that the last test's window had. So a
// test under X isn't over until the window manager has forgotten its windows.
#include <cstdlib>
#include <memory>
#include <string_view>

#include <gtest/gtest.h>
#include <unistd.h>
#include <xcb/xcb.h>

namespace {

template <class Reply>
std::unique_ptr<Reply, decltype(&free)> Own(Reply* reply) {
    return {reply, free};
}

bool HasWindows(xcb_connection_t* screen) {
    constexpr std::string_view kList = "_NET_CLIENT_LIST";
    const auto list =
        Own(xcb_intern_atom_reply(screen, xcb_intern_atom(screen, false, kList.size(), kList.data()), nullptr));
    if (!list) return false;
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(screen)).data->root;
    const auto question = xcb_get_property(screen, false, root, list->atom, XCB_ATOM_WINDOW, 0, 1);
    const auto windows = Own(xcb_get_property_reply(screen, question, nullptr));
    return windows && windows->value_len > 0;
}

class Forgetting : public testing::EmptyTestEventListener {
    void OnTestEnd(const testing::TestInfo&) override {
        const char* const desktop = std::getenv("QT_QPA_PLATFORM");
        if (!desktop || std::string_view(desktop) != "xcb") return;
        xcb_connection_t* const screen = xcb_connect(nullptr, nullptr);
        while (!xcb_connection_has_error(screen) && HasWindows(screen)) usleep(1000);
        xcb_disconnect(screen);
    }
};

const bool listens = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new Forgetting);
    return true;
}();

}  // namespace
