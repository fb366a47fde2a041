#pragma once

#include "ItemRatings.h"
#include "WatchedStatusDataSource.h"

#include <App/Model/Items/ITavuItemDataSource.h>
#include <App/Pages/ListDataSource.h>
#include <App/Pages/PlayCommands/PlayQueueableDataSource.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

struct RichMediaPageState : PageDataSourceState {
    TavuNet::TavuContainerState container;
    TavuNet::TavuContainerState richMediaContainer;
    TavuNet::TavuItemState item;
    QString origin;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("Container", container);
        saved("Item", item);
        saved("Origin", origin);
        saved("RichMediaContainer", richMediaContainer);
    }
};

/// Something that has others below it: a show, a season, an artist, an album. The server describes it in two documents:
/// the children come first, and then more about the thing itself.
class RichMediaPageDataSource : public Tavu::ListDataSource,
                                public ITavuItemDataSource,
                                public IPlayQueueableDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString summary READ Summary NOTIFY propertiesChanged)
    Q_PROPERTY(QString year READ Year NOTIFY propertiesChanged)
    Q_PROPERTY(QString genre READ Genre NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)
    Q_PROPERTY(QString glyph READ Glyph NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ItemRatings* ratings READ Ratings CONSTANT)
    Q_PROPERTY(Tavu::PlayQueueableDataSource* playQueue READ PlayQueue CONSTANT)

public:
    using State = RichMediaPageState;
    State SaveState() const;
    bool RestoreState(const State& state);

    const std::shared_ptr<TavuNet::TavuItem>& Item() const override { return item_; }
    std::shared_ptr<TavuNet::TavuContainer> Container() const override { return container_; }
    std::shared_ptr<TavuNet::TavuItem> OnDeck() const override { return onDeck_; }
    void OnPropertiesChanged() override;

    virtual QString Title() const;
    QString Summary() const;
    QString Year() const { return Attribute("year"); }
    QString Genre() const { return item_ ? item_->GetFirstTag("Genre") : QString(); }
    virtual QString Image() const;
    QString Glyph() const;
    ItemRatings* Ratings() const { return ratings_.get(); }
    PlayQueueableDataSource* PlayQueue() const { return playQueue_.get(); }
    WatchedStatusDataSource& WatchedStatus() const { return *watchedStatus_; }
    /// Where the user opened the page: a word of the usage metrics.
    const QString& Origin() const { return origin_; }

    void OnPageLoading(const NavigationParameter& parameter) override;
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    void OnResumedState() override;
    /// Shows them on the player that the user controls.
    void MirrorDetails();

protected:
    /// `origin` is for what is played from here.
    explicit RichMediaPageDataSource(QString origin);

    /// Shows the children. What is still there stays the same row.
    virtual void ShowItems(const TavuNet::TavuContainer::Items& children) = 0;
    /// For what only some kinds need.
    virtual Async::Task<> LoadMoreAsync(std::stop_token /*token*/) { co_return; }
    virtual TavuNet::QueryStringBuilder AdditionalQuery() const { return {}; }

    /// Of the container, else of the item.
    QString ContainerAttribute(std::string_view name) const;
    QString Attribute(std::string_view name) const { return item_ ? item_->Get(name) : QString(); }
    QString Badge(std::string_view attribute, std::string_view flag = {}) const;

    void RegisterPageAndSubPageScope(Async::Scope& scope) override { FollowItems(scope); }

private:
    using Documents = std::shared_ptr<TavuNet::TavuContainer>;

    void SetItem(std::shared_ptr<TavuNet::TavuItem> item);
    void SetContainer(Documents container);
    void SetRichMediaContainer(Documents container);
    Async::Task<Documents> LoadRichMediaContainerAsync(std::stop_token token);
    void ShowBackgroundArt();

    std::shared_ptr<TavuNet::TavuItem> item_;
    Documents container_;           ///< the children
    Documents richMediaContainer_;  ///< the item itself
    std::shared_ptr<TavuNet::TavuItem> onDeck_;
    QString origin_;

    const std::shared_ptr<ItemRatings> ratings_ = Async::Make<ItemRatings>();
    const std::shared_ptr<WatchedStatusDataSource> watchedStatus_ = Async::Make<WatchedStatusDataSource>();
    const std::shared_ptr<PlayQueueableDataSource> playQueue_;
};

}  // namespace Tavu
