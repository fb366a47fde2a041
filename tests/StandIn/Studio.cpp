#include "Studio.h"

#include "FilmClock.h"

#include <Async/Cancellation.h>
#include <Async/Together.h>
#include <Support/Places.h>

#include <QProcess>

#include <sys/prctl.h>
#include <algorithm>
#include <cmath>
#include <csignal>

namespace StandIn {

namespace {

constexpr int sampleRate = 48'000;

struct Program : QProcess {
    Program() {
        setProgram("ffmpeg");
        setProcessChannelMode(ForwardedErrorChannel);
        setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGKILL); });
    }
    ~Program() override {
        kill();
        waitForFinished();
    }
};

QString Tone(int pitch, double seconds) {
    // Silent at both ends, where pieces join.
    return QStringLiteral("sine=frequency=%1:sample_rate=%2:duration=%3,volume=0.4,afade=d=1,afade=t=out:st=%4:d=1")
        .arg(110 * std::pow(2, pitch / 12.0), 0, 'f', 1)
        .arg(sampleRate)
        .arg(seconds)
        .arg(seconds - 1);
}

/// The ffmpeg input for the subtitles of a piece: every eight seconds a line that says its language and time.
QStringList SubtitleInput(const Subtitles& subtitles, std::chrono::seconds time, std::chrono::seconds length) {
    if (subtitles.codec == "pgs") return {"-i", SourceFile("tests/StandIn/library/subtitles.sup")};
    QString text;
    for (std::chrono::seconds begin{1}; begin < length; begin += Studio::pieceDuration)
        text += QStringLiteral("1\n00:%1:%2,000 --> 00:%3:%4,000\n%5\n\n")
                    .arg(begin.count() / 60, 2, 10, QChar('0'))
                    .arg(begin.count() % 60, 2, 10, QChar('0'))
                    .arg((begin.count() + 5) / 60, 2, 10, QChar('0'))
                    .arg((begin.count() + 5) % 60, 2, 10, QChar('0'))
                    .arg(SubtitleText(subtitles.language, time + begin));
    return {"-f", "srt", "-i", "data:text/plain;base64," + text.toUtf8().toBase64()};
}

QString PictureFilter(const Footage& footage) {
    const QSize& size = footage.size;
    const QRect clock = ClockPlace(size);
    QString filter = QStringLiteral(
                         "[1]scale=%1:%2:force_original_aspect_ratio=increase,crop=%1:%2,format=yuv420p,"
                         "loop=-1:1:0,setpts=N/%3/TB[art];[0]scale=%4:%5:flags=neighbor,format=yuva420p"
                         "[clock];[art][clock]overlay=%6:%7:shortest=1")
                         .arg(size.width())
                         .arg(size.height())
                         .arg(picturesPerSecond)
                         .arg(clock.width())
                         .arg(clock.height())
                         .arg(clock.x())
                         .arg(clock.y());
    if (!footage.burnedText.isEmpty())
        filter += QStringLiteral(
                      ",drawtext=text='%1':x=(w-text_w)/2:y=h*0.8:fontsize=h/16:fontcolor=white:box=1:"
                      "boxcolor=black@0.5")
                      .arg(footage.burnedText);
    return filter + ",format=yuv420p[picture]";
}

QStringList Encoder(const Footage& footage) {
    const auto kilobits = [](int number) { return QString::number(number) + "k"; };
    const int bitrate = PictureBitrate(footage.bitrate);
    if (footage.isSmall) return {"libx264", "-preset", "ultrafast", "-crf", "32"};
    if (footage.codec == "hevc")
        return {"libx265", "-preset", "ultrafast", "-crf", "32", "-x265-params", "log-level=error"};
    if (footage.codec == "flv1") return {"flv", "-b:v", kilobits(bitrate / 2)};
    // Padded to a constant bitrate, or a player would read the whole film ahead.
    return {"libx264",
            "-preset",
            "ultrafast",
            "-x264-params",
            "nal-hrd=cbr:qpmin=24:threads=1",
            "-b:v",
            kilobits(bitrate),
            "-minrate",
            kilobits(bitrate),
            "-maxrate",
            kilobits(bitrate),
            "-bufsize",
            kilobits(bitrate / 4)};
}

}  // namespace

int SoundBitrate(const Footage& footage, const Sound& sound) {
    return sound.channels > 2 ? (footage.isSmall ? 128 : 256) : footage.isSmall ? 32 : 64;
}

QString SubtitleText(const QByteArray& language, std::chrono::seconds time) {
    const auto seconds = int(time.count());
    return QStringLiteral("%1, %2:%3:%4")
        .arg(language)
        .arg(seconds / 3600)
        .arg(seconds / 60 % 60, 2, 10, QChar('0'))
        .arg(seconds % 60, 2, 10, QChar('0'));
}

Async::Task<QByteArray> Studio::RunAsync(std::shared_ptr<Work> work, Async::Lock places, std::stop_token token) {
    const auto place = co_await places.Obtain(token);
    work->isLost = work->waiters.expired();
    if (work->isLost) co_return QByteArray();
    const Job& job = work->job;
    Program program;
    program.setArguments(QStringList{"-v", "error"} + job.arguments + QStringList{"pipe:1"});
    program.start();
    if (!program.waitForStarted()) qFatal("The stand-in server needs ffmpeg");
    program.write(job.input);
    program.closeWriteChannel();
    if (program.state() != QProcess::NotRunning) co_await Async::Emitted(&program, &QProcess::finished, token);
    const QByteArray piece = program.readAllStandardOutput();
    work->isLost = piece.isEmpty();
    co_return piece;
}

Async::Task<QByteArray> Studio::WaitAsync(Async::Task<QByteArray> made, std::shared_ptr<void>, std::stop_token token) {
    const Async::Completion<> patience;
    co_await Async::First(made, patience.Awaited(token));
    co_return co_await made;
}

Async::Task<QByteArray> Studio::Do(Job job, std::stop_token token) {
    std::erase_if(recent_, [](const auto& work) { return work->isLost; });
    auto known = std::ranges::find(recent_, job, [](const auto& work) -> const Job& { return work->job; });
    if (known == recent_.end()) {
        if (recent_.size() > 8) recent_.pop_front();
        known = recent_.insert(recent_.end(), std::make_shared<Work>(std::move(job)));
    }
    const std::shared_ptr<Work> work = *known;
    std::shared_ptr<void> waiters = work->waiters.lock();
    if (!waiters) work->waiters = waiters = std::make_shared<char>();
    if (!work->made) work->made = RunAsync(work, places_, end_.get_token());
    return WaitAsync(*work->made, waiters, token);
}

Async::Task<QByteArray> Studio::FilmAsync(const Footage& footage, std::chrono::seconds time, std::chrono::seconds place,
                                          std::chrono::seconds length, const QByteArray& format,
                                          std::stop_token token) {
    Job job;
    for (int i = 0; i < length.count() * picturesPerSecond; ++i) {
        const QImage clock = DrawClock(time + std::chrono::milliseconds(i * 1000 / picturesPerSecond));
        if (i == 0)
            job.arguments << "-f" << "rawvideo" << "-pixel_format" << "bgra" << "-video_size"
                          << QStringLiteral("%1x%2").arg(clock.width()).arg(clock.height()) << "-framerate"
                          << QString::number(picturesPerSecond) << "-i" << "pipe:0";
        job.input.append(reinterpret_cast<const char*>(clock.constBits()), clock.sizeInBytes());
    }
    job.arguments << "-i" << footage.picture;
    QStringList maps = {"-map", "[picture]"}, codecs = {"-c:v"};
    codecs += Encoder(footage);
    codecs << "-g" << "1000";
    int input = 2, number = 0;
    for (const Sound& sound : footage.sounds) {
        job.arguments << "-f" << "lavfi" << "-i" << Tone(sound.pitch, double(length.count()));
        maps << "-map" << QString::number(input++);
        const QString stream = QString::number(number++);
        const auto frames = length.count() * sampleRate / (sound.codec == "ac3" ? 1536 : 1024);
        codecs << "-c:a:" + stream << sound.codec << "-ac:a:" + stream << QString::number(sound.channels)
               << "-b:a:" + stream << QString::number(SoundBitrate(footage, sound)) + 'k' << "-frames:a:" + stream
               << QString::number(frames);
    }
    number = 0;
    for (const Subtitles& subtitles : footage.subtitles) {
        job.arguments += SubtitleInput(subtitles, time, length);
        maps << "-map" << QString::number(input++);
        codecs << QStringLiteral("-c:s:%1").arg(number++) << (subtitles.codec == "pgs" ? "copy" : subtitles.codec);
    }
    job.arguments << "-filter_complex" << PictureFilter(footage);
    job.arguments += maps + codecs;
    if (format == "mpegts")  // pieces are encoded separately, and each has to begin exactly on time
        job.arguments << "-mpegts_flags" << "initial_discontinuity" << "-muxdelay" << "0" << "-muxpreload" << "0";
    job.arguments << "-output_ts_offset" << QString::number(place.count()) << "-f" << format;
    return Do(std::move(job), token);
}

Async::Task<QByteArray> Studio::MusicAsync(int pitch, int bitrate, std::stop_token token) {
    return Do({{"-f",
                "lavfi",
                "-i",
                Tone(pitch, musicPieceDuration.count() / 1000.0),
                "-ac",
                "2",
                "-c:a",
                "libmp3lame",
                "-b:a",
                QString::number(bitrate) + "k",
                "-reservoir",
                "0",
                "-write_xing",
                "0",
                "-id3v2_version",
                "0",
                "-frames:a",
                "300",
                "-f",
                "mp3"},
               {}},
              token);
}

}  // namespace StandIn
