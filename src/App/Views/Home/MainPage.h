#pragma once

#include "MainPageDataSource.h"

#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// The home page, with the rows (hubs) of the primary server. The first page of the shell's history.
class MainPage : public SuspendResumePage<MainPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::Home;

    MainPage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "home"}}; }

    Async::Task<> RefreshAsync() override {
        emit Chrome().refreshOfAllRequested();
        return PageBase::RefreshAsync();
    }

    /// Opens the page of the item, or the playlist; plays music. `place` is the rectangle of the tile in the window.
    Q_INVOKABLE void Open(Tavu::BindableBase* tile, const QRectF& place);
    /// Resumes the video of the tile.
    Q_INVOKABLE void Play(Tavu::BindableBase* tile);
    bool OnAcceleratorKeyActivated(const QKeyEvent& event) override;

private:
    Async::Task<bool> PlayNextOfShowAsync(std::shared_ptr<TavuNet::TavuItem> episode, QString origin);
    void CycleToNextAvailablePrimaryServer();
};

}  // namespace Tavu
