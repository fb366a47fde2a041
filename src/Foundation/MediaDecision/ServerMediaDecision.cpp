#include "ServerMediaDecision.h"

#include "UniversalTranscode.h"

#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log serverDecisionLog{"ServerMediaDecision"};

bool IsBetween(const std::optional<int>& code, int first, int last) { return code && *code >= first && *code <= last; }

}  // namespace

ServerMediaDecision::ServerMediaDecision(std::shared_ptr<TavuContainer> container) : container_(std::move(container)) {
    if (!container_) throw std::invalid_argument("serverMediaDecisionContainer");
}

bool ServerMediaDecision::HasDecisionPart() const {
    return container_->Has("generalDecisionCode") &&
           std::ranges::any_of(container_->Children(), [](const auto& item) { return item->IsMediaItem(); });
}

bool ServerMediaDecision::IsFatal() const {
    const std::optional<int> ours = MdeDecision().code;
    return IsBetween(GeneralDecision().code, 2000, 2999) || IsBetween(TranscodeDecision().code, 4000, 4999) ||
           (ours && ours != Info::DirectPlayInsufficientAvailableBandwidth &&
            ours != Info::TranscodeInsufficientAvailableBandwidth);
}

QString ServerMediaDecision::GetErrorMessage() const {
    const Info general = GeneralDecision();
    if (general.code == 2000)
        return QObject::tr("Could not direct play because: %1\nCould not transcode because: %2")
            .arg(DirectPlayDecision().text, TranscodeDecision().text);
    const QString ours = MdeDecision().text;
    return IsBetween(general.code, 2001, 2999) || ours.isEmpty() ? general.text : ours;
}

std::shared_ptr<TavuItem> ServerMediaDecision::GetDecisionItem() const {
    if (!HasDecisionPart()) throw TavuException("Server did not send media decision");
    return *std::ranges::find_if(container_->Children(), &TavuItem::IsMediaItem);
}

std::shared_ptr<TavuMedia> ServerMediaDecision::GetDecisionMedia() const {
    const auto item = GetDecisionItem();
    Invariant::Assert(item->Media().size() == 1, "a server decides on one medium");
    if (item->Media().empty()) throw TavuException("Server did not send media decision");
    return item->Media().front();
}

std::shared_ptr<TavuPart> ServerMediaDecision::GetDecisionPartFor(const TavuPart& originalPart) const {
    const auto media = GetDecisionMedia();
    if (originalPart.Parent()->Id() != media->Id())
        throw TavuException("Decision media ID doesn't match original media ID!");
    const int index = originalPart.PartIndex();
    if (index < 0 || index >= std::ssize(media->Parts())) throw TavuException("Server did not decide on this part");
    return media->Parts()[index];
}

MediaResolution ServerMediaDecision::GetMediaResolution(const TavuPart& originalPart) const {
    return MediaResolution::FromWidthAndHeight(*GetDecisionPartFor(originalPart));
}

std::optional<int> ServerMediaDecision::GetAvailableBandwidth() const {
    return container_->Get<std::optional<int>>("availableBandwidth");
}

std::optional<VideoQuality> ServerMediaDecision::GetVideoQuality(const MediaResolution& resolution) const {
    const auto bandwidth = GetAvailableBandwidth();
    if (!bandwidth) return {};
    return *VideoQuality::Find(VideoQuality::GetNearestSettingToSizeAndQuality(resolution, bandwidth));
}

void ServerMediaDecision::Dump() const {
    if (!IsTerminationRequested() && !HasDecisionPart()) return;
    QStringList reasons;
    for (const char* name : {"terminationText", "generalDecisionText", "mdeDecisionText", "directPlayDecisionText",
                             "transcodeDecisionText"})
        if (const QString text = container_->Get(name); !text.isEmpty())
            reasons << QStringLiteral("%1 = '%2'").arg(QLatin1StringView(name), text);
    serverDecisionLog.Info("{0}", reasons.join(", "));
}

TavuServerMediaDecisionErrorException::TavuServerMediaDecisionErrorException(ServerMediaDecision decision)
    : TavuException(decision.GetErrorMessage()), mediaDecision(std::move(decision)) {}

Async::Task<ServerMediaDecision> GetServerDecisionAsync(TavuClient::Pointer client,
                                                        std::shared_ptr<const PartDecision> decision,
                                                        MediaSettings settings, QString session,
                                                        std::chrono::milliseconds offset, MediaSelection selection,
                                                        std::stop_token token) {
    const QString address = UniversalTranscode::GetTranscodeDecisionAddress(
        {.decision = *decision, .session = session, .offset = offset, .settings = settings}, selection);
    co_return ServerMediaDecision(co_await client->GetContainerAsync(address, token));
}

}  // namespace Tavu
