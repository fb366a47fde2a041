#include "IncrementalLoadingList.h"

#include <Async/Completion.h>
#include <Async/Thread.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>

#include <QScopedValueRollback>

namespace Tavu {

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

void IncrementalLoadingList::StartOver() {
    isComplete_ = false;
    hasGivenUp_ = false;
    window_.End();
    // Who looked at the old rows wants to see the new ones.
    if (std::exchange(wantedRows_, 0)) Want(1);
}

void IncrementalLoadingList::Want(int rows) {
    wantedRows_ = std::max(wantedRows_, rows);
    if (!isLoading_ && IsMoreWanted()) TavuNet::LogExceptionIfFaulted(LoadWantedAsync(Token()));
}

Async::Task<> IncrementalLoadingList::LoadWantedAsync(std::stop_token) {
    {
        const QScopedValueRollback loading(isLoading_, true);
        // The view that asks is in the middle of its work.
        co_await Async::Enter{Async::Home::Current()};
        hasGivenUp_ = false;
        while (!hasGivenUp_ && IsMoreWanted()) co_await LoadWindowAsync(window_.Begin());
    }
    emit cameToRest();
}

Async::Task<> IncrementalLoadingList::LoadWindowAsync(std::stop_token token) {
    emit incrementalLoadStarting();
    try {
        co_await AppendItemsAsync(maxItems_ ? std::min(MaximumPageSize, maxItems_ - Count()) : MaximumPageSize, token);
    } catch (...) {
        hasGivenUp_ = !token.stop_requested();  // else the list has started over
        const auto failure = std::current_exception();
        if (!TavuNet::IsOperationCanceledException(failure)) {
            emit incrementalLoadError(failure);
            co_return;
        }
    }
    emit incrementalLoadComplete();
}

}  // namespace Tavu
