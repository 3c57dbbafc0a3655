#pragma once

#include <QCursor>

#include "platform/events.h"

namespace platform {

struct Cursor::Impl {
    QCursor native;
    static const QCursor& of(const Cursor& cursor) { return cursor.impl_->native; }
};

namespace input {
void viewEntered();  // ends Cursor::set
}

}  // namespace platform
