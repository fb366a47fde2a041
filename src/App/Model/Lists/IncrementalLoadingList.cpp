#include "IncrementalLoadingList.h"

#include <Async/Completion.h>
#include <Async/Thread.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

namespace Tavu {

void IncrementalLoadingList::Show(std::shared_ptr<Listing> listing) {
    GiveUpLoading();
    listing_ = std::move(listing);
    const bool isLookedAt = std::exchange(wantedRows_, 0) > 0;
    RemoveItems();
    if (isLookedAt) Want(1);
}

void IncrementalLoadingList::Refresh(std::shared_ptr<Listing> listing) {
    if (!Count()) return Show(std::move(listing));
    GiveUpLoading();
    successor_ = std::move(listing);
    Want(1);
}

void IncrementalLoadingList::GiveUpLoading() {
    piece_.End();
    hasGivenUp_ = false;
    successor_.reset();
    freshItems_.clear();
}

void IncrementalLoadingList::Restore(const TavuNet::TavuContainer::Items& items, std::shared_ptr<Listing> rest) {
    Show(std::move(rest));
    AppendItems(items);
}

Async::Task<> IncrementalLoadingList::LoadMoreItemsAsync(std::stop_token token) {
    Want(successor_ ? 1 : Count() + 1);
    if (isLoading_) co_await Async::Emitted(this, &IncrementalLoadingList::cameToRest, token);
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
    if (!isLoading_ && IsMoreWanted()) TavuNet::LogExceptionIfFaulted(LoadWantedAsync(Token()));
}

Async::Task<> IncrementalLoadingList::LoadWantedAsync(std::stop_token) {
    isLoading_ = true;
    const auto rest = qScopeGuard([this] {
        isLoading_ = false;
        emit cameToRest();
    });
    co_await Async::Enter{Async::Home::Current()};  // later: the view that asks is in the middle of its layout
    hasGivenUp_ = false;
    while (!hasGivenUp_ && IsMoreWanted()) co_await LoadPieceAsync(piece_.Begin());
}

Async::Task<> IncrementalLoadingList::LoadPieceAsync(std::stop_token token) {
    emit incrementalLoadStarting();
    try {
        const auto listing = successor_ ? successor_ : listing_;
        const auto container = co_await listing->ReadAsync(NextPageSize(), token);
        if (container) SetLastContainer(container);
        Async::ThrowIfCanceled(token);  // a receiver of the signal may have called `Show`
        const auto items = container ? container->Children() : TavuNet::TavuContainer::Items();
        if (listing == successor_) TakeFreshItems(items);
        else AppendItems(items);
    } catch (...) {
        const auto failure = std::current_exception();
        hasGivenUp_ = !token.stop_requested();  // it stops when another listing replaces this one
        if (!TavuNet::IsOperationCanceledException(failure)) {
            emit incrementalLoadError(failure);
            co_return;
        }
    }
    emit incrementalLoadComplete();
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
