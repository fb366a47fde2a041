#include "MoviePageDataSource.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <App/Model/Lists/ItemRows.h>
#include <App/Pages/PageBase.h>
#include <Foundation/LocalServer/LocalMediaItems.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/Text.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

/// The number of hubs with related items that are shown. The page creates all of them at once.
static constexpr std::size_t mostHubs = 100;

QString CastDataSource::Initials() const { return ToInitials(Name()); }

QString CastDataSource::Image() const {
    const auto client = TavuClient::FromItem(*film_);
    return client ? ToTranscodedImageSource(tag_, *client, {"thumb"}).Key() : QString();
}

QUrl ReviewDataSource::Link() const {
    const QUrl link = ParseAddress(tag_.Get("link"));
    return link.scheme() == "https" || link.scheme() == "http" ? link : QUrl();
}

QString MoviePageDataSource::Genre() const {
    QStringList genres;
    if (Item())
        for (const TavuTag& tag : Item()->GetTagsOfClass("Genre")) genres << tag.Value();
    return genres.mid(0, 2).join(" / ");
}

bool MoviePageDataSource::IsFilm() const {
    if (!Item()) return true;
    const bool isFromDisk = Item()->Get("ratingKey").startsWith(LocalMediaItems::LocalVideoRatingKeyPrefix);
    return Item()->Type() == TavuItemType::MovieItem && !isFromDisk && !IsHomeVideo(*Item());
}

QString MoviePageDataSource::CastText() const {
    QStringList names;
    for (const auto& person : *cast_) names << person->Name();
    return names.join(", ");
}

std::vector<ListModel*> MoviePageDataSource::ItemLists() const {
    auto lists = TileLists(*relatedHubs_);
    lists.push_back(extras_.get());
    return lists;
}

MoviePageState MoviePageDataSource::SaveState() const {
    MoviePageState state;
    VideoPreplayPageDataSource::SaveState(state);
    if (extrasContainer_) state.extras = ToState(*extrasContainer_);
    return state;
}

bool MoviePageDataSource::RestoreState(const MoviePageState& state) {
    if (!VideoPreplayPageDataSource::RestoreState(state)) return false;
    if (auto extras = ToContainer(state.extras)) {
        ShowExtras(std::move(extras));
        areExtrasFromLastRun_ = true;
    }
    return true;
}

Async::Task<> MoviePageDataSource::LoadItemAsync(std::stop_token token) {
    co_await VideoPreplayPageDataSource::LoadItemAsync(token);
    LoadExtras();
}

/// The saved state has no extras if the program ended before they were loaded.
void MoviePageDataSource::OnResumedState() {
    VideoPreplayPageDataSource::OnResumedState();
    if (!extrasContainer_ || areExtrasFromLastRun_) LoadExtras();
}

void MoviePageDataSource::LoadExtras() { LogExceptionIfFaulted(LoadMovieExtrasAsync(extrasLoad_.Begin())); }

Async::Task<> MoviePageDataSource::LoadMovieExtrasAsync(std::stop_token token) {
    const auto film = Container();
    if (!film) co_return;
    const ProgressBarScope busy(Page());
    const QueryStringBuilder query{{"includeExtras", "1"}, {"includeReviews", "1"}, {"includeRelated", "1"}};
    std::shared_ptr<TavuContainer> answer;
    try {
        answer = co_await TavuClient::FromItem(*film)->GetContainerAsync(ToFullUrl(film->address, query), token);
    } catch (const std::exception&) {
        const auto exception = std::current_exception();
        if (IsOperationCanceledException(exception)) throw;
        Trace().Failed(exception, "loading extras");
    }
    haveExtrasFailed_ = !answer && !areExtrasFromLastRun_;
    if (answer) {
        areExtrasFromLastRun_ = false;
        ShowExtras(answer);
    }
    emit extrasChanged();
}

void MoviePageDataSource::ShowExtras(std::shared_ptr<TavuContainer> container) {
    extrasContainer_ = std::move(container);
    if (extrasContainer_->Children().empty()) return;
    const auto film = extrasContainer_->Children().front();

    SmartRefresh(*cast_, film->GetTagsOfClass("Role"),
                 Merge{
                     .key = [](const TavuTag& role) { return std::pair(role.Value(), role.Get("role")); },
                     .rowKey = [](const CastDataSource& row) { return std::pair(row.Name(), row.Role()); },
                     .make = [&](const TavuTag& role) { return Async::Make<CastDataSource>(film, role); },
                     .update = [](const CastDataSource&, const TavuTag&) {},
                 });
    SmartRefresh(*reviews_, film->GetTagsOfClass("Review"),
                 Merge{
                     .key = [](const TavuTag& review) { return std::pair(review.Value(), review.Get("text")); },
                     .rowKey = [](const ReviewDataSource& row) { return std::pair(row.Author(), row.Text()); },
                     .make = [](const TavuTag& review) { return Async::Make<ReviewDataSource>(review); },
                     .update = [](const ReviewDataSource&, const TavuTag&) {},
                 });
    ShowVideos(*film);
    ShowRelated(*film);
}

void MoviePageDataSource::ShowVideos(const TavuItem& film) {
    extrasContainer_->address = CombinePaths(film.Address(), "extras");  // the base of the extras' addresses
    const QString trailer = film.Get("primaryExtraKey");
    TavuContainer::Items videos;
    if (film.Extras())
        std::ranges::copy_if(film.Extras()->videos, std::back_inserter(videos),
                             [&](const auto& video) { return trailer.isEmpty() || video->Get("key") != trailer; });
    for (const auto& video : videos) video->containerAddress = extrasContainer_->address;
    SmartRefresh(*extras_, videos, MergeItems([](const auto& video) { return Async::Make<ExtraDataSource>(video); }));
}

std::shared_ptr<TavuContainer> MoviePageDataSource::ExtrasContainer() const {
    TavuContainer::Items videos;
    for (const auto& extra : *extras_) videos.push_back(extra->Item());
    return std::make_shared<TavuContainer>(*extrasContainer_, std::move(videos));
}

void MoviePageDataSource::ShowRelated(const TavuItem& film) {
    TavuContainer::Items hubs;
    for (const TavuRelated& related : film.Related())
        for (const TavuHub& hub : related.hubs)
            if (hubs.size() < mostHubs) hubs.push_back(film.ReadItem(hub.SourceElement()));
    const auto keyOf = [](const TavuItem& hub) { return std::pair(hub.Get("hubIdentifier"), hub.Get("title")); };
    SmartRefresh(*relatedHubs_, hubs,
                 Merge{
                     .key = [&](const auto& hub) { return keyOf(*hub); },
                     .rowKey = [&](const TavuHubDataSource& row) { return keyOf(*row.Parent()); },
                     .make = [](const auto& hub) { return Async::Make<TavuHubDataSource>(hub); },
                     .update = [](TavuHubDataSource& row, const auto& hub) { row.SetParent(hub); },
                 });
}

void MoviePageDataSource::SetBreadcrumbs() {
    if (!Container()) return;
    ShowTrail({NavigationItem::ForSectionOf(*Container()), NavigationItem(TitleOr(Title(), tr("Movie")))});
}

}  // namespace Tavu
