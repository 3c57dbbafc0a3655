/*
 * Computes a file's SHA-256 as lowercase hex digits; the result is empty if opening or reading
 * fails.
 */
#include "platform/digest.h"

#include <QCryptographicHash>
#include <QFile>

#include "platform/windows/qt_types.h"

namespace platform {

std::string sha256OfFile(const std::string& path) {
    QFile file(toQt(path));
    QCryptographicHash hash(QCryptographicHash::Sha256);
    if (!file.open(QIODevice::ReadOnly) || !hash.addData(&file)) return {};
    return hash.result().toHex().toStdString();
}

}  // namespace platform
