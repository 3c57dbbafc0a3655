// Handles drags that come from other programs.
#pragma once

class QEvent;
class QObject;

namespace platform {

bool takeDrag(const QObject* nativeWindow, QEvent& event);  // false if the event doesn't belong to a drag

}  // namespace platform
