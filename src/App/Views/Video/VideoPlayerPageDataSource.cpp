#include "VideoPlayerPageDataSource.h"

#include "VideoPlayerFacet.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <App/Model/Items/LibraryItems.h>
#include <App/Model/Items/MediaFlags.h>
#include <App/Model/Items/Streams.h>
#include <App/Pages/PageBase.h>
#include <App/Pictures/TranscodedImageSource.h>
#include <App/Views/Players/PlayerSelection.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/OtherPlayers/TimelineMatching.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Library/ItemDetails.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// How long the server may take to describe an item that is played from its copy.
constexpr auto LongestDescription = 2s;

constexpr int SessionAttempts = 2;
constexpr auto SessionRetryPause = 400ms;

/// After a longer session the user may have fallen asleep, so the next video gets no countdown, unless the last one was
/// a short one.
constexpr auto LongestSessionWithCountdown = 2h;
constexpr auto ShortVideo = 20min;

constexpr auto PreviewInterval = 2s;

/// How the server converts the video or the audio, according to its transcode session.
QString DescribeDecision(const TavuItem& session, std::string_view decision) {
    return session.Get(decision) == "copy" ? VideoPlayerPageDataSource::tr("Direct Stream")
                                           : VideoPlayerPageDataSource::tr("Transcode");
}

/// Replaces the lines only if they differ, so that the focused line keeps the keyboard.
template <class Line>
void SetLines(ObservableCollection<Line>& list, std::vector<std::shared_ptr<Line>> lines) {
    if (std::ranges::equal(list, lines, [](const auto& a, const auto& b) { return *a == *b; })) return;
    list.Clear();
    list.Append(std::move(lines));
}

template <class List>
void MarkSelected(const List& list, int row) {
    for (int i = 0; i < list.Count(); ++i) list[i]->SetSelected(i == row);
}

template <class List, class Matches>
int FindRow(const List& list, const Matches& matches) {
    for (int row = 0; row < list.Count(); ++row)
        if (matches(*list[row])) return row;
    return -1;
}

}  // namespace

// What is played.

std::optional<int> VideoPlayerPageDataSource::MediaIndex() const {
    const int index = media_ ? GetMediaIndex(*media_) : -1;
    return index < 0 ? std::nullopt : std::optional(index);
}

MediaSelection VideoPlayerPageDataSource::Selection() const {
    return isMediaSelectedByUser_ ? MediaSelection::ByUser : MediaSelection::Automatic;
}

bool VideoPlayerPageDataSource::CanSetStreams() const { return item_ && Tavu::CanSetStreams(*item_); }

void VideoPlayerPageDataSource::OnNavigatedTo(NavigationMode mode) {
    PageDataSource::OnNavigatedTo(mode);
    Preferences::Current()->MetricsEphemeralSessionPlaybackCount.Set(0);
    Preferences::Current()->MetricsEphemeralSessionPlaybackTime.Set(0ms);
}

void VideoPlayerPageDataSource::OnSaveState() {
    if (const auto facet = Page() ? Page()->GetFacet<VideoPlayerFacet>() : nullptr) facet->SaveMetrics();
}

Async::Task<> VideoPlayerPageDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    if (const auto* timelines = std::any_cast<RemoteTimelines>(&parameter))
        co_return co_await LoadStateFromTimelineAsync(*timelines);
    co_await InitializeFromNavigationParameterAsync(parameter, token);
}

Async::Task<> VideoPlayerPageDataSource::LoadStateFromTimelineAsync(RemoteTimelines timelines) {
    if (!timelines || !timelines->video) throw TavuException(tr("Invalid timeline"));
    auto* queues = RemotePlayQueueManager::Current();
    Queue queue = queues->GetPlayQueue(MediaType::Video);
    if (!queue) queue = co_await queues->TryGetOrCreatePlayQueueFromTimelineAsync(*timelines->video);
    if (!queue || !queue->SelectedItem()) throw TavuException(tr("The player has no selected item"));
    isAttaching = true;
    ShowPlayQueue(queue, timelines->video->mediaIndex);
    initialPosition = GetPositionInItem(*item_, *timelines->video).value_or(0ms);
}

void VideoPlayerPageDataSource::ShowPlayQueue(Queue queue, std::optional<int> mediaIndex) {
    playQueue_ = std::move(queue);
    const Item selected = playQueue_->SelectedItem();
    if (KeyOf(item_) != KeyOf(selected)) Play(selected, mediaIndex, 0ms);
    OnPropertiesChanged();
}

void VideoPlayerPageDataSource::OnPlayQueueChanged(const Queue& queue) {
    if (!queue || !playQueue_ || !queue->IsSameAs(*playQueue_)) return;
    const Queue before = std::exchange(playQueue_, queue);
    // The server may have sent the queue before it learned how far the item was watched.
    if (const Item entry = FindEntry()) entry->SetViewOffset(item_->ViewOffset());
    else playQueue_ = before;
}

VideoPlayerPageDataSource::Item VideoPlayerPageDataSource::FindEntry() const {
    const auto id = item_ ? item_->PlayQueueItemId() : std::nullopt;
    if (!id || !playQueue_) return nullptr;
    const auto& items = playQueue_->GetContainer()->Children();
    const auto found = std::ranges::find(items, id, &TavuItem::PlayQueueItemId);
    return found == items.end() ? nullptr : *found;
}

void VideoPlayerPageDataSource::SetViewOffset(Time position) {
    item_->SetViewOffset(item_->Duration() > 0ms ? std::min(position, item_->Duration()) : position);
    if (const Item entry = FindEntry()) entry->SetViewOffset(item_->ViewOffset());
}

Async::Task<> VideoPlayerPageDataSource::InitializeFromNavigationParameterAsync(NavigationParameter parameter,
                                                                                std::stop_token token) {
    InitializeFromNavigationParameter(parameter);
    // Another player's queue is there already.
    const bool isRemote = Page() && Page()->IsRemoteControlPage();
    if (playQueue_ && !isRemote) ApplicationPlayQueueManager::Current()->SetCurrentPlayQueue(playQueue_);
    Preferences::Current()->MetricsCurrentItemPlaybackTime.Set(0ms);
    if (postPlay_) postPlay_->Hide();
    overlay_ = VideoOverlay::Find(*item_);
    // A video in a photo album belongs to the queue of the photos.
    const auto* page = PageNavigation::Current();
    contextualMediaType_ = page && page->IsPhotoGalleryPage() ? MediaType::Photo : MediaType::Video;
    OnPropertiesChanged();

    const bool isKnownWell = item_->isDetailedItem && (!item_->IsLibraryItem() || item_->IsAccessibilityKnown());
    const bool isSynthetic = playQueue_ && playQueue_->IsSynthetic();
    if ((!isKnownWell || item_->IsDeferred()) && !isSynthetic)
        co_await (isRemote ? ReloadItemAsync(token) : LoadDetailsAsync(token));
    playSessionStart_ = Async::Clock::Current().Uptime();
}

void VideoPlayerPageDataSource::InitializeFromNavigationParameter(const NavigationParameter& parameter) {
    userSelectedVideoQuality.reset();
    isCopyDamaged = false;
    if (const auto* single = std::any_cast<VideoPageSingleItemNavigationParams>(&parameter)) Initialize(*single);
    else if (const auto* queue = std::any_cast<PlayQueuePageNavigationParams>(&parameter)) Initialize(*queue);
    else throw TavuException(tr("There is nothing to play"));
}

void VideoPlayerPageDataSource::Initialize(const VideoPageSingleItemNavigationParams& parameter) {
    playQueue_.reset();
    options_ = {};
    playbackOrigin_ = parameter.playbackOrigin;
    forceMediaDecision = parameter.forceMediaDecision;
    Play(parameter.item, parameter.mediaIndex, parameter.viewOffset);
}

void VideoPlayerPageDataSource::Initialize(const PlayQueuePageNavigationParams& parameter) {
    playQueue_ = parameter.queue;
    options_ = parameter.video;
    playbackOrigin_ = parameter.playbackOrigin;
    forceMediaDecision = {};
    const Item selected = playQueue_ ? playQueue_->SelectedItem() : nullptr;
    const Item item = options_.item ? options_.item : selected;
    const auto chosen = playQueue_ && item ? playQueue_->GetChosenMediaIndex(*item) : std::nullopt;
    Play(item, parameter.mediaIndex ? parameter.mediaIndex : chosen, parameter.viewOffset);
}

void VideoPlayerPageDataSource::Play(Item item, std::optional<int> mediaIndex, std::optional<Time> offset) {
    if (!item) throw TavuException(tr("The play queue has no selected item"));
    const auto& media = item->Media();
    const auto index = std::size_t(std::max(mediaIndex.value_or(0), 0));
    isMediaSelectedByUser_ = mediaIndex && index < media.size();
    media_ = media.empty() ? nullptr : media[isMediaSelectedByUser_ ? index : 0];
    copy_.reset();
    knownDuration_ = {};
    const auto known = playQueue_ ? playQueue_->TakeStartPosition(*item) : GetActualViewOffset(*item);
    initialPosition = offset ? *offset : known.value_or(0ms);
    item_ = std::move(item);
}

/// Asks the server for the item, or takes what the copy on this device says when the film is played from there and the
/// server is away.
Async::Task<> VideoPlayerPageDataSource::LoadDetailsAsync(std::stop_token token) {
    const bool isCopyPreferred = Preferences::Current()->SyncPreferSyncedContentForPlayback() &&
                                 !isMediaSelectedByUser_ && !IsLocallySyncedItem(*item_);
    auto copy = isCopyPreferred ? co_await GetLocallySyncedItemAsync(item_) : nullptr;
    if (copy && copy->IsAccessible()) {
        Async::Scope patience(token);
        patience.EndAfter(LongestDescription);
        try {
            co_return co_await ReloadItemAsync(patience.Token());
        } catch (const std::exception&) {
            Async::ThrowIfCanceled(token);
            Trace().Failed("getting the details of {0}, which is on this device", item_->Address());
        }
    } else {
        const auto copies = co_await FindCopiesWithoutServerAsync(item_->ServerId(), item_->Address(), token);
        if (!copies) co_return co_await ReloadItemAsync(token);
        copy = copies->Children().front();
    }
    copy_ = copy;
    media_ = copy->Media().front();
    OnPropertiesChanged();
}

Async::Task<> VideoPlayerPageDataSource::ReloadItemAsync(std::stop_token token) {
    const auto index = std::size_t(media_ ? std::max(GetMediaIndex(*media_), 0) : 0);
    const auto container = co_await GetDetailedItemContainerAsync(item_, CheckFiles::Yes, token);
    item_ = container->Children().front();
    const auto& media = item_->Media();
    media_ = index < media.size() ? media[index] : media.empty() ? nullptr : media.front();
    OnPropertiesChanged();
}

// The progress of playback.

void VideoPlayerPageDataSource::OnPartOpening(std::shared_ptr<PartDecision> decision) {
    SetPartDecision(std::move(decision));
    videoTranscodeDescription_.clear();
    audioTranscodeDescription_.clear();
    transcodeSession_.reset();
    ComputeQualities();
    SetAvailableStreams();
    OnPropertiesChanged();
}

void VideoPlayerPageDataSource::SetPartDecision(std::shared_ptr<PartDecision> decision) {
    decision_ = std::move(decision);
    media_ = decision_->media;
    OnPropertiesChanged();
}

Async::Task<> VideoPlayerPageDataSource::OnPartOpenedAsync(TavuClient::Pointer client, Time duration,
                                                           std::stop_token token) {
    knownDuration_ = duration;
    OnPropertiesChanged();
    co_await UpdateMediaInformationAsync(client, token);
    OnPropertiesChanged();
}

Async::Task<> VideoPlayerPageDataSource::UpdateMediaInformationAsync(TavuClient::Pointer client,
                                                                     std::stop_token token) {
    if (decision_->directPlay) {
        const bool hasSubtitles = decision_->subtitles == QLatin1StringView(SubtitleDecision::Sidecar) &&
                                  decision_->part->GetSelectedStream(TavuStreamType::Subtitle);
        videoTranscodeDescription_ = hasSubtitles ? tr("Soft subtitles") : QString();
        co_return;
    }
    const QString session = videoTranscodeSessionId;
    const QString address = "/transcode/sessions/" + EscapeDataString(session);
    for (int attempt = 0; attempt < SessionAttempts; ++attempt) {
        if (AppLifetimeStatus::Current()->IsSuspending()) co_return;
        try {
            const auto container = co_await client->GetContainerAsync(address, token);
            if (session != videoTranscodeSessionId) co_return;
            if (!container->Children().empty()) UpdateTranscodeSessionFromContainer(*container);
            else Trace().Warning("No transcode session in container {0}", address);
            co_return;
        } catch (const TavuException&) {
            Trace().Failed("getting transcode session {0}", session);
        }
        co_await Async::Clock::Current().DelayAsync(SessionRetryPause, token);
    }
}

void VideoPlayerPageDataSource::UpdateTranscodeSessionFromContainer(const TavuContainer& container) {
    const auto& items = container.Children();
    const auto found = std::ranges::find(items, TavuItemType::TranscodeSession, &TavuItem::Type);
    transcodeSession_ = found == items.end() ? nullptr : *found;
    videoTranscodeDescription_.clear();
    audioTranscodeDescription_.clear();
    if (transcodeSession_) {
        TavuItem& session = *transcodeSession_;
        QStringList video{DescribeDecision(session, "videoDecision")};
        if (session.Get("subtitleDecision") == "burn") video << tr("Burned subtitles");
        videoTranscodeDescription_ =
            tr("Video: %1 (%2)").arg(ToFriendlyCodecName(session.Get("videoCodec")), video.join(", "));
        audioTranscodeDescription_ =
            tr("Audio: %1 (%2)")
                .arg(ToFriendlyCodecName(session.Get("audioCodec")), DescribeDecision(session, "audioDecision"));
        const QString resolution = MediaResolution::FromWidthAndHeight(session).ToVideoResolutionString();
        if (!resolution.isEmpty()) session.Set("videoResolution", resolution);
    }
    OnPropertiesChanged();
}

void VideoPlayerPageDataSource::SetModelessMessage(std::shared_ptr<ModelessMessageDataSource> message) {
    SetProperty(modelessMessage_, std::move(message), &VideoPlayerPageDataSource::modelessMessageChanged);
}

void VideoPlayerPageDataSource::SetQualityLimitationReason(const QString& reason) {
    qualityLimitationReason_ = reason;
    OnPropertiesChanged();
}

void VideoPlayerPageDataSource::SetPostPlay(const Queue& queue, Item next, PostPlayDataSource::Previous outcome) {
    postPlay_ = queue ? Async::Make<PostPlayDataSource>(item_, std::move(next), outcome) : nullptr;
    emit postPlayChanged();
}

void VideoPlayerPageDataSource::ShowPostPlay(PostPlayDataSource::Countdown countdown) {
    const auto session = Async::Clock::Current().Uptime() - playSessionStart_;
    const bool isAwake = hasChosenAfterPlay_ || session < LongestSessionWithCountdown || item_->Duration() < ShortVideo;
    postPlay_->Show(isAwake ? countdown : PostPlayDataSource::Countdown::No);
    const auto& container = playQueue_ ? playQueue_->GetContainer() : nullptr;
    const bool isFromPlaylist =
        playQueue_ && playQueue_->GetOrigin().sourcePlaylist && (!container || container->Has("playQueueID"));
    ReportPageNavigation(
        {{"page", "postplay"},
         {"type", ToPostPlayMetricsType(*item_, isFromPlaylist ? PlayedFrom::Playlist : PlayedFrom::Item)}});
}

// What the page shows.

QString VideoPlayerPageDataSource::Title() const { return item_ ? ToTitleWithRelation(*item_) : QString(); }

QString VideoPlayerPageDataSource::Subtitle() const {
    if (!item_) return {};
    switch (item_->Type()) {
        case TavuItemType::MovieItem: return item_->Get("year");
        case TavuItemType::EpisodeItem: return ToEpisodeNumberString(*item_);
        case TavuItemType::GenericVideoItem: return item_->Get("sourceTitle");
        default: return {};
    }
}

QString VideoPlayerPageDataSource::Art() const {
    return item_ ? ToTranscodedImageSource(*item_, {"art", "thumb"}).Key() : QString();
}

QString VideoPlayerPageDataSource::Image() const {
    if (!item_) return {};
    const auto ofShow =
        item_->IsEpisodeItem() ? ToTranscodedImageSource(*item_, {"grandparentThumb"}) : TranscodedImageSource();
    return ofShow.IsEmpty() ? ToTranscodedImageSource(*item_).Key() : ofShow.Key();
}

QString VideoPlayerPageDataSource::Runtime() const {
    for (const Time duration : {media_ ? media_->Duration() : 0ms, item_ ? item_->Duration() : 0ms, knownDuration_})
        if (duration > 0ms) return ToFriendlyRuntimeString(duration);
    return {};
}

QString VideoPlayerPageDataSource::Details() const {
    const bool isEpisode = item_ && item_->IsEpisodeItem();
    QStringList details{isEpisode ? item_->Get("grandparentTitle") : QString(), Subtitle(), Runtime()};
    details.removeAll(QString());
    return details.join(" · ");
}

QStringList VideoPlayerPageDataSource::MediaFlags() const {
    if (!media_) return {};
    return transcodeSession_ ? ToMediaFlags(*media_, *transcodeSession_) : ToMediaFlagsBasedOnSelectedStreams(*media_);
}

QString VideoPlayerPageDataSource::VideoPlaybackDescription() const {
    if (!decision_ || !media_) return {};
    QString text = decision_->directPlay ? tr("Direct Play") : ToFriendlyString(decision_->transcodeProtocol);
    if (IsLocallySyncedItem(*decision_->item)) text += tr(" (Synced)");
    if (const auto count = media_->Parts().size(); count > 1)
        text += tr(" - Part %1 of %2").arg(decision_->partIndex + 1).arg(count);
    return text;
}

QString VideoPlayerPageDataSource::QualityLimitationReason() const {
    if (!qualityLimitationReason_.isEmpty()) return qualityLimitationReason_;
    return IsRelayActive() ? tr("The server can only be reached indirectly, which limits the quality") : QString();
}

bool VideoPlayerPageDataSource::IsRelayActive() const {
    const auto client = item_ ? item_->Client() : nullptr;
    return client && client->Connection().type == TavuConnectionType::Relay;
}

QStringList VideoPlayerPageDataSource::GetActiveQualityNetworkLimitations() const {
    QStringList limitations;
    if (IsRelayActive()) limitations << tr("indirect");
    if (!item_ || !item_->Client()) return limitations;
    switch (GetMediaLocation(*item_)) {
        case MediaNetworkLocation::Cellular: limitations << tr("cellular"); break;
        case MediaNetworkLocation::Remote:
        case MediaNetworkLocation::Online: limitations << tr("remote"); break;
        default: break;
    }
    return limitations;
}

QString VideoPlayerPageDataSource::QualityMenuItemCaption() const {
    const QStringList limitations = GetActiveQualityNetworkLimitations();
    return limitations.isEmpty() ? tr("Quality") : tr("Quality (%1)").arg(limitations.join(", "));
}

QString VideoPlayerPageDataSource::PreviewThumbnail(const TavuPart& part, Time position) const {
    const auto client = item_ ? item_->Client() : nullptr;
    const bool hasThumbnails = part.Get("indexes").compare("sd", Qt::CaseInsensitive) == 0;
    if (!hasThumbnails || !client) return {};
    const qint64 preview = position / PreviewInterval * Time(PreviewInterval).count();
    const QString path = QStringLiteral("/library/parts/%1/indexes/sd/%2").arg(part.Id()).arg(preview);
    return ToTranscodedImageSource(*client, path).Key();
}

// The menus.

/// A file that is played as it is counts as the original, unless a better version was left out for the user's quality.
VideoQuality VideoPlayerPageDataSource::GetQualityInForce() const {
    const VideoQuality& original = *VideoQuality::Find(VideoQualitySetting::Original);
    if (!decision_->directPlay) return decision_->videoQuality.value_or(original);
    if (isMediaSelectedByUser_ || IsOnThisDevice(*decision_->item)) return original;
    const auto rank = [](const TavuMedia& version) {
        return std::pair(version.GetVideoResolution(), version.Get<int>("bitrate"));
    };
    const bool isBest = std::ranges::none_of(
        item_->Media(), [&, played = rank(*decision_->media)](const auto& version) { return rank(*version) > played; });
    return isBest ? original : Preferences::Current()->GetVideoQuality(decision_->networkLocation);
}

void VideoPlayerPageDataSource::ComputeQualities() {
    std::vector<std::shared_ptr<VideoQualityDataSource>> lines;
    for (const VideoQuality& quality : decision_->availableVideoQualities)
        lines.push_back(Async::Make<VideoQualityDataSource>(quality));
    SetLines(*qualities_, std::move(lines));

    const VideoQuality current = GetQualityInForce();
    const auto rate = [](const VideoQuality& quality) {
        return quality.bitrate.value_or(std::numeric_limits<int>::max());
    };
    MarkSelected(*qualities_, FindRow(*qualities_, [&](const VideoQualityDataSource& line) {
        const VideoQuality& quality = line.Quality();
        if (userSelectedVideoQuality) return quality == *userSelectedVideoQuality;
        const bool fits = !current.resolution.HasValue() || quality.resolution <= current.resolution;
        return quality == current || (rate(quality) <= rate(current) && fits);
    }));
}

void VideoPlayerPageDataSource::SetAvailableStreams() {
    const auto set = [&](StreamList& list, TavuStreamType type) {
        const auto selected = GetSelectedStream(*media_, type);
        const int id = selected ? selected->Id() : TavuStream::NoStreamId;
        SetLines(list, GetStreamDataSources(*media_, type));
        MarkSelected(list, FindRow(list, [id](const StreamDataSource& line) { return line.Id() == id; }));
    };
    set(*audioStreams_, TavuStreamType::Audio);
    set(*subtitleStreams_, TavuStreamType::Subtitle);
}

void VideoPlayerPageDataSource::ChooseQuality(int row) {
    if (row < 0 || row >= qualities_->Count() || (*qualities_)[row]->IsSelected()) return;
    MarkSelected(*qualities_, row);
    emit qualityChosen((*qualities_)[row]->Quality().id);
}

void VideoPlayerPageDataSource::ChooseAudioStream(int row) {
    if (row < 0 || row >= audioStreams_->Count() || (*audioStreams_)[row]->IsSelected()) return;
    MarkSelected(*audioStreams_, row);
    emit streamChosen(TavuStreamType::Audio, (*audioStreams_)[row]->Id());
}

void VideoPlayerPageDataSource::ChooseSubtitleStream(int row) {
    if (row < 0 || row >= subtitleStreams_->Count() || (*subtitleStreams_)[row]->IsSelected()) return;
    MarkSelected(*subtitleStreams_, row);
    emit streamChosen(TavuStreamType::Subtitle, (*subtitleStreams_)[row]->Id());
}

}  // namespace Tavu
