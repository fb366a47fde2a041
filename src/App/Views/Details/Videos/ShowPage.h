#pragma once

#include "ShowPageDataSource.h"

#include <App/Views/Details/RichMediaPageBase.h>

namespace Tavu {

/// A show and its seasons.
class ShowPage : public RichMediaPageBase<ShowPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::ShowPage;

    ShowPage();

    Q_INVOKABLE void Open(Tavu::BindableBase* season) { OpenTile(season); }
};

}  // namespace Tavu
