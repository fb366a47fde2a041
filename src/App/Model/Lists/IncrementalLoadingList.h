#pragma once

#include <App/Model/Base/ListModel.h>
#include <Async/Scope.h>

namespace TavuNet {
class TavuContainer;
}

namespace Tavu {

/// What all lists have in common that grow while people scroll: when the next items are fetched, and who hears of it.
/// What kind of rows they have is said by `IncrementalLoadingCollection`.
///
/// One window of items is fetched at a time. Views ask for more only when they stand at the last row, so the list keeps
/// two views ahead of the rows that they show. After a failure it waits: for `LoadMoreItemsAsync`, which fetches the
/// same window again, or for somebody who scrolls to its end once more.
class IncrementalLoadingList : public ListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    /// How many rows the view shows at once, which is for the view to say.
    Q_PROPERTY(int rowsInView MEMBER rowsInView_ NOTIFY rowsInViewChanged)

public:
    static constexpr int MaximumPageSize = 50;

    /// 0 is no limit.
    explicit IncrementalLoadingList(int maxItems) : maxItems_(maxItems) {}

    bool HasMoreItems() const { return !isComplete_ && (!maxItems_ || Count() < maxItems_); }
    /// Whether everything has been read that there is.
    bool IsComplete() const { return isComplete_; }

    /// Fetches the next window, and is over when the list is at rest. It never fails, since `incrementalLoadError` has
    /// told of that.
    Async::Task<> LoadMoreItemsAsync(std::stop_token token = {});

    QVariant data(const QModelIndex& index, int role) const override;
    bool canFetchMore(const QModelIndex& parent) const override { return !parent.isValid() && HasMoreItems(); }
    void fetchMore(const QModelIndex& parent) override;

signals:
    void rowsInViewChanged();

    // One of the latter two follows each `incrementalLoadStarting`.

    void incrementalLoadStarting();
    void incrementalLoadComplete();
    void incrementalLoadError(std::exception_ptr error);

    /// Each answer of a server, before its items become rows.
    void containerAvailable(std::shared_ptr<TavuNet::TavuContainer> container);

    /// Nothing is being fetched any more.
    void cameToRest();

protected:
    /// Fetches the next rows. The token stops when the list starts over: what comes then is no longer wanted.
    virtual Async::Task<> AppendItemsAsync(int count, std::stop_token token) = 0;

    void SetIsComplete(bool isComplete) { isComplete_ = isComplete; }
    /// For a list that has been emptied to be filled anew: gives up what is under way, and begins again when somebody
    /// looks at the list.
    void StartOver();

private:
    bool IsMoreWanted() const { return HasMoreItems() && Count() < wantedRows_; }
    void Want(int rows);
    Async::Task<> LoadWantedAsync(std::stop_token token);
    Async::Task<> LoadWindowAsync(std::stop_token token);

    const int maxItems_;
    bool isComplete_ = false;
    int rowsInView_ = MaximumPageSize;
    int wantedRows_ = 0;
    bool isLoading_ = false;
    bool hasGivenUp_ = false;
    Async::Latest window_{Token()};
};

}  // namespace Tavu
