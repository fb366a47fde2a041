#pragma once

#include "ArtistPageDataSource.h"

#include <App/Views/Details/RichMediaPageBase.h>

namespace Tavu {

/// An artist: the albums, and below them the music videos.
class ArtistPage : public RichMediaPageBase<ArtistPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::ArtistPage;

    ArtistPage();

    Q_INVOKABLE void Open(Tavu::BindableBase* album) { OpenTile(album); }
    Q_INVOKABLE void PlayExtra(Tavu::ExtraDataSource* video);
    bool OnAcceleratorKeyActivated(const QKeyEvent& event) override;
};

}  // namespace Tavu
