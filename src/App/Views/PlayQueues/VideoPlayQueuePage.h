#pragma once

#include "PlayQueuePageDataSource.h"

#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// What plays next, as a page of its own: the user gets there when he has added something to it.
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
