#pragma once

#include <App/Binding/ObservableCollection.h>
#include <App/Pages/PageDataSource.h>

namespace Tavu {

/// The data of a page that is about one list.
class ListDataSource : public Tavu::PageDataSource {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(Tavu::ListModel* items READ ItemList NOTIFY itemsChanged)

public:
    /// Null before the list is made.
    virtual ListModel* ItemList() const = 0;

signals:
    void itemsChanged();
};

/// The data of a page whose list is loaded as a whole: `Items()` has a `T` for each item.
template <class T>
class TavuItemCollectionDataSource : public ListDataSource {
public:
    ListModel* ItemList() const override { return items_.get(); }
    ObservableCollection<T>& Items() const { return *items_; }

private:
    const std::shared_ptr<ObservableCollection<T>> items_ = Async::Make<ObservableCollection<T>>();
};

}  // namespace Tavu

#ifdef Q_MOC_RUN  // see SuspendResumePage.h
#define TavuItemCollectionDataSource Tavu::ListDataSource, private Items
#endif
