#pragma once

#include <Async/Task.h>
#include <Foundation/MediaDecision/StreamingBufferUnderflowDetectionLogic.h>
#include <Foundation/Playback/PlayerError.h>

#include <QtQml/qqmlregistration.h>
#include <QObject>
#include <QUrl>

#include <vector>

namespace Tavu {

/// Plays one file after the other, and knows nothing of servers, queues or pages: `VideoPlayerFacet` chooses the files,
/// and the page shows the picture. Implemented by `MpvVideoPlayer`, and for tests by a scripted player. Main thread
/// only.
class VideoPlayer : public QObject {
    Q_OBJECT
    QML_ANONYMOUS

public:
    struct AudioTrack {
        QString name;
        QString language;
        std::optional<int> streamIndex;  ///< in the file; none for a converted stream
    };

    /// One part of a film.
    struct Source {
        QUrl address;  ///< of a server, or of a file that belongs to us; may hold an access token
        std::chrono::milliseconds startPosition{};
        std::vector<AudioTrack> audioTracks;
        int audioTrack = -1;  ///< the index of the track to start with; below 0 for the default track of the file
        std::optional<int> subtitles;  ///< the index of their stream in the file; none for no subtitles
    };

    /// Loads the file, and waits at its start position for `Play`. The previous file ends without a signal.
    virtual void Open(Source source) = 0;
    virtual void Play() = 0;
    virtual void Pause() = 0;
    /// Closes the file.
    virtual void Stop() = 0;

    /// Seeks to the exact picture, not only to a key frame. A file that still opens seeks as soon as it has started.
    /// False when playback has ended, or when another seek has replaced this one.
    virtual Async::Task<bool> SeekAsync(std::chrono::milliseconds position) = 0;

    /// `Closed` before anything was opened and after a failure, `Stopped` after `Stop` and at the end.
    virtual PlayerState State() const = 0;
    /// The position in the file. It is exact at any time, though `positionChanged` comes only a few times a second.
    virtual std::chrono::milliseconds Position() const = 0;
    /// The duration of the file; zero until it is known.
    virtual std::chrono::milliseconds Duration() const = 0;
    virtual bool CanSeek() const = 0;
    /// While buffering: how much of the needed data has arrived, from 0 to 1.
    virtual double BufferingProgress() const = 0;

    virtual double Volume() const = 0;  ///< from 0 to 1
    virtual void SetVolume(double volume) = 0;
    virtual bool IsMuted() const = 0;
    virtual void SetMuted(bool isMuted) = 0;

    /// The index of the playing track in the source; below 0 when it is none of them or not yet known.
    virtual int SelectedAudioTrack() const = 0;
    virtual void SelectAudioTrack(int index) = 0;
    /// The index of a stream as in the source; none turns subtitles off.
    virtual void SelectSubtitles(std::optional<int> streamIndex) = 0;
    /// Shows the subtitles of a separate file on this device instead.
    virtual void ShowSubtitles(const QString& file) = 0;

signals:
    // For each file, every signal comes at most once and in this order. `failed` may come at any time, and is the last.

    /// The duration and the tracks are known.
    void opened();
    /// The first picture is shown.
    void started();
    /// The file was played to its end. A lost connection is a failure.
    void ended();
    void failed(const Tavu::PlayerError& error);

    void stateChanged();
    void positionChanged();
    void bufferingProgressChanged();
    void seekCompleted();
    void volumeChanged();
    void mutedChanged();
    /// The text of the file's subtitles at the present position, for the page to show. Empty when there is none, and
    /// for subtitles with a form of their own, which the player draws into the picture.
    void subtitleTextChanged(const QString& text);
};

}  // namespace Tavu
