#include <QSocketNotifier>
#include <map>
#include <utility>
#include <vector>

#include "platform/windows/app_impl.h"
#include "platform/windows/loop_impl.h"

namespace platform {

namespace {

// One notifier for a descriptor, however many wait for it: Qt forgets one of two. It switches itself off when it fires,
// since nobody reads the descriptor before the caller gets its turn, and a ready one would keep the loop spinning.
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
