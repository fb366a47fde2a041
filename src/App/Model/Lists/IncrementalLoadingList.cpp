#include "IncrementalLoadingList.h"

#include <Async/Completion.h>
#include <Async/Thread.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

namespace Tavu {

void IncrementalLoadingList::Show(std::shared_ptr<Listing> listing) {
    piece_.End();
    hasGivenUp_ = false;
    successor_.reset();
    listing_ = std::move(listing);
    const bool isLookedAt = std::exchange(wantedRows_, 0) > 0;
    RemoveItems();
    if (isLookedAt) Want(1);
}

void IncrementalLoadingList::Refresh(std::shared_ptr<Listing> listing) {
    if (!Count()) return Show(std::move(listing));
    piece_.End();
    hasGivenUp_ = false;
    successor_ = std::move(listing);
    Want(1);
}

void IncrementalLoadingList::Restore(const TavuNet::TavuContainer::Items& items, std::shared_ptr<Listing> rest) {
    Show(std::move(rest));
    AppendItems(items);
}

Async::Task<> IncrementalLoadingList::LoadMoreItemsAsync(std::stop_token token) {
    Want(Count() + 1);
    if (isLoading_) co_await Async::Emitted(this, &IncrementalLoadingList::cameToRest, token);
}

QVariant IncrementalLoadingList::data(const QModelIndex& index, int role) const {
    // Asking does not change the list; what arrives does, in a later event.
    if (index.isValid() && !hasGivenUp_)
        const_cast<IncrementalLoadingList*>(this)->Want(index.row() + 1 + 2 * rowsInView_);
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
    co_await Async::Enter{Async::Home::Current()};  // the view that asks is in the middle of its work
    hasGivenUp_ = false;
    while (!hasGivenUp_ && IsMoreWanted()) co_await LoadPieceAsync(piece_.Begin());
}

Async::Task<> IncrementalLoadingList::LoadPieceAsync(std::stop_token token) {
    emit incrementalLoadStarting();
    try {
        const auto listing = successor_ ? successor_ : listing_;
        const int room = maxItems_ - (successor_ ? 0 : Count());
        const int count = maxItems_ ? std::min(MaximumPageSize, room) : MaximumPageSize;
        const auto container = co_await listing->ReadAsync(count, token);
        if (container) emit containerAvailable(container);
        Async::ThrowIfCanceled(token);  // who heard of it may have shown another listing
        if (listing == successor_) {
            listing_ = std::exchange(successor_, nullptr);
            wantedRows_ = 1;
            RemoveItems();
        }
        if (container) AppendItems(container->Children());
    } catch (...) {
        const auto failure = std::current_exception();
        hasGivenUp_ = !token.stop_requested();  // else another listing is to be shown
        if (!TavuNet::IsOperationCanceledException(failure)) {
            emit incrementalLoadError(failure);
            co_return;
        }
    }
    emit incrementalLoadComplete();
}

}  // namespace Tavu
