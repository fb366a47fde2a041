#pragma once

#include "ListDataSource.h"

#include <App/Model/Lists/IncrementalLoadingCollection.h>

#include <map>

namespace Tavu {

/// The data of a page with lists that load more items while the user scrolls. The page shows progress and errors of
/// these loads like those of a load of its own.
class IncrementalLoadingDataSource : public Tavu::ListDataSource {
    Q_OBJECT
    QML_ANONYMOUS

public:
    ListModel* ItemList() const override { return items_.get(); }

    void OnResumedState() override;

    /// Continues the list after an error, where it stopped.
    virtual Async::Task<> RetryLastIncrementalLoad(std::stop_token token);
    /// Continues the list after an error as soon as the user scrolls on.
    void GoOnLater() {
        if (items_) items_->GoOnLater();
    }

protected:
    /// From now on, the page shows the progress and errors of `list`.
    void RegisterIncrementalLoadingCollection(const FetchedList& list);
    void UnregisterIncrementalLoadingCollection(const FetchedList& list);

    /// Sets the page's own list and registers it, in place of the one before. Null removes the list.
    void SetItemList(std::shared_ptr<FetchedList> items);

private:
    struct Registration {
        QObject connections;
        bool isLoading = false;
    };

    std::map<const FetchedList*, Registration> registrations_;
    std::shared_ptr<FetchedList> items_;
};

/// The data of a page that makes its list itself: `SetItems(Async::Make<IncrementalLoadingCollection<Tile>>(…))`.
template <class T>
class IncrementalLoadingCollectionDataSource : public IncrementalLoadingDataSource {
public:
    /// Null before the list is made.
    IncrementalLoadingCollection<T>* Items() const { return static_cast<IncrementalLoadingCollection<T>*>(ItemList()); }

protected:
    void SetItems(std::shared_ptr<IncrementalLoadingCollection<T>> items) { SetItemList(std::move(items)); }
};

}  // namespace Tavu

#ifdef Q_MOC_RUN  // see SuspendResumePage.h
#define IncrementalLoadingCollectionDataSource Tavu::IncrementalLoadingDataSource, private Items
#endif
