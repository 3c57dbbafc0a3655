#include "platform/promised_files.h"

#include <QGuiApplication>
#include <QUrl>
#include <algorithm>
#include <chrono>

#include <X11/Xatom.h>  // after Qt: it defines common words as macros
#include <X11/Xlib.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "platform/clipboard.h"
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

// Returns true if the program has saved the file, or is probably still doing so because it needs longer than Qt waits.
bool letSave(Display* x11, const platform::DragInfo& drag) {
    constexpr std::chrono::seconds kPatience(4);  // Qt waits for five
    const auto start = std::chrono::steady_clock::now();
    const std::string answer = drag.data(0, kDirectSave);
    if (!answer.empty()) return answer[0] == 'S';
    const bool isRunning = XGetSelectionOwner(x11, XInternAtom(x11, "XdndSelection", False)) != None;
    return isRunning && std::chrono::steady_clock::now() - start > kPatience;
}

}  // namespace

bool platform::promisesFiles(const DragInfo& drag) {
    return display() && drag.paths.empty() && !drag.formats.empty() &&
           std::ranges::find(drag.formats[0], kDirectSave) != drag.formats[0].end();
}

bool platform::takePromisedFiles(const DragInfo& drag, const std::string& folder) {
    Display* const x11 = display();
    const ::Window source = input::lastDragSource();
    const std::string name = x11 && source ? GetFileName(promisedName(x11, source)) : "";
    if (!CheckFileNameMessage(name).empty()) return false;
    const std::string path = JoinPath(folder, name);

    const QByteArray address = QUrl::fromLocalFile(toQt(path)).toEncoded();
    XChangeProperty(x11, source, XInternAtom(x11, kDirectSave, False), XInternAtom(x11, "text/plain", False), 8,
                    PropModeReplace, reinterpret_cast<const unsigned char*>(address.data()),
                    static_cast<int>(address.size()));
    if (letSave(x11, drag)) return true;
    // Programs that can't save the file, or not in our folder, offer its content.
    const std::string content = drag.data(0, kContent);
    return !content.empty() && WriteWholeFile(path, content);
}
