#pragma once

#include "ItemRows.h"

#include <App/Model/Items/TavuItemDataSource.h>
#include <Async/Lock.h>
#include <Async/Scope.h>
#include <Net/Http/TavuClient.h>

namespace Tavu {

enum class TavuContainerSource { MediaServer = 1, MyTavu = 2 };
enum class SortContract { Ascending = 0, Descending = 1, None = 2 };

/// Base of lists that are gathered from servers: the same container of each, in one order. What is on a server that
/// can be reached better comes first. While somebody follows them, they empty when the primary server goes and fill
/// again when it is back. Main thread only.
class AggregateDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* items READ Items CONSTANT)

public:
    using Row = std::shared_ptr<TavuItemDataSource>;
    using Rows = ObservableCollection<TavuItemDataSource>;
    using Item = std::shared_ptr<TavuNet::TavuItem>;

    /// Without an address it is for the derived class to say where the container is.
    explicit AggregateDataSource(TavuContainerSource source, QString address = {});

    Rows* Items() const { return items_.get(); }

    /// What is shown stays when a server fails.
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override { return LoadAsync(token); }
    void ClearItems();

    /// For as long as the list may be seen.
    void Follow(Async::Scope& scope);

signals:
    /// The list was brought up to date, or emptied.
    void stateChanged();

protected:
    using Clients = std::vector<TavuNet::TavuClient::Pointer>;

    struct Order {
        SortContract contract = SortContract::None;
        std::string_view attribute = {};
        bool isNumber = false;
    };
    struct Window {
        int start;
        int count;
    };

    virtual Row CreateItem(Item item) const = 0;
    virtual Order SortOrder() const { return {}; }
    virtual bool UseConnection(const TavuNet::TavuConnection&) const { return true; }
    /// The primary server, or the account service for who is signed in and may use it.
    virtual Clients GetClients() const;
    virtual QString GetAddressForConnection(const TavuNet::TavuConnection&) const { return {}; }
    /// None for the whole container.
    virtual std::optional<Window> UsePaging() const { return {}; }
    /// Of each server.
    virtual std::optional<int> ItemLimit() const { return {}; }
    virtual std::vector<Item> Filter(std::vector<Item> items) const { return items; }

private:
    Async::Task<> LoadAsync(std::stop_token token);
    Async::Task<std::shared_ptr<TavuNet::TavuContainer>> DownloadAsync(TavuNet::TavuClient::Pointer client,
                                                                       std::stop_token token) const;
    bool ShouldUseConnection(const TavuNet::TavuConnection& connection) const;
    std::vector<Item> Sorted(std::vector<Item> items) const;
    /// What is shown came from there.
    bool IsSource(const TavuNet::TavuDevice& device) const;
    void OnConnectionChanged(const TavuNet::TavuDevice& device, std::stop_token token);

    const TavuContainerSource source_;
    const QString address_;
    const std::shared_ptr<Rows> items_ = Async::Make<Rows>();
    Async::Lock loading_;
    bool isLoaded_ = false;  ///< for the present user
};

}  // namespace Tavu
