#pragma once

#include <App/Views/Details/RichMediaPageDataSource.h>

namespace Tavu {

/// The songs of an album that are on the same disc.
class AlbumDiscDataSource : public Tavu::BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY titleChanged)
    Q_PROPERTY(Tavu::ListModel* items READ TrackList CONSTANT)

public:
    using Tracks = ObservableCollection<TrackDataSource>;

    explicit AlbumDiscDataSource(int discNumber) : discNumber_(discNumber) {}

    int DiscNumber() const { return discNumber_; }
    /// Empty on an album with a single disc.
    const QString& Title() const { return title_; }
    void SetTitle(const QString& title) { SetProperty(title_, title, &AlbumDiscDataSource::titleChanged); }
    Tracks& Songs() const { return *tracks_; }
    ListModel* TrackList() const { return tracks_.get(); }

signals:
    void titleChanged();

private:
    const int discNumber_;
    QString title_;
    const std::shared_ptr<Tracks> tracks_ = Async::Make<Tracks>();
};

/// An album and its songs, by disc.
class AlbumPageDataSource : public Tavu::RichMediaPageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString artist READ Artist NOTIFY propertiesChanged)
    Q_PROPERTY(QString album READ Album NOTIFY propertiesChanged)
    Q_PROPERTY(QString yearAndGenre READ YearAndGenre NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ListModel* discs READ DiscList CONSTANT)
    Q_PROPERTY(Tavu::TrackDataSource* soughtTrack READ SoughtTrack NOTIFY propertiesChanged)

public:
    AlbumPageDataSource() : RichMediaPageDataSource("album") {}

    /// Null, because there is a list for each disc: see `ItemLists`.
    ListModel* ItemList() const override { return nullptr; }
    std::vector<ListModel*> ItemLists() const override;
    ListModel* DiscList() const { return discs_.get(); }
    /// The song that the user has searched for and found on this album; null when he has come for the album.
    TrackDataSource* SoughtTrack() const;

    /// "Ines Varga - Low Tide Letters", for sharing. The page itself shows artist and album separately.
    QString Title() const override { return Item() ? Artist() + " - " + Album() : QString(); }
    /// From the tile that led to the page, until the server has answered.
    QString Artist() const;
    QString Album() const;
    QString YearAndGenre() const;

    /// The `additionalContext` of the parameter may be the sought track.
    void OnPageLoading(const NavigationParameter& parameter) override;

protected:
    void ShowItems(const TavuNet::TavuContainer::Items& children) override;
    TavuNet::QueryStringBuilder AdditionalQuery() const override { return {{"includeRelated", "1"}}; }
    void SetBreadcrumbs() override;

private:
    std::shared_ptr<TavuNet::TavuItem> sought_;
    const std::shared_ptr<ObservableCollection<AlbumDiscDataSource>> discs_ =
        Async::Make<ObservableCollection<AlbumDiscDataSource>>();
};

}  // namespace Tavu
