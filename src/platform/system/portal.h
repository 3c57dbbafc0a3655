// Dialogs that the desktop shows for programs: its "portals", which all Linux desktops share.
#pragma once

#include <QVariantMap>
#include <optional>

namespace platform {

class Window;

// Calls a method such as "FileChooser.OpenFile" and blocks our windows until the user has answered. `title` is left
// out where the method takes none. Nothing: the desktop has no such dialog. An empty map: the user has cancelled.
std::optional<QVariantMap> askDesktop(const QString& method, Window* owner, const std::optional<QString>& title,
                                      QVariantMap options);

}  // namespace platform
