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
    /// Null where a long list makes the object only when somebody looks at its row, and nobody has. For searches.
    virtual BindableBase* ExistingObjectAt(int row) const { return ObjectAt(row); }
    /// What it shows is gone for good, also where the list is fetched from.
    virtual void RemoveItem(int row) = 0;

    /// How many rows a view shows at once, which is for the view to say. Lists that fetch their rows look ahead by it.
    int rowsInView = 50;
    /// Behind them all; 0 before a view shows any.
    int endOfView = 0;

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : Count(); }
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override { return {{Item, "item"}}; }

signals:
    void countChanged();
};

}  // namespace Tavu
