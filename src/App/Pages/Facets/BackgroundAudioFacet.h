#pragma once

#include <Foundation/Pages/PageFacet.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// The data of a page that belongs to a show.
class IBackgroundAudioControl {
public:
    virtual ~IBackgroundAudioControl() = default;

    /// Of the theme music; empty when the show has none. It may have a token in it, and is for our own player alone.
    virtual QString AudioAddress() const = 0;
};

/// What stands in this attribute of an item, for `AudioAddress`.
QString GetThemeAddress(const std::shared_ptr<TavuNet::TavuItem>& item, std::string_view attribute);

/// Plays the theme music of the show as long as the user is on the page, softly, unless he hears something else or does
/// not like it. The page's data is an `IBackgroundAudioControl`.
class BackgroundAudioFacet : public PageFacet {
public:
    void OnNavigatedFrom(NavigationMode mode, IPageBase& page) override;
    void OnLoadedState() override;
};

}  // namespace Tavu
