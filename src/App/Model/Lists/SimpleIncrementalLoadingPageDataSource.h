#pragma once

#include "IncrementalLoadingDataSource.h"

#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Invariant.h>

namespace Tavu {

/// The data of a page that shows what a server lists at one address, each item as a `T`. A later load starts over.
template <class T>
class SimpleIncrementalLoadingPageDataSource : public IncrementalLoadingCollectionDataSource<T> {
public:
    Async::Task<> LoadStateAsync(NavigationParameter, std::stop_token) override {
        const QString address = Address();
        TavuNet::Invariant::Assert(!address.isEmpty(), "an address");
        if (!client_) co_return;

        if (!this->Items())
            this->SetItems(
                Async::Make<IncrementalLoadingCollection<T>>([this](const auto& item) { return CreateItem(item); }));
        auto& items = *this->Items();
        QObject::disconnect(firstContainer_);
        firstContainer_ = QObject::connect(
            &items, &IncrementalLoadingList::containerAvailable, this,
            [this](const auto& container) { OnContainerLoaded(*container); }, Qt::SingleShotConnection);
        items.Show(Async::Make<IncrementalLoadingContainer>(client_, address));
        TavuNet::LogExceptionIfFaulted(items.LoadMoreItemsAsync());
    }

protected:
    virtual QString Address() const = 0;
    virtual std::shared_ptr<T> CreateItem(const std::shared_ptr<TavuNet::TavuItem>& item) = 0;
    /// The first answer of each load, before the page has its rows.
    virtual void OnContainerLoaded(const TavuNet::TavuContainer&) {}

    /// Without one the page shows no list.
    const TavuNet::TavuClient::Pointer& Client() const { return client_; }
    void SetClient(TavuNet::TavuClient::Pointer client) { client_ = std::move(client); }

private:
    TavuNet::TavuClient::Pointer client_;
    QMetaObject::Connection firstContainer_;
};

}  // namespace Tavu
