#include "AlbumPageDataSource.h"

#include <App/Model/Lists/ItemRows.h>
#include <Foundation/Pages/NavigateByItem.h>

namespace Tavu {

using namespace TavuNet;

QString AlbumPageDataSource::Artist() const {
    return Container() ? Container()->Get("title1") : Attribute("parentTitle");
}
QString AlbumPageDataSource::Album() const {
    return Container() ? TitleOr(Container()->Get("title2"), tr("Album")) : Attribute("title");
}
QString AlbumPageDataSource::YearAndGenre() const { return Container() ? Container()->Get("parentYear") : Year(); }

std::vector<ListModel*> AlbumPageDataSource::ItemLists() const {
    std::vector<ListModel*> lists;
    for (const auto& disc : *discs_) lists.push_back(disc->TrackList());
    return lists;
}

void AlbumPageDataSource::OnPageLoading(const NavigationParameter& parameter) {
    const auto* more = std::any_cast<TavuItemPageNavigationParams>(&parameter);
    const auto* track = more ? std::any_cast<std::shared_ptr<TavuItem>>(&more->additionalContext) : nullptr;
    sought_ = track ? *track : nullptr;
    RichMediaPageDataSource::OnPageLoading(parameter);
}

TrackDataSource* AlbumPageDataSource::SoughtTrack() const {
    if (!sought_) return nullptr;
    for (const auto& disc : *discs_)
        for (const auto& track : disc->Songs())
            if (track->Item()->Address() == sought_->Address()) return track.get();
    return nullptr;
}

void AlbumPageDataSource::ShowItems(const TavuContainer::Items& children) {
    std::vector<std::pair<int, TavuContainer::Items>> discs;  // in order of first appearance
    for (const auto& track : children) {
        const int number = std::max(1, track->Get<int>("parentIndex"));  // some songs lack the number
        auto disc = std::ranges::find(discs, number, &std::pair<int, TavuContainer::Items>::first);
        if (disc == discs.end()) disc = discs.insert(disc, {number, {}});
        disc->second.push_back(track);
    }
    SmartRefresh(*discs_, discs,
                 Merge{
                     .key = [](const auto& disc) { return disc.first; },
                     .rowKey = [](const AlbumDiscDataSource& row) { return row.DiscNumber(); },
                     .make = [](const auto& disc) { return Async::Make<AlbumDiscDataSource>(disc.first); },
                     .update = [](const AlbumDiscDataSource&, const auto&) {},
                 });
    for (std::size_t i = 0; i < discs.size(); ++i) {
        AlbumDiscDataSource& disc = *(*discs_)[int(i)];
        disc.SetTitle(discs.size() > 1 ? tr("Disc %1").arg(disc.DiscNumber()) : QString());
        SmartRefresh(disc.Songs(), discs[i].second,
                     MergeItems([](const auto& track) { return Async::Make<TrackDataSource>(track); }));
    }
}

void AlbumPageDataSource::SetBreadcrumbs() {
    if (!Container()) return;
    ShowTrail({NavigationItem::ForSectionOf(*Container()),
               NavigationItem(Item(), TitleOr(Artist(), tr("Artist")), Attribute("parentKey")),
               NavigationItem(Album())});
}

}  // namespace Tavu
