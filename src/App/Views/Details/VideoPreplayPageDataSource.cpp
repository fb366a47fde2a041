#include "VideoPreplayPageDataSource.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <App/Model/Items/LibraryItems.h>
#include <App/Model/Items/MediaFlags.h>
#include <App/Pages/BackgroundArtFacet.h>
#include <App/Pages/PageBase.h>
#include <Foundation/Library/StreamSelection.h>
#include <Foundation/MediaDecision/MediaDecisionEngine.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Library/ItemDetails.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/TavuTrace.h>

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
    item_ = std::move(item);
    itemProgress_ = item_ ? Async::Make<ItemProgressDataSource>(item_) : nullptr;
    watchedStatus_->SetItem(item_);
    OnPropertiesChanged();
}

void VideoPreplayPageDataSource::OnPropertiesChanged() {
    if (item_) ratings_->Show(*item_);
    if (itemProgress_) itemProgress_->OnPropertiesChanged();
    watchedStatus_->OnPropertiesChanged();
    PageDataSource::OnPropertiesChanged();
}

QString VideoPreplayPageDataSource::Title() const { return item_ ? item_->GetTitle() : QString(); }
QString VideoPreplayPageDataSource::Summary() const { return Attribute("summary"); }
QString VideoPreplayPageDataSource::Runtime() const {
    return itemProgress_ ? itemProgress_->FriendlyDuration() : QString();
}
QString VideoPreplayPageDataSource::Director() const { return JoinTags("Director"); }
QString VideoPreplayPageDataSource::Writer() const { return JoinTags("Writer"); }

QString VideoPreplayPageDataSource::JoinTags(std::string_view className) const {
    QStringList names;
    if (item_)
        for (const TavuTag& tag : item_->GetTagsOfClass(className)) names << tag.Value();
    return names.join(", ");
}

bool VideoPreplayPageDataSource::IsPlayable() const {
    return !item_ || !item_->IsAccessibilityKnown() || item_->IsAccessible();
}

QString VideoPreplayPageDataSource::Image() const { return item_ ? ToTranscodedImageSource(*item_).Key() : QString(); }
QString VideoPreplayPageDataSource::Glyph() const { return item_ ? ToIconGlyph(item_->Type()) : QString(); }
QString VideoPreplayPageDataSource::ContentRating() const { return Badge("contentRating"); }
QStringList VideoPreplayPageDataSource::MediaFlags() const {
    return default_.media ? ToMediaFlags(*default_.media) : QStringList();
}

QString VideoPreplayPageDataSource::Badge(std::string_view attribute) const {
    return item_ ? FlagForAttribute(*item_, attribute) : QString();
}

void VideoPreplayPageDataSource::OnPageLoading(const NavigationParameter& parameter) {
    origin_ = GetOrigin(parameter);
    SetItem(GetItem(parameter));
    if (item_) ShowTrail({NavigationItem(QString()), NavigationItem(Title())});  // until the server tells the section
    ShowBackgroundArt();
}

Async::Task<> VideoPreplayPageDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    if (!GetItem(parameter)) throw std::invalid_argument("This page needs an item");
    co_await LoadItemDataAsync(token);
    ShowBackgroundArt();
    SetBreadcrumbs();
}

Async::Task<> VideoPreplayPageDataSource::RefreshStateAsync(std::stop_token token) {
    try {
        co_await LoadItemDataAsync(token);
    } catch (const std::exception& failure) {
        const auto exception = std::current_exception();
        if (IsOperationCanceledException(exception)) throw;
        TavuTrace::Error("[{0}] - {1} refreshing item: {2}", ClassName(), GetInnerExceptionChainText(exception),
                         failure.what());
    }
    OnPropertiesChanged();
}

Async::Task<> VideoPreplayPageDataSource::LoadItemDataAsync(std::stop_token token) {
    MirrorDetails();
    const auto checkFiles = item_->IsLibraryItem() ? CheckFiles::Yes : CheckFiles::No;
    container_ = co_await GetDetailedItemContainerAsync(item_, checkFiles, token);
    SetItem(container_->Children().front());
    // TODO(sync): offer the item for syncing, and show what was watched of its copy without a network.
    LogExceptionIfFaulted(RetrieveVersionsAsync(token));
    co_await ChooseDefaultMediaAsync(token);
    ShowStreams();
}

Async::Task<> VideoPreplayPageDataSource::ChooseDefaultMediaAsync(std::stop_token token) {
    const auto item = item_;
    if (item->Media().empty()) {
        default_ = {};
    } else if (const auto client = TavuClient::FromItem(*item); !client || client->IsSecondaryServer()) {
        default_ = {.title = {}, .item = item, .media = item->Media().front()};
    } else {
        const auto engine = Async::Make<MediaDecisionEngine>(item);
        engine->isSyncedItemPreferred = Preferences::Current()->SyncPreferSyncedContentForPlayback();
        const MediaChoice choice = co_await engine->ChooseMediaAsync({}, token);
        choice.ThrowIfInaccessible({});
        default_ = {.title = {}, .item = choice.item, .media = choice.media};
    }
}

Async::Task<> VideoPreplayPageDataSource::RetrieveVersionsAsync(std::stop_token token) {
    const auto item = item_;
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
    PageDataSource::OnResumedState();
    ShowBackgroundArt();
    audio_->Refresh();
    subtitles_->Refresh();
}

void VideoPreplayPageDataSource::ShowBackgroundArt() {
    const auto art = Page() ? Page()->GetFacet<BackgroundArtFacet>() : nullptr;
    if (art) art->SetBackgroundArt(item_, {"art", "thumb"});
}

void VideoPreplayPageDataSource::MirrorDetails() {
    if (item_) LogExceptionIfFaulted(TryMirrorDetailsAsync(item_));
}

void VideoPreplayPageDataSource::RegisterPageAndSubPageScope(Async::Scope& scope) {
    FollowItems(scope);
    connect(EventManager::Current(), &EventManager::itemStreamChanged, scope.Context(),
            [this](const EventManager::Item& item, TavuStreamType type) { OnItemStreamChanged(item, type); });
}

/// On this page, in the player, or by another device.
void VideoPreplayPageDataSource::OnItemStreamChanged(const EventManager::Item& item, TavuStreamType type) {
    if (!item_ || !(*item == *item_)) return;
    if (item != item_) CopySelectedStreams(*item, *item_, type);
    (type == TavuStreamType::Audio ? audio_ : subtitles_)->Refresh();
    OnPropertiesChanged();
}

void VideoPreplayPageDataSource::SaveState(VideoPreplayPageState& state) const {
    if (container_) state.container = ToState(*container_);
    if (default_.media) state.defaultMediaId = default_.media->Id();
    state.origin = origin_;
}

bool VideoPreplayPageDataSource::RestoreState(const VideoPreplayPageState& state) {
    container_ = ToContainer(state.container);
    if (!container_ || container_->Children().size() != 1) return false;
    origin_ = state.origin;
    SetItem(container_->Children().front());
    const auto isDefault = [&](const auto& media) { return media->Id() == state.defaultMediaId; };
    const auto media = std::ranges::find_if(item_->Media(), isDefault);
    if (media == item_->Media().end()) return false;
    default_ = {.title = {}, .item = item_, .media = *media};
    ShowStreams();
    return true;
}

}  // namespace Tavu
