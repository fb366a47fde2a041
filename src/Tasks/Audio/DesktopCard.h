#pragma once

#include "AudioPlayer.h"

#include <Async/Scope.h>
#include <Foundation/Audio/AudioMessages.h>
#include <Net/Http/TavuClient.h>
#include <Platform/Desktop/MediaControls.h>

namespace Tavu {

/// Shows in the desktop's media widget what plays, with its cover. Main thread only.
class DesktopCard : public Async::Object {
public:
    explicit DesktopCard(std::shared_ptr<Platform::MediaControls> desktop) : desktop_(std::move(desktop)) {}
    /// Removes the cover file: the next user need not see what the last one heard.
    ~DesktopCard();

    void Show(const TavuAudioPlayerAgentPlaylist& playlist, const TavuAudioTrack& track, const AudioPlayer& player);
    /// Shows a playlist whose tracks are not loaded yet.
    void Show(const TavuAudioPlayerAgentPlaylistDefinition& awaited, const AudioPlayer& player);

private:
    using Playing = Platform::MediaControls::Playing;

    Async::Task<> BringArtAsync(QString address, TavuNet::TavuClient::Pointer client, std::stop_token token);

    const std::shared_ptr<Platform::MediaControls> desktop_;
    Playing shown_;
    QString artAddress_;  ///< address of the cover of the track that was shown last
    QString artFile_;     ///< file of this cover; empty until it was downloaded
    Async::Latest art_{Token()};
};

}  // namespace Tavu
