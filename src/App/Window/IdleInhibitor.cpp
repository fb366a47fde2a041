#include "IdleInhibitor.h"

#include <qpa/qplatformnativeinterface.h>
#include <wayland-client.h>
#include <xcb/xcb.h>
#include <QGuiApplication>
#include <QTimer>

#include <cstring>

namespace Tavu {

namespace {

/// Resets the X server's idle time again and again. The server's own screen saver goes by that time, and so do the
/// desktop's programs that lock the screen.
class X11Inhibitor {
public:
    explicit X11Inhibitor(xcb_connection_t* connection) {
        const auto tell = [connection] {
            xcb_force_screen_saver(connection, XCB_SCREEN_SAVER_RESET);
            xcb_flush(connection);
        };
        timer_.callOnTimeout(tell);
        timer_.start(std::chrono::seconds(10));
        tell();
    }

private:
    QTimer timer_;
};

// Two interfaces of the Wayland protocol "idle inhibit", version 1, which few compositors lack.
extern const wl_interface inhibitorInterface;
const wl_interface* newInhibitor[] = {&inhibitorInterface, &wl_surface_interface};
const wl_message destruction{"destroy", "", nullptr};
const wl_message managerRequests[] = {destruction, {"create_inhibitor", "no", newInhibitor}};
const wl_interface managerInterface{"zwp_idle_inhibit_manager_v1", 1, 2, managerRequests, 0, nullptr};
const wl_interface inhibitorInterface{"zwp_idle_inhibitor_v1", 1, 1, &destruction, 0, nullptr};

void Destroy(wl_proxy* object) {
    constexpr uint32_t destroy = 0;
    if (object) wl_proxy_marshal_flags(object, destroy, nullptr, 1, WL_MARSHAL_FLAG_DESTROY);
}

/// The compositor leaves the display on while it shows this surface.
class WaylandInhibitor {
public:
    WaylandInhibitor(wl_display* display, wl_surface* surface)
        : surface_(surface), registry_(wl_display_get_registry(display)) {
        static constexpr wl_registry_listener listener{&WaylandInhibitor::OnGlobal,
                                                       [](void*, wl_registry*, uint32_t) {}};
        wl_registry_add_listener(registry_, &listener, this);
        wl_display_flush(display);
    }
    WaylandInhibitor(const WaylandInhibitor&) = delete;
    ~WaylandInhibitor() {
        Destroy(inhibitor_);
        Destroy(manager_);
        wl_registry_destroy(registry_);
    }

private:
    static void OnGlobal(void* inhibitor, wl_registry* registry, uint32_t name, const char* interface, uint32_t) {
        auto& self = *static_cast<WaylandInhibitor*>(inhibitor);
        if (self.manager_ || std::strcmp(interface, managerInterface.name) != 0) return;
        self.manager_ = static_cast<wl_proxy*>(wl_registry_bind(registry, name, &managerInterface, 1));
        constexpr uint32_t createInhibitor = 1;
        self.inhibitor_ =
            wl_proxy_marshal_flags(self.manager_, createInhibitor, &inhibitorInterface, 1, 0, nullptr, self.surface_);
    }

    wl_surface* const surface_;
    wl_registry* const registry_;
    wl_proxy* manager_ = nullptr;
    wl_proxy* inhibitor_ = nullptr;
};

}  // namespace

std::shared_ptr<const void> InhibitIdleness(QWindow& window) {
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (x11 && x11->connection()) return std::make_shared<X11Inhibitor>(x11->connection());

    auto* native = qGuiApp->platformNativeInterface();
    auto* display = static_cast<wl_display*>(native->nativeResourceForIntegration("wl_display"));
    auto* surface = static_cast<wl_surface*>(native->nativeResourceForWindow("surface", &window));
    return display && surface ? std::make_shared<WaylandInhibitor>(display, surface) : nullptr;
}

}  // namespace Tavu
