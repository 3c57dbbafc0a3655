// Each test opens a new connection to the X server, and its first window can get the same id as the last window of the
// previous test. Under X, a test therefore ends only after the window manager has forgotten its windows.
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>
#include <unistd.h>
#include <xcb/xcb.h>

namespace {

template <class Reply>
std::unique_ptr<Reply, decltype(&free)> Own(Reply* reply) {
    return {reply, free};
}

// This connection stays open until the program ends, so that its ids are never given to other connections.
class Screen {
public:
    explicit Screen(std::string display) : display(std::move(display)) {}
    ~Screen() { xcb_disconnect(server_); }

    // The window manager handles events in order: once it knows a new window, it has handled all earlier events.
    void WaitForWindowManager() const {
        if (Listed("_NET_SUPPORTING_WM_CHECK").empty()) return;  // there is no window manager
        const xcb_window_t probe = xcb_generate_id(server_);
        xcb_create_window(server_, XCB_COPY_FROM_PARENT, probe, Root(), 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                          XCB_COPY_FROM_PARENT, 0, nullptr);
        xcb_map_window(server_, probe);
        const auto isKnown = [&] {
            const std::vector<xcb_window_t> all = Listed("_NET_CLIENT_LIST");
            return std::find(all.begin(), all.end(), probe) != all.end();
        };
        while (!isKnown() && !xcb_connection_has_error(server_)) usleep(1000);
        xcb_destroy_window(server_, probe);
        while (isKnown()) usleep(1000);
    }

    const std::string display;

private:
    xcb_window_t Root() const { return xcb_setup_roots_iterator(xcb_get_setup(server_)).data->root; }

    std::vector<xcb_window_t> Listed(std::string_view property) const {
        if (xcb_connection_has_error(server_)) return {};
        const auto length = static_cast<uint16_t>(property.size());
        const auto name =
            Own(xcb_intern_atom_reply(server_, xcb_intern_atom(server_, false, length, property.data()), nullptr));
        if (!name) return {};
        const auto question = xcb_get_property(server_, false, Root(), name->atom, XCB_ATOM_WINDOW, 0, 100);
        const auto answer = Own(xcb_get_property_reply(server_, question, nullptr));
        if (!answer) return {};
        const auto* const windows = static_cast<const xcb_window_t*>(xcb_get_property_value(answer.get()));
        return {windows, windows + answer->value_len};
    }

    xcb_connection_t* const server_ = xcb_connect(display.c_str(), nullptr);
};

class Forgetting : public testing::EmptyTestEventListener {
    void OnTestEnd(const testing::TestInfo&) override {
        const char *const desktop = std::getenv("QT_QPA_PLATFORM"), *const display = std::getenv("DISPLAY");
        if (!display || !desktop || std::string_view(desktop) != "xcb") return;
        if (!screen_ || screen_->display != display) screen_ = std::make_unique<Screen>(display);
        screen_->WaitForWindowManager();
    }
    std::unique_ptr<Screen> screen_;
};

const bool listens = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new Forgetting);
    return true;
}();

}  // namespace
