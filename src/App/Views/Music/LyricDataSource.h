#pragma once

#include <App/Binding/BindableBase.h>
#include <Net/Model/TavuItem.h>

#include <chrono>
#include <optional>

namespace Tavu {

/// The lyrics of a song, in one of the versions that its server has. Timed lyrics know which line is sung.
/// Main thread only.
class LyricDataSource : public Tavu::BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(bool isTimed READ IsTimed CONSTANT)
    Q_PROPERTY(bool isFromLyricFind READ IsFromLyricFind CONSTANT)
    Q_PROPERTY(QStringList lines READ Lines NOTIFY linesChanged)
    Q_PROPERTY(int activeLine READ ActiveLine NOTIFY activeLineChanged)
    Q_PROPERTY(int reachedLine READ ReachedLine NOTIFY activeLineChanged)
    Q_PROPERTY(bool isFetching READ IsFetching NOTIFY isFetchingChanged)
    Q_PROPERTY(bool hasFailed READ HasFailed NOTIFY isFetchingChanged)

public:
    using Time = std::chrono::milliseconds;
    using Stream = std::shared_ptr<TavuNet::TavuStream>;

    LyricDataSource(std::shared_ptr<TavuNet::TavuItem> track, Stream stream)
        : track_(std::move(track)), stream_(std::move(stream)) {}

    /// All versions of a track's lyrics, in the order of its server.
    static std::vector<std::shared_ptr<LyricDataSource>> Of(const std::shared_ptr<TavuNet::TavuItem>& track);

    bool IsTimed() const { return stream_->Get("format") == "lrc"; }
    /// This provider has to be named beside its lyrics.
    bool IsFromLyricFind() const { return stream_->Get("provider") == "com.tavuapp.agents.lyricfind"; }
    const QStringList& Lines() const { return lines_; }
    bool IsFetching() const { return isFetching_; }
    bool HasFailed() const { return isFetched_ && !isFetching_ && lines_.isEmpty(); }

    /// Loads the lines, unless they are there already.
    void Retrieve();

    /// The line that is sung; -1 between two lines.
    int ActiveLine() const { return activeLine_; }
    /// The line that is sung or was sung last; -1 before the first.
    int ReachedLine() const { return reachedLine_; }
    void SetPosition(Time position);
    Time Position() const { return position_; }
    /// The position in the song at which `line` begins; none when the line has no time of its own.
    std::optional<Time> GetStart(int line) const;

signals:
    void linesChanged();
    void activeLineChanged();
    void isFetchingChanged();

private:
    struct Times {
        std::optional<Time> start, end;
        /// Some lines, like the title, have no place in the song.
        bool IsSelectable() const { return start && (*start != Time{} || end.value_or(Time{}) != Time{}); }
    };

    Async::Task<> RetrieveAsync();
    Async::Task<std::shared_ptr<TavuNet::TavuItem>> GetContentAsync();
    void SetContent(const TavuNet::TavuItem& lyrics);

    const std::shared_ptr<TavuNet::TavuItem> track_;
    const Stream stream_;
    QStringList lines_;
    std::vector<Times> times_;
    Time position_{};  ///< in the song
    int activeLine_ = -1;
    int reachedLine_ = -1;
    bool isFetching_ = false;
    bool isFetched_ = false;
};

}  // namespace Tavu
