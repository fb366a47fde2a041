#include "StreamingTranscodeProtocol.h"

#include <Foundation/Preferences/Preferences.h>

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

StreamingTranscodeProtocol GetTranscodeProtocol() {
    using enum StreamingTranscodeProtocol;
    const auto protocol = Preferences::Current()->VideoTranscodeProtocol();
    return protocol == Dash ? HttpLiveStreaming : protocol;
}

StreamingTranscodeProtocol ToDirectPlayProtocol(const QString& protocol) {
    if (protocol == "hls") return StreamingTranscodeProtocol::HttpLiveStreaming;
    if (protocol == "dash") return StreamingTranscodeProtocol::Dash;
    TavuNet::Invariant::Assert(protocol.isEmpty() || protocol == "http" || protocol == "rtmp",
                               fmt::format("Unsupported protocol ({0})", protocol));
    return StreamingTranscodeProtocol::None;
}

}  // namespace Tavu
