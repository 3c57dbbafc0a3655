// Dialogs that the desktop shows for programs: its "portals", which all Linux desktops share.
#pragma once

#include <QVariantMap>
#include <optional>

namespace platform {

class Window;

struct PortalAnswer {
    enum End : uint { Done, Cancelled, Other } end = Other;  // Other: closed in some way, or it never came up
    QVariantMap results;
};

// Calls a method such as "FileChooser.OpenFile" and blocks our windows until the user has answered. `title` is left
// out where the method takes none. Nothing: the desktop has no such dialog.
std::optional<PortalAnswer> askDesktop(const QString& method, Window* owner, const std::optional<QString>& title,
                                       QVariantMap options);

}  // namespace platform
