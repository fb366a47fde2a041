#pragma once

#include "NavigationPage.h"

#include <Async/Scope.h>
#include <Net/Metrics/MetricsRecord.h>

#include <optional>

class QObject;

namespace Tavu {

class PageFacet;

/// How the user came to a page, or left it.
enum class NavigationMode { New, Back, Forward };

/// The shape of the window. `None` while it is unknown.
enum class LayoutAwareState { FullScreenLandscape = 0, FullScreenPortrait = 1, Thin = 2, None = 3 };

/// A page, as seen by code that does not depend on the user interface. Main thread only.
class IPageBase {
public:
    virtual ~IPageBase() = default;

    /// Whether the user is on this page.
    virtual bool IsInPage() const = 0;
    virtual LayoutAwareState LayoutState() const = 0;
    /// The data source of the page; null for a page without one.
    virtual QObject* UntypedDataSource() const = 0;
    /// None for pages that cannot be opened by name.
    virtual std::optional<NavigationPage> Kind() const = 0;

    bool IsVideoPlayerPage() const { return Kind() == NavigationPage::VideoPlayerPage; }
    bool IsMusicPlayerPage() const { return Kind() == NavigationPage::MusicPlayerPage; }
    bool IsPhotoGalleryPage() const { return Kind() == NavigationPage::PhotoGalleryPage; }
    bool IsMediaPlayerPage() const { return IsVideoPlayerPage() || IsMusicPlayerPage() || IsPhotoGalleryPage(); }
    /// Whether the user chooses among things on this page, so that Space presses the focused element.
    virtual bool HasChoice() const { return false; }
    /// Whether the page controls another player. Pages that can do both answer for the present.
    virtual bool IsRemoteControlPage() const { return Kind() == NavigationPage::RemoteVideoPlayerPage; }

    /// The properties of the page in the usage metrics: its name as "page", and further details. Empty for a page that
    /// is not reported.
    virtual TavuNet::MetricsRecord GetMetricsPageProperties() const { return {}; }

    /// In the order in which they were added. The shell returns the facets of the page that it shows.
    virtual std::vector<std::shared_ptr<PageFacet>> Facets() const = 0;
    /// The first of this type; null when there is none.
    template <class Facet>
    std::shared_ptr<Facet> GetFacet() const {
        const auto facets = GetFacets<Facet>();
        return facets.empty() ? nullptr : facets.front();
    }
    template <class Facet>
    std::vector<std::shared_ptr<Facet>> GetFacets() const {
        std::vector<std::shared_ptr<Facet>> found;
        for (const auto& facet : Facets())
            if (auto wanted = std::dynamic_pointer_cast<Facet>(facet)) found.push_back(std::move(wanted));
        return found;
    }

    /// False when the user stays on this page: the other one does not exist yet, or this one cannot be left now.
    virtual Async::Task<bool> NavigateSafelyAsync(NavigationPage page, NavigationParameter parameter) = 0;
    virtual void GoBack() = 0;

    /// For connections and work of the page and its facets that end when the user leaves. Afterwards, this returns a
    /// scope that has already ended.
    virtual Async::Scope& PageScope() = 0;
};

}  // namespace Tavu
