#include <QSocketNotifier>
#include <map>
#include <utility>
#include <vector>

#include "platform/windows/app_impl.h"
#include "platform/windows/loop_impl.h"

namespace platform {

namespace {

// Each descriptor has a single notifier, even if several objects wait for it, since Qt ignores a second one. The
// notifier switches itself off when the descriptor is ready. Otherwise the loop would be notified again and again,
// since the caller can read the descriptor only after the loop has returned.
struct Watch {
    std::unique_ptr<QSocketNotifier> notifier;
    int users = 0;
};
using Key = std::pair<int, bool>;
std::map<Key, Watch>& watches() {
    static std::map<Key, Watch> instance;
    return instance;
}

void watch(Key key) {
    Watch& watch = watches()[key];
    if (watch.users++ > 0) return;
    watch.notifier =
        std::make_unique<QSocketNotifier>(key.first, key.second ? QSocketNotifier::Write : QSocketNotifier::Read);
    QSocketNotifier* const notifier = watch.notifier.get();
    QObject::connect(notifier, &QSocketNotifier::activated, notifier, [notifier] { notifier->setEnabled(false); });
}

void unwatch(Key key) {
    const auto found = watches().find(key);
    if (--found->second.users > 0) return;
    found->second.notifier->setEnabled(false);
    bury(found->second.notifier.release());
    watches().erase(found);
}

}  // namespace

struct FdWait::Impl {
    std::vector<Key> keys;
};

FdWait::FdWait(std::span<const Item> items) : impl_(std::make_unique<Impl>()) {
    for (const Item& item : items) {
        if (item.fd >= 0) impl_->keys.emplace_back(item.fd, item.write);
    }
    for (const Key& key : impl_->keys) watch(key);
}

FdWait::~FdWait() {
    for (const Key& key : impl_->keys) unwatch(key);
}

void loop::watchDescriptors() {
    for (const auto& [key, watch] : watches()) watch.notifier->setEnabled(true);
}

}  // namespace platform
