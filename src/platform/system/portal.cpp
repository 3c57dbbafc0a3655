/*
 * Turns a portal call, whose answer arrives later as a D-Bus signal, into a function that returns
 * the user's answer. askDesktop() listens for the signal, sends the call, and runs a modal loop on
 * an invisible window. The loop is stopped by the answer, by the service leaving the bus, or by an
 * error of the call; only the first leaves something to return. runDesktopEyedropper() builds on
 * this and unpacks the colour.
 */
#include "platform/system/portal.h"

#include <QtDBus/QtDBus>

#include "platform/loop.h"
#include "platform/panels.h"
#include "platform/system/window_name.h"
#include "platform/windows/window_impl.h"

namespace platform {

namespace {

constexpr char kService[] = "org.freedesktop.portal.Desktop";
constexpr char kRequest[] = "org.freedesktop.portal.Request";
constexpr int kLongestStart = 5000;  // in milliseconds, until the service has accepted the request

// An invisible modal window, which blocks our windows while another program's dialog is open.
class Shade : public Window {
public:
    Shade() : Window({0, 0, 1, 1}, Plain) {
        impl().widget->setAttribute(Qt::WA_DontShowOnScreen);
        setLevel(Level::Modal);
        show(false);
    }
};

}  // namespace

PortalRequest::PortalRequest() {
    static int count = 0;
    token = QString("morvane%1").arg(++count);
    // The service derives the same path from our bus name, so both must agree: ":1.42" becomes
    // "1_42", and the path ends in "1_42/" and the token.
    const QString sender = QDBusConnection::sessionBus().baseService().mid(1).replace('.', '_');
    path = "/org/freedesktop/portal/desktop/request/" + sender + '/' + token;
}

void PortalRequest::close() const {
    QDBusConnection::sessionBus().send(QDBusMessage::createMethodCall(kService, path, kRequest, "Close"));
}

QDBusMessage makePortalCall(const QString& method) {
    // Only the first dot divides: "FileChooser.OpenFile" calls OpenFile on the interface
    // org.freedesktop.portal.FileChooser.
    return QDBusMessage::createMethodCall(kService, "/org/freedesktop/portal/desktop",
                                          "org.freedesktop.portal." + method.section('.', 0, 0),
                                          method.section('.', 1));
}

class PortalListener : public QObject {
    Q_OBJECT
public:
    explicit PortalListener(Window& shade) : shade_(shade) {}
    std::optional<PortalAnswer> answer;

public Q_SLOTS:
    void take(uint end, const QVariantMap& results) {
        // Codes from 2 upwards all become Other. The answer is stored before the loop is stopped,
        // since askDesktop() reads it right afterwards.
        answer = {end < PortalAnswer::Other ? static_cast<PortalAnswer::End>(end) : PortalAnswer::Other, results};
        stopModal(shade_, 1);
    }

private:
    Window& shade_;
};

std::optional<PortalAnswer> askDesktop(const QString& method, Window* owner, const std::optional<QString>& title,
                                       QVariantMap options) {
    static bool isSilent = false;
    QDBusConnection session = QDBusConnection::sessionBus();
    // Once a call has run into the time limit, later ones give up here, so that users don't wait
    // five seconds each time.
    if (isSilent || !session.isConnected()) return {};

    // The user's answer comes as a signal from the object of the request. It may come before the call has returned, so
    // we connect to it first.
    const PortalRequest request;
    options["handle_token"] = request.token;

    const auto shade = makeRef<Shade>();
    PortalListener listener(*shade);
    session.connect(kService, request.path, kRequest, "Response", &listener, SLOT(take(uint, QVariantMap)));
    // Without the service, no answer would come, and the modal loop would keep our windows
    // blocked.
    const QDBusServiceWatcher crash(kService, session, QDBusServiceWatcher::WatchForUnregistration);
    QObject::connect(&crash, &QDBusServiceWatcher::serviceUnregistered, [&] { stopModal(*shade, 1); });

    QDBusMessage call = makePortalCall(method);
    // Must live until the dialog is over, since its destructor makes the name invalid.
    const WindowName ownerName(owner);
    call << ownerName.text();
    if (title) call << *title;
    call << options;
    const QDBusPendingCallWatcher taken(session.asyncCall(call, kLongestStart));
    QObject::connect(&taken, &QDBusPendingCallWatcher::finished, [&] {
        isSilent = taken.error().type() == QDBusError::NoReply;
        // Success only means that the request was accepted, so the loop then goes on until the
        // signal comes.
        if (taken.isError()) stopModal(*shade, 1);
    });
    runModal(*shade);
    shade->close();
    if (!listener.answer) request.close();  // the dialog could still appear
    return listener.answer;
}

// True means that the desktop has dealt with it, even if the user cancelled, which leaves `picked`
// unchanged. False means that no colour could be asked for this way.
bool runDesktopEyedropper(Window* owner, std::optional<Colour>& picked) {
    if (!isWayland()) return false;
    const std::optional<PortalAnswer> answer = askDesktop("Screenshot.PickColor", owner, {}, {});
    if (!answer || answer->end == PortalAnswer::Other) return false;
    if (answer->end == PortalAnswer::Cancelled) return true;
    double parts[3] = {};
    const auto colour = answer->results["color"].value<QDBusArgument>();
    colour.beginStructure();
    for (double& part : parts) colour >> part;
    colour.endStructure();
    picked = Colour{static_cast<float>(parts[0]), static_cast<float>(parts[1]), static_cast<float>(parts[2])};
    return true;
}

}  // namespace platform

#include "portal.moc"
