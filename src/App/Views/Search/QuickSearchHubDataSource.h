#pragma once

#include <App/Binding/ObservableCollection.h>
#include <App/Model/Items/TavuItemDataSource.h>

#include <span>

namespace Tavu {

/// A location of a result: a server and, if the server has the item in several libraries, the library.
class QuickSearchLocationItemDataSource
    : public Tavu::TavuItemDataSource {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)

public:
    using TavuItemDataSource::TavuItemDataSource;

    QString ServerName() const { return Item()->ServerName(); }
    /// Empty when the name of the server is enough to distinguish the locations.
    QString LibraryName() const;
    void DisplayLibraryName();
    /// "Attic", "Attic · Films".
    QString Title() const;

private:
    bool isLibraryNameDisplayed_ = false;
};

/// A result of the quick search. An item that is in several libraries is one result with several locations.
class QuickSearchHubItemDataSource : public Tavu::TavuItemDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)
    Q_PROPERTY(QString glyph READ Glyph NOTIFY propertiesChanged)
    Q_PROPERTY(QString initials READ Initials NOTIFY propertiesChanged)
    Q_PROPERTY(int itemCount READ ItemCount NOTIFY propertiesChanged)
    Q_PROPERTY(bool hasMultipleLocations READ HasMultipleLocations NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ListModel* locations READ LocationList CONSTANT)

public:
    using Locations = ObservableCollection<QuickSearchLocationItemDataSource>;

    QuickSearchHubItemDataSource(std::shared_ptr<TavuNet::TavuItem> item, QString hubIdentifier);

    const QString& HubIdentifier() const { return hubIdentifier_; }

    QString Title() const;
    /// "2024 · Attic"; of an episode, "Night Tram · S1 · E7 · Attic"; from a channel, "Harbour TV · Attic".
    QString Subtitle() const;
    /// The picture of the item; for an episode that of the show, for a track that of the album.
    QString Image() const;
    QString Glyph() const;
    /// Empty unless the result is a person.
    QString Initials() const;

    /// The locations; at least one. `Item` is the item at the first location.
    int ItemCount() const { return locations_->Count(); }
    bool HasMultipleLocations() const { return ItemCount() > 1; }

    /// Whether `other` is the same film, album and so on in another library.
    bool IsMergeable(const TavuNet::TavuItem& other) const;
    void MergeItem(std::shared_ptr<TavuNet::TavuItem> item);

private:
    ListModel* LocationList() const { return locations_.get(); }

    const QString hubIdentifier_;
    const std::shared_ptr<Locations> locations_ = Async::Make<Locations>();
};

/// Results of one kind: "Movies".
class QuickSearchHubDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title MEMBER localizedTitle_ CONSTANT)
    Q_PROPERTY(Tavu::ListModel* items READ ItemList CONSTANT)
    Q_PROPERTY(Shape shape READ GetShape CONSTANT)

public:
    /// The shape of the pictures: 2:3, 1:1, round.
    enum class Shape { Poster, Cover, Person };
    Q_ENUM(Shape)

    using Items = ObservableCollection<QuickSearchHubItemDataSource>;

    QuickSearchHubDataSource(QString hubIdentifier, QString localizedTitle)
        : hubIdentifier_(std::move(hubIdentifier)), localizedTitle_(std::move(localizedTitle)) {}

    const QString& HubIdentifier() const { return hubIdentifier_; }
    const Items& QuickSearchHubItems() const { return *items_; }
    /// Adds the items to the results. After 100 items all others are ignored, because comparing them would take long.
    void MergeItems(std::span<const std::shared_ptr<TavuNet::TavuItem>> items);

private:
    static constexpr std::size_t MaximumResults = 100;

    ListModel* ItemList() const { return items_.get(); }
    Shape GetShape() const;

    const QString hubIdentifier_;
    const QString localizedTitle_;
    const std::shared_ptr<Items> items_ = Async::Make<Items>();
    std::size_t count_ = 0;  ///< the number of items that were added, before merging
};

}  // namespace Tavu
