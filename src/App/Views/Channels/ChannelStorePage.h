#pragma once

#include "ChannelStorePageDataSource.h"

#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// The shelves of a server's channel store.
class ChannelStorePage : public SuspendResumePage<ChannelStorePageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    ChannelStorePage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "channel-store"}}; }

    Q_INVOKABLE void Open(Tavu::ChannelStoreItemDataSource* channel) { OpenChannel(*this, *channel); }
    /// All that is on it.
    Q_INVOKABLE void OpenGroup(Tavu::ChannelStorePageGroupDataSource* group);
};

}  // namespace Tavu
