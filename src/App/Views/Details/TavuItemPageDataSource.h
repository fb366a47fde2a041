#pragma once

#include "ItemRatings.h"
#include "WatchedStatusDataSource.h"

#include <App/Model/Items/ITavuItemDataSource.h>
#include <App/Pages/PlayCommands/PlayQueueableDataSource.h>
#include <App/Pictures/TranscodedImageSource.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

struct TavuItemPageState : PageDataSourceState {
    TavuNet::TavuContainerState container;
    QString origin;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("Container", container);
        saved("Origin", origin);
    }
};

/// The data of an item's page: a film, a show, an album. The page begins with what the tile that led to it already
/// knew, and then loads the details from the server. Main thread only.
class TavuItemPageDataSource : public Tavu::PageDataSource,
                               public ITavuItemDataSource,
                               public IPlayQueueableDataSource {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString summary READ Summary NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)
    Q_PROPERTY(QString glyph READ Glyph NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ItemRatings* ratings READ Ratings CONSTANT)
    Q_PROPERTY(Tavu::PlayQueueableDataSource* playQueue READ PlayQueue CONSTANT)

public:
    /// The item of the page; null before the page is opened.
    const std::shared_ptr<TavuNet::TavuItem>& Item() const override { return item_; }
    /// The server's document at the address of the item; null until it is loaded.
    std::shared_ptr<TavuNet::TavuContainer> Container() const override { return container_; }
    /// From where the user opened the page, as named in the usage metrics.
    const QString& Origin() const { return origin_; }

    virtual QString Title() const;
    virtual QString Summary() const { return Attribute("summary"); }
    /// The key of the picture, for `Picture.source`.
    virtual QString Image() const;
    /// The symbol that is shown when there is no picture.
    QString Glyph() const;

    ItemRatings* Ratings() const { return ratings_.get(); }
    WatchedStatusDataSource& WatchedStatus() const { return *watchedStatus_; }
    PlayQueueableDataSource* PlayQueue() const { return playQueue_.get(); }

    /// Also shows the item on the player that the user controls. Only for what the user does: a page that refreshes
    /// must not change the player's screen.
    void MirrorDetails();

    void OnPropertiesChanged() override;
    void OnPageLoading(const NavigationParameter& parameter) override;
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override { return LoadItemAsync(token); }
    void OnResumedState() override;

protected:
    /// `playOrigin` is the origin in the usage metrics for items that are played from a list on the page.
    explicit TavuItemPageDataSource(QString playOrigin);

    /// Loads everything that the page shows.
    virtual Async::Task<> LoadItemAsync(std::stop_token token) = 0;
    /// The attributes with the picture for the background of the page. The first one that the item has is used.
    virtual ImageAttributes ArtAttributes() const = 0;
    void ShowBackgroundArt();
    /// Enables the command that copies the item to this device.
    void OfferForSync() const;
    /// A title that is clear without the context of the page, like that of an episode with its show.
    virtual QString SyncItemTitle() const { return item_->GetTitle(); }

    virtual void SetItem(std::shared_ptr<TavuNet::TavuItem> item);
    void SetContainer(std::shared_ptr<TavuNet::TavuContainer> container) { container_ = std::move(container); }
    void SaveState(TavuItemPageState& state) const;
    /// Derived classes restore the container themselves.
    void RestoreState(const TavuItemPageState& state) {
        origin_ = state.origin;
        RefreshWhenShown();  // other devices may have gone on with the item
    }

    /// An attribute of the item; empty without an item.
    QString Attribute(std::string_view name) const { return item_ ? item_->Get(name) : QString(); }
    /// The address of a picture for the value of `attribute`. `flag` is the server's name of this kind of picture, if
    /// it differs from that of the attribute.
    QString Badge(std::string_view attribute, std::string_view flag = {}) const;

private:
    std::shared_ptr<TavuNet::TavuItem> item_;
    std::shared_ptr<TavuNet::TavuContainer> container_;
    QString origin_;

    const std::shared_ptr<ItemRatings> ratings_ = Async::Make<ItemRatings>();
    const std::shared_ptr<WatchedStatusDataSource> watchedStatus_ = Async::Make<WatchedStatusDataSource>();
    const std::shared_ptr<PlayQueueableDataSource> playQueue_;
};

}  // namespace Tavu
