#include <QtDBus/QtDBus>

#include "platform/desktop.h"
#include "platform/system/portal.h"

namespace platform {

// Prevents automatic sleep and power-off. Users can still close the lid.
//
// The login service returns a file descriptor, and keeps the machine awake until it is closed. The reply owns the
// descriptor. Nobody waits for it: it comes later.
//
// GNOME puts the machine to sleep without asking the login service. It asks its session manager, which the portal
// tells.
struct KeepAwake::Impl {
    QDBusPendingCall lock;
    PortalRequest request;
};

KeepAwake::KeepAwake(const std::string& why) {
    auto call = QDBusMessage::createMethodCall("org.freedesktop.login1", "/org/freedesktop/login1",
                                               "org.freedesktop.login1.Manager", "Inhibit");
    call << "idle:shutdown"
         << "Morvane" << QString::fromStdString(why) << "block";
    impl_ = std::make_unique<Impl>(Impl{QDBusConnection::systemBus().asyncCall(call), {}});

    constexpr uint idle = 8;
    QDBusMessage inhibit = makePortalCall("Inhibit.Inhibit");
    inhibit << "" << idle
            << QVariantMap{{"handle_token", impl_->request.token}, {"reason", QString::fromStdString(why)}};
    QDBusConnection::sessionBus().send(inhibit);
}

KeepAwake::~KeepAwake() { impl_->request.close(); }

}  // namespace platform
