#pragma once

#include "GenericContainerPageDataSource.h"

#include <App/Pages/Lists/IncrementalLoadingPage.h>

namespace Tavu {

class GenericContainerPage : public IncrementalLoadingPage<GenericContainerPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::GenericContainerPage;

    GenericContainerPage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override;
    void OnLoadedState() override;
    void OnResumedState() override;

    /// Plays the item, opens the folder, or asks for a search text, depending on what the tile stands for.
    Q_INVOKABLE void Open(Tavu::BindableBase* tile);

protected:
    void RegisterPageScope(Async::Scope& scope) override;

private:
    void SetPlayQueueButtonVisibility();
    /// Shows the server's message about the empty container, and goes back.
    Async::Task<> LeaveEmptyContainerAsync(std::stop_token visit);
    Async::Task<> SearchAsync(std::shared_ptr<TavuNet::TavuItem> directory, std::stop_token visit);

    const std::shared_ptr<Command> playQueueButton_ = Async::Make<Command>(QString(), tr("Play queue"), "list-ol");
};

}  // namespace Tavu
