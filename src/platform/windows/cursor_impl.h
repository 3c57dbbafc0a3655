#pragma once

#include <QCursor>

#include "platform/events.h"

namespace platform {

struct Cursor::Impl {
    QCursor native;
    static const QCursor& of(const Cursor& cursor) { return cursor.impl_->native; }
};

namespace input {
void viewEntered();  // called when the pointer enters a view; ends the effect of Cursor::set
}

}  // namespace platform
