/*
 * Builds the text that a portal call passes as its parent window. Under X11 this is just the
 * window's number. Under Wayland the desktop has to issue a name, so Export finds the exporter
 * service, hands it the window's surface and waits for the reply. The name holds only as long as
 * the exported object, so WindowName keeps the Export for its whole life.
 */
#include "platform/system/window_name.h"

#include <QGuiApplication>
#include <QWindow>
#include <string_view>

#include <qpa/qplatformnativeinterface.h>
#include <wayland-client.h>

#include "platform/windows/window_impl.h"

namespace platform {

namespace {

// The part that we need of the Wayland protocol "xdg foreign", version 2.
extern const wl_interface kExported;
const wl_interface* nothing[] = {nullptr};
// One entry for each letter of the signature "no": the type of the new object, then that of the
// object passed.
const wl_interface* exportTypes[] = {&kExported, &wl_surface_interface};
const wl_message exporterCalls[] = {{"destroy", "", nothing}, {"export_toplevel", "no", exportTypes}};
const wl_message exportedCalls[] = {{"destroy", "", nothing}}, exportedEvents[] = {{"handle", "s", nothing}};
const wl_interface kExporter = {"zxdg_exporter_v2", 1, 2, exporterCalls, 0, nullptr};
const wl_interface kExported = {"zxdg_exported_v2", 1, 1, exportedCalls, 1, exportedEvents};
// The values are the positions in the arrays of calls above, and must stay in step with them.
// Destroy is 0 for both interfaces.
enum Call : uint32_t { Destroy, ExportWindow };

void destroy(wl_proxy* proxy) {
    // The flag also frees the proxy on our side once the call is queued.
    if (proxy) wl_proxy_marshal_flags(proxy, Destroy, nullptr, 1, WL_MARSHAL_FLAG_DESTROY);
}

}  // namespace

// Gets a name for the window from the desktop. Uses its own event queue; meanwhile, Qt's events wait in theirs.
class WindowName::Export {
public:
    Export(wl_display* display, wl_surface* surface) : queue_(wl_display_create_queue(display)) {
        // New objects inherit the queue of the object that creates them. The wrapper gives the
        // registry our queue while the display keeps its own; the exporter and the exported window
        // then inherit ours in turn.
        auto* const ours = static_cast<wl_display*>(wl_proxy_create_wrapper(display));
        wl_proxy_set_queue(reinterpret_cast<wl_proxy*>(ours), queue_);
        wl_registry* const services = wl_display_get_registry(ours);
        wl_proxy_wrapper_destroy(ours);
        constexpr static wl_registry_listener kFound = {find, [](void*, wl_registry*, uint32_t) {}};
        wl_registry_add_listener(services, &kFound, this);
        // When this returns, find() has been called for each service that was announced.
        wl_display_roundtrip_queue(display, queue_);
        wl_registry_destroy(services);
        // This desktop doesn't offer the protocol, so the name stays empty.
        if (!exporter_) return;

        exported_ = wl_proxy_marshal_flags(exporter_, ExportWindow, &kExported, 1, 0, nullptr, surface);
        using Listener = void (*)();
        // libwayland keeps the pointer to this array, so it must outlive the call. It has one
        // function for each event, in their order.
        static Listener named[] = {reinterpret_cast<Listener>(takeName)};
        wl_proxy_add_listener(exported_, named, this);
        wl_display_roundtrip_queue(display, queue_);
    }
    ~Export() {
        // The queue goes last, since both proxies are attached to it.
        destroy(exported_);
        destroy(exporter_);
        wl_event_queue_destroy(queue_);
    }
    Export(const Export&) = delete;
    Export& operator=(const Export&) = delete;

    QString name;

private:
    static void find(void* self, wl_registry* services, uint32_t number, const char* service, uint32_t) {
        if (service != std::string_view(kExporter.name)) return;
        static_cast<Export*>(self)->exporter_ =
            static_cast<wl_proxy*>(wl_registry_bind(services, number, &kExporter, 1));
    }
    // Copies the text, which libwayland releases after the callback.
    static void takeName(void* self, wl_proxy*, const char* name) { static_cast<Export*>(self)->name = name; }

    wl_event_queue* const queue_;
    wl_proxy *exporter_ = nullptr, *exported_ = nullptr;
};

WindowName::WindowName(const Window* window) {
    if (!window || !window->isVisible()) return;
    if (QGuiApplication::platformName() == "xcb") {
        // In hexadecimal: the window 60817415 becomes "x11:3a00007".
        text_ = "x11:" + QString::number(window->impl().widget->winId(), 16);
        return;
    }
    QWindow* const native = window->impl().widget->windowHandle();
    if (!isWayland() || native->parent()) return;  // only top-level windows can have a name
    QPlatformNativeInterface& qt = *QGuiApplication::platformNativeInterface();
    auto* const display = static_cast<wl_display*>(qt.nativeResourceForIntegration("wl_display"));
    auto* const surface = static_cast<wl_surface*>(qt.nativeResourceForWindow("surface", native));
    if (!display || !surface) return;
    export_ = std::make_unique<Export>(display, surface);
    if (!export_->name.isEmpty()) text_ = "wayland:" + export_->name;
}

WindowName::~WindowName() = default;

}  // namespace platform
