#pragma once

#include <Async/Scope.h>
#include <Foundation/Audio/AudioMessages.h>
#include <Net/Http/TavuClient.h>
#include <Platform/Desktop/MediaControls.h>

namespace Tavu {

/// Tells the desktop what plays, with its cover. Main thread only.
class DesktopCard : public Async::Object {
public:
    explicit DesktopCard(std::shared_ptr<Platform::MediaControls> desktop) : desktop_(std::move(desktop)) {}
    /// The next user need not see what the last one heard.
    ~DesktopCard();

    void Show(const TavuAudioPlayerAgentPlaylist& playlist, const TavuAudioTrack& track,
              const AudioPlayerStatus& status);
    /// A playlist whose songs are not known yet.
    void Show(const TavuAudioPlayerAgentPlaylistDefinition& awaited, const AudioPlayerStatus& status);

private:
    using Playing = Platform::MediaControls::Playing;

    Async::Task<> BringArtAsync(QString address, TavuNet::TavuClient::Pointer client, std::stop_token token);

    const std::shared_ptr<Platform::MediaControls> desktop_;
    Playing shown_;
    QString artAddress_;  ///< of the track that was shown last
    QString artFile_;     ///< empty until it is here
    Async::Latest art_{Token()};
};

}  // namespace Tavu
