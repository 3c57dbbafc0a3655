#include <QtDBus/QtDBus>

#include "platform/desktop.h"

namespace platform {

// Going to sleep by itself and power-off are refused; the user can still close the lid.
//
// The login service hands out a descriptor and holds the machine awake until its last copy is closed: the reply owns
// it, and it comes while the caller goes on.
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
