/*
 * Exchanges plain text between the system clipboard and UTF-8 strings.
 */
#include "platform/clipboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

#include "platform/windows/qt_types.h"

namespace platform {

std::optional<std::string> clipboardText() {
    const QMimeData* const data = QGuiApplication::clipboard()->mimeData();
    if (!data || !data->hasText()) return {};
    const QString text = data->text();
    // Without a 0, indexOf returns -1, and left(-1) keeps the whole text.
    return fromQt(text.left(text.indexOf(QChar())));  // some programs add a 0 at the end
}

void setClipboardText(const std::string& text) { QGuiApplication::clipboard()->setText(toQt(text)); }

}  // namespace platform
