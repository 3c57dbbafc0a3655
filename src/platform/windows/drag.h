// Drags that other programs bring.
#pragma once

class QEvent;
class QObject;

namespace platform {

bool takeDrag(const QObject* nativeWindow, QEvent& event);  // false: the event isn't one of a drag

}  // namespace platform
