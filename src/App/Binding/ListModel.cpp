#include "ListModel.h"

#include <QJSEngine>

namespace Tavu {

ListModel::ListModel() {
    QJSEngine::setObjectOwnership(this, QJSEngine::CppOwnership);
    connect(this, &QAbstractItemModel::rowsInserted, this, &ListModel::countChanged);
    connect(this, &QAbstractItemModel::rowsRemoved, this, &ListModel::countChanged);
    connect(this, &QAbstractItemModel::modelReset, this, &ListModel::countChanged);
}

Async::Task<> ListModel::LoadRowsAsync(int, int, std::stop_token) { co_return; }

QVariant ListModel::data(const QModelIndex& index, int role) const {
    if (role != Item || !index.isValid()) return {};
    return QVariant::fromValue(static_cast<QObject*>(ObjectAt(index.row())));
}

}  // namespace Tavu
