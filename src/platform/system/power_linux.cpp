#include <QtDBus/QtDBus>

#include "platform/desktop.h"

namespace platform {

// Prevents automatic sleep and power-off. Users can still close the lid.
//
// The login service returns a file descriptor, and keeps the machine awake until it is closed. The reply owns the
// descriptor. Nobody waits for it: it comes later.
struct KeepAwake::Impl {
    QDBusPendingCall lock;
};

KeepAwake::KeepAwake(const std::string& why) {
    auto call = QDBusMessage::createMethodCall("org.freedesktop.login1", "/org/freedesktop/login1",
                                               "org.freedesktop.login1.Manager", "Inhibit");
    call << "idle:shutdown"
         << "Morvane" << QString::fromStdString(why) << "block";
    impl_ = std::make_unique<Impl>(Impl{QDBusConnection::systemBus().asyncCall(call)});
}

KeepAwake::~KeepAwake() = default;

}  // namespace platform
