#include "MediaDecisionEngine.h"

#include "PartRanking.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Model/IndirectMedia.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log engineLog{"MediaDecisionEngine"};

/// The most versions of an item that are considered, since each is compared with all others. A few are usual.
constexpr int mostVersions = 100;

/// Live channels. Their videos cannot be converted, since they have no end.
constexpr std::string_view liveContentChannels[] = {"com.tavuapp.plugins.twitchtv"};

QString Join(const std::vector<MediaChoice>& choices) {
    QStringList texts;
    for (const MediaChoice& choice : choices) texts << choice.ToString();
    return texts.join("\n\t");
}

bool IsConvertedLiveContent(const PartDecision& decision) {
    if (!decision.item->IsVideoItem() || decision.directPlay) return false;
    const auto channel = decision.item->containerProperties.Find("identifier");
    if (!channel || !std::ranges::count(liveContentChannels, *channel)) return false;
    engineLog.Warning("Ignoring part needing transcoding from plugin {0}", *channel);
    return true;
}

void LogChosen(const MediaChoice& choice) {
    engineLog.Crumb(TavuEventLevel::Debug, "Selected media {0}", choice.ToString());
    const PartDecision& first = *choice.parts.front();
    engineLog.Debug("MDE chose DP={0}", first.directPlay ? "True" : "False");
    if (!first.directPlay && first.transcodeInfo)
        engineLog.Debug("Transcode reason: {0}", first.transcodeInfo->transcodeReason);
}

}  // namespace

MediaDecisionEngine::MediaDecisionEngine(std::shared_ptr<TavuItem> item) : MediaDecisionEngine(item, item->Media()) {}

MediaDecisionEngine::MediaDecisionEngine(std::shared_ptr<TavuItem> item, Media availableMedia)
    : item_(std::move(item)),
      client_(TavuClient::FromItem(*item_)),
      location_(GetMediaLocation(*item_)),
      availableMedia_(std::move(availableMedia)) {
    if (std::ssize(availableMedia_) > mostVersions) availableMedia_.resize(mostVersions);
    if (item_->IsVideoItem()) videoQuality = Preferences::Current()->GetVideoQuality(location_);
    engineLog.Debug("Using {0} location", EnumName(location_));
}

Async::Task<MediaChoice> MediaDecisionEngine::ChooseMediaAsync(std::optional<ServerMediaDecision> serverDecision,
                                                               std::stop_token token) {
    auto choices = co_await GetCandidatesAsync(token);
    Async::ThrowIfCanceled(token);
    engineLog.Crumb(TavuEventLevel::Info, "Choosing media from a set of {0} item(s). Server media decision {1}",
                    choices.size(), serverDecision ? "exists" : "is null");
    if (serverDecision && !serverDecision->HasDecisionPart() &&
        serverDecision->GeneralDecision().code == TavuServerDecisionInfo::DirectPlayNotAvailableTranscodeOK) {
        engineLog.Info("Server said that Direct Play is not available, trying transcode");
        forceMediaDecision |= ForceMediaDecision::NoDirectPlay | ForceMediaDecision::NoDirectStream;
    }
    if (std::ranges::all_of(choices, &MediaChoice::IsInaccessible)) {
        if (IsLocallySyncedItem(*item_))
            co_await Async::RunInBackground([path = item_->Address(), storage = SyncStorage::Current()] {
                throw CopyNotFoundException(path, *storage);
            });
        throw TavuException(QObject::tr("Media is inaccessible"));
    }
    AnalyzeMedia(choices, serverDecision);
    engineLog.Crumb(TavuEventLevel::Info, "Selecting best from {0} possible choice(s):\n\t{1}", choices.size(),
                    Join(choices));

    MediaChoice* best = &FindBest(choices);
    while (best->media->IsIndirect()) {
        // Resolving an indirect medium takes a request, so only the best one is resolved. It may then turn out to be
        // worse than the others.
        engineLog.Debug("Resolving indirect media for {0}", best->ToString());
        best->media = co_await ResolveIndirectAsync(best->media, token);
        AnalyzeMedia(choices, serverDecision);
        best = &FindBest(choices);
    }
    LogChosen(*best);
    co_return *best;
}

Async::Task<std::vector<MediaChoice>> MediaDecisionEngine::GetCandidatesAsync(std::stop_token token) {
    auto candidates = availableMedia_;
    const auto server = client_->Server();
    const bool canDoWithoutCopy = !isSyncedItemPreferred && server && server->IsAvailable();
    const auto synced =
        co_await (canDoWithoutCopy ? GetLocallySyncedItemAtOnceAsync(item_, token) : GetLocallySyncedItemAsync(item_));
    if (synced && synced->IsAccessible()) {
        if (isSyncedItemPreferred) candidates.clear();
        candidates.insert(candidates.begin(), synced->Media().begin(), synced->Media().end());
    }
    std::vector<MediaChoice> choices;
    for (int index = 0; const auto& media : candidates) {
        if (index == mostVersions) break;
        if (const auto item = media->Parent()) choices.push_back({.item = item, .media = media, .mediaIndex = index});
        ++index;
    }
    co_return choices;
}

void MediaDecisionEngine::AnalyzeMedia(std::vector<MediaChoice>& choices, const ServerAnswer& serverDecision) const {
    std::erase_if(choices, &MediaChoice::IsInaccessible);
    for (MediaChoice& choice : choices) AnalyzeMedia(choice, serverDecision);
    std::erase_if(choices, [](const MediaChoice& choice) { return choice.parts.empty(); });
    if (!choices.empty()) return;
    engineLog.Error("Media has no valid choices");
    throw TavuException(QObject::tr("Unable to choose a valid media item"));
}

void MediaDecisionEngine::AnalyzeMedia(MediaChoice& choice, const ServerAnswer& serverDecision) const {
    choice.parts.clear();
    const bool hasServerDecided = serverDecision && serverDecision->HasDecisionPart();
    if (hasServerDecided && serverDecision->GetDecisionMedia()->Id() != choice.media->Id()) return;
    for (const auto& part : choice.media->Parts()) {
        const int index = static_cast<int>(choice.parts.size());
        const Decision decision = hasServerDecided ? ParseServerDecision(part, index, *serverDecision)
                                                   : CreatePartDecision(choice, part, index);
        if (decision && !IsConvertedLiveContent(*decision)) choice.parts.push_back(decision);
    }
}

MediaChoice& MediaDecisionEngine::FindBest(std::vector<MediaChoice>& choices) const {
    const PartRanking ranking{client_->Connection(), videoQuality, isSyncedItemPreferred};
    const auto isBetter = [&](const auto& a, const auto& b) { return ranking.ComparePartDecisions(*a, *b) < 0; };
    for (MediaChoice& choice : choices) choice.worstPart = *std::ranges::max_element(choice.parts, isBetter);
    return *std::ranges::min_element(choices, isBetter, &MediaChoice::worstPart);
}

MediaDecisionEngine::Decision MediaDecisionEngine::CreatePartDecision(const MediaChoice& choice,
                                                                      const std::shared_ptr<TavuPart>& part,
                                                                      int partIndex) const {
    const auto answer = Rules().CanDirectPlayPart(*part);
    const auto decision = std::make_shared<PartDecision>(part, partIndex);
    decision->networkLocation = location_;
    decision->subtitles = answer.subtitles;
    decision->transcodeInfo = answer.transcodeInfo;
    decision->directPlay = !answer.transcodeInfo;
    if (decision->directPlay) {
        decision->directPlayProtocol = answer.protocol;
        SetDirectPlayParameters(*decision);
        return decision;
    }

    if (!ChooseServerForTranscode(*item_, client_.get(), decision->NeededTranscoder())) {
        engineLog.Info(
            "Part #{0} of [M{1} (#{2})] needs transcoding or remuxing, but no server is available to provide that "
            "service. Ignoring part.",
            partIndex + 1, choice.mediaIndex + 1, choice.media->Get("id"));
        return nullptr;
    }
    decision->transcodeProtocol = GetTranscodeProtocol();
    SetTranscodeParameters(*decision);
    return decision;
}

MediaDecisionEngine::Decision MediaDecisionEngine::ParseServerDecision(
    const std::shared_ptr<TavuPart>& part, int partIndex, const ServerMediaDecision& serverDecision) const {
    const auto theirs = serverDecision.GetDecisionPartFor(*part);
    const SelectedStreams streams = theirs->GetSelectedStreams();
    const auto decision = std::make_shared<PartDecision>(part, partIndex);
    decision->networkLocation = location_;
    decision->subtitles = SubtitleDecision::None;
    auto protocol = ToDirectPlayProtocol(decision->media->Get("protocol"));
    if (theirs->Find("decision") == "directplay") {
        const auto answer = Rules().CanDirectPlayPart(*theirs);
        decision->directPlay = !answer.transcodeInfo;
        decision->transcodeInfo = answer.transcodeInfo;
        decision->subtitles = answer.subtitles;
        protocol = answer.protocol;
    }
    if (const QString word = streams.subtitle ? streams.subtitle->Get("decision") : QString(); !word.isEmpty()) {
        const bool isBeside = word == "transcode" && streams.subtitle->Find("location") == "sidecar";
        decision->subtitles = isBeside ? SubtitleDecision::Sidecar : word;
    }
    if (decision->directPlay) {
        decision->directPlayProtocol = protocol;
        SetDirectPlayParameters(*decision);
        return decision;
    }

    using enum StreamingTranscodeProtocol;
    const bool isPlayable = protocol != None && protocol != Dash;
    decision->transcodeProtocol = isPlayable ? protocol : GetTranscodeProtocol();
    if (const auto refusal = serverDecision.DirectPlayDecision(); !refusal.IsSuccess()) {
        const bool isCopyAllowed = part->IsVideo() && !forceMediaDecision.testFlag(ForceMediaDecision::NoDirectStream);
        const auto isCopied = [&](const std::shared_ptr<TavuStream>& stream) {
            return isCopyAllowed && stream && stream->Find("decision") == "copy";
        };
        decision->transcodeInfo = MediaTranscodeInfo{.transcodeReason = refusal.text,
                                                     .remuxVideoGuess = isCopied(streams.video),
                                                     .remuxAudioGuess = isCopied(streams.audio)};
    }
    SetTranscodeParameters(*decision, serverDecision);
    return decision;
}

}  // namespace Tavu
