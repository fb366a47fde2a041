#pragma once

#include "ChannelStoreBrowsePageDataSource.h"

#include <App/Pages/Lists/FilteringPopup.h>
#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// All channels of one group of the channel store, such as "Popular".
class ChannelStoreBrowsePage : public SuspendResumePage<ChannelStoreBrowsePageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::ChannelStoreBrowsePage;

    ChannelStoreBrowsePage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override {
        return {{"page", "channel-store"}, {"mode", "browse"}};
    }

    Q_INVOKABLE void Open(Tavu::ChannelStoreItemDataSource* channel) { OpenChannel(*this, *channel); }

protected:
    void LoadState(NavigationMode mode) override;

private:
    const std::shared_ptr<FilterCommand> filter_ = Async::Make<FilterCommand>(*this);
};

}  // namespace Tavu
