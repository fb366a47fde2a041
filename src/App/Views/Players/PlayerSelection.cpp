#include "PlayerSelection.h"

#include <App/Pages/PageBase.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// How long a player may take to send its first timeline; a command and its answer take less.
constexpr auto timelineLimit = 10s;

/// The first timelines that the player has sent since it was selected. Null when none arrive.
Async::Task<RemoteTimelines> WaitForValidTimelineAsync(std::stop_token token) {
    const auto* players = PlayerSubscriptionManager::Current();
    const auto isValid = [players] {
        const auto timelines = players->LastTimeline();
        return timelines && timelines->commandId.value_or(-1) >= players->SubscriptionCommandId();
    };
    Async::Scope wait(token);
    wait.EndAfter(timelineLimit);
    while (!isValid() && !wait.Token().stop_requested())
        co_await Async::Emitted(players, &PlayerSubscriptionManager::timelineReceived, wait.Token()).Ended();
    Async::ThrowIfCanceled(token);
    co_return isValid() ? players->LastTimeline() : nullptr;
}

std::optional<MediaType> FindPlayingType(const TimelineDataContainer& timelines) {
    for (const MediaType type : TimelineDataContainer::SupportedMediaTypes)
        if (const auto& timeline = timelines.GetTimeline(type);
            timeline && IsPlaying(timeline->playState.value_or(TimelineState::Stopped)))
            return type;
    return std::nullopt;
}

PageBase* CurrentPage() { return dynamic_cast<PageBase*>(PageNavigation::Current()); }

Async::Task<bool> CheckIfBusyAsync(RemotePlayer player, std::stop_token selection) {
    const RemoteTimelines timelines = co_await WaitForValidTimelineAsync(selection);
    const auto type = timelines ? FindPlayingType(*timelines) : std::nullopt;
    if (!type) co_return false;
    const bool isReplaced = co_await MayInterruptPlayerAsync(player, selection);
    Async::ThrowIfCanceled(selection);  // the dialog has closed by itself
    if (isReplaced) co_return false;
    auto& players = *PlayerSubscriptionManager::Current();
    PageBase* page = CurrentPage();
    // Another page would end what the user watches here. Not awaited, since the selection lasts until this has ended.
    if (page && (page->IsVideoPlayerPage() || page->IsPhotoGalleryPage()))
        LogExceptionIfFaulted(players.GiveWayAsync());
    else if (page) co_await OpenRemotePlayerPageAsync(*page, *type, players.LastTimeline());
    co_return true;
}

}  // namespace

Async::Task<bool> CheckIfRemotePlayerIsBusyAsync(RemotePlayer player) {
    return CheckIfBusyAsync(std::move(player), PlayerSubscriptionManager::Current()->SelectionToken());
}

Question<ResumePlaybackLocallyDialogOutcome> ResumePlaybackLocallyDialog(MediaType type, const QString& player,
                                                                         const QString& reason) {
    const auto question = [type] {
        switch (type) {
            case MediaType::Video: return QObject::tr("Would you like to play the video on this device?");
            case MediaType::Music: return QObject::tr("Would you like to play the music on this device?");
            case MediaType::Photo: return QObject::tr("Would you like to display the photos on this device?");
            default: throw std::invalid_argument("type");
        }
    };
    using enum ResumePlaybackLocallyDialogOutcome;
    return {.name = "ResumePlaybackLocallyDialog",
            .title = reason.isEmpty() ? QObject::tr("Disconnect from %1").arg(player)
                                      : QObject::tr("Disconnected from %1: %2").arg(player, reason),
            .content = question(),
            .commands = {{QObject::tr("Yes"), Yes}, {QObject::tr("No"), No}},
            .defaultOutcome = No,
            .suggested = Yes};
}

Async::Task<bool> OpenRemotePlayerPageAsync(PageBase& page, MediaType type, RemoteTimelines timelines) {
    PageBase* origin = &page;
    if (page.Kind() == NavigationPage::VideoPlayQueuePage) {
        page.GoBack();
        if (auto* below = CurrentPage()) origin = below;
    }
    const auto kind = type == MediaType::Video   ? NavigationPage::RemoteVideoPlayerPage
                      : type == MediaType::Music ? NavigationPage::MusicPlayerPage
                                                 : NavigationPage::PhotoGalleryPage;
    return OpenInPlaceOfPlayerAsync(*origin, kind, std::move(timelines));
}

}  // namespace Tavu
