#include "StreamingTranscodeProtocol.h"

#include <Net/Tracing/Invariant.h>
#include <Platform/Process/Format.h>

namespace Tavu {

QString ToFriendlyString(StreamingTranscodeProtocol protocol) {
    switch (protocol) {
        case StreamingTranscodeProtocol::Mpeg2Ts: return "Streaming MPEG-2 TS";
        case StreamingTranscodeProtocol::Matroska: return "Streaming Matroska";
        case StreamingTranscodeProtocol::Dash: return "DASH";
        case StreamingTranscodeProtocol::HttpLiveStreaming: return "HTTP Live Streaming";
        case StreamingTranscodeProtocol::None: break;
    }
    return {};
}

StreamingTranscodeProtocol ToDirectPlayProtocol(const QString& protocol) {
    if (protocol == "hls") return StreamingTranscodeProtocol::HttpLiveStreaming;
    if (protocol == "dash") return StreamingTranscodeProtocol::Dash;
    TavuNet::Invariant::Assert(protocol.isEmpty() || protocol == "http" || protocol == "rtmp",
                               fmt::format("Unsupported protocol ({0})", protocol));
    return StreamingTranscodeProtocol::None;
}

}  // namespace Tavu
