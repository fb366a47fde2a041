#include "PostPlayDataSource.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <App/Model/Items/LibraryItems.h>
#include <App/Pictures/TranscodedImageSource.h>

namespace Tavu {

QString PostPlayItem::Title() const { return Item()->Get(Item()->IsEpisodeItem() ? "grandparentTitle" : "title"); }

QString PostPlayItem::Episode() const { return ToEpisodeNumberString(*Item()); }

QString PostPlayItem::Subtitle() const {
    QStringList parts{Episode(), ToFriendlyDate(Item()->OriginallyAvailable())};
    parts.removeAll(QString());
    parts.removeDuplicates();
    return parts.join(" / ");
}

QString PostPlayItem::Image() const { return ToTranscodedImageSource(*Item()).Key(); }

QString PostPlayItem::CoverArt() const { return ToTranscodedImageSource(*Item(), {"parentThumb"}).Key(); }

QString PostPlayItem::BackgroundImage() const {
    return ToTranscodedImageSource(*Item(), {"art", "thumb"}, TranscodedImageSource::PlayerBackgroundOptions).Key();
}

PostPlayDataSource::PostPlayDataSource(Item previous, Item next, Previous outcome)
    : previous_(Async::Make<PostPlayItem>(std::move(previous))),
      next_(next ? Async::Make<PostPlayItem>(std::move(next)) : nullptr),
      outcome_(outcome) {}

void PostPlayDataSource::Show(Countdown countdown) {
    hasCountdown_ = countdown == Countdown::Yes;
    SetProperty(isShowing_, true, &PostPlayDataSource::isShowingChanged);
}

void PostPlayDataSource::SetSuggestions(const std::vector<Item>& items) {
    std::vector<std::shared_ptr<PostPlayItem>> rows;
    for (const auto& item : items) rows.push_back(Async::Make<PostPlayItem>(item));
    suggestions_->Clear();
    suggestions_->Append(std::move(rows));
}

}  // namespace Tavu
