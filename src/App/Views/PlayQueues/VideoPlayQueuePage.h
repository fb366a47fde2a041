#pragma once

#include "PlayQueuePageDataSource.h"

#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// The play queue as a page of its own, which opens when the user has added something to the queue.
class VideoPlayQueuePage : public SuspendResumePage<PlayQueuePageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::VideoPlayQueuePage;

    TavuNet::MetricsRecord GetMetricsPageProperties() const override {
        return {{"page", "nowplaying"}, {"type", "video"}};
    }
};

}  // namespace Tavu
