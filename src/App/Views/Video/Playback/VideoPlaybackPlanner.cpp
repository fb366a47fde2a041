#include "VideoPlaybackPlanner.h"

#include "StreamSelectionSync.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <App/Views/Video/NetworkOptInDialog.h>
#include <Foundation/Library/StreamSelection.h>
#include <Foundation/Metrics/PlaybackReports.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TranscodeServer.h>
#include <Net/Http/Paths.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

const char* DescribeConversion(bool isCopied) { return isCopied ? "remux" : "transcode"; }

void LogParts(const VideoPlayback& playback) {
    for (const auto& part : playback.parts) {
        const PartDecision& decision = part.Decision();
        if (decision.directPlay) videoLog.Crumb(TavuEventLevel::Debug, "Part {0} will DirectPlay", decision.partIndex);
        else
            videoLog.Crumb(TavuEventLevel::Debug, "Part {0} will Transcode over {1} ({2})- video {3}, audio {4}",
                           decision.partIndex, ToFriendlyString(decision.transcodeProtocol),
                           decision.transcodeInfo ? decision.transcodeInfo->transcodeReason : QString(),
                           DescribeConversion(decision.CanRemuxVideo()), DescribeConversion(decision.CanRemuxAudio()));
    }
}

/// A stream that is converted allows seeking only when it is sent in segments.
bool CanSeek(const PartDecision& decision) {
    return decision.directPlay || decision.transcodeProtocol == StreamingTranscodeProtocol::Dash ||
           decision.transcodeProtocol == StreamingTranscodeProtocol::HttpLiveStreaming;
}

}  // namespace

bool PlayableMedia::TryAgain(const ServerMediaDecision& refusal) {
    if (refusal.IsFatal() || serverDecision_) return false;
    const bool isFileRefused =
        refusal.HasDecisionPart() &&
        refusal.DirectPlayDecision().code == TavuServerDecisionInfo::DirectPlayInsufficientAvailableBandwidth;
    if (isFileRefused && !hasTriedAlternatives_) {
        const int id = refusal.GetDecisionMedia()->Id();
        const auto refused = std::erase_if(candidates_, [id](const auto& media) { return media->Id() == id; });
        if (refused && !candidates_.empty()) return true;
        hasTriedAlternatives_ = true;
        candidates_ = all_;
        if (all_.size() > 1) return true;
    }
    serverDecision_ = refusal;
    return true;
}

Async::Task<std::shared_ptr<VideoPlayback>> VideoPlaybackPlanner::PrepareAsync(ServerDecision serverDecision,
                                                                               std::stop_token token) {
    const Item item = data_->GetItem();
    PlayableMedia media(GetMedia(*item));
    media.Follow(std::move(serverDecision));
    QString title, message;
    for (bool tryAgain = true; tryAgain;) {
        tryAgain = false;
        try {
            co_return co_await PlanAsync(item, media.Candidates(), media.ServerDecision(), token);
        } catch (const TavuServerMediaDecisionErrorException& refusal) {
            tryAgain = media.TryAgain(refusal.mediaDecision);
            title = QObject::tr("Server error");
            message = refusal.what();
        } catch (const std::exception& failure) {  // whatever it is, the user must not be left on a black page
            if (IsOperationCanceledException(std::current_exception())) throw;
            videoLog.Error("MDE threw {0}", GetTypesAndMessage());
            if (!item->Media().empty()) ReportPlaybackFailure(*item->Media().front(), failure.what());
            const auto* refusal = dynamic_cast<const VideoRefusal*>(&failure);
            title = refusal ? refusal->title : QObject::tr("Unable to play media");
            const auto server = TavuServerManager::Current()->FindServer(item->ServerId());
            message = FailureText(std::current_exception(), server ? server->name : QString());
        }
    }
    throw VideoRefusal(title, message);
}

PlayableMedia::Media VideoPlaybackPlanner::GetMedia(const TavuItem& item) const {
    if (data_->IsMediaSelectedByUser()) return {data_->GetMedia()};
    return item.Media();
}

Async::Task<std::shared_ptr<VideoPlayback>> VideoPlaybackPlanner::PlanAsync(Item item, PlayableMedia::Media candidates,
                                                                            ServerDecision serverDecision,
                                                                            std::stop_token token) {
    const MediaChoice choice = co_await ChooseMediaAsync(item, candidates, {}, serverDecision, token);
    choice.ThrowIfInaccessible(data_->Title());
    data_->SetQualityLimitationReason(serverDecision ? serverDecision->GetErrorMessage() : QString());
    if (choice.item->AbsoluteUrl() != item->AbsoluteUrl()) co_await KeepLanguagesAsync(choice, token);
    videoLog.Crumb("Playing {0}", choice.item->GetTitle());
    videoLog.Debug("Playing {0} from {1}", choice.item->GetTitle(), choice.item->AbsoluteUrl());
    co_return co_await PreparePartsAsync(choice, token);
}

/// A downloaded copy does not have the selection of streams that was made on the server, so this selects them again.
Async::Task<> VideoPlaybackPlanner::KeepLanguagesAsync(MediaChoice choice, std::stop_token token) {
    const auto source = data_->GetMedia();
    if (!source) co_return;
    const Item item = source->Parent();
    const bool isSameFile = item && choice.media->Id() == source->Id();
    if (!isSameFile) co_return co_await TryKeepLanguagesAsync(source, choice.item, choice.media, token);
    for (const auto type : {TavuStreamType::Audio, TavuStreamType::Subtitle})
        CopySelectedStreams(*item, *choice.item, type);
}

Async::Task<bool> VideoPlaybackPlanner::CanGoOnAsync(Playback playback, Item item, std::stop_token token) {
    const auto isFile = [](const auto& part) { return part.Decision().directPlay; };
    if (!std::ranges::all_of(playback->parts, isFile)) co_return false;
    try {
        const MediaChoice choice = co_await ChooseMediaAsync(item, GetMedia(*item), {}, {}, token);
        const auto& parts = choice.parts;
        if (choice.media->Id() != playback->choice.media->Id() || parts.size() != playback->parts.size() ||
            !std::ranges::all_of(parts, &PartDecision::directPlay))
            co_return false;
        for (std::size_t i = 0; i < parts.size(); ++i) {
            auto& plan = playback->parts[i].playback;
            const auto next = Async::Make<PartPlaybackQuality>(parts[i]);
            next->play = true;
            next->settings = plan->settings;
            next->serverMediaDecision = plan->serverMediaDecision;
            plan = next;
        }
        co_return true;
    } catch (const TavuException&) {
        videoLog.Error("MDE threw {0}", GetTypesAndMessage());
        co_return false;
    }
}

Async::Task<MediaChoice> VideoPlaybackPlanner::ChooseMediaAsync(Item item, PlayableMedia::Media candidates,
                                                                std::optional<VideoQuality> quality,
                                                                ServerDecision serverDecision, std::stop_token token) {
    const auto engine = Async::Make<MediaDecisionEngine>(item, candidates);
    engine->forceMediaDecision = data_->forceMediaDecision;
    // A version that the user has chosen is not replaced by a downloaded one, unless its server is away.
    const bool isCopyPreferred =
        Preferences::Current()->SyncPreferSyncedContentForPlayback() && !data_->IsMediaSelectedByUser();
    engine->isSyncedItemPreferred =
        !data_->isCopyDamaged &&
        (isCopyPreferred || co_await FindCopiesWithoutServerAsync(item->ServerId(), item->Address(), token));
    if (!quality) quality = data_->userSelectedVideoQuality;
    if (quality) {
        engine->videoQuality = quality;
        videoLog.Debug("Video quality for this playback: {0}", quality->name);
    }
    MediaChoice choice = co_await engine->ChooseMediaAsync(serverDecision, token);
    const bool isOriginal = !engine->videoQuality || engine->videoQuality->id == VideoQualitySetting::Original;
    if (isOriginal || !co_await WantsOriginalInsteadAsync(item, choice, token)) co_return choice;
    co_return co_await ChooseMediaAsync(item, candidates, *VideoQuality::Find(VideoQualitySetting::Original),
                                        serverDecision, token);
}

/// Some servers can remux a video, but not reduce its quality. Then the user may play the original quality.
Async::Task<bool> VideoPlaybackPlanner::WantsOriginalInsteadAsync(Item item, MediaChoice choice,
                                                                  std::stop_token token) {
    if (!item->IsVideoItem()) co_return false;
    for (const auto& part : choice.parts) {
        if (part->directPlay || !part->CanRemuxVideo()) continue;
        const auto server =
            ChooseServerForTranscode(*item, TavuClient::FromItem(*item).get(), part->NeededTranscoder());
        if (!server) co_return false;
        if (!IsSupported(*server, ConnectionCapability::RemuxOnlyVideoTranscoder)) continue;
        auto question =
            SimpleYesNoDialog(QObject::tr("Transcoding Not Supported"),
                              QObject::tr("Your server is not capable of converting this item for playback at the "
                                          "current quality setting. Would you like to attempt to play the original "
                                          "quality?"));
        question.token = token;
        if (co_await Dialogs::AskAsync(std::move(question)) == SimpleYesNoDialogOutcome::Yes) co_return true;
    }
    co_return false;
}

Async::Task<std::shared_ptr<VideoPlayback>> VideoPlaybackPlanner::PreparePartsAsync(MediaChoice choice,
                                                                                    std::stop_token token) {
    videoLog.Debug("Building playlist for {0}", choice.item->GetTitle());
    const auto playback = std::make_shared<VideoPlayback>();
    playback->choice = choice;
    const Time wanted = data_->initialPosition;
    auto start = choice.media->GetPartIndexAndInitialPosition(wanted);
    if (place_ && place_->mediaId == choice.media->Id()) start = {place_->part, place_->position};
    if (!start && wanted > 0ms && choice.media->Duration() == 0ms)
        co_await ShowSimpleDialogAsync(QObject::tr("Unable to resume"),
                                       QObject::tr("%1 is greater than the video duration of %2")
                                           .arg(ToFriendlyRuntimeString(wanted), ToFriendlyRuntimeString(0ms)),
                                       token);
    playback->current = start ? std::min(start->partIndex, int(choice.parts.size()) - 1) : 0;
    const Time duration = choice.parts[std::size_t(playback->current)]->part->Duration();
    const Time position = start ? GetStartPosition(start->initialPosition, duration) : 0ms;
    playback->startPosition = position;

    // The network may turn a file that would be played as it is into a conversion, which needs a session.
    const auto ask = [token](NetworkBehavior behavior) { return ShowNetworkOptInDialogAsync(behavior, token); };
    const auto engine = Async::Make<PartPlaybackQualityDecisionEngine>(ask);
    engine->forceMediaDecision =
        IsOnThisDevice(*choice.item) ? ForceMediaDecision::DirectPlay : data_->forceMediaDecision;
    std::vector<std::shared_ptr<PartPlaybackQuality>> plans;
    for (const auto& decision : choice.parts) {
        plans.push_back(co_await engine->ChooseQualityAsync(decision));
        Async::ThrowIfCanceled(token);
        if (!plans.back()->play) co_return playback;
    }
    const bool isConverted = std::ranges::any_of(choice.parts, [](const auto& part) { return !part->directPlay; });
    QString session = isConverted ? data_->videoTranscodeSessionId : QString();
    if (isConverted && session.isEmpty()) session = UniversalTranscode::CreateNewSessionId();
    for (const auto& plan : plans) {
        const bool isFirst = std::ssize(playback->parts) == playback->current;
        playback->parts.push_back(co_await GetPartPlaybackContextAsync(plan, session, isFirst ? position : 0ms, token));
    }
    const auto count = playback->parts.size();
    videoLog.Debug("Built playlist with {0} {1}", count, count == 1 ? "entry" : "entries");
    LogParts(*playback);
    co_return playback;
}

Async::Task<PartPlaybackContext> VideoPlaybackPlanner::GetPartPlaybackContextAsync(
    std::shared_ptr<PartPlaybackQuality> plan, QString session, Time position, std::stop_token token) {
    const auto& decision = plan->decision;
    if (!decision->directPlay && data_->GetItem()->IsMediaSynthesized())
        throw VideoRefusal(
            QObject::tr("Transcoding Not Supported"),
            QObject::tr("The video requires transcoding but is unfortunately not in a supported format. If this video "
                        "is associated with a Channel, the Channel requires upgrading."));
    co_await plan->CheckServerMediaDecisionAsync(session, data_->Selection(), position, token);
    PartPlaybackContext part{.playback = plan, .sessionId = decision->directPlay ? QString() : session};
    const auto source = co_await plan->GetMediaSourceAndClientAsync(part.sessionId, position, token);
    if (!source)
        throw VideoRefusal(QObject::tr("Unable to transcode video to a supported format"),
                           QObject::tr("No server is available for transcoding"));
    part.source = QUrl(source->address);
    if (!IsOnThisDevice(*decision->item) && !UriSchemes::IsHttpOrHttps(part.source.scheme()))
        throw TavuException(QObject::tr("The address of the video is invalid"));
    part.client = source->client;
    part.duration = decision->part->Duration();
    if (!CanSeek(*decision)) part.streamOffset = position;
    if (decision->directPlay && decision->UseLocalProxy()) {
        const QUrl proxy = decision->localProxyInfo->ToUrl(part.source, decision->item->IsLibraryItem());
        if (proxy.isValid()) part.source = proxy;
        else videoLog.Warning("not using local proxy to view media because HTTP listener could not be opened");
    }
    videoLog.Debug("Setting source {0} with {1} decision", part.source,
                   decision->directPlay ? "Direct Play" : "Transcode");
    co_return part;
}

}  // namespace Tavu
