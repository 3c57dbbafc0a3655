// Events with data, from a view to its window. Each event is a struct of its own. If the window's OnMessage doesn't
// handle it, the owner of the window gets it, and so on.
//
//   SendMessageToWindow(*view, ColorPicked{color});
//
//   bool LFillDialog::OnMessage(const LWindowMessage& message) {
//       return message.Handle([&](const ColorPicked& picked) { SetColor(picked.color); },
//                             [&](const PickerClosed&) { ShowColor(); });
//   }
#pragma once

#include <type_traits>
#include <typeinfo>
#include <utility>

#include "corelib/threads/main_thread.h"
#include "gui/windows/window_table.h"
#include "platform/loop.h"

namespace platform {
class View;
}

class LWindowMessage {
public:
    template <class Event>
    explicit LWindowMessage(const Event& event) : type_(typeid(Event)), event_(&event) {}

    template <class Event>
    const Event* As() const {  // null if it is another event
        return type_ == typeid(Event) ? static_cast<const Event*>(event_) : nullptr;
    }

    // Calls the handler for this event. Returns false if there is none.
    template <class... Handlers>
    bool Handle(Handlers&&... handlers) const {
        return (Try(handlers, &std::remove_reference_t<Handlers>::operator()) || ...);
    }

private:
    template <class Handler, class Lambda, class Event>
    bool Try(Handler& handler, void (Lambda::*)(const Event&) const) const {
        const Event* const event = As<Event>();
        if (event) handler(*event);
        return event != nullptr;
    }

    const std::type_info& type_;
    const void* const event_;
};

// Returns true if a window has handled the event. Main thread only.
bool DeliverMessage(LWindowId first, const LWindowMessage& message);
LWindowId WindowIdOfView(const platform::View& view);  // 0 if the view isn't in a window

template <class Event>
bool SendMessageToWindow(const platform::View& from, const Event& event) {
    return DeliverMessage(WindowIdOfView(from), LWindowMessage(event));
}

// Callable from any thread. Waits until the main thread has handled the event, so the main thread must not wait for the
// calling one.
template <class Event>
bool SendMessageToWindow(LWindowId window, const Event& event) {
    bool taken = false;
    return platform::postWait([&] { taken = DeliverMessage(window, LWindowMessage(event)); }) && taken;
}

// Callable from any thread. The window gets the event in a later pass of the event loop.
template <class Event>
void PostMessageToWindow(LWindowId window, Event event) {
    PostToMainThread([window, event = std::move(event)] { DeliverMessage(window, LWindowMessage(event)); });
}
template <class Event>
void PostMessageToWindow(const platform::View& from, Event event) {
    PostMessageToWindow(WindowIdOfView(from), std::move(event));
}
