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

/// The one thing that a page is about: a film, a show, an album. What the user was shown of it on his way here is there
/// at once, and the server tells the rest. Main thread only.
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
    /// Null before the page was opened with one.
    const std::shared_ptr<TavuNet::TavuItem>& Item() const override { return item_; }
    /// What the server has at the address of the item; null until the page is loaded.
    std::shared_ptr<TavuNet::TavuContainer> Container() const override { return container_; }
    /// Where the user opened the page: a word of the usage metrics.
    const QString& Origin() const { return origin_; }

    virtual QString Title() const;
    virtual QString Summary() const { return Attribute("summary"); }
    /// By the name that `Picture.source` takes.
    virtual QString Image() const;
    /// The symbol that stands where the picture is missing.
    QString Glyph() const;

    ItemRatings* Ratings() const { return ratings_.get(); }
    WatchedStatusDataSource& WatchedStatus() const { return *watchedStatus_; }
    PlayQueueableDataSource* PlayQueue() const { return playQueue_.get(); }

    /// Shows the item on the player that the user controls, too.
    void MirrorDetails();

    void OnPropertiesChanged() override;
    void OnPageLoading(const NavigationParameter& parameter) override;
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override { return LoadItemAsync(token); }
    void OnResumedState() override;

protected:
    /// `playOrigin` is that of what is played from a list on the page.
    explicit TavuItemPageDataSource(QString playOrigin);

    /// Asks the server for everything that the page shows.
    virtual Async::Task<> LoadItemAsync(std::stop_token token) = 0;
    /// The picture behind the page is the first of these that the item has.
    virtual ImageAttributes ArtAttributes() const = 0;
    void ShowBackgroundArt();
    /// Offers the item to be taken along.
    void OfferForSync() const;
    /// As it is called where the user does not see what it belongs to.
    virtual QString SyncItemTitle() const { return item_->GetTitle(); }

    virtual void SetItem(std::shared_ptr<TavuNet::TavuItem> item);
    void SetContainer(std::shared_ptr<TavuNet::TavuContainer> container) { container_ = std::move(container); }
    void SaveState(TavuItemPageState& state) const;
    /// The container is for the derived class.
    void RestoreState(const TavuItemPageState& state) { origin_ = state.origin; }

    /// Empty without an item.
    QString Attribute(std::string_view name) const { return item_ ? item_->Get(name) : QString(); }
    /// `flag` is what servers call it, when that is another name than that of the attribute.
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
