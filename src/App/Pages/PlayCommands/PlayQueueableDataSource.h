#pragma once

#include "IPlayQueueableDataSource.h"

#include <App/Controls/Tiles/SelectedItems.h>
#include <App/Pages/PageDataSource.h>
#include <Foundation/PlayQueues/PlayQueueManager.h>

namespace Tavu {

class PageCommands;

/// Plays and queues what a page shows, or what the user has chosen there, and has the menus for that. The data source
/// of the page implements `IPlayQueueableDataSource`, and has one of these:
///
///     const std::shared_ptr<PlayQueueableDataSource> playQueue_ = Async::Make<PlayQueueableDataSource>(*this, "grid");
///
/// In its QML file stand the button and, for the menus of the tiles, the list:
///
///     Chip { text: qsTr("Play queue"); visible: list.isPlayQueueButtonVisible
///            onClicked: list.OpenMenu(mapToItem(null, 0, 0, width, height)) }
///     TileGrid { selectedItems: list.selectedItems
///                onMenuRequested: (item, tile, place) => list.OpenItemMenu(item, tile.mapToItem(null, place), true) }
///
/// What fails is told in a dialog, unless the user has left the page. Main thread only.
class PlayQueueableDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::SelectedItems* selectedItems READ GetSelection CONSTANT)
    Q_PROPERTY(bool isPlayQueueButtonVisible READ IsPlayQueueButtonVisible NOTIFY propertiesChanged)

public:
    using Container = PlayQueue::Container;
    using Item = PlayQueue::Item;
    using Items = TavuNet::TavuContainer::Items;
    using Place = PlayQueueManager::Place;

    /// `origin` is where on the way through the application things are played: a word of the usage metrics.
    template <std::derived_from<PageDataSource> DataSource>
        requires std::derived_from<DataSource, IPlayQueueableDataSource>
    PlayQueueableDataSource(DataSource& dataSource, QString origin)
        : PlayQueueableDataSource(dataSource, dataSource, std::move(origin)) {}

    /// What the user has chosen on the page. It is empty again when he leaves.
    SelectedItems& Selection() const { return *selection_; }
    bool HasSelectedItems() const { return !selection_->IsEmpty(); }

    // What makes sense now. The data source calls `OnPropertiesChanged` when it shows something else.

    bool IsLibrarySectionPage() const { return source_.ViewType() != LibraryViewType::None; }
    bool IsPlayQueueButtonVisible() const;
    /// For shuffling, too.
    bool IsPlayAllVisible() const { return source_.Container() && !HasSelectedItems(); }
    bool IsPlayUnwatchedVisible() const;
    /// The server can keep a queue of what the page lists.
    bool IsAddToUpNextVisible() const;
    /// There is a queue that would take it.
    bool IsAddToUpNextEnabled() const;
    /// A playlist holds nothing of channels.
    bool CanChildrenBeAddedToPlaylist() const;

    // What the user wants.

    enum class What { Everything, Shuffled, Unwatched };
    Q_ENUM(What)
    /// What is chosen, or else the whole page.
    Q_INVOKABLE void Play(Tavu::PlayQueueableDataSource::What what);
    /// An item of the page, and nothing else.
    void PlayItem(Item item);
    void PlaySelectedItems();
    /// The whole page, and then leads to the queue.
    void AddToUpNext(Place place);
    void AddItemToUpNext(Item item, Place place);
    void AddSelectedItemsToUpNext(Place place);
    // These ask for the playlist, at a place in the window.

    /// What is chosen, or else the whole page.
    void AddToPlaylist(const QRectF& place);
    void AddItemToPlaylist(BindableBase& tile, const QRectF& place);
    /// Always has what the page lists, as it is filtered now.
    void CreateSmartPlaylist(const QRectF& place);
    /// What the server lists there, which belongs to `parent`.
    void PlayDirectory(Container parent, QString key);

    /// At the button of the play queue, which is at `button` in the window.
    Q_INVOKABLE void OpenMenu(const QRectF& button);
    /// At a tile. Where several can be chosen, the menu begins with that.
    Q_INVOKABLE void OpenItemMenu(Tavu::BindableBase* tile, QPointF place, bool canSelect = false);

private:
    PlayQueueableDataSource(PageDataSource& page, const IPlayQueueableDataSource& source, QString origin);

    SelectedItems* GetSelection() const { return selection_.get(); }
    void OnSelectionChanged();
    Items GetSelectedItems() const;
    /// Of what is played in the end; none when the page does not tell.
    std::optional<TavuNet::MediaType> GetLeafMediaType(const Container& fallback = {}) const;

    using Work = std::function<Async::Task<>()>;
    void Begin(QString failureTitle, Work work);
    Async::Task<> RunAsync(QString failureTitle, Work work);
    Async::Task<> PlayAsync(What what, Items items);
    Async::Task<> PlaySelectionAsync();
    Async::Task<Container> GetContainerForPlayQueueAsync(Container container, Items selection);
    Async::Task<> AddPageAsync(Place place);
    Async::Task<> AddItemAsync(Item item, Place place);
    Async::Task<> AddSelectionAsync(Place place);
    Async::Task<> PlayQueueOfAsync(CreatePlayQueueParameters wish);
    void OpenPlayer();
    enum class PlaylistKind { Usual, Smart };
    void AddToPlaylist(std::shared_ptr<SelectedItems> selection, PlaylistKind kind, const QRectF& place);
    void ReportClick(const QString& action, const Item& item, const QString& context = {}) const;

    PageDataSource& page_;  ///< the same object as `source_`, which has this one
    const IPlayQueueableDataSource& source_;
    const QString origin_;
    const std::shared_ptr<SelectedItems> selection_ = Async::Make<SelectedItems>();
    std::shared_ptr<PageCommands> pageCommands_;  ///< while those for what is chosen stand in their place
};

}  // namespace Tavu
