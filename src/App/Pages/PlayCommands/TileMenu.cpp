#include "TileMenu.h"

#include "PlayMedia.h"
#include "PlayQueueableDataSource.h"

#include <App/Model/Items/ITavuItemDataSource.h>
#include <App/Pages/PageBase.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto origin = "grid";

/// Takes a single item for a list, and has the commands for it.
class ItemCommands : public IPlayQueueableDataSource, public PlayQueueableDataSource {
public:
    ItemCommands(PageDataSource& page, std::shared_ptr<TavuItem> item, std::function<void()> playEpisode)
        : PlayQueueableDataSource(page, static_cast<const IPlayQueueableDataSource&>(*this), origin),
          item_(std::move(item)),
          playEpisode_(std::move(playEpisode)),
          list_(std::make_shared<TavuContainer>(TavuClient::FromItem(*item_), item_->Type(), item_->Address())) {
        list_->Children().push_back(item_);
        list_->SetLibraryContainer(item_->IsLibraryItem());
    }

    const std::shared_ptr<TavuItem>& Item() const override { return item_; }
    std::shared_ptr<TavuContainer> Container() const override { return list_; }
    void PlayItem(std::shared_ptr<TavuItem> item) override {
        playEpisode_ && item->IsEpisodeItem() ? playEpisode_() : PlayQueueableDataSource::PlayItem(item);
    }

private:
    const std::shared_ptr<TavuItem> item_;
    const std::function<void()> playEpisode_;
    const std::shared_ptr<TavuContainer> list_;
};

TavuMenuFlyout::Commands MakePlaylistMenu(PageBase& page, const std::shared_ptr<TavuItem>& playlist) {
    const auto make = [&](const QString& text, const char* glyph, bool shuffle) {
        const auto command = Async::Make<Command>(QString(), text, glyph);
        QObject::connect(command.get(), &Command::triggered, &page, [&page, playlist, shuffle] {
            LogExceptionIfFaulted(
                PlayNewPlayQueueAsync(page, {.origin = origin, .shuffle = shuffle, .playlist = playlist}));
        });
        return command;
    };
    return {make(QObject::tr("Play"), "play-fill", false), make(QObject::tr("Shuffle"), "shuffle", true)};
}

}  // namespace

void OpenTileMenu(PageDataSource& data, BindableBase* tile, QPointF place,
                  std::function<void(BindableBase*)> playTile) {
    PageBase* page = data.Page();
    const auto* shown = dynamic_cast<const ITavuItemDataSource*>(tile);
    if (!page || !shown || !shown->Item()) return;
    const auto& item = shown->Item();
    if (item->Type() == TavuItemType::PlaylistDirectory)
        return page->OpenFlyout(MakePlaylistMenu(*page, item), {place, QSizeF()});
    std::function<void()> playEpisode;
    if (playTile) playEpisode = [playTile, tile, life = tile->KeepAlive()] { playTile(tile); };
    const auto commands = Async::Make<ItemCommands>(data, item, playEpisode);
    // The commands are needed until the user leaves the page: what the menu has begun goes on when it has closed.
    QObject::connect(page->PageScope().Context(), &QObject::destroyed, [commands] {});
    commands->OpenItemMenu(tile, place);
}

}  // namespace Tavu
