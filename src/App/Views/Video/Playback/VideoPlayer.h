#pragma once

#include "PlayerError.h"

#include <Async/Task.h>
#include <Foundation/MediaDecision/StreamingBufferUnderflowDetectionLogic.h>

#include <QtQml/qqmlregistration.h>
#include <QObject>
#include <QUrl>

#include <vector>

namespace Tavu {

/// Plays one file after the other, and knows nothing of servers, queues or pages: `VideoPlayerFacet` says what it
/// plays, and the page shows its picture. `MpvVideoPlayer` is the real one; tests have one that does as it is told.
/// Main thread only.
class VideoPlayer : public QObject {
    Q_OBJECT
    QML_ANONYMOUS

public:
    struct AudioTrack {
        QString name;
        QString language;
        std::optional<int> streamIndex;  ///< in the file, as servers count; none in what a server converts
    };

    /// One part of a film.
    struct Source {
        QUrl address;  ///< of a server, or of a file that belongs to us; may hold an access token
        std::chrono::milliseconds startPosition{};
        std::vector<AudioTrack> audioTracks;
        int audioTrack = -1;           ///< which of them plays from the beginning; the file's own choice below 0
        std::optional<int> subtitles;  ///< the stream in the file that stands in the picture, as servers count
    };

    /// Loads it, ready to go on at its position, and waits there for `Play`. What played before is over, silently.
    virtual void Open(Source source) = 0;
    virtual void Play() = 0;
    virtual void Pause() = 0;
    /// Lets go of the file.
    virtual void Stop() = 0;

    /// To the very picture; a file that still opens goes there as soon as it has begun. False when nothing plays any
    /// more, or when another seek came after it.
    virtual Async::Task<bool> SeekAsync(std::chrono::milliseconds position) = 0;

    /// `Closed` before anything was opened and after a failure, `Stopped` after `Stop` and at the end.
    virtual PlayerState State() const = 0;
    /// In the file, and exact at any time, while `positionChanged` comes a few times a second.
    virtual std::chrono::milliseconds Position() const = 0;
    /// Zero until it is known.
    virtual std::chrono::milliseconds Duration() const = 0;
    virtual bool CanSeek() const = 0;
    /// How much of what it waits for has arrived, from 0 to 1.
    virtual double BufferingProgress() const = 0;

    virtual double Volume() const = 0;  ///< from 0 to 1
    virtual void SetVolume(double volume) = 0;
    virtual bool IsMuted() const = 0;
    virtual void SetMuted(bool isMuted) = 0;

    /// One of the source's; below 0 when none of them is known to play.
    virtual int SelectedAudioTrack() const = 0;
    virtual void SelectAudioTrack(int index) = 0;
    /// As in the source; none for a picture without.
    virtual void SelectSubtitles(std::optional<int> streamIndex) = 0;
    /// Those in a file of their own on this device, instead.
    virtual void ShowSubtitles(const QString& file) = 0;

signals:
    // Of one file, each at most once and in this order; `failed` may come at any time, and is the last.

    /// Its duration and tracks are known.
    void opened();
    /// Its first picture is there.
    void started();
    /// It was played to its end. A connection that was cut is a failure.
    void ended();
    void failed(const Tavu::PlayerError& error);

    void stateChanged();
    void positionChanged();
    void bufferingProgressChanged();
    void seekCompleted();
    void volumeChanged();
    void mutedChanged();
};

}  // namespace Tavu
