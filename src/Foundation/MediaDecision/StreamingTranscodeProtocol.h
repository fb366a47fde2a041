#pragma once

#include <QString>

namespace Tavu {

/// How a server delivers converted media.
enum class StreamingTranscodeProtocol { Mpeg2Ts = 0, Matroska = 5, Dash = 6, HttpLiveStreaming = -6, None = -1 };

/// The name for users; empty for `None`.
QString ToFriendlyString(StreamingTranscodeProtocol protocol);

/// In which protocol servers convert films for this device. An old setting may say DASH, which our player does not
/// play.
StreamingTranscodeProtocol GetTranscodeProtocol();

/// Reads the "protocol" of media that are played directly.
StreamingTranscodeProtocol ToDirectPlayProtocol(const QString& protocol);

}  // namespace Tavu
