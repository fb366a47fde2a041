#pragma once

#include "StatusPane.h"

#include <App/Binding/ObservableCollection.h>

namespace Tavu {

struct StatusPageState : PageDataSourceState {
    int selectedIndex = 0;

    /// The base's `isDataLoaded` is not saved, because the content of the panes is not saved either.
    void Members(TavuNet::Saved& saved) { saved("InitialPivotIndex", selectedIndex); }
};

/// The panes of the status page, and which of them is on show.
class StatusPageDataSource : public Tavu::PageDataSource {  // for qmllint
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* panes READ PanesData CONSTANT)
    Q_PROPERTY(int selectedIndex READ SelectedIndex WRITE Select NOTIFY selectedChanged)
    Q_PROPERTY(Tavu::StatusPane* selected READ Selected NOTIFY selectedChanged)

public:
    using State = StatusPageState;
    State SaveState() const;
    bool RestoreState(const State& state);

    StatusPageDataSource();

    StatusPane& GetPivotDataSource(StatusPivot pivot) const { return *(*panes_)[IndexOf(pivot)]; }
    StatusPane* Selected() const { return (*panes_)[selected_].get(); }
    int SelectedIndex() const { return selected_; }
    void Select(int index);

    void SetPage(PageBase* page) override;
    void OnPageLoading(const NavigationParameter& parameter) override;
    Async::Task<> LoadStateAsync(NavigationParameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    void OnNavigatedTo(NavigationMode mode) override;
    void OnNavigatedFrom(NavigationMode mode) override;
    void OnAppResumed() override;

signals:
    void selectedChanged();

protected:
    void SetBreadcrumbs() override { ShowTrail({NavigationItem(tr("Status"))}); }

private:
    /// That of the first pane when the user does not have this one: restricted users have no friends pane.
    int IndexOf(StatusPivot pivot) const { return int(pivot) < panes_->Count() ? int(pivot) : 0; }
    Async::Task<> LoadPanesAsync(const std::function<Async::Task<>(StatusPane&)>& load);
    ListModel* PanesData() const { return panes_.get(); }

    const std::shared_ptr<ObservableCollection<StatusPane>> panes_ = Async::Make<ObservableCollection<StatusPane>>();
    int selected_ = 0;
};

}  // namespace Tavu
