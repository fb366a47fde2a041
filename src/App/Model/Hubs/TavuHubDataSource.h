#pragma once

#include <App/Binding/ObservableCollection.h>
#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

class TavuHubDataSource;

/// A tile of a hub row.
class HubDetailedItemDataSource : public DetailedItemDataSourceBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    HubDetailedItemDataSource(const TavuNet::TavuHubItem& entry, const TavuHubDataSource& row);

    TavuNet::TavuHubItemType Type() const { return type_; }
    /// The identifier of the hub that the tile is in.
    const QString& HubIdentifier() const { return hubIdentifier_; }
    void SetHubItem(const TavuNet::TavuHubItem& entry);

private:
    TavuNet::TavuHubItemType type_;
    const QString hubIdentifier_;
};

/// A hub, which is a row of items that belong together: "Continue watching", "Recently added movies". Main thread only.
class TavuHubDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ListModel* items READ ItemList CONSTANT)
    Q_PROPERTY(bool hasItems READ HasItems NOTIFY hasItemsChanged)
    Q_PROPERTY(Look look READ GetLook NOTIFY hasItemsChanged)

public:
    /// How the tiles of the hub look.
    enum class Look { None, ContinueWatching, Video, HomeVideo, Photo, Music, Directory, Playlist };
    Q_ENUM(Look)

    using Items = ObservableCollection<HubDetailedItemDataSource>;

    explicit TavuHubDataSource(std::shared_ptr<TavuNet::TavuItem> hub);

    /// The hub as the server sent it last.
    const std::shared_ptr<TavuNet::TavuItem>& Parent() const { return parent_; }
    /// Takes over a newer answer. Tiles of what is still there stay the same, with fresh data.
    void SetParent(std::shared_ptr<TavuNet::TavuItem> hub);

    QString Title() const { return parent_->Get("title"); }
    QString HubIdentifier() const { return parent_->Get("hubIdentifier"); }
    bool IsContinueWatching() const { return HubIdentifier() == "home.continue"; }
    /// Watching something changes which items are in it.
    bool IsWatchedStateDependentHub() const { return IsContinueWatching() || HubIdentifier() == "home.ondeck"; }

    Items& Tiles() const { return *items_; }
    ListModel* ItemList() const { return items_.get(); }
    bool HasItems() const { return !items_->IsEmpty(); }
    Look GetLook() const;

signals:
    void hasItemsChanged();

private:
    std::shared_ptr<TavuNet::TavuItem> parent_;
    const std::shared_ptr<Items> items_ = Async::Make<Items>();
};

/// The hubs of a page. A refresh keeps the objects of hubs that are still in `container`, and updates their data.
using TavuHubs = ObservableCollection<TavuHubDataSource>;
void SmartRefresh(TavuHubs& rows, const TavuNet::TavuContainer& container);

std::vector<ListModel*> TileLists(const TavuHubs& rows);

}  // namespace Tavu
