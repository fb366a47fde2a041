#pragma once

#include <App/Pages/Facets/BackgroundAudioFacet.h>
#include <App/Views/Details/RichMediaPageDataSource.h>

namespace Tavu {

/// A show and its seasons, each with the number of unwatched episodes.
class ShowPageDataSource : public Tavu::RichMediaPageDataSource, public IBackgroundAudioControl {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString studio READ Studio NOTIFY propertiesChanged)
    Q_PROPERTY(QString contentRating READ ContentRating NOTIFY propertiesChanged)

public:
    ShowPageDataSource() : RichMediaPageDataSource("show") {}

    // Badges.
    QString Studio() const { return Badge("studio"); }
    QString ContentRating() const { return Badge("contentRating"); }

    QString AudioAddress() const override { return GetThemeAddress(Item(), "theme"); }

protected:
    void SetBreadcrumbs() override;
};

}  // namespace Tavu
