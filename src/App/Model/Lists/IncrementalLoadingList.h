#pragma once

#include "FetchedList.h"
#include "Listing.h"

namespace Tavu {

/// The part of `IncrementalLoadingCollection` that does not depend on the type of its rows: decides when to fetch the
/// next items, and signals progress.
///
/// Views ask for more only at the last row, so the list itself fetches two views ahead of the rows that are shown.
/// After a failure it waits for `LoadMoreItemsAsync`, which asks for the same piece again, or for a view that reaches
/// the last row once more.
class IncrementalLoadingList : public Tavu::FetchedList {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    static constexpr int MaximumPageSize = 50;

    bool HasMoreItems() const { return listing_ && !listing_->IsComplete() && (!maxItems_ || Count() < maxItems_); }

    /// Empties the list to fill it from `listing`. A request that is under way for the old one is cancelled.
    void Show(std::shared_ptr<Listing> listing);
    /// Reads the list again, from `listing`. The old rows stay until as many new ones have arrived, and for good when
    /// that fails. Items that are still there keep their objects, so that focus and scroll position stay.
    void Refresh(std::shared_ptr<Listing> listing);
    /// Begins with the first items, which the caller has already. `rest` reads those that follow.
    void Restore(const TavuNet::TavuContainer::Items& items, std::shared_ptr<Listing> rest);
    void RemoveItem(int row) override;

    QVariant data(const QModelIndex& index, int role) const override;
    bool canFetchMore(const QModelIndex& parent) const override { return !parent.isValid() && HasMoreItems(); }
    void fetchMore(const QModelIndex& parent) override;

protected:
    /// `maxItems` is a limit; 0 for none.
    explicit IncrementalLoadingList(int maxItems) : maxItems_(maxItems) {}

private:
    virtual void AppendItems(const TavuNet::TavuContainer::Items& items) = 0;
    virtual void RemoveItems() = 0;
    virtual void RemoveRow(int row) = 0;
    virtual void ReplaceItems(const TavuNet::TavuContainer::Items& items) = 0;

    bool IsMoreWanted() override { return successor_ || (HasMoreItems() && Count() < wantedRows_); }
    void WantMore() override { Want(successor_ ? 1 : Count() + 1); }
    void Want(int rows);
    Async::Task<> ReadPieceAsync(std::stop_token token) override;
    void ForgetSuccessor();
    int NextPageSize() const;
    void TakeFreshItems(const TavuNet::TavuContainer::Items& items);

    const int maxItems_;
    std::shared_ptr<Listing> listing_;          ///< null before the first `Show`
    std::shared_ptr<Listing> successor_;        ///< of a refresh: replaces `listing_` when it has read as much
    TavuNet::TavuContainer::Items freshItems_;  ///< what `successor_` has read so far
    int wantedRows_ = 0;
};

}  // namespace Tavu
