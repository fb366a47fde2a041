#pragma once

#include <App/Pages/Facets/BackgroundAudioFacet.h>
#include <App/Views/Details/RichMediaPageDataSource.h>

namespace Tavu {

/// A season and its episodes.
class SeasonPageDataSource : public Tavu::RichMediaPageDataSource, public IBackgroundAudioControl {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString season READ Season NOTIFY propertiesChanged)
    Q_PROPERTY(QString studio READ Studio NOTIFY propertiesChanged)
    Q_PROPERTY(QString contentRating READ ContentRating NOTIFY propertiesChanged)

public:
    SeasonPageDataSource() : RichMediaPageDataSource("season") {}

    /// The title of the show.
    QString Title() const override { return ContainerAttribute("title1"); }
    QString Season() const { return Attribute("title"); }

    // Badges of the show.
    QString Studio() const { return Badge("grandparentStudio", "studio"); }
    QString ContentRating() const { return Badge("grandparentContentRating", "contentRating"); }

    QString AudioAddress() const override { return GetThemeAddress(Item(), "parentTheme"); }

protected:
    QString SyncItemTitle() const override { return tr("%1 S%2").arg(Title()).arg(Item()->Get<int>("index")); }
    void SetBreadcrumbs() override;
};

}  // namespace Tavu
