#include "VideoOverlay.h"

#include <App/Pictures/TranscodedImageSource.h>

namespace Tavu {

namespace {

QString GetImage(const TavuNet::TavuItem& item, const TavuNet::TavuTag& tag) {
    const auto client = item.Client();
    return client ? ToTranscodedImageSource(tag, *client, {"key"}).Key() : QString();
}

}  // namespace

VideoOverlay::VideoOverlay(const TavuNet::TavuItem& item, TavuNet::TavuTag tag)
    : tag_(std::move(tag)), image_(GetImage(item, tag_)) {}

std::shared_ptr<VideoOverlay> VideoOverlay::Find(const TavuNet::TavuItem& item) {
    auto tags = item.GetTagsOfClass("Overlay");
    return tags.empty() ? nullptr : Async::Make<VideoOverlay>(item, std::move(tags.front()));
}

}  // namespace Tavu
