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
    bool play = false;  ///< false when the user would rather not, on this network
    TavuNet::MediaSettings settings;
    std::optional<ServerMediaDecision> serverMediaDecision;  ///< after a check that the server agreed to

    struct MediaSource {
        QString address;  ///< complete; may hold an access token. A copy on this device is a file.
        TavuNet::TavuClient::Pointer client;
    };
    /// None when nothing is to be played, or nobody can convert it; the log says which. Fails when the file of a copy
    /// is not here.
    Async::Task<std::optional<MediaSource>> GetMediaSourceAndClientAsync(QString session,
                                                                         std::chrono::milliseconds offset,
                                                                         std::stop_token token);

    /// Asks the server, if it is one that has an opinion. Fails with a `TavuServerMediaDecisionErrorException` when it
    /// refuses; no answer is no refusal.
    Async::Task<> CheckServerMediaDecisionAsync(QString session, MediaSelection selection,
                                                std::chrono::milliseconds position, std::stop_token token);

    // Where subtitles come from that are shown beside the video; empty when nobody can convert them.

    Async::Task<QString> GetStandaloneSubtitlesTranscodeUriAsync(UniversalTranscode::SubtitlesCommand command,
                                                                 QString session, std::chrono::milliseconds offset,
                                                                 std::stop_token token);
    /// Of a video that is being converted, in its session.
    Async::Task<QString> GetSubtitlesTranscodeUriAsync(QString session, std::chrono::milliseconds offset,
                                                       std::stop_token token);

private:
    using Client = TavuNet::TavuClient::Pointer;

    QString GetDirectPlayPartUri() const;
    /// Null when no server can do it.
    Async::Task<Client> GetClientForTranscodeAsync(std::stop_token token);
    Client GetClientForTranscodeFromServerManager() const;
    Async::Task<bool> EnsureItemConnectionIsAvailableAsync(std::stop_token token);
    Async::Task<Client> GetClientForSubtitlesAsync(std::stop_token token);
    UniversalTranscode::Request MakeRequest(const Client& transcoder, const QString& session,
                                            std::chrono::milliseconds offset) const;
};

}  // namespace Tavu
