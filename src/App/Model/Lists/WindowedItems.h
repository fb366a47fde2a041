#pragma once

#include "FetchedList.h"

#include <App/Model/Items/TavuItemDataSource.h>
#include <Net/Http/TavuClient.h>

namespace Tavu {

/// A long list that has all its rows from the first answer on, since the server says how many there are. An item is
/// fetched when its row or one nearby is shown; until then the row has a placeholder without an item. However fast
/// people scroll, only the rows where they stop are fetched. Main thread only.
class WindowedItems : public Tavu::FetchedList {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ANONYMOUS

public:
    using Row = std::shared_ptr<TavuItemDataSource>;
    /// Gets null for a placeholder.
    using Factory = std::function<Row(const std::shared_ptr<TavuNet::TavuItem>&)>;

    struct Window {
        int start = 0;
        int count = 0;

        bool operator==(const Window&) const = default;
    };

    WindowedItems(TavuNet::TavuClient::Pointer client, QString address, Factory factory);
    /// Begins with the first items, which the caller has already, out of `count`.
    void Restore(int count, const std::shared_ptr<TavuNet::TavuContainer>& first);
    /// Fetches the rows in sight again, and the others when people scroll to them. The old items stay until then.
    Async::Task<> RefreshAsync(std::stop_token token);

    int Count() const override { return int(rows_.size()); }
    BindableBase* ObjectAt(int row) const override;
    BindableBase* ExistingObjectAt(int row) const override { return rows_.at(std::size_t(row)).row.get(); }
    bool IsLoaded(int row) const override;
    Async::Task<> LoadRowsAsync(int first, int last, std::stop_token token) override;
    QVariant data(const QModelIndex& index, int role) const override;

    void RemoveItem(int row) override;

    /// The window to fetch when `lastIndex` is the last row on the screen: two screens back, and one more on each side
    /// where nothing has been fetched yet. Nothing when all of it was fetched.
    std::optional<Window> FindWindow(int lastIndex, int itemsOnScreen) const;

signals:
    /// The server does not send the windows that it is asked for. Use an `IncrementalLoadingCollection` instead.
    void windowsRefuted();

private:
    struct Place {
        Row row;  ///< null until a view shows the row
        bool isFetched = false;
    };

    void SetCount(int count);
    bool IsBlank(int row) const { return !rows_[std::size_t(row)].isFetched; }
    void Want(int row);
    void WantMore() override;
    bool IsMoreWanted() override;
    Async::Task<> ReadPieceAsync(std::stop_token token) override;
    /// Gives up a request that takes long once people look at other rows.
    Async::Task<> LeaveWhenLateAsync(Window window, std::stop_token token);
    void TakeWindow(Window window, const std::shared_ptr<TavuNet::TavuContainer>& container);
    void Fill(int start, const TavuNet::TavuContainer::Items& items);
    void DropPlaceholders();

    const TavuNet::TavuClient::Pointer client_;
    const QString address_;
    const Factory factory_;
    bool isCounted_ = false;  ///< the server has said how many there are
    mutable std::vector<Place> rows_;
    mutable std::vector<int> placeholders_;
    int ranges_ = 0;  ///< how many ranges are being loaded, in large windows, since nobody waits for the first rows
    std::vector<int> wanted_;  ///< the rows that were asked for last, the newest at the end
    int changes_ = 0;          ///< how many rows were removed; an answer to an earlier request does not fit any more
};

}  // namespace Tavu
