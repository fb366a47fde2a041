#include "IncrementalLoadingList.h"

namespace Tavu {

void IncrementalLoadingList::Show(std::shared_ptr<Listing> listing) {
    ForgetSuccessor();
    listing_ = std::move(listing);
    const bool isLookedAt = std::exchange(wantedRows_, 0) > 0;
    RemoveItems();
    if (isLookedAt) Want(1);
}

void IncrementalLoadingList::Refresh(std::shared_ptr<Listing> listing) {
    if (!Count()) return Show(std::move(listing));
    ForgetSuccessor();
    successor_ = std::move(listing);
    Want(1);
}

void IncrementalLoadingList::ForgetSuccessor() {
    GiveUpLoading();
    successor_.reset();
    freshItems_.clear();
}

void IncrementalLoadingList::Restore(const TavuNet::TavuContainer::Items& items, std::shared_ptr<Listing> rest) {
    Show(std::move(rest));
    AppendItems(items);
}

void IncrementalLoadingList::RemoveItem(int row) {
    if (listing_) listing_->OnItemDeleted();
    RemoveRow(row);
}

QVariant IncrementalLoadingList::data(const QModelIndex& index, int role) const {
    // This does not change the list yet: rows that are fetched now are added in a later event.
    if (index.isValid() && !hasGivenUp_)
        const_cast<IncrementalLoadingList*>(this)->Want(index.row() + 1 + 2 * rowsInView);
    return ListModel::data(index, role);
}

void IncrementalLoadingList::fetchMore(const QModelIndex&) { Want(Count() + 1); }

void IncrementalLoadingList::Want(int rows) {
    wantedRows_ = std::max(wantedRows_, rows);
    if (IsMoreWanted()) LoadWanted();
}

Async::Task<> IncrementalLoadingList::ReadPieceAsync(std::stop_token token) {
    const auto listing = successor_ ? successor_ : listing_;
    const auto container = co_await listing->ReadAsync(NextPageSize(), token);
    if (container) SetLastContainer(container);
    Async::ThrowIfCanceled(token);  // a receiver of the signal may have called `Show`
    const auto items = container ? container->Children() : TavuNet::TavuContainer::Items();
    if (listing == successor_) TakeFreshItems(items);
    else AppendItems(items);
}

int IncrementalLoadingList::NextPageSize() const {
    constexpr int mostAtOnce = 1000;
    const int present = successor_ ? int(freshItems_.size()) : Count();
    const int wanted = successor_ ? std::clamp(Count() - present, MaximumPageSize, mostAtOnce) : MaximumPageSize;
    return maxItems_ ? std::min(wanted, maxItems_ - present) : wanted;
}

void IncrementalLoadingList::TakeFreshItems(const TavuNet::TavuContainer::Items& items) {
    freshItems_.insert(freshItems_.end(), items.begin(), items.end());
    if (int(freshItems_.size()) < Count() && !successor_->IsComplete()) return;
    listing_ = std::exchange(successor_, nullptr);
    ReplaceItems(std::exchange(freshItems_, {}));
}

}  // namespace Tavu
