#pragma once

class QEvent;
class QObject;

namespace platform {

bool deliver(QObject* receiver, QEvent* event);  // delivers the event as Qt does, without input::filter
void bury(QObject* object);  // deletes the object as soon as no function of Qt can still be using it
void windowClosed();         // called after a window was closed; the program quits after the last one

}  // namespace platform
