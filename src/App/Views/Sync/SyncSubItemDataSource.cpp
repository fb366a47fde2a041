#include "SyncSubItemDataSource.h"

#include "SyncActions.h"

#include <App/Model/Items/LibraryItems.h>
#include <App/Pictures/TranscodedImageSource.h>
#include <Foundation/Sync/TranscodeState.h>
#include <Foundation/Texts/DisplayTexts.h>

namespace Tavu {

using namespace TavuNet;

namespace {

QString Explain(TranscodeStateContext context) {
    using enum TranscodeStateContext;
    switch (context) {
        case SourceFileUnavailable: return SyncSubItemDataSource::tr("source file is unavailable");
        case SourceFileMetadataError: return SyncSubItemDataSource::tr("metadata error");
        case ClientProfileError: return SyncSubItemDataSource::tr("invalid device profile");
        case IoError: return SyncSubItemDataSource::tr("i/o error");
        case TranscoderError: return SyncSubItemDataSource::tr("unable to transcode");
        case MediaAnalysisError: return SyncSubItemDataSource::tr("media analysis error");
        case DownloadFailed: return SyncSubItemDataSource::tr("source media download failed");
        case Good:
        case UnknownError: break;
    }
    return SyncSubItemDataSource::tr("unknown error");
}

/// Sets the state that the server will send once it knows that this device has the file.
void SetComplete(TavuPart& part) {
    using enum TranscodeState;
    const auto state = GetTranscodeState(part);
    part.Set("transcodeState", EnumName(state == DirectPlay   ? DirectPlayComplete
                                        : state == Downloaded ? DownloadedComplete
                                                              : TranscodedComplete));
}

double CountFile(TranscodeState state) { return IsComplete(state) ? 2 : IsReady(state) ? 1 : 0; }

}  // namespace

void SyncSubItemDataSource::OnPropertiesChanged() {
    progress_ = CalculateProgress();
    SyncLineDataSource::OnPropertiesChanged();
}

// Texts.

QString SyncSubItemDataSource::Title() const {
    const QString episode = ToEpisodeNumberString(*content_.item);
    return episode.isEmpty() ? content_.item->GetTitle() : episode + " - " + content_.item->GetTitle();
}

QString SyncSubItemDataSource::Subtitle() const {
    const auto size = content_.media->GetTotalSize();
    return size ? ToFriendlyFileSize(qint64(*size)) : ToLeafTypeString(content_.item->Type());
}

SyncLineDataSource::StatusText SyncSubItemDataSource::GetStatus() const {
    if (IsConverting()) return {tr("converting")};
    if (Transfer()) return {tr("transferring")};
    if (WorstTransferOutcome() != SyncTransferOutcome::Success) return {ToOutcomeString(WorstTransferOutcome())};
    const auto state = GetTranscodeState(*content_.media);
    if (!state) return {tr("unknown")};
    if (IsFailed(state->state)) return {Explain(state->context)};
    if (IsReady(state->state)) return {DescribeWait(tr("awaiting transfer"))};
    return {Tavu::IsComplete(state->state) ? tr("sync complete") : tr("pending"), false};
}

bool SyncSubItemDataSource::IsProgressBarVisible() const {
    return Transfer() || IsConverting() || NeedsTransferAcknowledgement(*content_.media);
}

QString SyncSubItemDataSource::Image() const { return ToTranscodedImageSource(*content_.item).Key(); }
QString SyncSubItemDataSource::Glyph() const { return ToIconGlyph(content_.item->Type()); }

SyncLineDataSource::Shape SyncSubItemDataSource::ImageShape() const {
    const auto& item = *content_.item;
    return item.Type() == TavuItemType::MovieItem ? Poster : item.IsVideoItem() ? Scene : Cover;
}

// Progress.

double SyncSubItemDataSource::ProgressMaximum() const {
    return double(std::max<std::size_t>(1, 2 * content_.media->Parts().size()));
}

double SyncSubItemDataSource::CalculateProgress() const {
    const int converting = ConvertingJob() ? ConvertingJob()->Get<int>("partIndex") : -1;
    const int arriving = Transfer() ? Transfer()->part.partIndex : -1;
    double progress = 0;
    int index = 0;
    for (const auto& part : content_.media->Parts()) {
        if (index < converting) progress += 1;
        else if (index == converting) progress += ConvertedShare();
        else if (index < arriving) progress += 2;
        else if (index == arriving)
            progress += 1 + (Transfer()->size > 0 ? double(Transfer()->progress) / double(Transfer()->size) : 0);
        else progress += CountFile(GetTranscodeState(*part));
        ++index;
    }
    return progress;
}

bool SyncSubItemDataSource::OnConversionFinished(const TavuItem& job) {
    const auto& parts = content_.media->Parts();
    const auto index = job.Get<std::optional<std::size_t>>("partIndex");
    if (index && *index < parts.size()) parts[*index]->Set("transcodeState", EnumName(TranscodeState::Transcoded));
    return true;
}

void SyncSubItemDataSource::EndPart(int partIndex, SyncTransferOutcome outcome) {
    const auto& parts = content_.media->Parts();
    const bool isHere = outcome == SyncTransferOutcome::Success || outcome == SyncTransferOutcome::AlreadyTransferred;
    if (!isHere || partIndex < 0 || std::size_t(partIndex) >= parts.size()) return;
    SetComplete(*parts[std::size_t(partIndex)]);
    OnPropertiesChanged();
}

/// The files may have been downloaded long ago, and only acknowledged now, so this marks all of them.
void SyncSubItemDataSource::OnMediaArrived() {
    for (const auto& part : content_.media->Parts()) SetComplete(*part);
}

}  // namespace Tavu
