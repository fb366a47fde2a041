#include "VideoControls.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace std::chrono_literals;

VideoControls::VideoControls() {
    connect(this, &VideoControls::interactionChanged, this, [this] { Interact(); });
}

void VideoControls::Obey(PlayerOrder::Any order) { TavuNet::LogExceptionIfFaulted(ObeyAsync(std::move(order))); }

QString VideoControls::Total() const { return ToRuntimeString(Duration()); }
QString VideoControls::Elapsed() const { return ToRuntimeString(Position()); }

QString VideoControls::Remaining() const {
    return u'\u2212' + ToRuntimeString(std::max<Time>(Duration() - Position(), 0ms));
}

void VideoControls::Scrub(double position) {
    scrubbed_ = Time(qint64(position));
    emit positionChanged();
    Interact();
}

void VideoControls::EndScrubbing() {
    const auto position = std::exchange(scrubbed_, {});
    if (!position) return;
    // The end of the time line leads to the last second of the video, so that it does not just end.
    Obey(PlayerOrder::SeekTo{std::min(*position, std::max<Time>(Duration() - 1s, 0ms))});
    emit positionChanged();
    Interact();
}

}  // namespace Tavu
