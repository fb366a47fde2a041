#pragma once

#include "VideoPreplayPageDataSource.h"

#include <App/Pages/Facets/BackgroundAudioFacet.h>

namespace Tavu {

/// The data of an episode's page.
class EpisodePageDataSource : public Tavu::VideoPreplayPageDataSource, public IBackgroundAudioControl {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString showTitle READ ShowTitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString showImage READ ShowImage NOTIFY propertiesChanged)
    Q_PROPERTY(QString episodeNumber READ EpisodeNumber NOTIFY propertiesChanged)
    Q_PROPERTY(QString originallyAvailableAt READ OriginallyAvailableAt NOTIFY propertiesChanged)
    Q_PROPERTY(QString studio READ Studio NOTIFY propertiesChanged)

public:
    EpisodePageDataSource() : VideoPreplayPageDataSource("episode") {}

    using State = VideoPreplayPageState;
    State SaveState() const;
    bool RestoreState(const State& state) { return VideoPreplayPageDataSource::RestoreState(state); }

    QString ShowTitle() const { return Attribute("grandparentTitle"); }
    QString ShowImage() const;
    /// "Season 2, Episode 5"; empty unless both are known.
    QString EpisodeNumber() const;
    QString OriginallyAvailableAt() const;
    /// The name of the studio.
    QString Studio() const { return Attribute("studio"); }
    QString AudioAddress() const override;

protected:
    QString SyncItemTitle() const override;
    void SetBreadcrumbs() override;
};

}  // namespace Tavu
