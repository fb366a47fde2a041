#include "IncrementalLoadingDataSource.h"

#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

/// A view asks for more items only at the last row, and a list that failed to load has no rows.
void IncrementalLoadingDataSource::OnResumedState() {
    if (items_ && !items_->Count()) LogExceptionIfFaulted(items_->LoadMoreItemsAsync());
}

Async::Task<> IncrementalLoadingDataSource::RetryLastIncrementalLoad(std::stop_token token) {
    if (items_) co_await items_->LoadMoreItemsAsync(token);
}

void IncrementalLoadingDataSource::RegisterIncrementalLoadingCollection(const FetchedList& list) {
    const auto [place, isNew] = registrations_.try_emplace(&list);
    Q_ASSERT_X(isNew, "IncrementalLoadingDataSource", "the page would show each load twice");
    Registration& registration = place->second;
    QObject* const connections = &registration.connections;
    connect(&list, &FetchedList::incrementalLoadStarting, connections, [this, &registration] {
        registration.isLoading = true;
        emit loadingOutOfBand();
    });
    connect(&list, &FetchedList::incrementalLoadComplete, connections, [this, &registration] {
        registration.isLoading = false;
        emit loadedOutOfBand();
    });
    connect(&list, &FetchedList::incrementalLoadError, connections,
            [this, &registration](const std::exception_ptr& error) {
                registration.isLoading = false;
                Trace().Failed(error, TavuEventLevel::Warning, "loading more items");
                emit errorLoadingOutOfBand(error);
            });
    connect(&list, &FetchedList::cameToRest, connections, [this] { OnPropertiesChanged(); });  // it may have given up
}

void IncrementalLoadingDataSource::UnregisterIncrementalLoadingCollection(const FetchedList& list) {
    const auto registration = registrations_.extract(&list);
    if (!registration) {
        Trace().Crumb(TavuEventLevel::Warning,
                      "Tried to unregister inexistent subscription. There are {0} existing subscriptions",
                      registrations_.size());
        return;
    }
    if (registration.mapped().isLoading) emit loadedOutOfBand();
}

void IncrementalLoadingDataSource::SetItemList(std::shared_ptr<FetchedList> items) {
    if (items == items_) return;
    if (items_) UnregisterIncrementalLoadingCollection(*items_);
    items_ = std::move(items);
    if (items_ && !registrations_.contains(items_.get())) RegisterIncrementalLoadingCollection(*items_);
    emit itemsChanged();
}

}  // namespace Tavu
