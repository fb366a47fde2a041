#pragma once

#include "MainPageDataSource.h"

#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// The first page, to which every way home leads: the shelves of the primary server.
class MainPage : public SuspendResumePage<MainPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::Home;

    MainPage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "home"}}; }

    Async::Task<> RefreshAsync() override {
        emit Wishes().refreshOfAllRequested();
        return PageBase::RefreshAsync();
    }

    /// What can be known about it, or the playlist itself. `place` is where the tile is in the window.
    Q_INVOKABLE void Open(Tavu::BindableBase* tile, const QRectF& place);
    /// Goes on with it.
    Q_INVOKABLE void Play(Tavu::BindableBase* tile);
    bool OnAcceleratorKeyActivated(const QKeyEvent& event) override;

private:
    void CycleToNextAvailablePrimaryServer();
};

}  // namespace Tavu
