#pragma once

#include "IPlayQueueableDataSource.h"

#include <App/Controls/Tiles/SelectedItems.h>
#include <App/Pages/PageDataSource.h>
#include <Foundation/PlayQueues/PlayQueueManager.h>

namespace Tavu {

class PageCommands;
class PlayRequest;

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
/// Errors are shown in a dialog, unless the user has left the page. Main thread only.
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

    /// `origin` says in the usage metrics where things are played from, such as "grid".
    template <std::derived_from<PageDataSource> DataSource>
        requires std::derived_from<DataSource, IPlayQueueableDataSource>
    PlayQueueableDataSource(DataSource& dataSource, QString origin)
        : PlayQueueableDataSource(dataSource, dataSource, std::move(origin)) {}

    /// The tiles that the user has selected. Empty again when the user leaves the page.
    SelectedItems& Selection() const { return *selection_; }
    bool HasSelectedItems() const { return !selection_->IsEmpty(); }

    /// "3 of 20 selected".
    QString CountOfSelection() const;

    // Which commands are available. The data source calls `OnPropertiesChanged` when it shows something else.

    bool IsLibrarySectionPage() const { return source_.ViewType() != LibraryViewType::None; }
    bool IsPlayQueueButtonVisible() const;
    /// Also for shuffling.
    bool IsPlayAllVisible() const { return source_.Container() && !HasSelectedItems(); }
    bool IsPlayUnwatchedVisible() const;
    /// The server can keep a queue of what the page lists.
    bool IsAddToUpNextVisible() const;
    /// There is a queue to which the items can be added.
    bool IsAddToUpNextEnabled() const;
    /// A playlist holds nothing of channels.
    bool CanChildrenBeAddedToPlaylist() const;

    // Commands.

    enum class What { Everything, Shuffled, Unwatched };
    Q_ENUM(What)
    /// Plays the selected items, or else the whole page.
    Q_INVOKABLE void Play(Tavu::PlayQueueableDataSource::What what);
    /// Plays only this item of the page.
    void PlayItem(Item item);
    void PlaySelectedItems();
    /// Adds the whole page, and then opens the queue.
    void AddToUpNext(Place place);
    void AddItemToUpNext(Item item, Place place);
    void AddSelectedItemsToUpNext(Place place);
    // These ask for the playlist, at a place in the window.

    /// Adds the selected items, or else the whole page.
    void AddToPlaylist(const QRectF& place);
    void AddItemToPlaylist(BindableBase& tile, const QRectF& place);
    /// Creates a playlist that always has what the page lists with its present filter.
    void CreateSmartPlaylist(const QRectF& place);
    /// Plays what the server lists at `key`, which belongs to `parent`.
    void PlayDirectory(Container parent, QString key);

    /// Opens the menu of the play queue button, whose place in the window is `button`.
    Q_INVOKABLE void OpenMenu(const QRectF& button);
    /// Opens the menu of a tile. With `canSelect`, it can begin a selection.
    Q_INVOKABLE void OpenItemMenu(Tavu::BindableBase* tile, QPointF place, bool canSelect = false);

private:
    PlayQueueableDataSource(PageDataSource& page, const IPlayQueueableDataSource& source, QString origin);

    SelectedItems* GetSelection() const { return selection_.get(); }
    void OnSelectionChanged();
    /// Waits for a whole long list that the user may have selected just now.
    Async::Task<Items> GetSelectedItemsAsync() const;
    /// The type of the items that are played in the end; none when the page does not know it.
    std::optional<TavuNet::MediaType> GetLeafMediaType(const Container& fallback = {}) const;

    using Work = std::function<Async::Task<>()>;
    void Begin(QString failureTitle, Work work);
    Async::Task<> RunAsync(QString failureTitle, Work work);
    std::shared_ptr<const PlayRequest> BeginPlayRequest(CreatePlayQueueParameters choice) const;
    Async::Task<> PlayAsync(What what, Item item);
    Async::Task<> PlaySelectionAsync();
    Async::Task<Container> GetContainerForPlayQueueAsync(Container container, Items selection, std::stop_token press);
    Async::Task<> AddPageAsync(Place place);
    Async::Task<> AddItemAsync(Item item, Place place);
    Async::Task<> AddSelectionAsync(Place place);
    Async::Task<> AddToPlaylistAsync(QRectF place);
    Async::Task<> PlayQueueOfAsync(CreatePlayQueueParameters request, std::shared_ptr<const PlayRequest> press = {});
    void OpenPlayer();
    enum class PlaylistKind { Usual, Smart };
    void AddToPlaylist(std::shared_ptr<SelectedItems> selection, PlaylistKind kind, const QRectF& place);
    void ReportClick(const QString& action, const Item& item, const QString& context = {}) const;

    PageDataSource& page_;  ///< the same object as `source_`, and the owner of this one
    const IPlayQueueableDataSource& source_;
    const QString origin_;
    const std::shared_ptr<SelectedItems> selection_ = Async::Make<SelectedItems>();
    bool isAdding_ = false;
    std::shared_ptr<PageCommands> pageCommands_;  ///< the page's own, while the commands for the selection replace them
};

}  // namespace Tavu
