#pragma once

#include <App/Model/Items/LibraryItems.h>
#include <App/Model/Items/TavuItemDataSource.h>
#include <App/Pages/Lists/IncrementalLoadingDataSource.h>
#include <App/Pages/PlayCommands/PlayQueueableDataSource.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

/// An item in a folder or channel: something to play, or another folder.
class GenericContainerItemDataSource : public TavuItemDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString artist READ Artist NOTIFY propertiesChanged)
    Q_PROPERTY(QString runtime READ Runtime NOTIFY propertiesChanged)
    Q_PROPERTY(QString index READ Index NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)
    Q_PROPERTY(QString glyph READ Glyph NOTIFY propertiesChanged)
    Q_PROPERTY(bool isDirectory READ IsDirectory NOTIFY propertiesChanged)

public:
    using TavuItemDataSource::TavuItemDataSource;

    QString Title() const { return Item()->GetTitle(); }
    QString Artist() const { return GetShowOrArtist(*Item()); }
    /// "4:07"; empty for items without a duration.
    QString Runtime() const;
    /// The number of a track.
    QString Index() const { return Item()->Get("index"); }
    QString Image() const;
    /// The symbol that is shown when there is no picture.
    QString Glyph() const;
    bool IsDirectory() const { return Item()->IsDirectory(); }
};

struct GenericContainerPageState : PageDataSourceState {
    TavuNet::TavuContainerState container;
    TavuNet::TavuItemState item;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("Container", container);
        saved("Item", item);
    }
};

/// The content of a folder, of a channel, or of any other container that has no special page. The kind of its items
/// decides whether they are shown as a list or as a grid.
class GenericContainerPageDataSource : public IncrementalLoadingCollectionDataSource<GenericContainerItemDataSource>,
                                       public IPlayQueueableDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(GenericViewMode viewMode READ ViewMode NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::PlayQueueableDataSource* playQueue READ GetPlayQueue CONSTANT)
    Q_PROPERTY(TileShape tileShape READ GetTileShape NOTIFY propertiesChanged)

public:
    enum class GenericViewMode {
        None = 0,             ///< the container is not loaded yet
        SimpleList = 1,       ///< titles only
        PhotoGrid = 2,        ///< a grid of pictures
        SimpleTrackList = 3,  ///< tracks of one artist, with track numbers
        MixedTrackList = 4,   ///< tracks of several artists, with pictures
    };
    Q_ENUM(GenericViewMode)
    /// The aspect ratio of all pictures, which depends on the first item: 2:3, 16:9, 1:1.
    enum class TileShape { Poster, Scene, Cover };
    Q_ENUM(TileShape)
    static GenericViewMode ComputeGenericViewType(const TavuNet::TavuContainer::Items& children);

    using State = GenericContainerPageState;
    State SaveState() const;
    bool RestoreState(const State& state);

    /// `parameter` is an item, whose container is loaded, or an item with a container that is loaded already.
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    /// Loads the container again.
    Async::Task<> RefreshStateAsync(std::stop_token token) override;

    void OnNavigatedFrom(NavigationMode mode) override;
    void OnResumedState() override;
    void OnPropertiesChanged() override;

    const std::shared_ptr<TavuNet::TavuItem>& Item() const override { return item_; }
    std::shared_ptr<TavuNet::TavuContainer> Container() const override { return container_; }
    PlayQueueableDataSource& PlayQueue() const { return *playQueue_; }
    /// The first item is a video, track or photo, not another folder.
    bool IsPlayable() const;
    GenericViewMode ViewMode() const { return viewMode_; }
    /// "Holiday (57)".
    QString Title() const;

protected:
    void SetBreadcrumbs() override;

private:
    Async::Task<> ShowAsync(std::shared_ptr<TavuNet::TavuContainer> container, std::stop_token token);
    void ShowBackgroundArt() const;
    void OfferForSync() const;
    PlayQueueableDataSource* GetPlayQueue() const { return playQueue_.get(); }
    TileShape GetTileShape() const;

    std::shared_ptr<TavuNet::TavuItem> item_;            ///< null before the first load
    std::shared_ptr<TavuNet::TavuContainer> container_;  ///< its first page; null before the first load
    const std::shared_ptr<PlayQueueableDataSource> playQueue_ = Async::Make<PlayQueueableDataSource>(*this, "grid");
    GenericViewMode viewMode_ = GenericViewMode::None;
};

}  // namespace Tavu
