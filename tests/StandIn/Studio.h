#pragma once

#include <Async/Lock.h>

#include <QSize>
#include <QStringList>

#include <chrono>
#include <deque>
#include <optional>

namespace StandIn {

struct Sound {
    QByteArray codec;  // "aac", "ac3"
    int channels = 2;
    int pitch = 0;  // different for each audio stream
};

struct Subtitles {
    QByteArray codec;  // "srt", "ass", "pgs"
    QByteArray language;
};

/// What a film looks and sounds like. Its picture is still, except for the running time.
struct Footage {
    QString picture;  // path of the still picture
    QSize size;
    int bitrate = 0;   // kbit/s of all streams together
    QByteArray codec;  // "h264", "hevc", "flv1"
    std::vector<Sound> sounds;
    std::vector<Subtitles> subtitles;
    QString burnedText;    // subtitles that are part of the picture
    bool isSmall = false;  // not padded to the bitrate, and with less sound
};

/// The text of the subtitles at `time` of a film.
QString SubtitleText(const QByteArray& language, std::chrono::seconds time);

/// The bitrate of a sound, in kbit/s.
int SoundBitrate(const Footage& footage, const Sound& sound);

/// The share of the picture in a film's bitrate.
constexpr int PictureBitrate(int bitrate) { return bitrate * 85 / 100; }

/// Makes films and music with ffmpeg, a few seconds at a time and only what somebody watches, so that a film of two
/// hours costs neither time nor disk. It works on the server's thread.
class Studio {
public:
    static constexpr std::chrono::seconds pieceDuration{8};  // whole frames of sound, so that pieces join
    static constexpr std::chrono::milliseconds musicPieceDuration{7200};

    /// Cancels running jobs. Any thread may call it.
    void Close() { end_.request_stop(); }

    // Jobs that nobody waits for any more are not begun, since players request much and hang up.

    /// A piece of `length`, in the format "matroska" or "mpegts". The running time in the picture begins with `time`,
    /// the timestamps in the stream with `place`.
    Async::Task<QByteArray> FilmAsync(const Footage& footage, std::chrono::seconds time, std::chrono::seconds place,
                                      std::chrono::seconds length, const QByteArray& format, std::stop_token token);
    /// A piece of mp3, of `bitrate` kbit/s and exactly as long as that takes.
    Async::Task<QByteArray> MusicAsync(int pitch, int bitrate, std::stop_token token);

private:
    struct Job {
        QStringList arguments;
        QByteArray input;
        bool operator==(const Job&) const = default;
    };
    /// A job whose result several clients may wait for.
    struct Work {
        Job job;
        std::weak_ptr<void> waiters = {};  ///< owned by everybody who waits for the result
        bool isLost = false;               ///< nobody was waiting when its turn came, or ffmpeg was killed
        std::optional<Async::Task<QByteArray>> made = {};
    };
    Async::Task<QByteArray> Do(Job job, std::stop_token token);
    static Async::Task<QByteArray> WaitAsync(Async::Task<QByteArray> made, std::shared_ptr<void> waiters,
                                             std::stop_token token);
    static Async::Task<QByteArray> RunAsync(std::shared_ptr<Work> work, Async::Lock places, std::stop_token token);

    std::deque<std::shared_ptr<Work>> recent_;
    Async::Lock places_{2};
    std::stop_source end_;
};

}  // namespace StandIn
