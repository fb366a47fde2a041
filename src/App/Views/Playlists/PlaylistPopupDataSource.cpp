#include "PlaylistPopupDataSource.h"

#include <App/Model/Lists/ItemRows.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Library/PlayQueueClient.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

using Items = TavuContainer::Items;
using Playlists = PlaylistPopupDataSource::Playlists;

/// `None` for an unknown type. Such a playlist is not listed.
PlaylistType TypeOf(const TavuItem& playlist) { return playlist.GetEnum<PlaylistType>("playlistType"); }

void ShowThoseOf(PlaylistType type, const Items& all, Playlists& list) {
    Items playlists;
    std::ranges::copy_if(all, std::back_inserter(playlists), [&](const auto& item) { return TypeOf(*item) == type; });
    SmartRefresh(list, playlists,
                 MergeItems([](const auto& item) { return Async::Make<DetailedItemDataSourceBase>(item); }));
}

Items ItemsOf(const Playlists& list) {
    Items items;
    for (const auto& tile : list) items.push_back(tile->Item());
    return items;
}

/// Null for a list that is not empty.
std::shared_ptr<ModelessMessageDataSource> MakeMessage(const Playlists& list, bool hasFailed, const char* emptyText) {
    if (!list.IsEmpty()) return nullptr;
    return hasFailed
               ? Async::Make<ModelessMessageDataSource>(MessageType::Error, QObject::tr("Couldn’t load the playlists"))
               : Async::Make<ModelessMessageDataSource>(MessageType::Information, Resources::GetString(emptyText));
}

}  // namespace

PlaylistPageState PlaylistPopupDataSource::SaveState() const {
    State state;
    state.activeMediaType = activeMediaType_;
    if (!container_) return state;
    state.musicPlaylists = ToState(TavuContainer(*container_, ItemsOf(*musicPlaylists_)));
    state.videoPlaylists = ToState(TavuContainer(*container_, ItemsOf(*videoPlaylists_)));
    return state;
}

bool PlaylistPopupDataSource::RestoreState(const State& state) {
    activeMediaType_ = state.activeMediaType;
    const auto music = ToContainer(state.musicPlaylists), videos = ToContainer(state.videoPlaylists);
    if (!music || !videos) return false;
    std::ranges::copy(music->Children(), std::back_inserter(videos->Children()));
    Show(videos);
    return true;
}

void PlaylistPopupDataSource::SetMusicActive(bool isActive) {
    const MediaType type = isActive ? MediaType::Music : MediaType::Video;
    SetProperty(activeMediaType_, type, &PlaylistPopupDataSource::isMusicActiveChanged);
}

void PlaylistPopupDataSource::OnNavigatedTo(NavigationMode mode) {
    PageDataSource::OnNavigatedTo(mode);
    if (mode == NavigationMode::Back && IsDataLoaded()) RefreshLater();
}

void PlaylistPopupDataSource::RegisterPageAndSubPageScope(Async::Scope& scope) {
    Platform::Listen(EventManager::Current(), &EventManager::playlistCreated, scope.Context(), [this] {
        if (IsDataLoaded()) RefreshLater();
    });
}

void PlaylistPopupDataSource::SetBreadcrumbs() {
    ShowTrail({NavigationItem(NavigationPage::PlaylistsPage, tr("Playlists"))});
}

Async::Task<> PlaylistPopupDataSource::LoadStateAsync(NavigationParameter, std::stop_token token) {
    SetBreadcrumbs();
    return RefreshStateAsync(token);
}

Async::Task<> PlaylistPopupDataSource::RefreshStateAsync(std::stop_token) {
    return AwaitAndIgnoreCancellation(LoadPlaylistListAsync(TavuClient::FromPrimaryServer(), {}, run_.Begin()));
}

Async::Task<> PlaylistPopupDataSource::LoadForContentAsync(const PlaylistContent& content) {
    const auto type = content.mediaType ? std::optional(ToPlaylistType(content.mediaType)) : std::nullopt;
    return LoadPlaylistListAsync(TavuClient::FromItem(*content.container), type, run_.Begin());
}

Async::Task<> PlaylistPopupDataSource::LoadPlaylistListAsync(TavuClient::Pointer client,
                                                             std::optional<PlaylistType> wanted, std::stop_token run) {
    auto playlists = std::make_shared<TavuContainer>(client, TavuItemType::None, QString());
    bool hasFailed = false;
    try {
        if (client) playlists = co_await PlayQueueClient(client).GetPlaylistsAsync(run);
    } catch (const std::exception& failure) {
        if (container_ || IsOperationCanceledException(std::current_exception())) throw;
        Trace().Error("{0} loading playlists from server {1}", GetInnerExceptionChainText(std::current_exception()),
                      failure.what());
        hasFailed = true;
    }
    if (wanted)
        std::erase_if(playlists->Children(),
                      [&](const auto& item) { return TypeOf(*item) != wanted || item->GetBoolean("smart"); });
    Show(playlists, hasFailed);
    if (hasFailed) RefreshOnReturn();
}

void PlaylistPopupDataSource::Show(std::shared_ptr<TavuContainer> playlists, bool hasFailed) {
    ShowThoseOf(PlaylistType::Video, playlists->Children(), *videoPlaylists_);
    ShowThoseOf(PlaylistType::Audio, playlists->Children(), *musicPlaylists_);
    videoPlaylistMessage_ =
        MakeMessage(*videoPlaylists_, hasFailed, "PlaylistPopupDataSource_Information_NoVideoPlaylists");
    musicPlaylistMessage_ =
        MakeMessage(*musicPlaylists_, hasFailed, "PlaylistPopupDataSource_Information_NoMusicPlaylists");
    if (!hasFailed) container_ = std::move(playlists);
    OnPropertiesChanged();
}

}  // namespace Tavu
