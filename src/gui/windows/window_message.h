// What views tell the windows above them when a command isn't enough: a struct of its own for each event. It goes to
// the window that the view lies in, and on to that one's owner until a window's OnMessage takes it.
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
    const Event* As() const {  // null: it is another one
        return type_ == typeid(Event) ? static_cast<const Event*>(event_) : nullptr;
    }

    // Calls the one handler that takes this event; false when none does.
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

// True when a window took it. Main thread only.
bool DeliverMessage(LWindowId first, const LWindowMessage& message);
LWindowId WindowIdOfView(const platform::View& view);  // 0: it lies in none

template <class Event>
bool SendMessageToWindow(const platform::View& from, const Event& event) {
    return DeliverMessage(WindowIdOfView(from), LWindowMessage(event));
}

// From any thread; it waits until the main thread has done it, so that one must not wait for it in turn.
template <class Event>
bool SendMessageToWindow(LWindowId window, const Event& event) {
    bool taken = false;
    return platform::postWait([&] { taken = DeliverMessage(window, LWindowMessage(event)); }) && taken;
}

// From any thread: the window gets the event in a later pass of the event loop.
template <class Event>
void PostMessageToWindow(LWindowId window, Event event) {
    PostToMainThread([window, event = std::move(event)] { DeliverMessage(window, LWindowMessage(event)); });
}
template <class Event>
void PostMessageToWindow(const platform::View& from, Event event) {
    PostMessageToWindow(WindowIdOfView(from), std::move(event));
}
