#pragma once

#include "ChildDataSource.h"
#include "TavuItemPageDataSource.h"

namespace Tavu {

struct RichMediaPageState : TavuItemPageState {
    TavuNet::TavuItemState item;
    TavuNet::TavuContainerState richMediaContainer;

    void Members(TavuNet::Saved& saved) {
        TavuItemPageState::Members(saved);
        saved("Item", item);
        saved("RichMediaContainer", richMediaContainer);
    }
};

/// An item with children: a show, a season, an artist or an album. The server describes it in two documents, which are
/// loaded one after the other: the children, and the details of the item itself.
class RichMediaPageDataSource : public Tavu::TavuItemPageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString year READ Year NOTIFY propertiesChanged)
    Q_PROPERTY(QString genre READ Genre NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ListModel* items READ ItemList CONSTANT)

public:
    using State = RichMediaPageState;
    State SaveState() const;
    bool RestoreState(const State& state);

    /// A tile for each child.
    ListModel* ItemList() const override { return items_.get(); }
    ObservableCollection<ChildDataSource>& Items() const { return *items_; }
    /// The entry of the server for all episodes of a show, or for all tracks of an artist.
    std::shared_ptr<TavuNet::TavuItem> AllItems() const override { return allItems_; }
    std::shared_ptr<TavuNet::TavuItem> OnDeck() const override { return onDeck_; }

    QString Title() const override;
    QString Summary() const override { return ContainerAttribute("summary"); }
    QString Image() const override;
    QString Year() const { return Attribute("year"); }
    QString Genre() const { return Item() ? Item()->GetFirstTag("Genre") : QString(); }

protected:
    using TavuItemPageDataSource::TavuItemPageDataSource;

    /// Shows the children. Rows whose child still exists are kept.
    virtual void ShowItems(const TavuNet::TavuContainer::Items& children);
    /// Loads what only some kinds of items need.
    virtual Async::Task<> LoadMoreAsync(std::stop_token /*token*/) { co_return; }
    virtual TavuNet::QueryStringBuilder AdditionalQuery() const { return {}; }

    /// An attribute of the container or, before that is loaded, of the item.
    QString ContainerAttribute(std::string_view name) const;

    Async::Task<> LoadItemAsync(std::stop_token token) override;
    ImageAttributes ArtAttributes() const override;

private:
    using Documents = std::shared_ptr<TavuNet::TavuContainer>;

    void ShowContainer(Documents container);
    void ShowRichMediaContainer(Documents container);
    Async::Task<Documents> LoadRichMediaContainerAsync(std::stop_token token);

    Documents richMediaContainer_;  ///< the second document, with the details of the item
    std::shared_ptr<TavuNet::TavuItem> onDeck_;
    std::shared_ptr<TavuNet::TavuItem> allItems_;
    const std::shared_ptr<ObservableCollection<ChildDataSource>> items_ =
        Async::Make<ObservableCollection<ChildDataSource>>();
};

}  // namespace Tavu
