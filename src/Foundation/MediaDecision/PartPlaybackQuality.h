#pragma once

#include "ServerMediaDecision.h"
#include "UniversalTranscode.h"

namespace Tavu {

/// The plan by which one part is played: from which address, in which quality, and what the server thinks of it. Made
/// by `PartPlaybackQualityDecisionEngine`; belongs to one player, on the main thread.
class PartPlaybackQuality : public Async::Object {
public:
    explicit PartPlaybackQuality(std::shared_ptr<PartDecision> decision) : decision(std::move(decision)) {}

    const std::shared_ptr<PartDecision> decision;
    bool play = false;  ///< false when the user refused to play it on this network
    TavuNet::MediaSettings settings;
    std::optional<ServerMediaDecision> serverMediaDecision;  ///< set after a check in which the server has agreed

    struct MediaSource {
        QString address;  ///< complete, maybe with an access token; for a downloaded copy the address of its file
        TavuNet::TavuClient::Pointer client;
    };
    /// None when nothing is to be played, or no server can convert the part; the log says which. Fails when the file of
    /// a downloaded copy is missing.
    Async::Task<std::optional<MediaSource>> GetMediaSourceAndClientAsync(QString session,
                                                                         std::chrono::milliseconds offset,
                                                                         std::stop_token token);

    /// Asks the server whether it agrees with the decision, if it supports that question. Fails with a
    /// `TavuServerMediaDecisionErrorException` when the server refuses; a missing answer is no refusal.
    Async::Task<> CheckServerMediaDecisionAsync(QString session, MediaSelection selection,
                                                std::chrono::milliseconds position, std::stop_token token);

    // The address of subtitles that are shown beside the video; empty when no server can convert them.

    Async::Task<QString> GetStandaloneSubtitlesTranscodeUriAsync(UniversalTranscode::SubtitlesCommand command,
                                                                 QString session, std::chrono::milliseconds offset,
                                                                 std::stop_token token);
    /// The address of the subtitles of a video that is being converted, in the video's session.
    Async::Task<QString> GetSubtitlesTranscodeUriAsync(QString session, std::chrono::milliseconds offset,
                                                       std::stop_token token);

private:
    using Client = TavuNet::TavuClient::Pointer;

    QString GetDirectPlayPartUri() const;
    /// Null when no server can convert the part.
    Async::Task<Client> GetClientForTranscodeAsync(std::stop_token token);
    Client GetClientForTranscodeFromServerManager() const;
    Async::Task<bool> EnsureItemConnectionIsAvailableAsync(std::stop_token token);
    Async::Task<Client> GetClientForSubtitlesAsync(std::stop_token token);
    UniversalTranscode::Request MakeRequest(const Client& transcoder, const QString& session,
                                            std::chrono::milliseconds offset) const;
};

}  // namespace Tavu
