#pragma once

#include <App/Pages/Lists/OnlinePageDataSource.h>
#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// The channels that are installed on the primary server. Main thread only.
class ChannelsPageDataSource : public Tavu::OnlinePageDataSource {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    ChannelsPageDataSource();

protected:
    QString Address() const override { return QStringLiteral("/channels/all"); }
    void RegisterPageAndSubPageScope(Async::Scope& scope) override;
};

class ChannelsPage : public SuspendResumePage<ChannelsPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::ChannelsPage;

    ChannelsPage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "channels"}}; }
};

}  // namespace Tavu
