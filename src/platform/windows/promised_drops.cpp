#include "platform/windows/promised_drops.h"

#include <QGuiApplication>
#include <QMimeData>
#include <QUrl>

#include <X11/Xatom.h>  // after Qt: it defines common words as macros
#include <X11/Xlib.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "platform/windows/input.h"
#include "platform/windows/qt_types.h"

namespace {

constexpr char kDirectSave[] = "XdndDirectSave0", kContent[] = "application/octet-stream";
constexpr long kLongestName = 255;

Display* display() {
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->display() : nullptr;
}

// The name is a property of the window from which the file is dragged.
std::string promisedName(Display* x11, Window source) {
    Atom type = 0;
    int bits = 0;
    unsigned long length = 0, rest = 0;
    unsigned char* value = nullptr;
    XGetWindowProperty(x11, source, XInternAtom(x11, kDirectSave, False), 0, (kLongestName + 3) / 4, False,
                       AnyPropertyType, &type, &bits, &length, &rest, &value);
    std::string name;
    if (value && bits == 8 && rest == 0) name.assign(reinterpret_cast<const char*>(value), length);
    if (value) XFree(value);
    return name;
}

}  // namespace

bool platform::promisesFile(const QMimeData& data) { return display() && data.hasFormat(kDirectSave); }

std::string platform::receivePromisedFile(const QMimeData& data, const std::string& folder) {
    Display* const x11 = display();
    const ::Window source = input::lastDragSource();
    const std::string name = x11 && source ? GetFileName(promisedName(x11, source)) : "";
    if (!CheckFileNameMessage(name).empty()) return {};
    const std::string path = MakeUniquePath(folder, FileTitle(name), PathExtension(name));

    const QByteArray address = QUrl::fromLocalFile(toQt(path)).toEncoded();
    XChangeProperty(x11, source, XInternAtom(x11, kDirectSave, False), XInternAtom(x11, "text/plain", False), 8,
                    PropModeReplace, reinterpret_cast<const unsigned char*>(address.data()),
                    static_cast<int>(address.size()));
    // The answer is S for a file that was saved. Programs that can't save it, or not in our folder, offer its content.
    if (data.data(kDirectSave) == "S" && FileExists(path)) return path;
    const QByteArray content = data.data(kContent);
    const bool isWritten =
        !content.isEmpty() && WriteWholeFile(path, {content.data(), static_cast<size_t>(content.size())});
    return isWritten ? path : "";
}
