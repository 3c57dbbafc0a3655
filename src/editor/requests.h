// Lets code without windows, and panes that don't know each other, ask for a service of another part: show a dialog,
// unfold a row, change the toolbar. Each request is a struct in editor/messages.h and has one handler.
//
//   taken_ = session.requests.Take<editor::ShowInfo>([this](const editor::ShowInfo& info) { bar_.Show(info.text); });
//
//   session.requests.Send(editor::ShowInfo{"Проект сохранен"});
#pragma once

#include <cassert>
#include <functional>
#include <typeindex>
#include <unordered_map>

#include "corelib/base/notifier.h"

class MVRequests {
public:
    // Handles requests of this type until the connection is destroyed.
    template <class Request>
    [[nodiscard]] LConnection Take(std::function<void(const Request&)> answer) {
        Taker& taker = takers_[typeid(Request)];
        taker = {std::make_shared<bool>(true),
                 [answer = std::move(answer)](const void* request) { answer(*static_cast<const Request*>(request)); }};
        return LConnection(taker.isThere);
    }

    // Returns after the request was handled. False if it has no handler, which is a programming error.
    template <class Request>
    bool Send(const Request& request) const {
        const auto found = takers_.find(typeid(Request));
        const bool isTaken = found != takers_.end() && *found->second.isThere;
        assert(isTaken);
        if (!isTaken) return false;
        const auto answer = found->second.answer;  // a copy, since the handler may be replaced during the call
        answer(&request);
        return true;
    }

private:
    struct Taker {
        std::shared_ptr<bool> isThere;
        std::function<void(const void* request)> answer;
    };
    std::unordered_map<std::type_index, Taker> takers_;
};
