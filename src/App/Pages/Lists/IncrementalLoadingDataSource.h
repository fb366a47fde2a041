#pragma once

#include "ListDataSource.h"

#include <App/Model/Lists/IncrementalLoadingCollection.h>

#include <map>

namespace Tavu {

/// The data of a page with lists that grow while people scroll. What such a list fetches by itself, the page shows like
/// a load of its own: as long as it takes, and when it fails.
class IncrementalLoadingDataSource : public Tavu::ListDataSource {
    Q_OBJECT
    QML_ANONYMOUS

public:
    ListModel* ItemList() const override { return items_.get(); }

    void OnResumedState() override;

    /// After an error the list goes on where it stopped.
    virtual Async::Task<> RetryLastIncrementalLoad(std::stop_token token);
    /// Or when people look at more of it.
    void GoOnLater() {
        if (items_) items_->GoOnLater();
    }

protected:
    /// The page shows what `list` fetches, from now on.
    void RegisterIncrementalLoadingCollection(const FetchedList& list);
    void UnregisterIncrementalLoadingCollection(const FetchedList& list);

    /// The page's own list, which is registered as long as it is that. Null takes it away.
    void SetItemList(std::shared_ptr<FetchedList> items);

private:
    struct Registration {
        QObject connections;
        bool isLoading = false;
    };

    std::map<const FetchedList*, Registration> registrations_;
    std::shared_ptr<FetchedList> items_;
};

/// One that makes its list itself: `SetItems(Async::Make<IncrementalLoadingCollection<Tile>>(…))`.
template <class T>
class IncrementalLoadingCollectionDataSource : public IncrementalLoadingDataSource {
public:
    /// Null until there is one.
    IncrementalLoadingCollection<T>* Items() const { return static_cast<IncrementalLoadingCollection<T>*>(ItemList()); }

protected:
    void SetItems(std::shared_ptr<IncrementalLoadingCollection<T>> items) { SetItemList(std::move(items)); }
};

}  // namespace Tavu

#ifdef Q_MOC_RUN  // see SuspendResumePage.h
#define IncrementalLoadingCollectionDataSource Tavu::IncrementalLoadingDataSource, private Items
#endif
