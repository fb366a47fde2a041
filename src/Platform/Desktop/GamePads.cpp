#include "GamePads.h"

#include <Platform/Process/LoadedLibrary.h>

#include <libmanette.h>
#include <linux/input-event-codes.h>

#include <optional>
#include <set>

namespace Platform {

namespace {

using Button = GamePads::Button;

struct ManetteLibrary : LoadedLibrary {
    /// Without it there are no game pads.
    static const ManetteLibrary& Get() {
        static const ManetteLibrary library;
        return library;
    }

    template <class Source, class Event, class Listener>
    void Connect(Source* source, const char* signal, void (*slot)(Source*, Event*, Listener*),
                 Listener* listener) const {
        connect(source, signal, G_CALLBACK(slot), listener, nullptr, GConnectFlags(0));
    }
    void Disconnect(void* source, void* listener) const {
        disconnect(source, G_SIGNAL_MATCH_DATA, 0, 0, nullptr, nullptr, listener);
    }

    decltype(manette_monitor_new)* const newMonitor = Find("manette_monitor_new");
    decltype(manette_monitor_iterate)* const iterate = Find("manette_monitor_iterate");
    decltype(manette_monitor_iter_next)* const next = Find("manette_monitor_iter_next");
    decltype(manette_monitor_iter_free)* const freeIterator = Find("manette_monitor_iter_free");
    decltype(manette_event_get_button)* const getButton = Find("manette_event_get_button");
    decltype(manette_event_get_absolute)* const getAbsolute = Find("manette_event_get_absolute");
    decltype(manette_event_get_hat)* const getHat = Find("manette_event_get_hat");
    void* (*const ref)(void*) = Find("g_object_ref");
    void (*const unref)(void*) = Find("g_object_unref");

private:
    ManetteLibrary() : LoadedLibrary("libmanette-0.2.so.0") {}

    decltype(g_signal_connect_data)* const connect = Find("g_signal_connect_data");
    decltype(g_signal_handlers_disconnect_matched)* const disconnect = Find("g_signal_handlers_disconnect_matched");
};

std::optional<Button> ButtonOf(guint16 code) {
    using enum Button;
    switch (code) {
        case BTN_DPAD_UP: return Up;
        case BTN_DPAD_DOWN: return Down;
        case BTN_DPAD_LEFT: return Left;
        case BTN_DPAD_RIGHT: return Right;
        case BTN_A: return A;
        case BTN_B: return B;
        case BTN_WEST: return X;  // by its position: the kernel's BTN_X is another button
        case BTN_START: return Menu;
        case BTN_TL: return LeftShoulder;
        case BTN_TR: return RightShoulder;
        default: return std::nullopt;
    }
}

/// The buttons that the lower and the upper end of a stick's or directional pad's axis count as.
std::optional<std::pair<Button, Button>> ButtonsOfAxis(guint16 code) {
    using enum Button;
    switch (code) {
        case ABS_X:
        case ABS_HAT0X: return {{Left, Right}};
        case ABS_Y:
        case ABS_HAT0Y: return {{Up, Down}};
        case ABS_RX: return {{RightStickLeft, RightStickRight}};
        default: return std::nullopt;
    }
}

}  // namespace

/// A game pad that is plugged in.
class GamePads::Pad {
public:
    Pad(GamePads& pads, ManetteDevice* device)
        : pads_(pads), device_(static_cast<ManetteDevice*>(library_.ref(device))) {
        const auto connect = [&](const char* signal, void (*slot)(ManetteDevice*, ManetteEvent*, Pad*)) {
            library_.Connect(device_.get(), signal, slot, this);
        };
        connect("button-press-event",
                [](ManetteDevice*, ManetteEvent* event, Pad* pad) { pad->OnButton(event, true); });
        connect("button-release-event",
                [](ManetteDevice*, ManetteEvent* event, Pad* pad) { pad->OnButton(event, false); });
        connect("absolute-axis-event", [](ManetteDevice*, ManetteEvent* event, Pad* pad) {
            guint16 axis = 0;
            double value = 0;
            if (pad->library_.getAbsolute(event, &axis, &value)) pad->OnAxis(axis, value);
        });
        connect("hat-axis-event", [](ManetteDevice*, ManetteEvent* event, Pad* pad) {
            guint16 axis = 0;
            gint8 value = 0;
            if (pad->library_.getHat(event, &axis, &value)) pad->OnAxis(axis, value);
        });
    }
    Pad(const Pad&) = delete;
    ~Pad() {
        library_.Disconnect(device_.get(), this);
        const auto held = std::exchange(held_, {});
        for (const Button button : held) emit pads_.changed(button, false);
    }

private:
    void OnButton(ManetteEvent* event, bool isPressed) {
        guint16 code = 0;
        if (!library_.getButton(event, &code)) return;
        if (const auto button = ButtonOf(code)) Set(*button, isPressed);
    }

    /// An axis that counts as pressed has to come well back before it counts as released: a stick is never still.
    void OnAxis(guint16 code, double value) {
        const auto buttons = ButtonsOfAxis(code);
        if (!buttons) return;
        std::optional<Button>& present = tilted_[code];
        const auto isPressed = [&](Button button, double way) { return way > (present == button ? 0.4 : 0.6); };
        std::optional<Button> next;
        if (isPressed(buttons->first, -value)) next = buttons->first;
        else if (isPressed(buttons->second, value)) next = buttons->second;

        const auto last = std::exchange(present, next);
        if (last == next) return;
        if (last) Set(*last, false);
        if (next) Set(*next, true);
    }

    void Set(Button button, bool isPressed) {
        const bool isNew = isPressed ? held_.insert(button).second : held_.erase(button) > 0;
        if (isNew) emit pads_.changed(button, isPressed);
    }

    const ManetteLibrary& library_ = ManetteLibrary::Get();
    GamePads& pads_;
    const std::unique_ptr<ManetteDevice, Unref> device_;
    std::map<guint16, std::optional<Button>> tilted_;  ///< the button that each axis counts as
    std::set<Button> held_;
};

void GamePads::Unref::operator()(void* object) const { ManetteLibrary::Get().unref(object); }

GamePads::GamePads() = default;

GamePads::~GamePads() {
    if (monitor_) ManetteLibrary::Get().Disconnect(monitor_.get(), this);
}

void GamePads::Open() {
    const auto& library = ManetteLibrary::Get();
    if (monitor_ || !library) return;
    monitor_.reset(library.newMonitor());
    const auto connect = [&](const char* signal, void (*slot)(ManetteMonitor*, ManetteDevice*, GamePads*)) {
        library.Connect(monitor_.get(), signal, slot, this);
    };
    connect("device-connected", [](ManetteMonitor*, ManetteDevice* device, GamePads* pads) { pads->Add(device); });
    connect("device-disconnected",
            [](ManetteMonitor*, ManetteDevice* device, GamePads* pads) { pads->pads_.erase(device); });

    ManetteMonitorIter* all = library.iterate(monitor_.get());
    for (ManetteDevice* device = nullptr; library.next(all, &device);) Add(device);
    library.freeIterator(all);
}

void GamePads::Add(ManetteDevice* device) { pads_.try_emplace(device, std::make_unique<Pad>(*this, device)); }

}  // namespace Platform
