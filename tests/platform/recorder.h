// A view that records all events in a log, and a window for such views.
#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "platform/loop.h"
#include "platform/testing.h"
#include "platform/view.h"
#include "platform/window.h"

using Log = std::vector<std::string>;

// Runs the event loop until the condition is true, since the desktop may answer late.
inline bool turnUntil(const std::function<bool()>& condition) {
    // The steady clock keeps this limit of 30 seconds right even if the system time is changed
    // meanwhile.
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (!condition() && std::chrono::steady_clock::now() < end) platform::runOnce(0.01);
    // Asks once more, so that a change brought by the last turn of the loop still counts when the
    // time is up.
    return condition();
}

// What is logged goes through note(), which writes "name: what", so several views can share one
// log and the order of events between them stays visible.
struct Recorder : platform::View {
    Recorder(Log& log, std::string name, platform::Rect frame = {}, int64_t id = 0)
        : View(frame), log(log), name(std::move(name)) {
        // Scripts address the view by this number, as in click({.tag = 2}).
        tag = id;
    }

    bool mouse(const platform::MouseEvent& event) override {
        // Indexed by event.kind, so the words must stand in the order of the enumerators in
        // MouseEvent.
        static const char* const kinds[] = {"down", "up", "drag", "move", "enter", "exit", "wheel"};
        lastMouse = event;
        const bool counts = event.kind == platform::MouseEvent::Down || event.kind == platform::MouseEvent::Up;
        if (logMoves || event.kind != platform::MouseEvent::Move) {
            // Presses and releases carry their click count, as in "down1"; moves are left out
            // unless logMoves is set.
            note(kinds[event.kind] + (counts ? std::to_string(event.clicks) : ""));
        }
        // The handler runs after the note, so whatever it logs comes after the press.
        if (event.kind == platform::MouseEvent::Down && pressed) pressed();
        return takes;
    }
    bool key(const platform::KeyEvent& event) override {
        lastKey = event;
        if (event.kind == platform::KeyEvent::Down) note("key " + event.text);
        return takesKeys;
    }
    bool keyEquivalent(const platform::KeyEvent&) override {
        if (logEquivalents) note("equivalent");
        return false;
    }
    void captureLost() override { note("capture lost"); }
    bool acceptsFocus() const override { return focusable; }
    void focusGained() override { note("focus"); }
    bool mayLoseFocus() override { return !stubborn; }
    void focusLost() override {
        note("blur");
        if (edited) edited();
    }
    void frameChanged() override { note("frame"); }
    void shownChanged(bool shown) override { note(shown ? "shown" : "gone"); }

    void note(const std::string& what) { log.push_back(name + ": " + what); }

    // The log is borrowed and must outlive the view.
    Log& log;
    const std::string name;
    bool takes = true, takesKeys = true, focusable = false, stubborn = false;
    bool logMoves = false, logEquivalents = false;
    std::function<void()> pressed, edited;
    platform::MouseEvent lastMouse;
    platform::KeyEvent lastKey;
};

struct TestWindow : platform::Window {
    explicit TestWindow(platform::Rect content = {50, 60, 300, 200}) : Window(content, Titled | Closable | Resizable) {
        setContent(platform::makeRef<platform::View>());
    }
    platform::Ref<Recorder> add(Log& log, std::string name, platform::Rect frame, int64_t tag) {
        auto view = platform::makeRef<Recorder>(log, std::move(name), frame, tag);
        content()->insert(view);
        return view;
    }
};
