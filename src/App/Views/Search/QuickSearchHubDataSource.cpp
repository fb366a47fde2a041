#include "QuickSearchHubDataSource.h"

#include <App/Model/Items/LibraryItems.h>
#include <App/Pictures/TranscodedImageSource.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Tools/Text.h>

namespace Tavu {

using namespace std::chrono_literals;
using TavuNet::TavuItem;

namespace {

/// The duration of the same film differs a little between libraries.
bool MatchesWithin(std::chrono::milliseconds one, std::chrono::milliseconds other, std::chrono::milliseconds limit) {
    return std::chrono::abs(one - other) < limit;
}

bool HasPeople(const QString& identifier) { return identifier == "actor" || identifier == "director"; }
/// Whether the results are tags, such as actors and genres, instead of items.
bool IsGenericHub(const QString& identifier) { return HasPeople(identifier) || identifier == "genre"; }

QString JoinFacts(QStringList facts) {
    facts.removeAll(QString());
    return facts.join(QStringLiteral(" · "));
}

}  // namespace

// Locations.

QString QuickSearchLocationItemDataSource::LibraryName() const {
    return isLibraryNameDisplayed_ ? Item()->GetFirstOf({"librarySectionTitle", "reasonTitle"}) : QString();
}

void QuickSearchLocationItemDataSource::DisplayLibraryName() {
    isLibraryNameDisplayed_ = true;
    OnPropertiesChanged();
}

QString QuickSearchLocationItemDataSource::Title() const { return JoinFacts({ServerName(), LibraryName()}); }

// Results.

QuickSearchHubItemDataSource::QuickSearchHubItemDataSource(std::shared_ptr<TavuItem> item, QString hubIdentifier)
    : TavuItemDataSource(item), hubIdentifier_(std::move(hubIdentifier)) {
    locations_->Append(Async::Make<QuickSearchLocationItemDataSource>(std::move(item)));
}

QString QuickSearchHubItemDataSource::Title() const {
    return IsGenericHub(hubIdentifier_) ? Item()->Get("tag") : Item()->GetTitle();
}

QString QuickSearchHubItemDataSource::Subtitle() const {
    const QString place = HasMultipleLocations()
                              ? Resources::GetString("QuickSearch_LocationLabel_Text").arg(ItemCount())
                              : (*locations_)[0]->ServerName();
    // All channels share a hub, which has no title.
    const QString channel = hubIdentifier_ == "channel" ? Item()->containerProperties.Get("title1") : QString();
    // Many episodes are called "Pilot", and many albums and songs have the same title, too.
    return JoinFacts({channel, GetShowOrArtist(*Item()), GetAlbum(*Item()),
                      hubIdentifier_ == "episode" ? ToEpisodeNumberString(*Item()) : Item()->Get("year"), place});
}

QString QuickSearchHubItemDataSource::Image() const {
    if (hubIdentifier_ == "episode") return ToTranscodedImageSource(*Item(), {"grandparentThumb"}).Key();
    if (hubIdentifier_ == "track") return ToTranscodedImageSource(*Item(), {"parentThumb", "thumb"}).Key();
    return ToTranscodedImageSource(*Item()).Key();
}

QString QuickSearchHubItemDataSource::Glyph() const {
    if (hubIdentifier_ == "genre") return QStringLiteral("tag");
    return HasPeople(hubIdentifier_) ? QStringLiteral("person") : ToIconGlyph(Item()->Type());
}

QString QuickSearchHubItemDataSource::Initials() const {
    return HasPeople(hubIdentifier_) ? TavuNet::ToInitials(Title()) : QString();
}

bool QuickSearchHubItemDataSource::IsMergeable(const TavuItem& other) const {
    const TavuItem& own = *Item();
    if (const QString guid = own.Get("guid"); !guid.isEmpty()) return other.Get("guid") == guid;

    const auto isSame = [&](auto... attributes) { return ((own.Get(attributes) == other.Get(attributes)) && ...); };
    if (IsGenericHub(hubIdentifier_)) return isSame("tag");
    if (own.GetTitle() != other.GetTitle() || !isSame("year")) return false;
    const auto lastsAsLong = [&](auto limit) { return MatchesWithin(own.Duration(), other.Duration(), limit); };
    if (hubIdentifier_ == "album") return isSame("parentTitle");
    if (hubIdentifier_ == "movie") return lastsAsLong(5min);
    if (hubIdentifier_ == "episode") return lastsAsLong(5min) && isSame("parentTitle", "grandparentTitle");
    if (hubIdentifier_ == "track") return lastsAsLong(10s) && isSame("parentTitle", "grandparentTitle");
    return false;
}

void QuickSearchHubItemDataSource::MergeItem(std::shared_ptr<TavuItem> item) {
    const auto place = Async::Make<QuickSearchLocationItemDataSource>(std::move(item));
    for (const auto& other : *locations_) {
        if (other->Item()->ServerId() != place->Item()->ServerId()) continue;
        other->DisplayLibraryName();
        place->DisplayLibraryName();
    }
    locations_->Append(place);
    OnPropertiesChanged();
}

// Hubs.

void QuickSearchHubDataSource::MergeItems(std::span<const std::shared_ptr<TavuItem>> items) {
    const auto taken = items.first(std::min(items.size(), MaximumResults - count_));
    count_ += taken.size();
    for (const auto& item : taken) {
        const auto same = std::ranges::find_if(*items_, [&](const auto& tile) { return tile->IsMergeable(*item); });
        if (same != items_->end()) (*same)->MergeItem(item);
        else items_->Append(Async::Make<QuickSearchHubItemDataSource>(item, hubIdentifier_));
    }
}

QuickSearchHubDataSource::Shape QuickSearchHubDataSource::GetShape() const {
    static const QStringList posters{"movie", "show", "season", "episode"};
    if (posters.contains(hubIdentifier_)) return Shape::Poster;
    return IsGenericHub(hubIdentifier_) ? Shape::Person : Shape::Cover;
}

}  // namespace Tavu
