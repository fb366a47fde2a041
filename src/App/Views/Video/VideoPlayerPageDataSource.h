#pragma once

#include "PostPlayDataSource.h"
#include "VideoOverlay.h"
#include "VideoQualityDataSource.h"

#include <App/Model/Items/StreamDataSource.h>
#include <App/Pages/PageDataSource.h>
#include <App/Popups/ModelessMessage.h>
#include <Foundation/MediaDecision/VideoPageSingleItemNavigationParams.h>
#include <Foundation/PlayQueues/CreatePlayQueueParameters.h>
#include <Net/Timelines/TimelineData.h>

namespace Tavu {

/// The data of a page that plays a video: the item, its version and position, and the texts and menus of the page.
/// `VideoPlayerFacet` plays the video, and reports its progress here.
class VideoPlayerPageDataSource : public PageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString details READ Details NOTIFY propertiesChanged)
    Q_PROPERTY(QString art READ Art NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)
    Q_PROPERTY(QStringList mediaFlags READ MediaFlags NOTIFY propertiesChanged)
    Q_PROPERTY(QString playbackDescription READ VideoPlaybackDescription NOTIFY propertiesChanged)
    Q_PROPERTY(QString videoTranscodeDescription MEMBER videoTranscodeDescription_ NOTIFY propertiesChanged)
    Q_PROPERTY(QString audioTranscodeDescription MEMBER audioTranscodeDescription_ NOTIFY propertiesChanged)
    Q_PROPERTY(QString qualityLimitationReason READ QualityLimitationReason NOTIFY propertiesChanged)
    Q_PROPERTY(QString qualityMenuCaption READ QualityMenuItemCaption NOTIFY propertiesChanged)
    Q_PROPERTY(bool isPlayQueueButtonVisible READ IsPlayQueueButtonVisible NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ListModel* qualities READ Qualities CONSTANT)
    Q_PROPERTY(Tavu::ListModel* audioStreams READ AudioStreams CONSTANT)
    Q_PROPERTY(Tavu::ListModel* subtitleStreams READ SubtitleStreams CONSTANT)
    Q_PROPERTY(Tavu::ModelessMessageDataSource* modelessMessage READ ModelessMessage NOTIFY modelessMessageChanged)
    Q_PROPERTY(Tavu::VideoOverlay* overlay READ Overlay NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::PostPlayDataSource* postPlay READ PostPlay NOTIFY postPlayChanged)

public:
    using Time = std::chrono::milliseconds;
    using Item = std::shared_ptr<TavuNet::TavuItem>;
    using Media = std::shared_ptr<TavuNet::TavuMedia>;
    using Queue = std::shared_ptr<PlayQueue>;

    // What is played.

    const Item& GetItem() const { return item_; }
    const Media& GetMedia() const { return media_; }
    /// The index of `GetMedia` among the versions of the item; none when it is not one of them.
    std::optional<int> MediaIndex() const;
    /// Null for a single item. Otherwise the newest version of the queue that still contains the present item.
    const Queue& GetPlayQueue() const { return playQueue_; }
    void OnPlayQueueChanged(const Queue& queue);
    const VideoPlayerOptions& Options() const { return options_; }
    TavuNet::MediaType ContextualMediaType() const { return contextualMediaType_; }
    const QString& PlaybackOrigin() const { return playbackOrigin_; }
    MediaSelection Selection() const;
    bool IsMediaSelectedByUser() const { return isMediaSelectedByUser_; }
    /// Whether the user may select other audio and subtitles.
    bool CanSetStreams() const;

    /// The parameters to continue playback on another player. Their queue is null for a single item.
    PlayQueuePageNavigationParams GetPlaying() const {
        return {.queue = playQueue_, .mediaIndex = MediaIndex(), .viewOffset = initialPosition};
    }

    /// The position in the item where playback starts the next time on this page. It follows the playback position.
    Time initialPosition{};
    /// Remembers where the item starts when the user comes back to it, from its page or from the queue.
    void SetViewOffset(Time position);
    bool isAttaching = false;  ///< another player plays the item already, and the page only joins it
    ForceMediaDecisions forceMediaDecision;
    bool isCopyDamaged = false;                            ///< so the present item plays from its server
    std::optional<VideoQuality> userSelectedVideoQuality;  ///< for the present item only
    QString videoTranscodeSessionId;                       ///< of the present part; empty for direct play

    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    /// Replaces the item while the page stays open.
    Async::Task<> InitializeFromNavigationParameterAsync(NavigationParameter parameter, std::stop_token token);
    /// Asks the server for the item again.
    Async::Task<> ReloadItemAsync(std::stop_token token);

    /// Shows the queue that another player plays now. `mediaIndex` is the version of its selected item.
    void ShowPlayQueue(Queue queue, std::optional<int> mediaIndex);

    // The progress of playback, as `VideoPlayerFacet` reports it.

    void OnPartOpening(std::shared_ptr<PartDecision> decision);
    /// After other streams were selected without a restart of the player.
    void SetPartDecision(std::shared_ptr<PartDecision> decision);
    /// Other streams were selected, or their selection has failed.
    void OnStreamsChanged() { SetAvailableStreams(); }
    /// Asks the server how it converts the part.
    Async::Task<> OnPartOpenedAsync(TavuNet::TavuClient::Pointer client, Time duration, std::stop_token token);
    void UpdateTranscodeSessionFromContainer(const TavuNet::TavuContainer& container);
    const Item& TranscodeSession() const { return transcodeSession_; }  ///< null without one

    const QString& VideoPlayerStatus() const { return playerStatus_; }
    void SetVideoPlayerStatus(const QString& status) { playerStatus_ = status; }
    ModelessMessageDataSource* ModelessMessage() const { return modelessMessage_.get(); }
    /// Null removes the message.
    void SetModelessMessage(std::shared_ptr<ModelessMessageDataSource> message);
    void SetQualityLimitationReason(const QString& reason);
    bool IsQualityLimitationActive() const { return !qualityLimitationReason_.isEmpty() || IsRelayActive(); }

    /// Null without a queue.
    PostPlayDataSource* PostPlay() const { return postPlay_.get(); }
    bool IsPostPlayShowing() const { return postPlay_ && postPlay_->IsShowing(); }
    void SetPostPlay(const Queue& queue, Item next,
                     PostPlayDataSource::Previous outcome = PostPlayDataSource::Previous::Played);
    /// With `Countdown::Yes` the next item begins by itself, unless the user may have fallen asleep.
    void ShowPostPlay(PostPlayDataSource::Countdown countdown = PostPlayDataSource::Countdown::Yes);
    /// The user has chosen an item on the post-play screen, so somebody is still watching.
    void OnChosenAfterPlay() { hasChosenAfterPlay_ = true; }

    // What the page shows.

    QString Title() const;
    QString Subtitle() const;
    QString Art() const;
    QString Image() const;
    QString Runtime() const;
    /// The line below the title: the show of an episode, the subtitle and the running time.
    QString Details() const;
    QStringList MediaFlags() const;
    QString VideoPlaybackDescription() const;
    QString QualityLimitationReason() const;
    QString QualityMenuItemCaption() const;
    bool IsPlayQueueButtonVisible() const {
        return playQueue_ && !playQueue_->IsSynthetic() && options_.hasPlayQueueButton;
    }
    /// Null when the server has none.
    VideoOverlay* Overlay() const { return overlay_.get(); }
    /// The thumbnail for a position in a part of the video; empty when the server has none.
    QString PreviewThumbnail(const TavuNet::TavuPart& part, Time position) const;

    using QualityList = ObservableCollection<VideoQualityDataSource>;
    using StreamList = ObservableCollection<StreamDataSource>;
    QualityList* Qualities() const { return qualities_.get(); }
    StreamList* AudioStreams() const { return audioStreams_.get(); }
    /// The first line turns subtitles off.
    StreamList* SubtitleStreams() const { return subtitleStreams_.get(); }

    // The menus. The chosen line is marked at once, before the player has changed.

    Q_INVOKABLE void ChooseQuality(int row);
    Q_INVOKABLE void ChooseAudioStream(int row);
    Q_INVOKABLE void ChooseSubtitleStream(int row);

    void OnNavigatedTo(NavigationMode mode) override;
    void OnSaveState() override;

signals:
    void qualityChosen(Tavu::VideoQualitySetting quality);
    void streamChosen(TavuNet::TavuStreamType type, int id);

    void modelessMessageChanged();
    void postPlayChanged();

private:
    Async::Task<> LoadStateFromTimelineAsync(std::shared_ptr<const TavuNet::TimelineDataContainer> timelines);
    void InitializeFromNavigationParameter(const NavigationParameter& parameter);
    void Initialize(const VideoPageSingleItemNavigationParams& parameter);
    void Initialize(const PlayQueuePageNavigationParams& parameter);
    void Play(Item item, std::optional<int> mediaIndex, std::optional<Time> offset);
    Async::Task<> LoadDetailsAsync(std::stop_token token);

    /// The entry of the queue that is played. Null without one.
    Item FindEntry() const;
    bool IsRelayActive() const;
    QStringList GetActiveQualityNetworkLimitations() const;
    VideoQuality GetQualityInForce() const;
    void ComputeQualities();
    void SetAvailableStreams();
    Async::Task<> UpdateMediaInformationAsync(TavuNet::TavuClient::Pointer client, std::stop_token token);

    Item item_;
    Media media_;
    Item copy_;  ///< owns `media_` when the server could not describe the item
    Queue playQueue_;
    VideoPlayerOptions options_;
    TavuNet::MediaType contextualMediaType_ = TavuNet::MediaType::Video;
    QString playbackOrigin_;
    bool isMediaSelectedByUser_ = false;

    std::shared_ptr<PartDecision> decision_;
    Item transcodeSession_;
    Time knownDuration_{};
    QString playerStatus_;
    QString videoTranscodeDescription_;
    QString audioTranscodeDescription_;
    QString qualityLimitationReason_;
    std::shared_ptr<ModelessMessageDataSource> modelessMessage_;
    std::shared_ptr<PostPlayDataSource> postPlay_;
    std::shared_ptr<VideoOverlay> overlay_;
    std::chrono::milliseconds playSessionStart_{};  ///< by the clock's `Uptime`
    bool hasChosenAfterPlay_ = false;

    const std::shared_ptr<QualityList> qualities_ = Async::Make<QualityList>();
    const std::shared_ptr<StreamList> audioStreams_ = Async::Make<StreamList>();
    const std::shared_ptr<StreamList> subtitleStreams_ = Async::Make<StreamList>();
};

}  // namespace Tavu
