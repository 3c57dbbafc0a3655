#pragma once

class QEvent;
class QObject;

namespace platform {

bool deliver(QObject* receiver, QEvent* event);  // as Qt does, past input::filter
void bury(QObject* object);                      // deletes it once no event of Qt's can be in it any more
void windowClosed();                             // perhaps the last one

}  // namespace platform
