#pragma once

#include "PartDecision.h"

#include <Net/Model/MediaSettings.h>

#include <QUrl>

/// The addresses at which servers convert media, relative to the server that does it. Any thread.
///
/// A session ties together what is asked for one playback: the server ends it when nobody pings it any more.
namespace Tavu::UniversalTranscode {

QString CreateNewSessionId();

struct Request {
    const PartDecision& decision;
    QString session = {};
    std::chrono::milliseconds offset = {};
    TavuNet::MediaSettings settings = {};
    /// The server that converts is not the one that has the item, and has to be told where that is.
    bool useAbsolutePath = false;
};

/// Begins a session. Empty for a part that is not to be converted.
QString GetVideoTranscodeAddress(const Request& request);
QString GetMusicTranscodeAddress(const Request& request);
QString GetVideoStopTranscodeAddress(const QString& session);
QString GetVideoPingTranscodeAddress(const QString& session);

/// Asks what the server thinks of the decision. `advancedSubtitles` are those that we can show ourselves, or empty.
QString GetTranscodeDecisionAddress(const Request& request, MediaSelection selection, const QString& advancedSubtitles);

/// Subtitles by themselves, in a session of their own, beside a video that may be played as it is.
enum class SubtitlesCommand { Start, Stop };
QString GetStandaloneSubtitlesTranscodeAddress(const Request& request, SubtitlesCommand command);
QString GetSubtitlesPingTranscodeAddress(const QString& session);
/// Those of a video that is being converted, whose session it is.
QString GetSubtitlesTranscodeAddress(const Request& request);

/// The picture in this size, complete; invalid without one.
QUrl GetPhotoTranscodeUri(const TavuNet::TavuPart& part, const TavuNet::MediaResolution& size);

}  // namespace Tavu::UniversalTranscode
