#pragma once

#include "MoviePageDataSource.h"

#include <App/Views/Details/PreplayPageBase.h>

namespace Tavu {

/// A film, a home video or a clip, with all that is around it.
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
    /// Looks for what else somebody of the cast has made.
    Q_INVOKABLE void Search(Tavu::CastDataSource* person);

    // A tile among what is related.
    Q_INVOKABLE void Open(Tavu::BindableBase* tile) { OpenTile(tile); }
    Q_INVOKABLE void Resume(Tavu::BindableBase* tile) { ResumeTile(tile); }
};

}  // namespace Tavu
