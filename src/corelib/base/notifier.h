// A list of callbacks that an object calls when something has happened. For a single thread only.
#pragma once

#include <functional>
#include <memory>
#include <utility>
#include <vector>

// Keeps a callback connected until it is destroyed. It may outlive the notifier.
class LConnection {
public:
    LConnection() = default;
    explicit LConnection(std::shared_ptr<bool> connected) : connected_(std::move(connected)) {}
    LConnection(LConnection&&) = default;
    LConnection& operator=(LConnection&& other) noexcept {
        Disconnect();
        connected_ = std::move(other.connected_);
        return *this;
    }
    ~LConnection() { Disconnect(); }

    void Disconnect() {
        if (connected_) *connected_ = false;
        connected_.reset();
    }

private:
    std::shared_ptr<bool> connected_;
};

template <class... Args>
class LNotifier {
public:
    using Callback = std::function<void(Args...)>;

    [[nodiscard]] LConnection Connect(Callback callback) {
        auto connected = std::make_shared<bool>(true);
        slots_->push_back({connected, std::move(callback)});
        return LConnection(std::move(connected));
    }

    // Calls the callbacks in the order in which they were connected. A callback may connect and disconnect others, or
    // destroy the notifier.
    void Notify(Args... args) const {
        const auto slots = slots_;
        for (size_t i = 0, count = slots->size(); i < count; ++i) {
            if (!*(*slots)[i].connected) continue;
            const Callback callback = (*slots)[i].callback;  // a copy, since the callback may add others to the vector
            callback(args...);
        }
        if (slots.use_count() == 2) std::erase_if(*slots, [](const Slot& slot) { return !*slot.connected; });
    }

private:
    struct Slot {
        std::shared_ptr<bool> connected;
        Callback callback;
    };
    std::shared_ptr<std::vector<Slot>> slots_ = std::make_shared<std::vector<Slot>>();
};
