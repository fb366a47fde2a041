#include "PlayQueueMenus.h"

#include "PlayQueueableDataSource.h"

#include <App/Model/Items/ITavuItemDataSource.h>

namespace Tavu {

namespace {

using What = PlayQueueableDataSource::What;
using Place = PlayQueueableDataSource::Place;

class Menu {
public:
    explicit Menu(PlayQueueableDataSource& list) : list_(list) {}

    /// The command has no name, so that its click is not in the usage metrics: the function that it calls reports more.
    template <class Execute>
    Command& Add(const QString& text, const char* glyph, Execute execute) {
        const auto command = Async::Make<Command>(QString(), text, glyph);
        QObject::connect(command.get(), &Command::triggered, &list_, execute);
        return *commands_.emplace_back(command);
    }
    TavuMenuFlyout::Commands Take() { return std::move(commands_); }

private:
    PlayQueueableDataSource& list_;
    TavuMenuFlyout::Commands commands_;
};

void AddCommandsForPage(Menu& menu, PlayQueueableDataSource& list) {
    const auto play = [&list](What what) { return [&list, what] { list.Play(what); }; };
    const auto add = [&list](Place place) { return [&list, place] { list.AddToUpNext(place); }; };
    const bool canAdd = list.IsAddToUpNextEnabled();

    // "Play" continues with what the user has not watched yet.
    if (list.IsPlayUnwatchedVisible()) menu.Add(QObject::tr("Play"), "play-fill", play(What::Unwatched));
    if (list.IsPlayAllVisible()) {
        menu.Add(QObject::tr("Play All"), "play-fill", play(What::Everything));
        menu.Add(QObject::tr("Shuffle"), "shuffle", play(What::Shuffled));
    }
    if (!list.IsAddToUpNextVisible()) return;
    if (!list.IsLibrarySectionPage())
        menu.Add(QObject::tr("Play Next"), "skip-end-fill", add(Place::Next)).SetEnabled(canAdd);
    menu.Add(QObject::tr("Add to Queue"), "plus-lg", add(Place::AtTheEnd)).SetEnabled(canAdd);
    if (!list.CanChildrenBeAddedToPlaylist()) return;
    const auto addToPlaylist = [&list](const QRectF& place) { list.AddToPlaylist(place); };
    const auto createSmartPlaylist = [&list](const QRectF& place) { list.CreateSmartPlaylist(place); };
    menu.Add(QObject::tr("Add to Playlist"), "collection-play", addToPlaylist);
    if (list.IsLibrarySectionPage()) menu.Add(QObject::tr("Create Smart Playlist"), "stars", createSmartPlaylist);
}

void AddCommandsForSelection(Menu& menu, PlayQueueableDataSource& list) {
    const auto add = [&list](Place place) { return [&list, place] { list.AddSelectedItemsToUpNext(place); }; };
    const bool canAdd = list.IsAddToUpNextEnabled();

    menu.Add(QObject::tr("Play Selected"), "play-fill", [&list] { list.PlaySelectedItems(); });
    if (!list.IsAddToUpNextVisible()) return;
    menu.Add(QObject::tr("Play Selected Next"), "skip-end-fill", add(Place::Next)).SetEnabled(canAdd);
    menu.Add(QObject::tr("Add Selected to Up Next"), "plus-lg", add(Place::AtTheEnd)).SetEnabled(canAdd);
    const auto addToPlaylist = [&list](const QRectF& place) { list.AddToPlaylist(place); };
    if (list.CanChildrenBeAddedToPlaylist())
        menu.Add(QObject::tr("Add Selected to Playlist"), "collection-play", addToPlaylist);
}

}  // namespace

TavuMenuFlyout::Commands MakePlayQueueMenu(PlayQueueableDataSource& list) {
    Menu menu(list);
    list.HasSelectedItems() ? AddCommandsForSelection(menu, list) : AddCommandsForPage(menu, list);
    return menu.Take();
}

std::shared_ptr<PageCommands> MakeSelectionCommands(PlayQueueableDataSource& list) {
    Menu menu(list);
    AddCommandsForSelection(menu, list);
    const auto leave = [&list] { list.Selection().Clear(); };
    menu.Add(QObject::tr("Clear selection"), "x-lg", leave);
    auto commands = Async::Make<PageCommands>();
    commands->leave = leave;
    const auto update = [&list, &commands = *commands] { commands.SetSubject(list.CountOfSelection()); };
    QObject::connect(&list, &BindableBase::propertiesChanged, commands.get(), update);
    update();
    for (auto& command : menu.Take()) commands->Add(std::move(command));
    return commands;
}

TavuMenuFlyout::Commands MakeItemMenu(PlayQueueableDataSource& list, BindableBase& tile, bool canSelect) {
    const auto* shown = dynamic_cast<const ITavuItemDataSource*>(&tile);
    const auto item = shown ? shown->Item() : nullptr;
    // A search has nothing to play before the user has typed a text, and a playlist plays from its own list.
    using enum TavuNet::TavuItemType;
    if (!item || item->Type() == SearchDirectory || item->Type() == PlaylistDirectory) return {};
    const auto add = [&](Place place) { return [&list, item, place] { list.AddItemToUpNext(item, place); }; };
    const bool canAdd = list.IsAddToUpNextEnabled();

    Menu menu(list);
    menu.Add(QObject::tr("Play"), "play-fill", [&list, item] { list.PlayItem(item); });
    // While items are selected, these commands would seem to be about all of them.
    if (list.IsAddToUpNextVisible() && !list.HasSelectedItems()) {
        menu.Add(QObject::tr("Play Next"), "skip-end-fill", add(Place::Next)).SetEnabled(canAdd);
        menu.Add(QObject::tr("Add to Up Next"), "plus-lg", add(Place::AtTheEnd)).SetEnabled(canAdd);
        const auto addToPlaylist = [&list, life = tile.KeepAlive(), &tile](const QRectF& place) {
            list.AddItemToPlaylist(tile, place);
        };
        if (list.CanChildrenBeAddedToPlaylist())
            menu.Add(QObject::tr("Add to Playlist"), "collection-play", addToPlaylist);
    }
    if (canSelect) {
        const auto select = [&list, life = tile.KeepAlive(), &tile] { list.Selection().Select(&tile); };
        menu.Add(QObject::tr("Select"), "ui-checks-grid", select).beginsGroup = true;
    }
    return menu.Take();
}

}  // namespace Tavu
