#include "MediaKeys.h"

#include "IMusicPlayer.h"
#include "MediaWidget.h"
#include "RemoteControlTarget.h"

#include <App/Window/AcceleratorDispatcher.h>
#include <App/Window/GamePadKeys.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/OtherPlayers/PlayerActivity.h>
#include <Foundation/Pages/IPageBase.h>
#include <Foundation/Pages/IRemoteControlTarget.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Timelines/RepeatType.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <QKeyEvent>

namespace Tavu {

namespace {

constexpr TavuNet::Log mediaKeysLog{"MediaControlEventFacet"};
constexpr int playerPriority = 100;

using Target = IRemoteControlTarget;
using TavuNet::MediaType;

struct MediaCommand {
    const char* button;
    const char* name;
    std::optional<PlayerOrder::Any> order;  ///< none for a command about pages
    Async::Task<> (*go)(Target& page) = nullptr;
};

namespace MediaCommands {

using namespace PlayerOrder;

const MediaCommand play{"Play", "PlayAsync", Play{"nowplaying"}};
const MediaCommand pause{"Pause", "PauseAsync", Pause()};
const MediaCommand toggle{"PlayPauseToggle", "TogglePlayPauseAsync", TogglePlayPause()};
const MediaCommand stop{"Stop", "StopAsync", Stop()};
const MediaCommand next{"Next", "SkipNextAsync", SkipNext()};
const MediaCommand previous{"Previous", "SkipPreviousAsync", SkipPrevious()};
const MediaCommand stepForward{"Step forward", "StepForwardAsync", StepForward()};
const MediaCommand stepBack{"Step back", "StepBackAsync", StepBack()};
const MediaCommand fastForward{"FastForward", "FastForwardAsync", FastForward()};
const MediaCommand rewind{"Rewind", "RewindAsync", Rewind()};
const MediaCommand shuffle{"Shuffle", "SetShuffleAsync", SetShuffle{ShuffleType::Toggle}};
const MediaCommand repeat{"Repeat", "SetRepeatAsync", SetRepeat{TavuNet::RepeatType::Next}};
const MediaCommand channelUp{"ChannelUp", "ChannelUpAsync", {}, [](Target& page) { return page.ChannelUpAsync(); }};
const MediaCommand channelDown{
    "ChannelDown", "ChannelDownAsync", {}, [](Target& page) { return page.ChannelDownAsync(); }};
const MediaCommand back{"Back", "BackAsync", {}, [](Target& page) { return page.BackAsync(); }};
const MediaCommand home{"Home", "HomeAsync", {}, [](Target& page) {
                            TavuNet::LogExceptionIfFaulted(page.ObeyAsync(Stop(), {}));  // which may leave the page
                            return page.HomeAsync();
                        }};

}  // namespace MediaCommands

enum class Where { Anywhere, OnPlayerPages, WithMusic };

bool IsMusicPlaying() {
    const auto* music = IMusicPlayer::GetHeard();
    return music && music->IsPlaying();
}

/// Shortcuts `WithMusic` work on every page while music plays. Otherwise Ctrl+T plays the trailer of a film. `page` is
/// null until the user has signed in.
bool Holds(Where where, const IPageBase* page) {
    if (where == Where::Anywhere || !page) return where == Where::Anywhere;
    return page->IsMediaPlayerPage() || (where == Where::WithMusic && IsMusicPlaying());
}

struct MediaShortcut {
    int key;
    Qt::KeyboardModifiers modifiers;
    Where where;
    const MediaCommand& command;
};

const MediaShortcut mediaShortcuts[] = {
    {Qt::Key_MediaPlay, Qt::NoModifier, Where::Anywhere, MediaCommands::toggle},  // keyboards have one key for both
    {Qt::Key_MediaPause, Qt::NoModifier, Where::Anywhere, MediaCommands::pause},
    {Qt::Key_MediaTogglePlayPause, Qt::NoModifier, Where::Anywhere, MediaCommands::toggle},
    {Qt::Key_MediaStop, Qt::NoModifier, Where::Anywhere, MediaCommands::stop},
    {Qt::Key_MediaNext, Qt::NoModifier, Where::Anywhere, MediaCommands::next},
    {Qt::Key_MediaPrevious, Qt::NoModifier, Where::Anywhere, MediaCommands::previous},
    {Qt::Key_AudioForward, Qt::NoModifier, Where::Anywhere, MediaCommands::fastForward},
    {Qt::Key_AudioRewind, Qt::NoModifier, Where::Anywhere, MediaCommands::rewind},
    {Qt::Key_ChannelUp, Qt::NoModifier, Where::Anywhere, MediaCommands::channelUp},
    {Qt::Key_ChannelDown, Qt::NoModifier, Where::Anywhere, MediaCommands::channelDown},
    {Key_StepForward, Qt::NoModifier, Where::Anywhere, MediaCommands::stepForward},
    {Key_StepBack, Qt::NoModifier, Where::Anywhere, MediaCommands::stepBack},

    {Qt::Key_T, Qt::ControlModifier, Where::WithMusic, MediaCommands::repeat},
    {Qt::Key_PageUp, Qt::NoModifier, Where::OnPlayerPages, MediaCommands::previous},  // elsewhere they scroll
    {Qt::Key_PageDown, Qt::NoModifier, Where::OnPlayerPages, MediaCommands::next},
    {Qt::Key_Space, Qt::NoModifier, Where::OnPlayerPages, MediaCommands::toggle},
    {Qt::Key_P, Qt::NoModifier, Where::OnPlayerPages, MediaCommands::toggle},
    {Qt::Key_X, Qt::NoModifier, Where::OnPlayerPages, MediaCommands::stop},
    {Qt::Key_B, Qt::NoModifier, Where::OnPlayerPages, MediaCommands::back},
    {Qt::Key_H, Qt::NoModifier, Where::OnPlayerPages, MediaCommands::home},

    {Qt::Key_B, Qt::ControlModifier, Where::Anywhere, MediaCommands::rewind},
    {Qt::Key_F, Qt::ControlModifier, Where::Anywhere, MediaCommands::fastForward},
    {Qt::Key_P, Qt::ControlModifier, Where::Anywhere, MediaCommands::toggle},
    {Qt::Key_S, Qt::ControlModifier, Where::Anywhere, MediaCommands::stop},
    {Qt::Key_H, Qt::ControlModifier, Where::Anywhere, MediaCommands::shuffle},
    {Qt::Key_B, Qt::ControlModifier | Qt::ShiftModifier, Where::Anywhere, MediaCommands::previous},
    {Qt::Key_F, Qt::ControlModifier | Qt::ShiftModifier, Where::Anywhere, MediaCommands::next},
};

bool IsPaused(MediaType type) {
    using TavuNet::TimelineState;
    if (type == MediaType::Video) return StateOnPlayer(type) == TimelineState::Paused;
    const auto* music = IMusicPlayer::GetHeard();
    return music && music->GetMediaTimelineData({}).playState == TimelineState::Paused;
}

/// While music plays, or a video on the selected player, the key for Play and Pause pauses it, also on the page of a
/// film, which it would start otherwise, and over photos, whose slideshow has the keys of player pages. The next press
/// on that page lets it continue, unless something else was started since. In the preferences, users can choose that
/// this key is for what they have selected. Returns none when the page decides.
Target::Type FindMeant(const MediaShortcut& shortcut, const RemoteControlTarget& page, MediaKeys::Paused& paused) {
    const bool isPlayer = page.IsMusicPlayerPage() || page.Rules().own.Has(PlayerOrder::SetVolume());
    if (&shortcut.command != &MediaCommands::toggle || shortcut.where == Where::OnPlayerPages || isPlayer ||
        Preferences::Current()->RemoteControlPlayItems())
        return {};
    const auto before = std::exchange(paused, {});
    if (IsMusicPlaying()) paused = {&page, MediaType::Music};
    else if (before.page == &page && IsPaused(*before.type)) return before.type;
    else if (IsPlaying(StateOnPlayer(MediaType::Video))) paused = {&page, MediaType::Video};
    return paused.type;
}

constexpr auto silencing =
    PlayerOrder::Kinds::Of<PlayerOrder::Pause, PlayerOrder::TogglePlayPause, PlayerOrder::Stop>();

/// `type` says which player is meant.
Async::Task<> CarryOutAsync(MediaCommand command, Target::Type type) {
    auto* page = dynamic_cast<Target*>(PageNavigation::Current());
    if (!page || TavuNet::TavuServerManager::Current()->MyTavuAccount().isLocked) {
        // Until the user has signed in or entered the PIN, people may only silence what plays.
        if (!command.order || !silencing.Has(*command.order)) co_return;
        command = MediaCommands::pause;
    }
    mediaKeysLog.Verbose("{0} pressed", command.button);
    if (!page) {  // music may have gone on since the window was closed
        if (auto* music = IMusicPlayer::Current()) music->Obey(*command.order);
        co_return;
    }
    try {
        co_await (command.order ? page->ObeyAsync(*command.order, type) : command.go(*page));
    } catch (const std::exception&) {
        if (TavuNet::IsOperationCanceledException(std::current_exception())) co_return;
        mediaKeysLog.Error("{0} threw {1}", command.name, TavuNet::GetTypesAndMessage());
    }
}

const MediaCommand& CommandOf(Platform::MediaControls::Button button) {
    using enum Platform::MediaControls::Button;
    switch (button) {
        case Play: return MediaCommands::play;
        case Pause: return MediaCommands::pause;
        case PlayPause: return MediaCommands::toggle;
        case Stop: return MediaCommands::stop;
        case Next: return MediaCommands::next;
        case Previous: return MediaCommands::previous;
    }
    Q_UNREACHABLE();
}

}  // namespace

MediaKeys::MediaKeys(AcceleratorDispatcher& keys, const Platform::MediaControls& controls) {
    keys.RegisterAcceleratorKeyActivatedEventsObserver(this, playerPriority,
                                                       [this](const QKeyEvent& event) { return OnKey(event); });
    connect(&controls, &Platform::MediaControls::pressed, this, [](auto button) {
        TavuNet::LogExceptionIfFaulted(CarryOutAsync(CommandOf(button), MediaWidget::TypeOnDesktop()));
    });
    connect(&controls, &Platform::MediaControls::seekRequested, this, [](auto position) {
        const MediaCommand seek{"Seek", "SeekToAsync", PlayerOrder::SeekTo{position}};
        TavuNet::LogExceptionIfFaulted(CarryOutAsync(seek, MediaWidget::TypeOnDesktop()));
    });
    connect(&controls, &Platform::MediaControls::volumeRequested, this, [](double volume) {
        const MediaCommand setVolume{"Volume", "SetVolumeAsync", PlayerOrder::SetVolume{volume}};
        TavuNet::LogExceptionIfFaulted(CarryOutAsync(setVolume, MediaWidget::TypeOnDesktop()));
    });
    Platform::Listen(EventManager::Current(), &EventManager::playRequested, this, [this] { paused_ = {}; });
}

bool MediaKeys::OnKey(const QKeyEvent& event) {
    const auto* page = dynamic_cast<const RemoteControlTarget*>(PageNavigation::Current());
    if (event.type() != QEvent::KeyPress) return false;
    if (event.key() == Qt::Key_Space && page && page->HasChoice()) return false;
    const auto modifiers = event.modifiers() & ~Qt::KeypadModifier;
    const auto shortcut = std::ranges::find_if(mediaShortcuts, [&](const MediaShortcut& known) {
        return known.key == event.key() && known.modifiers == modifiers && Holds(known.where, page);
    });
    if (shortcut == std::end(mediaShortcuts)) return false;
    if (event.isAutoRepeat()) return true;
    const auto type = page ? FindMeant(*shortcut, *page, paused_) : std::nullopt;
    TavuNet::LogExceptionIfFaulted(CarryOutAsync(shortcut->command, type));
    return true;
}

}  // namespace Tavu
