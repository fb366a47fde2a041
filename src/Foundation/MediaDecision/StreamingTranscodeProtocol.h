#pragma once

#include <QString>

namespace Tavu {

/// How a server delivers what it converts.
enum class StreamingTranscodeProtocol { Mpeg2Ts = 0, Matroska = 5, Dash = 6, HttpLiveStreaming = -6, None = -1 };

/// For users; empty for none.
QString ToFriendlyString(StreamingTranscodeProtocol protocol);

/// From the "protocol" of media that are played as they are.
StreamingTranscodeProtocol ToDirectPlayProtocol(const QString& protocol);

}  // namespace Tavu
