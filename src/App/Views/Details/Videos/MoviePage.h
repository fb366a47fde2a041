#pragma once

#include "MoviePageDataSource.h"

#include <App/Views/Details/PreplayPageBase.h>

namespace Tavu {

/// The page of a film, a home video or a clip, with cast, extras, reviews and related items.
class MoviePage : public PreplayPageBase<MoviePageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::MoviePage;

    MoviePage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override;

    Q_INVOKABLE void PlayExtra(Tavu::ExtraDataSource* extra);
    Q_INVOKABLE void OpenReview(Tavu::ReviewDataSource* review);
    /// Searches for other items with this member of the cast.
    Q_INVOKABLE void Search(Tavu::CastDataSource* person);

    // Actions on related items.
    Q_INVOKABLE void Open(Tavu::BindableBase* tile) { OpenTile(tile); }
    Q_INVOKABLE void Resume(Tavu::BindableBase* tile) { ResumeTile(tile); }
};

}  // namespace Tavu
