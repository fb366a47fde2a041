#pragma once

#include <Net/TavuException.h>

#include <QByteArray>
#include <QString>

#include <chrono>
#include <tuple>
#include <vector>

namespace Tavu {

/// A text and when it stands in the picture.
struct SubtitleCue {
    std::chrono::milliseconds begin{}, end{};
    QString text;

    /// In the order of the film.
    bool operator<(const SubtitleCue& other) const {
        return std::tie(begin, end, text) < std::tie(other.begin, other.end, other.text);
    }
};

/// What came is no WebVTT document, and will be none the next time.
struct MalformedSubtitles : TavuNet::TavuException {
    using TavuException::TavuException;
};

/// Reads a WebVTT document that comes in pieces, each byte once. Styles and places are left out: all texts look alike.
class WebVttReader {
public:
    /// The cues that `piece` completes. Fails with `MalformedSubtitles`.
    std::vector<SubtitleCue> Read(const QByteArray& piece);
    /// The last cue may lack its blank line.
    std::vector<SubtitleCue> Finish() { return Read("\n\n"); }

private:
    QByteArray rest_;  ///< after the last blank line
    bool hasBegun_ = false;
};

}  // namespace Tavu
