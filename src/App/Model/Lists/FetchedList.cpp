#include "FetchedList.h"

#include <Async/Completion.h>
#include <Async/Thread.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

namespace Tavu {

Async::Task<> FetchedList::LoadMoreItemsAsync(std::stop_token token) {
    WantMore();
    if (isLoading_) co_await Async::Emitted(this, &FetchedList::cameToRest, token);
}

void FetchedList::LoadWanted() {
    if (!isLoading_) TavuNet::LogExceptionIfFaulted(LoadWantedAsync(Token()));
}

void FetchedList::GiveUpLoading() {
    piece_.End();
    hasGivenUp_ = false;
}

Async::Task<> FetchedList::LoadWantedAsync(std::stop_token) {
    isLoading_ = true;
    const auto rest = qScopeGuard([this] {
        isLoading_ = false;
        emit cameToRest();
    });
    co_await Async::Enter{Async::Home::Current()};  // later: the view that asks is in the middle of its layout
    hasGivenUp_ = false;
    while (!hasGivenUp_ && IsMoreWanted()) co_await LoadPieceAsync(piece_.Begin());
}

Async::Task<> FetchedList::LoadPieceAsync(std::stop_token token) {
    emit incrementalLoadStarting();
    try {
        co_await ReadPieceAsync(token);
    } catch (...) {
        const auto failure = std::current_exception();
        hasGivenUp_ = !token.stop_requested();  // it stops when the list is to show something else
        if (!TavuNet::IsOperationCanceledException(failure)) {
            emit incrementalLoadError(failure);
            co_return;
        }
    }
    emit incrementalLoadComplete();
}

}  // namespace Tavu
