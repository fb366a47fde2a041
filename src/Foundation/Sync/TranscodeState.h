#pragma once

#include <Net/Model/TavuMedia.h>

/// How far a server is with the files that it converts for this device.
namespace Tavu {

enum class TranscodeState {
    Pending = 0,
    DirectPlay = 1,
    DirectPlayComplete = 2,
    Transcoding = 3,
    Transcoded = 4,
    TranscodedComplete = 5,
    Downloading = 6,
    Downloaded = 7,
    DownloadedComplete = 8,
    Failed = 9,
    Unknown = 10,
};

/// Why a conversion failed.
enum class TranscodeStateContext {
    Good = 0,
    SourceFileUnavailable = 1,
    SourceFileMetadataError = 2,
    ClientProfileError = 3,
    IoError = 4,
    TranscoderError = 5,
    UnknownError = 6,
    MediaAnalysisError = 7,
    DownloadFailed = 8,
};

/// The server is still preparing the file.
constexpr bool IsPending(TranscodeState state) {
    using enum TranscodeState;
    return state == Pending || state == Transcoding || state == Downloading;
}
/// The file can be downloaded, and the server waits for the acknowledgement.
constexpr bool IsReady(TranscodeState state) {
    using enum TranscodeState;
    return state == DirectPlay || state == Transcoded || state == Downloaded;
}
/// The server knows that this device has the file.
constexpr bool IsComplete(TranscodeState state) {
    using enum TranscodeState;
    return state == DirectPlayComplete || state == TranscodedComplete || state == DownloadedComplete;
}
constexpr bool IsFailed(TranscodeState state) {
    return state == TranscodeState::Failed || state == TranscodeState::Unknown;
}

TranscodeState GetTranscodeState(const TavuNet::TavuPart& part);
TranscodeStateContext GetTranscodeStateContext(const TavuNet::TavuPart& part);

struct CombinedTranscodeState {
    TranscodeState state = TranscodeState::Unknown;
    TranscodeStateContext context = TranscodeStateContext::UnknownError;
};
/// The state of all parts together: that of a failed part, otherwise that of the part that is least far. None without
/// parts.
std::optional<CombinedTranscodeState> GetTranscodeState(const TavuNet::TavuMedia& media);

/// Whether one of its parts is ready.
bool NeedsTransferAcknowledgement(const TavuNet::TavuMedia& media);

/// Whether an entry of a server's conversion queue is being worked on.
bool IsActiveConversionJob(const TavuNet::PropertyContainer& job);

}  // namespace Tavu
