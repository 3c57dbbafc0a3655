// Calls the desktop's portals: dialogs that the desktop shows for programs, for example to choose a file. All Linux
// desktops offer them in the same way, over D-Bus.
#pragma once

#include <QVariantMap>
#include <optional>

class QDBusMessage;

namespace platform {

class Window;

struct PortalAnswer {
    // Other: the dialog was closed in another way, or never shown.
    enum End : uint { Done, Cancelled, Other } end = Other;
    QVariantMap results;
};

// The desktop keeps an object for each call. We choose the token at the end of its path, and pass it as the option
// "handle_token".
struct PortalRequest {
    PortalRequest();
    void close() const;  // ends what was asked for

    QString token, path;
};
QDBusMessage makePortalCall(const QString& method);  // such as "FileChooser.OpenFile", still without arguments

// Calls a portal method, such as "FileChooser.OpenFile", and blocks our windows until the user has answered. `title` is
// empty for methods that don't take one. Returns nothing if the desktop has no such dialog.
std::optional<PortalAnswer> askDesktop(const QString& method, Window* owner, const std::optional<QString>& title,
                                       QVariantMap options);

}  // namespace platform
