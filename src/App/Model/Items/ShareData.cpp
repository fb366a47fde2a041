#include "ShareData.h"

#include <Net/Http/Paths.h>
#include <Net/Model/ItemQueries.h>

namespace Tavu {

using namespace TavuNet;

namespace {

QString GetShareTitle(const TavuItem& item) {
    const QString show = item.Get("grandparentTitle");
    if (!item.IsEpisodeItem() || show.isEmpty()) return item.GetTitle();
    const auto number = [&](const char* name) { return QString::number(item.Get<int>(name)); };
    return QObject::tr("%1 - Season %2, Episode %3: %4")
        .arg(show, number("parentIndex"), number("index"), item.GetTitle());
}

QString GetMessage(const TavuItem& item) {
    switch (GetItemWatchedStatus(item)) {
        case ItemWatchedStatus::PartiallyWatched: return QObject::tr("I am watching %1.");
        case ItemWatchedStatus::Watched: return QObject::tr("I just watched %1.");
        default: return QObject::tr("I am about to watch %1.");
    }
}

/// For a user who has given the item all stars.
QString GetPraise(const TavuItem& item) {
    if (item.Get<double>("userRating") < 9.999) return {};
    switch (item.Type()) {
        case TavuItemType::MovieItem: return QObject::tr(" I love this movie!");
        case TavuItemType::EpisodeItem: return QObject::tr(" I love this show!");
        case TavuItemType::ClipItem: return QObject::tr(" I love this video!");
        default: return {};
    }
}

}  // namespace

ShareData::ShareData(const TavuItem& item)
    : title(GetShareTitle(item)),
      description(item.Get("summary")),
      text(GetMessage(item).arg(title) + GetPraise(item)),
      webLink(ParseAddress(item.Get("url"))) {}

}  // namespace Tavu
