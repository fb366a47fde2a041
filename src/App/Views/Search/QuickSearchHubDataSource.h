#pragma once

#include <App/Binding/ObservableCollection.h>
#include <App/Model/Items/TavuItemDataSource.h>

#include <span>

namespace Tavu {

/// Where a result was found: a server, and a library where that has several.
class QuickSearchLocationItemDataSource
    : public Tavu::TavuItemDataSource {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)

public:
    using TavuItemDataSource::TavuItemDataSource;

    QString ServerName() const { return Item()->ServerName(); }
    /// Empty while the server alone tells the places apart.
    QString LibraryName() const;
    void DisplayLibraryName();
    /// "Attic", "Attic · Films".
    QString Title() const;

private:
    bool isLibraryNameDisplayed_ = false;
};

/// A result of the quick search. What several libraries have is one result with several places.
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
    /// "2024 · Attic"; of an episode, "Night Tram · S1 · E7 · Attic".
    QString Subtitle() const;
    /// An episode shows its show, and a track its album.
    QString Image() const;
    QString Glyph() const;
    /// Empty for what is no person.
    QString Initials() const;

    /// Never empty. `Item` is the one at the first of them.
    const Locations& AllItems() const { return *locations_; }
    int ItemCount() const { return locations_->Count(); }
    bool HasMultipleLocations() const { return ItemCount() > 1; }

    /// Whether `other` is the same thing in another place.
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
    /// Of the pictures: 2:3, 1:1, round.
    enum class Shape { Poster, Cover, Person };
    Q_ENUM(Shape)

    using Items = ObservableCollection<QuickSearchHubItemDataSource>;

    QuickSearchHubDataSource(QString hubIdentifier, QString localizedTitle)
        : hubIdentifier_(std::move(hubIdentifier)), localizedTitle_(std::move(localizedTitle)) {}

    const QString& HubIdentifier() const { return hubIdentifier_; }
    const Items& QuickSearchHubItems() const { return *items_; }
    /// Takes the first hundred of all that come: more would take long to compare, and nobody would look at them here.
    void MergeItems(std::span<const std::shared_ptr<TavuNet::TavuItem>> items);

private:
    static constexpr std::size_t MaximumResults = 100;

    ListModel* ItemList() const { return items_.get(); }
    Shape GetShape() const;

    const QString hubIdentifier_;
    const QString localizedTitle_;
    const std::shared_ptr<Items> items_ = Async::Make<Items>();
    std::size_t count_ = 0;  ///< of the results in them
};

}  // namespace Tavu
