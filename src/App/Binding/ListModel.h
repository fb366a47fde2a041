#pragma once

#include "BindableBase.h"

#include <QAbstractListModel>

namespace Tavu {

/// The list behind a view: one object a row, in the role `item`. Delegates declare `required property var item`, or its
/// type. Lists of a certain kind of objects are `ObservableCollection<Kind>`. Main thread only.
class ListModel : public QAbstractListModel, public Async::Object {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(int count READ Count NOTIFY countChanged)

public:
    enum Role { Item = Qt::UserRole };

    ListModel();

    virtual int Count() const = 0;
    virtual BindableBase* ObjectAt(int row) const = 0;
    /// Like `ObjectAt`, but creates no object. Null for a row of a long list that no view has shown yet. For searches.
    virtual BindableBase* ExistingObjectAt(int row) const { return ObjectAt(row); }
    /// Whether the row shows an item already, and not a placeholder.
    virtual bool IsLoaded(int /*row*/) const { return true; }
    /// Loads the items of the rows from `first` to `last`, and ends early when that fails. The list reports the failure
    /// itself.
    virtual Async::Task<> LoadRowsAsync(int first, int last, std::stop_token token);
    /// Removes the row of an item that was deleted, also where the list is fetched from.
    virtual void RemoveItem(int row) = 0;

    /// How many rows the view shows at once; the view sets it. Lists that fetch their rows use it to fetch ahead.
    int rowsInView = 50;
    /// The row after the last one in the view; 0 before a view shows any. Also set by the view.
    int endOfView = 0;

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : Count(); }
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override { return {{Item, "item"}}; }

signals:
    void countChanged();
};

}  // namespace Tavu
