#pragma once

#include <Foundation/Pages/PageFacet.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// Implemented by the data of a page that belongs to a show.
class IBackgroundAudioControl {
public:
    virtual ~IBackgroundAudioControl() = default;

    /// The address of the theme music; empty when the show has none. It may contain an access token, so only our own
    /// player may get it.
    virtual QString AudioAddress() const = 0;
};

/// The absolute address that this attribute of an item has, for `AudioAddress`.
QString GetThemeAddress(const std::shared_ptr<TavuNet::TavuItem>& item, std::string_view attribute);

/// Softly plays the theme music of the show while the user is on the page, unless other music plays or the user has
/// turned theme music off. The page's data is an `IBackgroundAudioControl`.
class BackgroundAudioFacet : public PageFacet {
public:
    void OnNavigatedFrom(NavigationMode mode, IPageBase& page) override;
    void OnLoadedState() override;
};

}  // namespace Tavu
