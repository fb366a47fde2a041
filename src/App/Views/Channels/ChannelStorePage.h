#pragma once

#include "ChannelStorePageDataSource.h"

#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// The channel store of a server, with a few channels of each group.
class ChannelStorePage : public SuspendResumePage<ChannelStorePageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    ChannelStorePage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "channel-store"}}; }

    Q_INVOKABLE void Open(Tavu::ChannelStoreItemDataSource* channel) { OpenChannel(*this, *channel); }
    /// Opens the page with all channels of the group.
    Q_INVOKABLE void OpenGroup(Tavu::ChannelStorePageGroupDataSource* group);
};

}  // namespace Tavu
