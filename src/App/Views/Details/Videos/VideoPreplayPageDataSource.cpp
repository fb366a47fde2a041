#include "VideoPreplayPageDataSource.h"

#include <App/Model/Items/MediaFlags.h>
#include <App/Model/Lists/ItemRows.h>
#include <Foundation/Library/StreamSelection.h>
#include <Foundation/MediaDecision/MediaDecisionEngine.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Http/TavuClient.h>
#include <Net/Library/ItemDetails.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// "Director's cut, 1080p, 8 Mbps"
QString Describe(const TavuMedia& media, const QString& title) {
    const auto bitrate = media.Get<int>("bitrate");
    QStringList facts{title, media.GetVideoResolution().ToBroadcastString()};
    if (bitrate) facts << ToFriendlyBitrate(bitrate);
    facts.removeAll(QString());
    return facts.join(", ");
}

}  // namespace

void VideoPreplayPageDataSource::SetItem(std::shared_ptr<TavuItem> item) {
    itemProgress_ = item ? Async::Make<ItemProgressDataSource>(item) : nullptr;
    TavuItemPageDataSource::SetItem(std::move(item));
}

void VideoPreplayPageDataSource::OnPropertiesChanged() {
    if (itemProgress_) itemProgress_->OnPropertiesChanged();
    TavuItemPageDataSource::OnPropertiesChanged();
}

QString VideoPreplayPageDataSource::Runtime() const {
    return itemProgress_ ? itemProgress_->FriendlyDuration() : QString();
}
QString VideoPreplayPageDataSource::Director() const { return JoinTags("Director"); }
QString VideoPreplayPageDataSource::Writer() const { return JoinTags("Writer"); }

QString VideoPreplayPageDataSource::JoinTags(std::string_view className) const {
    QStringList names;
    if (Item())
        for (const TavuTag& tag : Item()->GetTagsOfClass(className)) names << tag.Value();
    return names.join(", ");
}

bool VideoPreplayPageDataSource::IsPlayable() const {
    return !Item() || !Item()->IsAccessibilityKnown() || Item()->IsAccessible();
}

QStringList VideoPreplayPageDataSource::MediaFlags() const {
    return default_.media ? ToMediaFlags(*default_.media) : QStringList();
}

ImageAttributes VideoPreplayPageDataSource::ArtAttributes() const {
    static constexpr ImageAttributes attributes = {"art", "thumb"};
    return attributes;
}

Async::Task<> VideoPreplayPageDataSource::LoadItemAsync(std::stop_token token) {
    const auto checkFiles = Item()->IsLibraryItem() ? CheckFiles::Yes : CheckFiles::No;
    const QString serverId = TavuClient::FromItem(*Item())->DeviceId();
    auto container = co_await FindCopiesWithoutServerAsync(serverId, Item()->Address(), token);
    if (!container) container = co_await GetDetailedItemContainerAsync(Item(), checkFiles, token);
    co_await ApplyDirtyViewStateAsync(container);
    SetContainer(container);
    SetItem(Container()->Children().front());
    OfferForSync();
    LogExceptionIfFaulted(RetrieveVersionsAsync(token));
    co_await ChooseDefaultMediaAsync(token);
    ShowStreams();
    ShowBackgroundArt();
    SetBreadcrumbs();
}

Async::Task<> VideoPreplayPageDataSource::ChooseDefaultMediaAsync(std::stop_token token) {
    const auto item = Item();
    if (item->Media().empty()) {
        default_ = {};
    } else if (const auto client = TavuClient::FromItem(*item); !client->Server() || client->IsSecondaryServer()) {
        // There is no other source to choose from, and possibly no server that can transcode the file.
        default_ = {.title = {}, .item = item, .media = item->Media().front()};
    } else {
        const auto engine = Async::Make<MediaDecisionEngine>(item);
        engine->isSyncedItemPreferred = Preferences::Current()->SyncPreferSyncedContentForPlayback();
        try {
            const MediaChoice choice = co_await engine->ChooseMediaAsync({}, token);
            choice.ThrowIfInaccessible({});
            default_ = {.title = {}, .item = choice.item, .media = choice.media};
            // For a copy of the same file, the selected streams are stored on the server as well, so the original is
            // used.
            const auto original = std::ranges::find(item->Media(), choice.media->Id(), &TavuMedia::Id);
            if (choice.item != item && original != item->Media().end())
                default_ = {.title = {}, .item = item, .media = *original};
        } catch (const TavuException& failure) {
            // The page can be shown although the file is missing.
            Async::ThrowIfCanceled(token);
            Log("VideoPreplayPageDataSource").Warning("Nothing to play: {0}", failure.what());
            default_ = {};
        }
    }
}

Async::Task<> VideoPreplayPageDataSource::RetrieveVersionsAsync(std::stop_token token) {
    const auto item = Item();
    std::vector<Version> versions;
    if (!IsLocallySyncedItem(*item) && IsPlayable())
        for (const auto& media : item->Media())
            versions.push_back({Describe(*media, media->Get("title")), item, media});
    const auto copy = co_await GetLocallySyncedItemAsync(item);
    Async::ThrowIfCanceled(token);
    if (copy)
        for (const auto& media : copy->Media())
            versions.push_back({Describe(*media, tr("Synced version")), copy, media});
    versions_ = std::move(versions);
    OnPropertiesChanged();
}

void VideoPreplayPageDataSource::ShowStreams() {
    audio_->Show(default_.item, default_.media);
    subtitles_->Show(default_.item, default_.media);
    OnPropertiesChanged();
}

void VideoPreplayPageDataSource::OnResumedState() {
    TavuItemPageDataSource::OnResumedState();
    audio_->Refresh();
    subtitles_->Refresh();
}

void VideoPreplayPageDataSource::RegisterPageAndSubPageScope(Async::Scope& scope) {
    TavuItemPageDataSource::RegisterPageAndSubPageScope(scope);
    Platform::Listen(EventManager::Current(), &EventManager::itemStreamChanged, scope.Context(),
                     [this](const EventManager::Item& item, TavuStreamType type) { OnItemStreamChanged(item, type); });
}

/// The streams were selected on this page, in the player, or by another device.
void VideoPreplayPageDataSource::OnItemStreamChanged(const EventManager::Item& item, TavuStreamType type) {
    if (!Item() || KeyOf(*item) != KeyOf(*Item())) return;
    if (item != Item()) CopySelectedStreams(*item, *Item(), type);
    (type == TavuStreamType::Audio ? audio_ : subtitles_)->Refresh();
    OnPropertiesChanged();
}

void VideoPreplayPageDataSource::SaveState(VideoPreplayPageState& state) const {
    TavuItemPageDataSource::SaveState(state);
    if (default_.media) state.defaultMediaId = default_.media->Id();
}

bool VideoPreplayPageDataSource::RestoreState(const VideoPreplayPageState& state) {
    TavuItemPageDataSource::RestoreState(state);
    SetContainer(ToContainer(state.container));
    if (!Container() || Container()->Children().size() != 1) return false;
    SetItem(Container()->Children().front());
    const auto isDefault = [&](const auto& media) { return media->Id() == state.defaultMediaId; };
    const auto media = std::ranges::find_if(Item()->Media(), isDefault);
    if (media == Item()->Media().end()) return false;
    default_ = {.title = {}, .item = Item(), .media = *media};
    ShowStreams();
    LogExceptionIfFaulted(RetrieveVersionsAsync(Token()));
    return true;
}

}  // namespace Tavu
