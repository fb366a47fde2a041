#pragma once

#include <Net/TavuException.h>

#include <QByteArray>
#include <QString>

#include <chrono>
#include <tuple>
#include <vector>

namespace Tavu {

/// A text of the subtitles, and when it is shown.
struct SubtitleCue {
    std::chrono::milliseconds begin{}, end{};
    QString text;

    /// Sorts by time.
    bool operator<(const SubtitleCue& other) const {
        return std::tie(begin, end, text) < std::tie(other.begin, other.end, other.text);
    }
};

/// The answer is no WebVTT document, so there is no use in asking again.
struct MalformedSubtitles : TavuNet::TavuException {
    using TavuException::TavuException;
};

/// Reads a WebVTT document that arrives in pieces. Styles and positions are ignored: all texts look alike.
class WebVttReader {
public:
    /// The cues that `piece` completes. Fails with `MalformedSubtitles`.
    std::vector<SubtitleCue> Read(const QByteArray& piece);
    /// The last cue may lack its blank line.
    std::vector<SubtitleCue> Finish() { return Read("\n\n"); }

private:
    QByteArray rest_;  ///< what follows the last blank line, an incomplete cue
    bool hasBegun_ = false;
};

}  // namespace Tavu
