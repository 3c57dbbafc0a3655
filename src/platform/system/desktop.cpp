/*
 * Opens web addresses and local files with the desktop's programs. openUrl first completes the
 * address, then passes it to the opener set by setUrlOpener or, if there is none, to Qt.
 */
#include "platform/desktop.h"

#include <QDesktopServices>
#include <QUrl>
#include <utility>

#include "platform/windows/qt_types.h"

namespace platform {

namespace {

std::function<bool(const std::string&)> testOpener;

bool openWithDesktop(const std::string& address) {
    const QUrl url = address.starts_with('/') ? QUrl::fromLocalFile(toQt(address)) : QUrl(toQt(address));
    return url.isValid() && QDesktopServices::openUrl(url);
}

}  // namespace

bool openUrl(const std::string& addressOrPath) {
    constexpr std::string_view kFile = "file://";
    if (addressOrPath.empty()) return false;
    const bool whole = addressOrPath.starts_with('/') || addressOrPath.find("://") != std::string::npos;
    std::string address = whole ? addressOrPath : "http://" + addressOrPath;
    if (address.starts_with(kFile)) address.erase(0, kFile.size());
    return testOpener ? testOpener(address) : openWithDesktop(address);
}

void setUrlOpener(std::function<bool(const std::string&)> opener) { testOpener = std::move(opener); }

}  // namespace platform
