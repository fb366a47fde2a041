#pragma once

#include "PartDecision.h"

#include <Net/Model/MediaSettings.h>

#include <QUrl>

/// The addresses at which servers convert media, relative to the server that does it. Any thread.
///
/// A session connects the requests of one playback. The server ends it when the client stops pinging it.
namespace Tavu::UniversalTranscode {

QString CreateNewSessionId();

struct Request {
    const PartDecision& decision;
    QString session = {};
    std::chrono::milliseconds offset = {};
    TavuNet::MediaSettings settings = {};
    /// Set when the converting server does not have the item itself, and has to be told its complete address.
    bool useAbsolutePath = false;
};

/// Begins a session. Empty for a part that is not to be converted.
QString GetVideoTranscodeAddress(const Request& request);
QString GetMusicTranscodeAddress(const Request& request);
QString GetVideoStopTranscodeAddress(const QString& session);
QString GetVideoPingTranscodeAddress(const QString& session);

/// Asks for the server's own decision.
QString GetTranscodeDecisionAddress(const Request& request, MediaSelection selection);

/// Subtitles that are converted in a session of their own, for a video that may be played directly.
enum class SubtitlesCommand { Start, Stop };
QString GetStandaloneSubtitlesTranscodeAddress(const Request& request, SubtitlesCommand command);
QString GetSubtitlesPingTranscodeAddress(const QString& session);
/// The subtitles of a video that is being converted, in the video's session.
QString GetSubtitlesTranscodeAddress(const Request& request);

}  // namespace Tavu::UniversalTranscode
