#pragma once

#include "IncrementalLoadingDataSource.h"

#include <Net/Model/SavedItems.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

/// The data of a page that shows what a server lists at one address, each item as a `T`. A later load starts over; when
/// a refresh fails, everything stays.
template <class T>
class SimpleIncrementalLoadingPageDataSource : public IncrementalLoadingCollectionDataSource<T> {
public:
    Async::Task<> LoadStateAsync(NavigationParameter, std::stop_token) override {
        Load(&IncrementalLoadingList::Show);
        co_return;
    }
    Async::Task<> RefreshStateAsync(std::stop_token) override {
        Load(&IncrementalLoadingList::Refresh);
        co_return;
    }

protected:
    /// The first rows, for the saved form of the page.
    TavuNet::TavuContainerState SaveItems() const {
        TavuNet::TavuContainer first(client_, TavuNet::TavuItemType::None, Address());
        const auto* items = this->Items();
        if (!items || items->IsEmpty()) return ToState(first);
        first.CopyProperties((*items)[0]->Item()->containerProperties);
        const int count = IsWindow(first) ? std::min(items->Count(), mostSavedItems) : items->Count();
        for (int row = 0; row < count; ++row) first.Children().push_back((*items)[row]->Item());
        return ToState(first);
    }
    /// Shows the saved rows. The list continues after them.
    void RestoreItems(const TavuNet::TavuContainerState& state) {
        const auto first = ToContainer(state);
        if (!first || !client_) return;
        const int count = int(first->Children().size());
        std::shared_ptr<Listing> rest;
        if (count == 0 || IsWindow(*first)) rest = Async::Make<IncrementalLoadingContainer>(client_, Address(), count);
        List().Restore(first->Children(), rest);
    }

    virtual QString Address() const = 0;
    virtual std::shared_ptr<T> CreateItem(const std::shared_ptr<TavuNet::TavuItem>& item) = 0;
    /// Called with the first answer of each load, before its items are in the list.
    virtual void OnContainerLoaded(const TavuNet::TavuContainer&) {}

    /// The connection to the server. Without one the page shows no list.
    void SetClient(TavuNet::TavuClient::Pointer client) { client_ = std::move(client); }

private:
    static constexpr int mostSavedItems = 200;

    /// True when the container is a part of a longer list. Otherwise the server has sent everything, and would do so
    /// again.
    static bool IsWindow(const TavuNet::TavuContainer& container) { return container.Has("totalSize"); }

    void Load(void (IncrementalLoadingList::*how)(std::shared_ptr<Listing>)) {
        const QString address = Address();
        TavuNet::Invariant::Assert(!address.isEmpty(), "an address");
        if (!client_) return;

        auto& items = List();
        QObject::disconnect(firstContainer_);
        firstContainer_ = QObject::connect(
            &items, &IncrementalLoadingList::containerAvailable, this,
            [this](const auto& container) { OnContainerLoaded(*container); }, Qt::SingleShotConnection);
        (items.*how)(Async::Make<IncrementalLoadingContainer>(client_, address));
        TavuNet::LogExceptionIfFaulted(items.LoadMoreItemsAsync());
    }

    IncrementalLoadingCollection<T>& List() {
        if (!this->Items())
            this->SetItems(
                Async::Make<IncrementalLoadingCollection<T>>([this](const auto& item) { return CreateItem(item); }));
        return *this->Items();
    }

    TavuNet::TavuClient::Pointer client_;
    QMetaObject::Connection firstContainer_;
};

}  // namespace Tavu

#ifdef Q_MOC_RUN  // see SuspendResumePage.h
#define SimpleIncrementalLoadingPageDataSource Tavu::IncrementalLoadingDataSource, private Items
#endif
